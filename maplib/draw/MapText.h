// A text or symbol string as it is drawn: under its code, and laid out by RitaText.
#pragma once

#include "maplib/Codes.h"
#include "maplib/store/MapObjects.h"

struct MapText {
    int code = 0;
    bool symbols = false;
    TextPlacement placement;
    // Worked out by RitaText::LayoutText():
    double letterSpacing = 0, cosine = 1, sine = 0;

    ObjectType type() const { return symbols ? ObjectType::Symbol : ObjectType::Text; }
};
