// "Öppna karta": a project, one of its maps and a sheet of it. The active project is as before afterwards, whatever was
// looked at meanwhile.
#pragma once

#include <QString>

namespace FrmOppna {

struct Choice {
    QString projectFolder; // empty: begin in the active project
    QString map, sheet;
};
// What may be chosen; the rest stays as it was given.
struct Panes {
    bool projects = true, maps = true, sheets = true;
};
bool ChooseMap(const Panes& panes, Choice& choice); // false: cancelled, the choice stays

} // namespace FrmOppna
