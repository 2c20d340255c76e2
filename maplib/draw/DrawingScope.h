// Keeps what a waiting tool has chosen while somebody else draws: at its end the state of every drawing unit is as
// before, also after an error.
#pragma once

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/draw/StateScope.h"

class DrawingScope {
public:
    DrawingScope() = default;

private:
    const StateScope<RitaLinj::state> lines_;
    const StateScope<RitaPunk::state> points_;
    const StateScope<RitaYta::state> areas_;
    const StateScope<RitaText::state> texts_;
    const StateScope<RitaSymb::state> symbols_;
    const Grafikli::Scope pen_;
};
