// What the main window does with the open property by itself: new and deleted stands, code registers, gsydef.
#include "plan/data/PropertyCommands.h"

#include "plan/data/CodeRegisterWindow.h"
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"

#include <QProcess>

// A stand is named as on a list: parcel/stand, or the stand alone in the current parcel.
static void insertStand() {
    const StandKey current(HelaNyckel());
    const QString parcel =
        current.part(StandKey::SKIFTE).isEmpty() ? QStringLiteral("1") : current.part(StandKey::SKIFTE);
    QString text = parcel + u'/' + QString::number(NastaAvdNr(parcel));
    if (!AskString(QStringLiteral("Nytt bestånd"), QStringLiteral("Skifte/bestånd:"), text))
        return;
    const qsizetype line = text.indexOf(u'/');
    const StandNumber stand{line < 0 ? parcel : text.left(line).trimmed(), text.mid(line + 1).trimmed()};
    bool digits = false;
    stand.parcel.toUInt(&digits);
    if (!digits || stand.number.isEmpty())
        ShowError(QStringLiteral("Skifte och beståndsnummer måste vara satta."));
    else
        InfogaAvd(stand);
}

void startGsydef() {
    const QString program = Paths::join(Paths::programFolder(), QStringLiteral("gsydef"));
    const QString file = Paths::fileExists(program) ? program : program + QStringLiteral(".exe");
    if (!Paths::fileExists(file) || !QProcess::startDetached(Paths::resolve(file), {}))
        ShowError(QStringLiteral("Programmet gsydef saknas i %1.").arg(Paths::programFolder()));
}

void addPropertyCommands() {
    mainHooks().insertStand = insertStand;
    mainHooks().deleteStand = [](bool quiet) { return TaBortAktuelltBestand(quiet); };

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
                     {CodeRegister::BIOTOP, "MenuBiotoper", "Bi&otoper..."}};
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
