// The main window's own commands.
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/PropertyCommands.h"
#include "plan/data/Version.h"
#include "platform/base/Messages.h"
#include "platform/widgets/MdiWindows.h"
#include "platform/widgets/TableNavigator.h"

#include <QMdiArea>

static QMdiArea* area() {
    return MainForm()->findChild<QMdiArea*>();
}

static void go(bool last) {
    if (MainForm()->mayMove())
        MainForm()->DBNavigator->press(last ? TableNavigator::Last : TableNavigator::First);
}

void add_data_commands() {
    using namespace MainCommands;
    addPropertyCommands();
    const QString file = QStringLiteral("&Arkiv"), stand = QStringLiteral("&Bestånd"),
                  window = QStringLiteral("&Fönster"), help = QStringLiteral("&Hjälp");
    const auto anyWindow = [] { return !area()->subWindowList().isEmpty(); };
    add({.name = "MenuOppna",
         .menu = file,
         .text = "&Öppna fastighet...",
         .icon = "open",
         .shortcut = QKeySequence(Qt::CTRL | Qt::Key_O),
         .toolbar = true,
         .order = 10,
         .run = [] { MainForm()->MenuOppnaClick(); },
         .enabled = [] { return bool(mainHooks().chooseProperty); }});
    add({.name = "MenuStangAlla",
         .menu = file,
         .text = "S&täng alla fönster",
         .order = 20,
         .run = [] { MainForm()->StangaAlla(); },
         .enabled = anyWindow});
    add({.name = "MenuRapporter",
         .menu = file,
         .text = "Skriv ut &rapporter...",
         .icon = "print",
         .shortcut = QKeySequence(Qt::CTRL | Qt::Key_R),
         .toolbar = true,
         .separator = true,
         .order = 700,
         .run = [] { MainForm()->printReports(); },
         .enabled = [] { return propertyIsOpen() && MainForm()->canPrintReports(); }});
    add({.name = "MenuAnalys",
         .menu = file,
         .text = "Ana&lys...",
         .hint = "Diagram och tabeller över beräkningen",
         .icon = "chart",
         .toolbar = true,
         .order = 710,
         .run = [] { MainForm()->showAnalysis(); },
         .enabled = [] { return propertyIsOpen() && MainForm()->canAnalyse(); }});
    add({.name = "MenuAvsluta",
         .menu = file,
         .text = "&Avsluta",
         .icon = "exit",
         .shortcut = QKeySequence(Qt::ALT | Qt::Key_F4),
         .separator = true,
         .order = 1000,
         .run = [] { MainForm()->close(); }});

    add({.name = "MenuForsta",
         .menu = stand,
         .text = "&Första beståndet",
         .icon = "first",
         .shortcut = QKeySequence(Qt::CTRL | Qt::Key_PageUp),
         .order = 10,
         .run = [] { go(false); },
         .enabled = propertyIsOpen});
    add({.name = "MenuForegaende",
         .menu = stand,
         .text = "F&öregående bestånd",
         .icon = "prior",
         .shortcut = QKeySequence(Qt::Key_PageUp),
         .order = 11,
         .run = [] { MainForm()->step(-1); },
         .enabled = propertyIsOpen});
    add({.name = "MenuNasta",
         .menu = stand,
         .text = "&Nästa bestånd",
         .icon = "next",
         .shortcut = QKeySequence(Qt::Key_PageDown),
         .order = 12,
         .run = [] { MainForm()->step(1); },
         .enabled = propertyIsOpen});
    add({.name = "MenuSista",
         .menu = stand,
         .text = "&Sista beståndet",
         .icon = "last",
         .shortcut = QKeySequence(Qt::CTRL | Qt::Key_PageDown),
         .order = 13,
         .run = [] { go(true); },
         .enabled = propertyIsOpen});

    add({.name = "MenuOverlappande",
         .menu = window,
         .text = "&Överlappande",
         .order = 10,
         .run = [] { MainForm()->windows().cascade(); },
         .enabled = anyWindow});
    add({.name = "MenuSidaVidSida",
         .menu = window,
         .text = "&Sida vid sida",
         .order = 20,
         .run = [] { area()->tileSubWindows(); },
         .enabled = anyWindow});
    add({.name = "MenuOm", .menu = help, .text = "&Om Gransyn", .icon = "help", .order = 1000, .run = [] {
             messages().info(QStringLiteral("%1 %2\n\nSkogsbruksplaner: bestånd, karta, beräkning och värdering.")
                                 .arg(GetVersionInfo().product, GetVersionInfo().text()),
                             QStringLiteral("Om Gransyn"));
         }});
}
