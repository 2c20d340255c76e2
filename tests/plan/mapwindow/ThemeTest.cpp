// Themes on the sample property's map, without a window.
#include "common/MapAreaCodes.h"
#include "common/records/Avd.h"
#include "maplib/definitions/OpenMap.h"
#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/drawfile/FrmLegen.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/data/property/Stands.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/mapwindow/theme/FplDefTe.h"
#include "plan/mapwindow/theme/FrmTemaK.h"
#include "plan/stands/selection/SelectionFile.h"
#include "platform/base/LongRun.h"
#include "platform/base/Text.h"

#include <gtest/gtest.h>

#include "tests/plan/runs/Ekbacken.h"

namespace {

class Themes : public Ekbacken {
protected:
    void SetUp() override {
        Ekbacken::SetUp();
        map.emplace(MapPlace{home->path(), "Ekbacken", "0101"});
        ASSERT_EQ(map->error(), "");
        here.emplace(map->session());
    }
    void TearDown() override {
        here.reset();
        map.reset();
        Ekbacken::TearDown();
    }
    void theme(int theme) {
        FrmTemaK::CreateThemeMap({.theme = theme, .labelField = theme == FrmTemaK::Measure ? "ALDER" : ""}, plan());
        FrmTemaK::ShowLegend(FrmTemaK::LegendOf(theme), plan());
        picture(QString::number(theme));
    }
    // For looking at.
    static void picture(const QString& name) {
        const QString folder = qEnvironmentVariable("PICTURES");
        if (folder.isEmpty())
            return;
        const Box box = RivData::SheetsExtent();
        const int width = 1500;
        const double scale = double(box.x1 - box.x0) / width;
        Surface surface(width, int((box.y1 - box.y0) / scale));
        const DrawingScope keep;
        Grafikli::SetCanvas(&surface);
        Grafikli::SetViewReal(true, 0, 0, width - 1, surface.image().height() - 1, scale, box.x0, box.y0);
        Grafikli::SetSmooth(true);
        Uppritni::RedrawMap(true);
        surface.image().save(folder + "/theme" + name + ".png");
    }
    // Where stands are and what lies over them; the legend's own objects carry no attributes.
    static std::map<QByteArray, std::vector<int>> colours() {
        std::map<QByteArray, std::vector<int>> found;
        for (int code = 0; code < 200; ++code)
            for (const Area& area : mapStore().areas(code))
                found[area.attributes.empty() ? QByteArray() : area.attributes.front().bytes().toByteArray()].push_back(
                    code);
        return found;
    }
    template <class Test> StandKey standWhere(Test test) {
        RegisterWalk stands(plan().TableAVD);
        while (stands.next())
            if (test(stands.row<Avd>()))
                return StandKey::of(stands.row<Avd>());
        return {};
    }

    std::optional<OpenMap> map;
    std::optional<SessionScope> here;
};

} // namespace

TEST_F(Themes, EachTakesThePlaceOfTheOneBeforeAndLeavesNothing) {
    const int plain = MapAreaCodes::noPattern;
    theme(FrmTemaK::BlackAndWhite);
    const auto empty = colours();
    const auto texts = std::distance(mapStore().texts(0).begin(), mapStore().texts(0).end());
    RegisterWalk stands(plan().TableAVD);
    for (const int wanted : {FrmTemaK::LandUse, FrmTemaK::Measure, FrmTemaK::Budget}) {
        theme(wanted);
        EXPECT_FALSE(mapStore().lines(2).empty()) << "the legend's frame, theme " << wanted;
        const auto now = colours();
        stands.restart();
        while (stands.next()) {
            const Avd& stand = stands.row<Avd>();
            const int code = wanted == FrmTemaK::LandUse   ? stand.MAPAGOKOD
                             : wanted == FrmTemaK::Measure ? stand.MAPATGKOD
                                                           : FrmTemaK::BudgetColourCode(stand);
            const auto areas = now.find(QByteArray(StandKey::of(stand).bytes(), StandKey::length));
            if (areas != now.end() && StandKey::of(stand).layer() == 0) { // layers show as patterns
                EXPECT_EQ(areas->second.front(), code ? code : plain);
            }
        }
    }
    theme(FrmTemaK::BlackAndWhite);
    EXPECT_EQ(colours(), empty);
    EXPECT_EQ(std::distance(mapStore().texts(0).begin(), mapStore().texts(0).end()), texts);
    EXPECT_TRUE(mapStore().lines(1).empty() && mapStore().lines(2).empty());
    EXPECT_EQ(says.said(), QStringList());
}

TEST_F(Themes, ABudgetGoesByWhenTheMeasureIsDue) {
    Avd stand{};
    stand.MAPATGKOD = 154;
    EXPECT_EQ(FrmTemaK::BudgetColourCode(stand), MapAreaCodes::noPattern);
    stand.BUDGETATG[0] = true;
    for (const auto& [priority, code] : {std::pair(3, 155), {4, 154}, {7, 154}, {8, 153}}) {
        stand.PRI[0] = qint16(priority);
        EXPECT_EQ(FrmTemaK::BudgetColourCode(stand), code) << priority;
    }
}

TEST_F(Themes, LegendsWithoutAPlaceAreToldOfOnce) {
    for (const char* name : {"AGOSLAG.LEG", "ATGARD.LEG", "TEMA.LEG", "BUDGET.LEG"})
        Text::writeLines(home->filePath(QStringLiteral("Ekbacken/") + name), {"", "0 0 R2 5 5"});
    const auto told = [&](const char* what, const char* mends) {
        FrmTemaK::ShowLegend("ATGARD.LEG", plan());
        EXPECT_TRUE(says.last().startsWith(QStringLiteral("Info: Kartan färgas, men ") + what) &&
                    says.last().contains(QStringLiteral("\r\n\"Redigera\", \"Legender\", ") + mends))
            << says.last().toStdString();
    };
    told("utan legend.", "\"Peka ut utbredningen\"");
    EXPECT_EQ(says.said().size(), 1);
    Text::writeLines(home->filePath("Ekbacken/ATGARD.LEG"),
                     {"Placering=1452430;6346430;1452530;6346330", "0 0 R2 5 5", "0 5 R2 5 20"});
    told("hela legenden får inte plats.", "\"Anpassa bredd / höjd\"");
}

TEST_F(Themes, TextsOfTheMapTellOfTheProperty) {
    plan().TableFAST.edit();
    plan().TableFAST.field(u"INDELARE").setText(u"Åsa Ö");
    plan().TableFAST.post();
    FrmTemaK::FillLegendTexts(plan());
    QStringList texts;
    for (const TextGroup& group : mapStore().texts(6))
        texts += group.placements.front().text;
    EXPECT_TRUE(texts.contains("Åsa Ö") && texts.contains("Jönköpings län") && texts.contains("2024-06-03"))
        << texts.join('|').toStdString();
}

TEST_F(Themes, OfOnesOwnColourWhatSelectionsChoose) {
    SparaUrvalsfil(urvalsSokvag("Stora", plan()), {"Stora", 92, "(Areal > 5)", {}});
    SparaUrvalsfil(urvalsSokvag("Gamla", plan()), {"Gamla", 93, "(Ålder > 80)", {}});
    const std::vector<FplDefTe::Row> rows{
        {"Stora", "(Areal > 5)", "Stora bestånd", 92}, {"Gamla", "", "Gamla", 93}, {"Saknas", "", "Finns inte", 94}};
    theme(FrmTemaK::LandUse);
    LongRun run("");
    QStringList wrong;
    EXPECT_TRUE(FplDefTe::colourStands(rows, plan(), run, &wrong));
    EXPECT_EQ(wrong, QStringList{"Saknas"});
    EXPECT_EQ(FplDefTe::WriteThemeLegend(rows, 2, home->filePath("Ekbacken/TEMA.LEG")), "");
    FrmTemaK::ShowLegend("TEMA.LEG", plan());
    picture("Own");
    EXPECT_EQ(says.said(), QStringList());

    const auto areas = colours();
    const auto codeOf = [&](const StandKey& key) {
        return areas.at(QByteArray(key.bytes(), StandKey::length)).front();
    };
    EXPECT_EQ(codeOf(standWhere([](const Avd& s) { return s.AREAL > 5 && s.ALDER <= 80 && s.ALDER > 0; })), 92);
    EXPECT_EQ(codeOf(standWhere([](const Avd& s) { return s.AREAL > 5 && s.ALDER > 80; })), 93);
    EXPECT_EQ(codeOf(standWhere([](const Avd& s) { return s.AREAL < 4 && s.ALDER < 60; })), MapAreaCodes::noPattern);

    const QStringList legend = Text::readLines(home->filePath("Ekbacken/TEMA.LEG")).lines;
    EXPECT_TRUE(legend[0].startsWith("Placering="));
    EXPECT_EQ(legend.mid(1, 4), (QStringList{"3 5 T0F 3.5 Temakarta", "3 14 T0 2.0 Stora bestånd", "45 10 Y92 8.3 5.3",
                                             "45 10 R1 8.3 5.3"}));
    EXPECT_EQ(legend.last(), "0 0 R2 55.3 32.0");
}

TEST(ThemeRows, KeepConditionsWithSemicolons) {
    const FplDefTe::Row row{"Gallring", "(Namn = \"a ; b\")", "Gallra nu", 92};
    const auto back = FplDefTe::rowOf(FplDefTe::lineOf(row));
    EXPECT_EQ(back.condition, row.condition);
    EXPECT_EQ(back.title, row.title);
    EXPECT_EQ(back.areaCode, 92);
    EXPECT_FALSE(FplDefTe::rowOf("Gallring ;  ; Titel ; ").areaCode);
}
