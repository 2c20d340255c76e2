#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/StandRows.h"
#include "plan/exchange/xml/FplXmlExport.h"
#include "plan/exchange/xml/TXmlWriter.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Xml.h"

#include <gtest/gtest.h>

#include "tests/plan/runs/Ekbacken.h"

namespace {

QByteArray written(const std::function<void(TXmlWriter&)>& write) {
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("a.xml"));
    Files::AtomicWriter file(path);
    {
        TXmlWriter xml("r", file);
        write(xml);
    }
    EXPECT_TRUE(file.commit());
    return Files::readAll(path).value_or(QByteArray());
}

const QByteArray head = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<r ";

class XmlExportTest : public Ekbacken {
protected:
    QString path(const char* name) const { return home->filePath(QString::fromUtf8(name)); }
    LongRun run{QStringLiteral("Export")};
};

std::string attribute(const pugi::xml_node& node, const char* name) {
    return Xml::attribute(node, name).value_or(QStringLiteral("(none)")).toStdString();
}

} // namespace

TEST(XmlWriterTest, WritesEveryByteAsTheReadersWantIt) {
    EXPECT_EQ(written([](TXmlWriter&) {}), head + "/>\r\n");
    EXPECT_EQ(written([](TXmlWriter& xml) {
                  xml.AddAttribute("a", u" <Å> & \"&amp;\" ");
                  xml.StartElement("b");
                  xml.AddFloatAttribute("f", 2.6f);
                  xml.AddFloatAttribute("g", 123 * 0.1);
                  xml.AddBooleanAttribute("no", false);
                  xml.PushOptimize();
                  xml.AddIntegerAttribute("none", 0);
                  xml.AddFloatAttribute("none", 0.0);
                  xml.AddBooleanAttribute("none", false);
                  xml.AddAttribute("none", u"  ");
                  xml.PopOptimize();
                  xml.AddAttribute("empty", u"");
                  xml.EndElement();
                  xml.StartElement("c");
                  xml.AddCData(QStringLiteral("ö]]>\u0002<"));
              }),
              head + "a=\"&lt;Å&gt; &amp; '&amp;amp;'\" >\r\n"
                     " <b f=\"2.6\" g=\"12.3\" no=\"0\" empty=\"\" />\r\n"
                     " <c >\r\n<![CDATA[ö]]]]><![CDATA[><]]> </c>\r\n</r>\r\n");
    EXPECT_EQ(UnescapeXml(EscapeXml(QStringLiteral("<&lt;>&"))), QStringLiteral("<&lt;>&"));
}

TEST(XmlWriterTest, TheFirstLineDecidesHowAListIsWritten) {
    const auto list = [](const QStringList& lines, const std::vector<int>& codes = {}) {
        return written([&](TXmlWriter& xml) {
                   xml.PushOptimize();
                   xml.AddList(lines, codes);
               })
            .replace("\r\n", "|")
            .mid(head.size() - 1);
    };
    EXPECT_EQ(list({}), ">|</r>|");
    EXPECT_EQ(list({"=", "G=g"}), ">| <item />| <item value=\"G\" display=\"g\" />|</r>|");
    EXPECT_EQ(list({"a", "G=g"}), ">| <item display=\"a\" />| <item value=\"1\" display=\"G=g\" />|</r>|");
    EXPECT_EQ(list({"a"}, {7}), ">| <item value=\"7\" display=\"a\" />|</r>|");
}

TEST(XmlWriterTest, RefusesWhatWouldNotBeXml) {
    written([](TXmlWriter& xml) {
        xml.StartElement("sluten");
        xml.AddCData(QStringLiteral("x"));
        try {
            xml.AddAttribute("a", u"b");
            ADD_FAILURE();
        } catch (const std::logic_error& error) {
            EXPECT_STREQ(error.what(), "Tagen får inte vara stängd när attribute skall anges. Tag: sluten");
        }
        EXPECT_THROW(xml.PopOptimize(), std::logic_error);
    });
}

TEST_F(XmlExportTest, OneFileHoldsTheWholePlan) {
    stands().first();
    const QString note = QStringLiteral("Åäö ÅÄÖ é \"citat\" & <b> ]]> slut");
    ASSERT_TRUE(SparaFritext(0, note, plan()));
    const qint64 place = stands().position();
    ASSERT_TRUE(FplXmlExport::writePlan(path("ut.xml"), plan(), run));
    EXPECT_EQ(stands().position(), place);
    const auto document = Xml::load(path("ut.xml"));
    ASSERT_TRUE(document);
    const auto found = Xml::select(*document, "/gsy/fastighet/bestand");
    ASSERT_EQ(qint64(found.size()), plan().AvdAntal());
    const Avd& stand = stands().row<Avd>();
    EXPECT_EQ(attribute(found[0], "avdnr"), stand.AVDNR.text().trimmed().toStdString());
    EXPECT_NEAR(found[0].attribute("areal").as_double(), double(stand.AREAL), 1e-5);
    EXPECT_NEAR(found[0].attribute("diam").as_double() * 10, double(stand.DIAM), 1e-9);
    EXPECT_EQ(attribute(found[0], "objekt").substr(0, 1 + stand.IDTYP.text().trimmed().size()),
              stand.IDTYP.text().trimmed().toStdString() + ";");
    std::string joined;
    for (const auto& part : found[0].child("texter").child("text").children())
        joined += part.type() == pugi::node_cdata ? part.value() : "";
    EXPECT_EQ(joined, note.toStdString());
    // What is noted with the measures, where they have no longer text.
    const auto comments = Xml::select(*document, "//bestand[@skifte='1'][@avdnr='5']/texter/text");
    ASSERT_EQ(comments.size(), 1U);
    EXPECT_EQ(Xml::text(comments[0]).trimmed(), QStringLiteral("Utsikt över Lomsjön."));
    EXPECT_EQ(Xml::select(*document, "/gsy/support-tables/table").size(), 8U);
    EXPECT_EQ(Xml::select(*document, "/gsy/support-tables/table[@name='tsl']/rows/row").size(),
              size_t(plan().TableTREE.recordCount()));
    EXPECT_EQ(Xml::select(*document, "/gsy/fastighet/table-definition/fields/field").size(), stands().fields().size());
    EXPECT_EQ(Xml::select(*document, "/gsy/lists/list").size(), 28U);
    const auto aims = Xml::select(*document, "//list[@type='malklass']/item");
    ASSERT_EQ(aims.size(), 5U);
    EXPECT_FALSE(aims[0].first_attribute());
    EXPECT_EQ(attribute(aims[1], "display"), "pg");
}

TEST_F(XmlExportTest, TheHandheldGetsWhatItNeedsOfTheSelectedStands) {
    SetVegetationZone(QStringLiteral("Nemoral"));
    stands().first();
    const StandKey key = StandKey::ofRecord(stands().record());
    {
        Register history;
        ASSERT_EQ(history.open(plan().TableHIS.path(), Historik::definition()), RegisterStatus::Ok);
        for (int i = 0; i < 12; ++i) {
            QByteArray row = Historik::definition().emptyRecord();
            key.store(row.data());
            Historik& past = *reinterpret_cast<Historik*>(row.data());
            past.HISDATE.set(QDate(1990 + i, 5, 1));
            past.HISKOD = 1;
            past.NOTERING.set(QStringLiteral("Röjt"));
            ASSERT_EQ(history.insert(row), RegisterStatus::Ok);
        }
    }
    stands().edit();
    stands().editRow<Avd>().HTSL[0] = 123;
    stands().editRow<Avd>().ls_age = 0;
    stands().post();
    stands().setFilter([key](QByteArrayView record) { return StandKey::ofRecord(record) == key; });
    stands().setFiltered(true);
    ASSERT_TRUE(FplXmlExport::writeForHandheld(path("support.xml"), path("fastighet.xml"), true, plan(), run));
    const auto support = Xml::load(path("support.xml")), property = Xml::load(path("fastighet.xml"));
    ASSERT_TRUE(support && property);
    EXPECT_TRUE(Xml::select(*support, "//fastighet").empty());
    EXPECT_TRUE(Xml::select(*property, "//settings|//lists|//support-tables|//table-definition").empty());
    EXPECT_FALSE(Xml::select(*support, "//table[@name='nature_values']/rows/row[@display]").empty());
    EXPECT_FALSE(Xml::select(*support, "//table[@name='beskrivning']/rows/row[@beskrivning]").empty());
    EXPECT_FALSE(Xml::select(*support, "//table[@name='atgard']/rows/row[@atgnamn]").empty());
    const auto found = Xml::select(*property, "/gsy/fastighet/bestand");
    ASSERT_EQ(found.size(), 1U);
    EXPECT_EQ(attribute(found[0], "tslheight1"), "12.3");
    EXPECT_EQ(attribute(found[0], "lsa"), "0");
    const auto past = Xml::select(found[0], "historik/atgard");
    ASSERT_EQ(past.size(), 10U);
    EXPECT_EQ(attribute(past.back(), "notering"), "(none)");
    EXPECT_EQ(Xml::select(found[0], "historik/atgard[contains(., 'Röjt')]").size(), 10U);
}

using StoppedExportTest = Ekbacken;

TEST_F(StoppedExportTest, LeavesTheOldFileAsItWas) {
    const QString path = home->filePath(QStringLiteral("ut.xml"));
    ASSERT_TRUE(Files::writeAll(path, "old"));
    says.input(path).cancelAfter(5);
    EXPECT_FALSE(FplXmlExport::ExportXml(plan()));
    EXPECT_EQ(Files::readAll(path), QByteArray("old"));
    says.input(path).cancelAfter(100000);
    EXPECT_TRUE(FplXmlExport::ExportXml(plan()));
    EXPECT_GT(Files::readAll(path)->size(), 100000);
}
