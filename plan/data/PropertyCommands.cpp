#include "plan/data/PropertyCommands.h"

#include "plan/data/CodeRegisterWindow.h"
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

#include <QProcess>

void startGsydef() {
    const QString program = Paths::sideProgram(QStringLiteral("gsydef"));
    if (!QProcess::startDetached(program, {}))
        ShowError(QStringLiteral("Programmet gsydef saknas i %1.").arg(Paths::folderOf(program)));
}

void addPropertyCommands() {
    const QString menu = QStringLiteral("&Register");
    const struct {
        CodeRegister number;
        const char *name, *text;
    } registers[] = {{CodeRegister::KVCUT, "MenuAtgarder", "&Åtgärder..."},
                     {CodeRegister::BESKRIV, "MenuBeskrivningar", "&Beskrivningar..."},
                     {CodeRegister::TREESLAG, "MenuTradslag", "&Trädslag..."},
                     {CodeRegister::BONITET, "MenuBoniteter", "B&oniteter..."},
                     {CodeRegister::LANDUSE, "MenuAgoslag", "Ä&goslag..."},
                     {CodeRegister::COUNTY, "MenuLan", "&Län..."},
                     {CodeRegister::SORTIM, "MenuSortiment", "&Sortiment..."},
                     {CodeRegister::RESURS, "MenuResurser", "&Resurser..."},
                     {CodeRegister::BIOTOP, "MenuBiotoper", "Bioto&per..."}};
    int order = 10;
    for (const auto& [number, name, text] : registers)
        MainCommands::add(
            {.name = name, .menu = menu, .text = QString::fromUtf8(text), .order = ++order, .run = [number = number] {
                 VisaKodregister(number);
             }});
    MainCommands::add({.name = "MenuNyFastighet", .menu = "&Arkiv", .text = "&Ny fastighet...", .order = 5, .run = [] {
                           startGsydef();
                       }});
}
