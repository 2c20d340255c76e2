#include "plan/exchange/text/TextExport.h"
#include "common/records/Avd.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Text.h"
#include "platform/registers/Db3.h"

#include <gtest/gtest.h>

#include "tests/plan/runs/Ekbacken.h"

namespace {

class TextExportTest : public Ekbacken {
protected:
    void SetUp() override {
        Ekbacken::SetUp();
        choose({{"AVDNR", "Bestånd"}, {"AREAL", "Areal, ha"}, {"TSLKOD1", "Träd"}});
        plan().TableAVD.first();
        number = plan().TableAVD.row<Avd>().AVDNR.text().trimmed();
    }
    void choose(const std::vector<std::pair<const char*, const char*>>& wanted) {
        std::vector<CatalogueField> fields;
        for (const auto& [field, name] : wanted)
            fields.push_back({QString::fromUtf8(field), QString::fromUtf8(name), true, true, true, false, true});
        ASSERT_TRUE(writeFieldCatalogue(AktivaFaltFil(plan().project()), fields));
    }
    QString path(const char* name) const { return home->filePath(QString::fromUtf8(name)); }
    LongRun run{QStringLiteral("Export")};
    QString number;
};

} // namespace

TEST_F(TextExportTest, StandsBecomeLinesOfText) {
    const StandColumns columns = StandColumns::chosen(plan(), false);
    const auto lines = [&](const TextFormat& format, bool titles) {
        EXPECT_TRUE(TextExport::writeText(path("ut.txt"), columns, format, titles, plan(), run).complete);
        return Text::readLines(path("ut.txt"), format.oem ? Text::CodePage::Oem850 : Text::CodePage::Ansi1252).lines;
    };
    const QStringList text = lines({}, true);
    ASSERT_EQ(text.size(), plan().AvdAntal() + 1);
    EXPECT_EQ(text[0], QStringLiteral("\"Bestånd\";\"Areal, ha\";\"Träd\""));
    EXPECT_TRUE(text[1].startsWith(u'"' + number + QStringLiteral("\";"))) << text[1].toStdString();
    EXPECT_FALSE(text[1].section(u';', 1, 1).contains(u','));
    EXPECT_TRUE(text[1].endsWith(u'"')); // a species by its name
    const QStringList codes = lines({u',', QChar(), "\n", true, true}, false);
    EXPECT_EQ(codes.size(), plan().AvdAntal());
    EXPECT_GT(codes[0].section(u',', 2).toInt(), 0) << codes[0].toStdString();
}

TEST_F(TextExportTest, NoTextBreaksItsRow) {
    const QString text = QStringLiteral("\"Ek\"; 'bok'\r\noch al");
    const std::pair<QChar, const char*> cases[] = {
        {u'"', "\"'Ek'; 'bok'  och al\""}, {u'\'', "'\"Ek\"; \"bok\"  och al'"}, {QChar(), "\"Ek\"  'bok'  och al"}};
    for (const auto& [mark, row] : cases)
        EXPECT_EQ(StandColumns::quoted(text, {u';', mark}), row);
}

TEST_F(TextExportTest, WithoutChosenFieldsThereAreNoColumns) {
    ASSERT_TRUE(writeFieldCatalogue(AktivaFaltFil(plan().project()), {}));
    EXPECT_TRUE(StandColumns::chosen(plan(), false).all().empty());
    ASSERT_TRUE(Text::writeLines(path("namn.fields"), {"AREAL=Yta", "SAKNAS=Nej"}));
    const StandColumns mapped = StandColumns::mapped(plan(), path("namn.fields"));
    EXPECT_EQ(mapped.all().size(), 1u);
    EXPECT_EQ(mapped.unknown(), QStringList("SAKNAS"));
}

TEST_F(TextExportTest, AShapefilesTableGetsTheStandsColumns) {
    choose({{"AVDNR", ""}, {"AREAL", ""}, {"ArealProduktiv", ""}, {"NOT", ""}});
    const QString table = path("Ytor.dbf");
    ASSERT_TRUE(
        RDb3File::create(table, {QStringLiteral("KEY,C,64,0"), QStringLiteral("KOD,N,5,0")}, {.language = 0x57}));
    {
        RDb3File areas;
        ASSERT_TRUE(areas.open(table));
        for (const QString& key : {HelaNyckel(plan()), QStringLiteral("Lomsjön")}) {
            ASSERT_TRUE(areas.append());
            areas.setText(QStringLiteral("KEY"), key);
            areas.setInteger(QStringLiteral("KOD"), 101);
        }
    }
    plan().TableAVD.edit();
    plan().TableAVD.editRow<Avd>().AREAL = 0.24f; // shown with one decimal
    plan().TableAVD.editRow<Avd>().NOT.set(u"Blött; kör på tjäle");
    plan().TableAVD.post();
    const auto outcome =
        TextExport::addToDbf(table, StandColumns::chosen(plan(), false), {.numbers = true}, plan(), run);
    EXPECT_EQ(outcome.missing.size(), 1);
    RDb3File areas;
    ASSERT_TRUE(areas.open(table, true));
    ASSERT_TRUE(areas.goTo(0));
    EXPECT_EQ(areas.language(), 0x57);
    EXPECT_EQ(areas.text(QStringLiteral("AVDNR")), number);
    for (const char* area : {"AREAL", "AREALPRODU"}) // stored, and calculated from it
        EXPECT_NEAR(areas.value(QString::fromLatin1(area)).toDouble(), 0.24, 0.001) << area;
    EXPECT_EQ(areas.text(QStringLiteral("NOT")), QStringLiteral("Blött; kör på tjäle"));
    EXPECT_EQ(areas.integer(QStringLiteral("KOD")), 101);
    ASSERT_TRUE(areas.goTo(1));
    EXPECT_EQ(areas.text(QStringLiteral("AVDNR")), QString());
    EXPECT_TRUE(Files::readAll(path("Ytor.bak")));
}

TEST_F(TextExportTest, MapInfosTableIsWrittenAnew) {
    const StandKey key(HelaNyckel(plan()));
    const QString parts =
        QStringList{key.part(StandKey::SKIFTE), number, key.part(StandKey::AVDDEL), key.part(StandKey::AVDSKIKT)}.join(
            QStringLiteral("\",\""));
    ASSERT_TRUE(Text::writeLines(path("avd.mif"), {"Version 300", "Delimiter \",\"", "Columns 4", "  A Char(6)",
                                                   "  B Char(14)", "  C Char(2)", "  D Char(2)", "Data", "Region 1"}));
    ASSERT_TRUE(Text::writeLines(path("avd.mid"), {u'"' + parts + u'"', "\"99\",\"1\",\"0\",\"0\""}));
    const auto outcome =
        TextExport::addToMid(path("avd.mid"), StandColumns::chosen(plan(), false), false, {}, plan(), run);
    EXPECT_EQ(outcome.missing, QStringList("\"99\",\"1\",\"0\",\"0\""));
    const QStringList head = Text::readLines(path("avd.mif")).lines, rows = Text::readLines(path("avd.mid")).lines;
    EXPECT_EQ(head[2], QStringLiteral("Columns 8")); // number is there already
    EXPECT_EQ(head.mid(head.size() - 2), (QStringList{"Data", "Region 1"}));
    EXPECT_EQ(head.size(), 3 + 8 + 2);
    EXPECT_TRUE(rows[0].startsWith(u'"' + parts + QStringLiteral("\","))) << rows[0].toStdString();
    EXPECT_EQ(rows[1], outcome.missing[0] + QStringLiteral(",,,,")); // a row of the map has all columns

    ASSERT_TRUE(Text::writeLines(path("stand.mif"),
                                 {"Delimiter \",\"", "Columns 2", "  Kod Decimal(5,0)", "  GSY_Key Char(64)", "Data"}));
    ASSERT_TRUE(Text::writeLines(path("stand.mid"), {QStringLiteral("101,\"%1\"").arg(key.text())}));
    TextExport::addToMid(path("stand.mid"), StandColumns::mapped(plan(), path("gsy2lif.fields")), true, {}, plan(),
                         run);
    const QStringList mapped = Text::readLines(path("stand.mif")).lines;
    EXPECT_TRUE(mapped.contains(QStringLiteral("  åtgärdsår Decimal(4,0)")));
    EXPECT_FALSE(mapped.join(u' ').contains(QStringLiteral("GSY_Key")));
    EXPECT_TRUE(Text::readLines(path("stand.mid")).lines[0].startsWith(QStringLiteral("101,\"")));
}
