// The commands that the forest map has beyond those of any map window.
#include "plan/mapwindow/forest/ForestCommands.h"

#include "common/records/Fast.h"
#include "maplib/store/MapStore.h"
#include "plan/data/property/Stands.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/edit/StandStep.h"
#include "plan/mapwindow/bridge/SkapaNyKarta.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "plan/mapwindow/forest/ArealBerakning.h"
#include "plan/mapwindow/forest/MapExport.h"
#include "plan/mapwindow/forest/Typsnitt.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "plan/mapwindow/gps/gpsimport.h"
#include "plan/mapwindow/gps/mArea.h"
#include "plan/mapwindow/gps/nmea.h"
#include "plan/mapwindow/theme/FrmTemaK.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/widgets/Application.h"

namespace {

using Mode = TViewFormSkog::ForestMode;

auto inMap(void (*work)(TViewFormSkog&)) {
    return [work] {
        if (TViewFormSkog* map = viewsko::window())
            work(*map);
    };
}
auto tick(bool (*test)(const TViewFormSkog&)) {
    return [test] { return viewsko::window() && test(*viewsko::window()); };
}
// What changes all stands' numbers or keys.
auto changing(void (*work)()) {
    return [work] {
        {
            const WaitCursor hourglass;
            work();
        }
        viewsko::window()->redraw();
        viewsko::window()->showChanged();
    };
}

bool propertyIsThere() {
    return viewsko::window() && viewsko::window()->plan();
}

// "Finns inte på kartan: 1/2, 1/7."
QString listed(const char* what, const QStringList& stands) {
    constexpr int named = 10;
    return stands.isEmpty() ? QString()
                            : QStringLiteral("%1: %2%3.")
                                  .arg(QString::fromUtf8(what), stands.mid(0, named).join(QStringLiteral(", ")),
                                       stands.size() > named ? QStringLiteral(" ...") : QString());
}

void updateStands(ArealBerakning::Mode mode) {
    TDataModule1& plan = viewsko::window()->plan()->data;
    const ArealBerakning::Outcome planned = ArealBerakning::UpdateFromMap(mode, plan, false);
    if (!planned.complete)
        return;
    const bool areas = mode == ArealBerakning::Mode::Areas;
    // Land that may count twice: of two stands that were joined on the map, and of copies that somebody has moved.
    QStringList remarks{listed("Finns inte på kartan, men räknas med sin areal", planned.missing),
                        listed("Har likadana ytor på flera platser, som alla räknas", planned.twins)};
    remarks.removeAll(QString());
    if (planned.changed > 0 &&
        messages().ask((QStringList{(areas ? QStringLiteral("%1 bestånd får den areal som de har på kartan. Vill du "
                                                            "uppdatera dem?")
                                           : QStringLiteral("%1 bestånd får de koordinater som de har på kartan. Vill "
                                                            "du uppdatera dem?"))
                                        .arg(planned.changed)} +
                        remarks)
                           .join(QStringLiteral("\n\n"))) != Answer::Yes)
        return;
    viewsko::window()->followFile(); // the question may have been open for long
    const ArealBerakning::Outcome outcome = ArealBerakning::UpdateFromMap(mode, plan);
    UppdateraAktivtAvdFonster();
    if (outcome.complete)
        viewsko::window()->setStatus(1, QStringLiteral("%1 bestånd ändrades.").arg(outcome.changed));
    if (planned.changed == 0 && !remarks.isEmpty()) // nothing has been asked
        ShowInfo(remarks.join(QStringLiteral("\n\n")));
}

void moveNumbers() {
    if (messages().confirm(QStringLiteral(
            "VARNING !\r\nDenna rutin flyttar samtliga beståndsnummer på\r\ndin karta en halv teckenstorlek "
            "åt nordost.\r\nDetta får bara göras EN GÅNG, men bör utföras\r\nefter uppgradering till "
            "version 2.4.\r\nOm du av misstag skulle utföra rutinen 2 gånger\r\nkan du alltid avsluta "
            "kartan UTAN ATT SPARA.")) &&
        messages().ask(QStringLiteral("Vill du verkligen flytta samtliga beståndsnummer\r\nen halv teckenstorlek  åt "
                                      "nordost?"),
                       Answer::No, true) == Answer::Yes)
        changing(StandNumbers::MoveHalfALetter)();
}

void chooseFont() {
    TfrmBestandsnummertypsnitt dialog(StandNumbers::CurrentFont());
    if (dialog.exec() != QDialog::Accepted)
        return;
    StandNumbers::SetFont(dialog.chosen());
    viewsko::window()->redraw();
    viewsko::window()->showChanged();
}

void addModes() {
    const QString menu = QStringLiteral("V&erktyg");
    MapCommands::add({.name = "Bestand",
                      .menu = menu,
                      .text = "Bestånd",
                      .run = inMap([](TViewFormSkog& map) { map.showStands(); }),
                      .checked = tick([](const TViewFormSkog& map) { return map.forestMode() == Mode::Stand; }),
                      .icon = "stand",
                      .separator = true,
                      .order = 200});
    MapCommands::add({.name = "Urval",
                      .menu = menu,
                      .text = "Urval",
                      .run = inMap([](TViewFormSkog& map) { map.showSelection(); }),
                      .checked = tick([](const TViewFormSkog& map) { return map.forestMode() == Mode::Selection; }),
                      .enabled = propertyIsThere,
                      .icon = "filter",
                      .order = 201});
}

void addSettings() {
    const QString menu = QStringLiteral("&Inställningar");
    MapCommands::add({.name = "Bestandsinforuta",
                      .menu = menu,
                      .text = "Beståndsinforuta av/på",
                      .run = inMap([](TViewFormSkog& map) { map.toggleInfoWindow(); }),
                      .checked = tick([](const TViewFormSkog& map) { return map.infoWindowOn(); }),
                      .separator = true,
                      .order = 500});
    MapCommands::add(
        {.name = "KopplaKarta",
         .menu = menu,
         .text = "Koppla karta mot register",
         .changesMap = true,
         .run = changing([] { StandNumbers::Relink(viewsko::window()->plan()->data.PropertyKeyHead()); }),
         .enabled =
             [] { return propertyIsThere() && viewsko::window()->plan()->data.TableFAST.row<Fast>().MULTIPLAN < 2; },
         .order = 501});
    MapCommands::add({.name = "StegaViaRegister",
                      .menu = menu,
                      .text = "Stega via beståndsregister",
                      .needsMap = false,
                      .run = [] { viewsko::setStepsThroughRegister(!viewsko::stepsThroughRegister()); },
                      .checked = viewsko::stepsThroughRegister,
                      .order = 502});
    MapCommands::add({.name = "TextBestandsnummer",
                      .menu = menu,
                      .text = "Textinställningar för beståndsnummer...",
                      .changesMap = true,
                      .run = chooseFont,
                      .order = 503});
    MapCommands::add({.name = "FlyttaBestandsnummer",
                      .menu = QStringLiteral("&Redigera"),
                      .text = "Flytta beståndsnummer...",
                      .changesMap = true,
                      .run = moveNumbers,
                      .separator = true,
                      .order = 900});
}

void addRegisterRows() {
    const QString menu = QStringLiteral("&Arkiv");
    MapCommands::add({.name = "UppdateraArealer",
                      .menu = menu,
                      .text = "Uppdatera arealer",
                      .run = [] { updateStands(ArealBerakning::Mode::Areas); },
                      .enabled = propertyIsThere,
                      .separator = true,
                      .order = 600});
    MapCommands::add({.name = "KoordinatsattBestand",
                      .menu = menu,
                      .text = "Koordinatsätt bestånd",
                      .run = [] { updateStands(ArealBerakning::Mode::Coordinates); },
                      .enabled = propertyIsThere,
                      .order = 601});
    MapCommands::add({.name = "AtgardaGronPlan",
                      .menu = menu,
                      .text = "Åtgärda SVS Grön Plan",
                      .changesMap = true,
                      .run = changing(StandNumbers::NumberGreenPlan),
                      .order = 602});
}

// The map program looks at the other sheets too.
bool sheetIsEmpty() {
    for (int type = 0; type < Codes::types; ++type)
        for (int code = 0; code < Codes::of(ObjectType(type)); ++code)
            if (mapStore().hasObjects(ObjectType(type), code))
                return false;
    return true;
}

void addMaking() {
    MapCommands::add({.name = "SkapaOmKarta",
                      .menu = QStringLiteral("&Arkiv"),
                      .text = "Skapa om kartan...",
                      .run = [] { SkapaNyKarta::makeAnew(viewsko::window()->property()); },
                      .enabled = sheetIsEmpty,
                      .order = 603});
}

void addThemes() {
    MapCommands::add({.name = "TemaKartor",
                      .menu = QStringLiteral("&Visa"),
                      .text = "Ägoslags- och åtgärds-kartor...",
                      .changesMap = true,
                      .run =
                          [] {
                              if (FrmTemaK::ShowThemeMapDialog(viewsko::window()->plan()->data))
                                  standMap().showFilledAreas();
                          },
                      .enabled = propertyIsThere,
                      .separator = true,
                      .order = 60});
}

void import(const QString& script) {
    if (rivysupport::RunImportScript(script, viewsko::window()->property()))
        viewsko::window()->setStatus(1, QStringLiteral("Importen är klar."));
}

void importGsd() {
    if (messages().confirm(QStringLiteral("Varning!\r\nBefintlig karta kommer att raderas!")))
        import(QStringLiteral("O_GSD_DATA_SHAPE.INS"));
}

void addImports() {
    const auto script = [](const char* name) { return [name] { import(QString::fromLatin1(name)); }; };
    const struct {
        const char *name, *text;
        bool direct;               // into the open map, not by the map program
        std::function<void()> run; // none: there is no such import
    } rows[] = {
        {"ImportNmea", "av NMEA-filer", true, [] { nmea::ShowNmeaImport(viewsko::window()); }},
        {"ImportMicroArea", "av microArea", true, mArea::ImportMicroArea},
        {"ImportPocketGIS", "av PocketGIS", false, script("O_PocketGIS.ins")},
        {"ImportMapinfo", "av Mapinfo", false, script("O_Mapinfo.ins")},
        {"ImportGPS", "av GPS", true, [] { gpsimport::ShowGpsImport(viewsko::window()); }},
        {"ImportPcskogLinjer", "av pcSKOG linjer", false, {}},
        {"ImportShapeLinjer", "av Shape linjer", false, script("O_SHAPE_LINES.ins")},
        {"ImportNyckelbiotoper", "av SVS Nyckelbiotoper och Naturvärden", false, script("O_SVS_NYCKELBIOTOP.INS")},
        {"ImportGSD", "av GSD data (shp)", false, importGsd}};
    int order = 120;
    for (const auto& [name, text, direct, run] : rows)
        MapCommands::add({.name = name,
                          .menu = QStringLiteral("&Arkiv/Import"),
                          .text = QString::fromUtf8(text),
                          .changesMap = direct,
                          .run = run,
                          .enabled = [there = bool(run)] { return there; },
                          .order = order++});
}

void addExports() {
    const QString menu = QStringLiteral("&Arkiv/Export");
    const struct {
        MapExport::Kind kind;
        const char *name, *text, *icon = "", *hint = "";
    } rows[] = {{MapExport::Shape, "ExportShape", "till ArcView Shape-format", "exportshape",
                 "Export till ArcView Shape-format"},
                {MapExport::Mapinfo, "ExportMapinfo", "till MapInfo MIF-format", "exportmap",
                 "Export till MapInfo och applikationer som använder Mapinfo"},
                {MapExport::Garmin, "ExportGarmin", "till Garmin, enbart skogsbruksplan"},
                {MapExport::GarminFriluft, "ExportGarminFriluft", "till Garmin, friluftskartan mfl"}};
    int order = 140;
    for (const auto& [kind, name, text, picture, hint] : rows)
        MapCommands::add({.name = name,
                          .menu = menu,
                          .text = QString::fromUtf8(text),
                          .run = [kind] { MapExport::ExportFromRIVY(kind, viewsko::window()->plan()->data); },
                          .enabled = [kind] { return propertyIsThere() && MapExport::canExport(kind); },
                          .icon = picture,
                          .hint = QString::fromUtf8(hint),
                          .order = order++});
}

} // namespace

void addForestRows() {
    ViewMain::setMaker([](QWidget* owner) { return new TViewFormSkog(owner); });
    const auto bytes = [](const std::optional<StandKey>& key) {
        return key ? std::optional(QByteArray(key->bytes(), StandKey::length)) : std::nullopt;
    };
    shownStandKey = [bytes] { return bytes(viewsko::shownStand()); };
    showStandOfKey = [](const QByteArray& key) { viewsko::showStand(StandKey::ofRecord(key)); };
    stepStandKey = [bytes](const QByteArray& key, int direction) {
        return bytes(viewsko::stepStand(StandKey::ofRecord(key), direction));
    };
    freeStandKey = [bytes](const QByteArray& key) { return bytes(viewsko::freeStand(StandKey::ofRecord(key))); };
    addModes();
    addSettings();
    addRegisterRows();
    addMaking();
    addThemes();
    addImports();
    addExports();
}
