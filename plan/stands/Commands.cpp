// What the stand windows add to the main window. Each subject has its own block.
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/catalogue/ActiveFields.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/widgets/TableNavigator.h"
#include "platform/widgets/WindowHost.h"

#include <QCoreApplication>

static void addStandWindow() {
    MainHooks& hooks = mainHooks();
    hooks.createStandWindow = [] { return TFormMdiFplAvd::open(); };
    hooks.insertStand = [] {
        if (TFormMdiFplAvd* window = AktuelltAvdFonster())
            window->beginNewStand();
    };
    hooks.deleteStand = [](bool quiet) {
        // A toolbar takes no focus from the number.
        if (TFormMdiFplAvd* window = AktuelltAvdFonster(); window && !quiet && !window->showTyped())
            return false;
        return TaBortAktuelltBestand(quiet, DataModule1());
    };
    hooks.undoStand = [] {
        if (TFormMdiFplAvd* window = AktuelltAvdFonster())
            window->undo();
    };
    hooks.mendFirst = [] { return AktuelltAvdFonster() && AktuelltAvdFonster()->mendFirst(); };
    hooks.stepByNumber = [](int direction) {
        return AktuelltAvdFonster() && AktuelltAvdFonster()->stepByNumber(direction);
    };

    const QString menu = QStringLiteral("&Bestånd");
    const auto inWindow = [](auto work) {
        return [work] {
            if (TFormMdiFplAvd* window = AktuelltAvdFonster())
                work(*window);
        };
    };
    using MainCommands::add, MainCommands::propertyIsOpen;
    add({.name = "MenuNyttBestand",
         .menu = menu,
         .text = "Nytt &bestånd",
         .hint = "Lägg till ett bestånd",
         .icon = "insert",
         .shortcut = QKeySequence(Qt::CTRL | Qt::Key_N),
         .separator = true,
         .order = 20,
         .run = inWindow([](TFormMdiFplAvd& window) { window.beginNewStand(); }),
         .enabled = propertyIsOpen});
    add({.name = "MenuTaBortBestand",
         .menu = menu,
         .text = "&Ta bort beståndet...",
         .icon = "delete",
         .order = 21,
         .run = [] { MainForm()->DBNavigator->press(TableNavigator::Delete); },
         .enabled = propertyIsOpen});
    add({.name = "MenuSpara",
         .menu = menu,
         .text = "&Uppdatera bestånd",
         .hint = "Spara ändringar till databas",
         .icon = "save",
         .shortcut = QKeySequence(Qt::Key_F2),
         .separator = true,
         .order = 30,
         .run = inWindow([](TFormMdiFplAvd& window) { window.MenuSparaClick(); }),
         .enabled = propertyIsOpen});
    add({.name = "MenuAngra",
         .menu = menu,
         .text = "Ån&gra",
         .hint = "Beståndet som det var när det visades",
         .icon = "undo",
         .shortcut = QKeySequence(QKeySequence::Undo),
         .order = 30,
         .run = inWindow([](TFormMdiFplAvd& window) { window.undo(); }),
         .enabled = propertyIsOpen});
    add({.name = "MenuListaFormular",
         .menu = menu,
         .text = "Välj &lista/formulär",
         .hint = "växla mellan formulär och tabell",
         .icon = "table",
         .shortcut = QKeySequence(Qt::Key_F6),
         .order = 31,
         .run = inWindow([](TFormMdiFplAvd& window) { window.MenuListaFormularClick(); }),
         .enabled = propertyIsOpen});
    add({.name = "MenuDumpaFonster",
         .menu = menu,
         .text = "&Dumpa fönster till skrivaren",
         .icon = "print",
         .shortcut = QKeySequence(Qt::CTRL | Qt::Key_P),
         .order = 32,
         .run = inWindow([](TFormMdiFplAvd& window) { PrintForm(&window); }),
         .enabled = propertyIsOpen});
    add({.name = "MenuMaximera",
         .menu = QStringLiteral("&Fönster"),
         .text = "&Maximera programmet",
         .shortcut = QKeySequence(Qt::Key_F11),
         .order = 30,
         .run = [] {
             if (MainForm()->windowState() == Qt::WindowNoState)
                 MainForm()->showMaximized();
             else
                 MainForm()->showNormal();
         }});
    add({.name = "MenuInstallningar",
         .menu = QStringLiteral("&Verktyg"),
         .text = "&Inställningar...",
         .icon = "settings",
         .order = 900,
         .run = [] { VisaInstallningar(); }});
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, [] { SparaInstallningar(); });
}

static void addFieldCatalogue() {
    MainCommands::add({.name = "MenuAktivaFalt",
                       .menu = QStringLiteral("&Verktyg"),
                       .text = "&Aktiva fält...",
                       .hint = "Vilka fält tabellen, formuläret och filtret visar, och vad de heter",
                       .icon = "table",
                       .order = 890,
                       .run =
                           [] {
                               if (TFormMdiFplAvd* window = AktuelltAvdFonster())
                                   VisaAktivaFalt(*window);
                           },
                       .enabled = MainCommands::propertyIsOpen});
}

void addRunsCommands();

void addSelectionCommands(); // selection/Commands.cpp

void add_stands_commands() {
    addStandWindow();
    addSelectionCommands();
    addFieldCatalogue();
    addRunsCommands();
}
