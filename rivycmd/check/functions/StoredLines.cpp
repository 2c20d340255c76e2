#include "rivycmd/check/functions/StoredLines.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/StateScope.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/store/MapEdit.h"

static void add(MapEdit& edit, int code, std::vector<CheckedLine> lines) {
    const Grafikli::Scope pen;
    const StateScope<RitaLinj::state> keep;
    RitaLinj::SelectLineCode(code);
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        if (line->refit)
            StreckAn::Fit(*line);
        edit.add(code, std::move(static_cast<Line&>(*line)));
    }
}

void StoredLines::add(int code, std::vector<CheckedLine> lines) {
    MapEdit edit;
    ::add(edit, code, std::move(lines));
    edit.commit();
}

void StoredLines::replace(int code, std::vector<CheckedLine> lines) {
    MapEdit edit;
    for (const Ref<Line> line : edit.lines(code))
        edit.remove(line);
    ::add(edit, code, std::move(lines));
    edit.commit();
}
