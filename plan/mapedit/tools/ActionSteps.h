// "Behandla åtgärdsfilen": the places that a check has noted beside the sheet, one after the other, with what to do
// there. Where the user was, and which places are marked in the map, is remembered while the program runs.
#pragma once

#include "maplib/draw/Sketch.h"
#include "maplib/draw/ToolIo.h"

#include <QStringList>
#include <functional>
#include <optional>

namespace ActionSteps {

// What the user wants to mend with: a command of the map window and the code that goes with it.
struct Tool {
    QString word;
    int code = -1;
};
// One line of several; the last one is the way out, and what a closed menu gives.
using Choose = std::function<int(const QString& caption, const QStringList& lines)>;
// Until the user leaves, or goes to mend something. The next call then asks whether that is done.
std::optional<Tool> step(ToolIo& io, const Choose& choose);

void forgetMarks(); // the map window closes

} // namespace ActionSteps
