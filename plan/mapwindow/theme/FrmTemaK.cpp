#include "plan/mapwindow/theme/FrmTemaK.h"

#include "common/records/Avd.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "maplib/drawfile/FrmLegen.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/Stands.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

namespace FrmTemaK {

namespace {

constexpr int areaCodes = 200;
constexpr int letters = 4;

// A copy of the stand's areas lies over its colour, under a key of its own so that the next theme finds and removes it.
void AddExtraArea(StandColours& map, const StandKey& stand, int pattern, int layer) {
    if (pattern > 1 && pattern < areaCodes && pattern != StandAreaWalk::StandardYtkod())
        map.copy(stand.main(), stand.with(StandKey::AVDSKIKT, QString::number(layer)), pattern);
}

void colour(StandColours& map, const Avd& stand, const QString& label, const Wanted& wanted) {
    enum ExtraLayer { care = 8, nobleBroadleaves = 9 }; // layers that no stand has
    const StandKey key = StandKey::of(stand);
    if (const int code = ThemeColourCode(wanted.theme, stand); code >= 0 && code < areaCodes)
        map.colour(key, code);
    map.label(key, label);

    const int layer = key.layer();
    const bool understorey = layer == 1 || layer == 2;
    // A deviating part has no area of its own, and what holds for it does not hold for the whole stand.
    if (understorey ? wanted.layers : layer == 0 && wanted.patterns)
        AddExtraArea(map, key, stand.MAPRASTERKOD, understorey ? layer : care);
    if (layer == 0 && wanted.patterns)
        AddExtraArea(map, key, stand.Adellovskogsraster, nobleBroadleaves);
}

} // namespace

int BudgetColourCode(const Avd& stand) {
    const int plain = StandAreaWalk::StandardYtkod();
    if (!stand.BUDGETATG[0] || stand.MAPATGKOD == plain || stand.MAPATGKOD == 0)
        return plain;
    const int priority = stand.PRI[0];
    return stand.MAPATGKOD + (priority < 4 ? 1 : priority < 8 ? 0 : -1);
}

int ThemeColourCode(int theme, const Avd& stand) {
    const int code = theme == LandUse   ? stand.MAPAGOKOD
                     : theme == Measure ? stand.MAPATGKOD
                     : theme == Budget  ? BudgetColourCode(stand)
                                        : 0;
    return code != 0 ? code : StandAreaWalk::StandardYtkod();
}

bool CreateThemeMap(const Wanted& wanted, TDataModule1& plan) {
    StandAreaWalk::ResetThemeAreas();
    const Field* label = wanted.labelField.isEmpty() ? nullptr : plan.TableAVD.findField(wanted.labelField);
    LongRun run(QStringLiteral("Skapar temakarta..."), plan.AvdAntal());
    RegisterWalk stands(plan.TableAVD);
    std::vector<std::pair<Avd, QString>> read; // the map changes afterwards: a receiver may draw in it meanwhile
    bool whole = true;
    try {
        while (whole && stands.next()) {
            const Avd& stand = stands.row<Avd>();
            run.setText(StandKey::of(stand).text().simplified());
            const bool labelled = label && stand.LANDUSEGRUPP == 0;
            read.emplace_back(stand,
                              labelled ? label->displayText(stands.record()).trimmed().left(letters) : QString());
            whole = run.step();
        }
    } catch (...) {
        ShowInfo(QStringLiteral("Tryck på [OK] när du har identifierat beståndet"));
        throw;
    }
    StandColours map;
    for (const auto& [stand, letters] : read)
        colour(map, stand, letters, wanted);
    map.commit();
    return whole;
}

void FillLegendTexts(TDataModule1& plan) {
    const Fast& property = plan.TableFAST.row<Fast>();
    const auto fill = [](const char* macro, const char* caption, const QString& value) {
        FrmLegen::ReplaceTextMacro(QString::fromUtf8(macro), QString::fromUtf8(caption), value);
    };
    fill("%Fastighetsbeteckning%", "", property.FASTIGHETSBETECKNIN.text().trimmed());
    fill("%Indelare%", "Indelare", property.INDELARE.text().trimmed());
    fill("%År%", "   År:", property.INDELDATE.date().toString(QStringLiteral("yyyy")));
    fill("%Ajourhållare%", "Ajourhållare", property.AJOURHALLARE.text().trimmed());
    fill("%Ajourdatum%", "Ajourdatum", property.AJOURDATUM.date().toString(QStringLiteral("yyyy-MM-dd")));
    const QVariant county =
        plan.TableCOUNTY.isOpen()
            ? plan.TableCOUNTY.lookup(QStringLiteral("COUNTYKOD"), int(property.LANKOD), QStringLiteral("COUNTY"))
            : QVariant();
    if (!county.isValid())
        return;
    fill("%Län%", "   Län:", county.toString().trimmed());
    fill("%Kommun%", "Kommun:", property.KOMMUNNAMN.text().trimmed());
    fill("%Socken%", "Socken:", property.SOCKENNAMN.text().trimmed());
}

QString LegendOf(int theme) {
    return theme == LandUse   ? QStringLiteral("AGOSLAG.LEG")
           : theme == Measure ? QStringLiteral("ATGARD.LEG")
           : theme == Budget  ? QStringLiteral("BUDGET.LEG")
                              : QString();
}

void ShowLegend(const QString& name, TDataModule1& plan) {
    // One that has no place in the map has left nothing there.
    for (const char* legend : {"AGOSLAG.LEG", "ATGARD.LEG", "TEMA.LEG", "BUDGET.LEG"})
        FrmLegen::ReadDrawingFile(FastighetsFil(QString::fromLatin1(legend), plan.project()), FrmLegen::Run::Clear);
    const QString file = FastighetsFil(name, plan.project());
    if (name.isEmpty() || !Paths::fileExists(file))
        return;
    const FrmLegen::Drawn legend = FrmLegen::ReadDrawingFile(file, FrmLegen::Run::ClearAndCreate);
    const bool placed = FrmLegen::ReadPlacement(file).has_value();
    if (legend.error.isEmpty())
        return;
    if (placed && !legend.outside)
        return ShowError(legend.error);
    ShowInfo(QStringLiteral("Kartan färgas, men %1.\r\n\r\n%2\r\n\"Redigera\", \"Legender\", %3")
                 .arg(placed ? QStringLiteral("hela legenden får inte plats") : QStringLiteral("utan legend"),
                      legend.error,
                      placed ? QStringLiteral("\"Anpassa bredd / höjd\" ger den så mycket plats som den behöver.")
                             : QStringLiteral("\"Peka ut utbredningen\" ger den en plats i kartan.")));
}

} // namespace FrmTemaK
