// Which tool belongs to which function of the drawing-tool window. The window's lists of functions, command words and
// scripts all come here; a new tool is one row in Passes.cpp.
#pragma once

#include "maplib/Codes.h"

#include <QStringList>
#include <optional>
#include <vector>

class ToolIo;

struct Pass {
    ObjectType kind;
    int function;                      // its place in the list of functions of its kind
    QString name;                      // there
    void (*run)(ToolIo& io, int code); // one pass; with nobody to ask it only says what the buttons mean
    double (*width)() = nullptr;       // mm, told behind the name
    int parallel = -1;                 // which of ToolState::parallels it draws with
};

namespace Passes {

constexpr int codeAreas = 10; // the function of areas that works with the attribute window

const std::vector<Pass>& all();
const Pass* find(ObjectType kind, int function);
QString caption(const Pass& pass); // "Parallella 1.00 mm"

// The function that a command word chooses while objects of `current` are worked on: "#PARA0".
struct Choice {
    ObjectType kind;
    int function;
};
std::optional<Choice> byWord(const QString& word, ObjectType current);
QStringList words();

} // namespace Passes
