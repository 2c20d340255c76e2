// The main window's commands for a property as a whole.
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/MapKeys.h"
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
#include "platform/registers/RegisterWalk.h"

#include <algorithm>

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

// The stand that a new property came with, while nobody has written in it or drawn it.
static std::optional<StandKey> emptyFirst(const TDataModule1& plan) {
    std::vector<StandMap::Area> areas;
    if (!isFirstUntouched(plan) || !standMap().standAreas(areas))
        return std::nullopt;
    RegisterWalk stands(plan.TableAVD);
    stands.next();
    const StandKey first = StandKey::ofRecord(stands.record());
    const auto isIts = [&](const StandMap::Area& area) { return StandKey(area.key) == first; };
    return std::ranges::any_of(areas, isIts) ? std::nullopt : std::optional(first);
}

// Where areas without a number go: to the parcel that is shown. A new property's stand 0/1 has none yet.
static QString parcelOfNew(const TDataModule1& plan, bool areFirst) {
    const QString shown = StandKey::of(plan.TableAVD.row<Avd>()).part(StandKey::SKIFTE);
    return shown.isEmpty() || (areFirst && shown == u'0') ? QStringLiteral("1") : shown;
}

// Numbers that no stand of the parcel has, neither in the register nor on the map.
static std::function<StandKey()> freeNumbers(TDataModule1& plan, const QStringList& onMap, bool areFirst) {
    StandKey key(plan.PropertyKeyHead());
    key.set(StandKey::SKIFTE, parcelOfNew(plan, areFirst))
        .set(StandKey::AVDDEL, u"0")
        .set(StandKey::AVDSKIKT, u"0")
        .set(StandKey::TRAKT, u"0")
        .set(StandKey::KOD, u"0");
    int last = lastNumberOf(key.part(StandKey::SKIFTE), plan);
    for (const QString& text : onMap)
        if (const StandKey other(text); other.part(StandKey::SKIFTE) == key.part(StandKey::SKIFTE))
            last = std::max(last, other.number(StandKey::AVDNR));
    return [key, last]() mutable { return key.set(StandKey::AVDNR, QString::number(++last)); };
}

static void createFromMap() {
    TDataModule1& plan = DataModule1();
    const QString head = plan.PropertyKeyHead();
    try {
        QStringList keys = KartbestandUtanRegister(true, plan);
        const int loose = MapKeys::looseAreas(plan.project(), head);
        const auto own =
            std::count_if(keys.begin(), keys.end(), [&](const QString& key) { return key.startsWith(head); });
        // A stand may go on from one sheet to the next, so only who draws can say which areas there are one stand.
        QString others = MapKeys::looseElsewhere(plan.project(), head).join(QStringLiteral(", "));
        if (!others.isEmpty())
            others = QStringLiteral("\n\nPå delblad %1 finns ytor utan beståndsnummer. De får sina nummer i kartan, i "
                                    "fönstret Attribut.")
                         .arg(others);
        if (own + loose == 0) {
            ShowInfo((others.isEmpty() ? QStringLiteral("Alla bestånd i kartan finns i beståndsregistret.")
                                       : QStringLiteral("Alla bestånd på delblad 0101 finns i beståndsregistret.")) +
                     others);
            return;
        }
        const auto empty = emptyFirst(plan);
        QString parcel;
        if (loose > 0)
            parcel = QStringLiteral("\nDe som inte har något nummer kommer i skifte %1.")
                         .arg(parcelOfNew(plan, empty.has_value()));
        if (messages().ask(QStringLiteral("%1 bestånd i kartan saknas i beståndsregistret.%2\n\nVill du skapa dem?")
                               .arg(QString::number(own + loose), parcel)) != Answer::Yes)
            return;
        standMap().areasGetStands();
        if (loose > 0) {
            MapKeys::tieLooseAreas(plan.project(), head, freeNumbers(plan, keys, empty.has_value()),
                                   standMap().plainAreaCode());
            keys = KartbestandUtanRegister(true, plan);
        }
        StandRows rows(plan); // with the map's keys, or the areas would still be without a stand
        if (empty && isFirstUntouched(plan) && !rows.hasNotes(*empty)) // also what was just being written
            rows.remove(*empty);
        for (const QString& key : std::as_const(keys))
            rows.store(rows.newStand(StandKey(key)));
        rows.commit();
        UppdateraAktivtAvdFonster();
        ShowInfo(QStringLiteral("%1 bestånd har skapats, med 1 ha var. Sina arealer får de i kartfönstret, med "
                                "\"Uppdatera arealer\" i menyn Arkiv.")
                     .arg(keys.size()) +
                 others);
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Inget bestånd har skapats.\n") + error.text());
        UppdateraAktivtAvdFonster();
    }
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
