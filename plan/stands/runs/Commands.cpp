// The main window's commands for a property as a whole.
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/StandRows.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/property/FastigOppna.h"
#include "plan/stands/property/FastighetEgenskaper.h"
#include "plan/stands/runs/Berek.h"
#include "plan/stands/runs/Omnumrering.h"
#include "plan/stands/runs/Projection.h"
#include "plan/stands/runs/Renumbering.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"

static void showProperty() {
    VisaFastighetsEgenskaper();
    if (TFormMdiFplAvd* window = AktuelltAvdFonster()) {
        window->propertyChanged();
        window->VisaStatusrad();
    }
}

static void projectPlan() {
    TActProjPara property = activeProject();
    const int year = VisaFramskrivning();
    if (year == 0)
        return;
    property.year = QString::number(year);
    TFormMdiFplAvd* window = AktuelltAvdFonster();
    if (!window || !window->parentWidget() || window->parentWidget()->close())
        MainForm()->openProperty(property);
}

static void renumber() {
    if (DataModule1().TableAVD.isFiltered())
        ShowError(QStringLiteral("Omnummrering är inte tillåten så länge urval är aktivt!"));
    else
        VisaOmnumrering();
}

static void createFromMap() {
    const QStringList keys = KartbestandUtanRegister(true, DataModule1());
    if (keys.isEmpty()) {
        ShowInfo(QStringLiteral("Alla bestånd i kartan finns i beståndsregistret."));
        return;
    }
    if (messages().ask(
            QStringLiteral("%1 bestånd i kartan saknas i beståndsregistret.\n\nVill du skapa dem?").arg(keys.size())) !=
        Answer::Yes)
        return;
    try { // with the map's own keys, or the areas would still be without a stand
        StandRows rows(DataModule1());
        for (const QString& key : keys)
            rows.store(rows.newStand(StandKey(key)));
        rows.commit();
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Inget bestånd har skapats.\n") + error.text());
    }
    UppdateraAktivtAvdFonster();
}

void addRunsCommands() {
    mainHooks().chooseProperty = StartOppnaFastighet;
    const QString menu = QStringLiteral("&Fastighet");
    using MainCommands::add, MainCommands::propertyIsOpen;
    add({.name = "MenuEgenskaper",
         .menu = menu,
         .text = "&Egenskaper...",
         .hint = "Fastighetens uppgifter och inställningar",
         .icon = "property",
         .toolbar = true,
         .order = 10,
         .run = showProperty,
         .enabled = propertyIsOpen});
    add({.name = "MenuBerakna",
         .menu = menu,
         .text = "&Beräkna...",
         .hint = "Beräkna fastigheten",
         .icon = "calculate",
         .shortcut = QKeySequence(Qt::Key_F9),
         .toolbar = true,
         .order = 20,
         .run = VisaBerakning,
         .enabled = propertyIsOpen});
    add({.name = "MenuFramskrivning",
         .menu = menu,
         .text = "&Framskrivning...",
         .hint = "Skriv fram planen till ett senare år",
         .icon = "calendar",
         .order = 30,
         .run = projectPlan,
         .enabled = propertyIsOpen});
    add({.name = "MenuOmnumrering",
         .menu = menu,
         .text = "&Omnumrering...",
         .hint = "Nya nummer på skiften och bestånd",
         .separator = true,
         .order = 40,
         .run = renumber,
         .enabled = propertyIsOpen});
    add({.name = "MenuSkapaFranKarta",
         .menu = menu,
         .text = "&Skapa bestånd från kartan...",
         .order = 50,
         .run = createFromMap,
         .enabled = [] { return propertyIsOpen() && standMap().hasMap(); }});
}
