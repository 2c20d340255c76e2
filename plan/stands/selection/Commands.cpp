// The main window's commands for selections.
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/stands/adjust/JusteraVarden.h"
#include "plan/stands/selection/FormFilter.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"

static void filterOnOff() {
    if (!mayLeaveCurrentStand())
        return;
    if (!switchSelection(!DataModule1().TableAVD.isFiltered(), DataModule1()))
        ShowInfo(QStringLiteral("Hittade inga poster som uppfyller villkoren."));
    UppdateraAktivtAvdFonster();
    if (TFormMdiFplAvd* window = AktuelltAvdFonster())
        window->VisaStatusrad();
}

void addSelectionCommands() {
    mainHooks().beforePrint = [] { ByggPrFilter(shownStands(DataModule1()), DataModule1()); };

    using MainCommands::add, MainCommands::propertyIsOpen;
    const QString menu = QStringLiteral("&Urval");
    add({.name = "mnuFilterNytt",
         .menu = menu,
         .text = "Skapa &nytt filter...",
         .hint = "Välj bestånd med ett villkor eller ett och ett",
         .icon = "filternew",
         .shortcut = QKeySequence(Qt::CTRL | Qt::Key_F),
         .toolbar = true,
         .order = 10,
         .run = [] { FormFilter().visa(); },
         .enabled = propertyIsOpen});
    add({.name = "mnuFilterOnOff",
         .menu = menu,
         .text = "&Filter",
         .hint = "Visa bara de valda bestånden",
         .icon = "filter",
         .shortcut = QKeySequence(Qt::Key_F7),
         .toolbar = true,
         .order = 20,
         .run = filterOnOff,
         .enabled = [] { return propertyIsOpen() && hasSelection(DataModule1()); },
         .checked = [] { return propertyIsOpen() && DataModule1().TableAVD.isFiltered(); }});
    add({.name = "mnuJusteraVarden",
         .menu = menu,
         .text = "&Justera värden...",
         .hint = "Ge ett fält ett nytt värde i alla eller valda bestånd",
         .separator = true,
         .order = 30,
         .run =
             [] {
                 if (mayLeaveCurrentStand()) // it steps through the stands
                     VisaJusteraVarden();
             },
         .enabled = propertyIsOpen});
    add({.name = "mnuTaBortFlera",
         .menu = QStringLiteral("&Bestånd"),
         .text = "Ta bort fle&ra bestånd...",
         .order = 22,
         .run = [] { FormFilter().visaTaBort(); },
         .enabled = propertyIsOpen});
}
