#include "common/CodeLists.h"
#include "common/Dictionary.h"
#include "common/Project.h"
#include "common/RegisterText.h"
#include "common/StandKey.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "common/records/Records.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"
#include <QBuffer>
#include <QProcess>
#include <gtest/gtest.h>

TEST(Records, FieldsAndStructsMeetInTheSameBytes) {
    QByteArray record = Avd::definition().emptyRecord();
    const auto set = [&](const char* name, const QString& value) {
        const FieldDefinition* field = Avd::definition().find(QString(name));
        ASSERT_TRUE(field && field->setText(record, value)) << name;
    };
    set("avdnr", "12");
    set("TSL6", "-5");
    set("AREALAVDRAG2HAPROC", "1,25");
    set("VOLUTB35", "70000");
    set("svs_nyckelbiotop", "1");
    set("SENASTDATUM", "2024-03-09");
    set("NOT", "Å och €");
    const Avd& stand = rowOf<Avd>(record);
    EXPECT_EQ(stand.AVDNR.text(), "            12");
    EXPECT_EQ(stand.TSL[5], -5);
    EXPECT_EQ(stand.AREALAVDRAGHAPROC[1], 1.25f);
    EXPECT_EQ(stand.VOLUTB[2][4], 70000);
    EXPECT_TRUE(stand.svs_nyckelbiotop);
    EXPECT_EQ(stand.SENASTDATUM.date(), QDate(2024, 3, 9));
    EXPECT_EQ(QByteArray(stand.NOT.bytes, 7), QByteArray("\xc5 och \x80"));
}

// The fields follow each other without gaps or overlaps, and each name is there once.
TEST(Records, LayoutsAreWhole) {
    for (const RecordDefinition* definition : Records::all()) {
        int end = 0;
        QSet<QString> names;
        for (const FieldDefinition& field : definition->fields) {
            EXPECT_GE(field.offset, end) << definition->name.toStdString() << ' ' << field.name.toStdString();
            end = field.offset + field.size;
            names << field.name.toUpper();
        }
        EXPECT_EQ(names.size(), qsizetype(definition->fields.size())) << definition->name.toStdString();
        EXPECT_LE(end, definition->length);
        EXPECT_EQ(Records::find(definition->name.toLower()), definition);
        EXPECT_FALSE(definition->keys.empty());
    }
    EXPECT_EQ(Sortim::definition().find(u"PRIS_KVAL_DIAM_550")->offset + 4, int(sizeof(Sortim)));
}

TEST(StandKeyTest, IsTheStartOfAStandsRecord) {
    StandKey key;
    key.set(StandKey::SKIFTE, u"1")
        .set(StandKey::AVDNR, u"12")
        .set(StandKey::AVDDEL, u"0")
        .set(StandKey::AVDSKIKT, u"2");
    EXPECT_EQ(key.text().size(), 64);
    EXPECT_EQ(key.text().at(55), '2'); // the layer
    EXPECT_EQ(key.part(StandKey::AVDNR), "12");
    QByteArray record = Avd::definition().emptyRecord();
    key.store(record.data());
    EXPECT_EQ(StandKey::of(rowOf<Avd>(record)), key);
    EXPECT_EQ(rowOf<Avd>(record).SKIFTE.number(), 1);
    EXPECT_EQ(StandKey(key.text()), key);
    EXPECT_TRUE(key.sameStand(key.with(StandKey::AVDSKIKT, u"0")));
    EXPECT_FALSE(key.sameStand(key.with(StandKey::AVDNR, u"13")));
    EXPECT_LT(key, key.with(StandKey::AVDNR, u"110"));
    EXPECT_EQ(key.with(StandKey::SKIFTE, u"1234567").part(StandKey::SKIFTE), "234567");
}

class InHome : public testing::Test {
protected:
    void SetUp() override {
        home = TestSupport::scratchHome();
        CodeLists::reload();
    }
    void TearDown() override { CodeLists::reload(); }
    std::unique_ptr<QTemporaryDir> home;
};

TEST_F(InHome, CodeListsComeFromTheIniFileOrAreBuiltIn) {
    EXPECT_EQ(CodeLists::list("CSV_MALKLASSER"), (QStringList{"", "PG", "PF", "NS", "NO"}));
    EXPECT_EQ(CodeLists::list("CSV_VEGETATIONSTYPER").size(), 24);
    EXPECT_EQ(CodeLists::KodText(3, CodeLists::list("CSV_FUKTIGHETSKLASSER")), "Fuktig");
    EXPECT_EQ(CodeLists::KodText(9, CodeLists::list("CSV_FUKTIGHETSKLASSER")), "9");
    EXPECT_EQ(CodeLists::CuttingClasses().size(), 31);
    ASSERT_TRUE(Text::writeLines(home->filePath("kvstod.ini"),
                                 {"[kvconst]", "CSV_MALKLASSER=;Å;B", "[cutting classes]", "count=3", "2=Gallring"}));
    CodeLists::reload();
    EXPECT_EQ(CodeLists::list("CSV_MALKLASSER"), (QStringList{"", "Å", "B"}));
    EXPECT_EQ(CodeLists::CuttingClasses(), (QStringList{"", "", "Gallring"}));
}

TEST_F(InHome, RegistersAreCreatedAndFoundByTheNameOfTheirDefinition) {
    const QString path = home->filePath("RESULTAT.BTR");
    EXPECT_TRUE(CreateBtrvTable("C:\\GSY\\plan", "RESULTAT", path));
    EXPECT_EQ(Register::definitionName(path), "RESULTAT");
    EXPECT_EQ(dictionaryFor(PlanDir()).file("resultat"), path);
    EXPECT_EQ(dictionaryFor(HelpregDir()).file("resultat"), "");
    EXPECT_NE(CreateBtrvFile("plan", "RESULTAT", home->filePath("saknas/mapp/x.btr")), 0);
    EXPECT_NE(CreateBtrvFile("plan", "OKÄND", path), 0);
    EXPECT_EQ(AvdFilnamnForAr(2024), "AV22024.btr");
}

TEST_F(InHome, ARegisterComesBackFromItsText) {
    const QString path = home->filePath("f.btr"), copy = home->filePath("g.btr");
    ASSERT_EQ(Register::create(path, Tillreg::definition()), RegisterStatus::Ok);
    ASSERT_EQ(Register::create(copy, Tillreg::definition()), RegisterStatus::Ok);
    Register reg, second;
    ASSERT_EQ(reg.open(path, Tillreg::definition()), RegisterStatus::Ok);
    ASSERT_EQ(second.open(copy, Tillreg::definition()), RegisterStatus::Ok);
    for (const char* text : {"rad ett\r\n\"två\", a=b\\n", "", "Ö"}) {
        QByteArray record = Tillreg::definition().emptyRecord();
        ASSERT_TRUE(Tillreg::definition().find(u"FRITEXT")->setText(record, QString(text)));
        ASSERT_EQ(reg.insert(record), RegisterStatus::Ok);
    }
    for (const RegisterText::Form form : {RegisterText::Form::Blocks, RegisterText::Form::Table}) {
        QBuffer text, again;
        text.open(QIODevice::ReadWrite);
        again.open(QIODevice::ReadWrite);
        RegisterText::write(reg, text, form,
                            form == RegisterText::Form::Table ? QStringList{"TYP", "FRITEXT"} : QStringList{});
        text.seek(0);
        QString error;
        ASSERT_TRUE(RegisterText::read(second, text, &error)) << error.toStdString();
        RegisterText::write(second, again, form,
                            form == RegisterText::Form::Table ? QStringList{"TYP", "FRITEXT"} : QStringList{});
        EXPECT_EQ(text.data(), again.data());
        EXPECT_EQ(second.count(), 3);
    }
    for (const char* wrong : {"TYP=1\n\nTYP=x\n", "TYP=1\nSAKNAS=2\n", "TYP,FRITEXT\n1\n"}) {
        QByteArray bytes(wrong);
        QBuffer text(&bytes);
        text.open(QIODevice::ReadOnly);
        QString error;
        EXPECT_FALSE(RegisterText::read(second, text, &error));
        EXPECT_TRUE(error.startsWith("Rad ")) << error.toStdString();
        EXPECT_EQ(second.count(), 3); // all or nothing
    }
}

TEST_F(InHome, RegdumpFillsAndPrintsRegisters) {
    const QString program = TestSupport::installationFolder() + "/regdump", path = home->filePath("land.btr");
    const auto run = [&](const QStringList& arguments, const QByteArray& input = {}) {
        QProcess process;
        process.start(program, arguments);
        process.write(input);
        process.closeWriteChannel();
        process.waitForFinished();
        return std::pair(process.exitCode(), process.readAllStandardOutput());
    };
    EXPECT_EQ(run({"--load", path, "LANDUSE"}, "AGOSLAGSKOD,LANDUSE\n1,Myr\n0,Åker\n").first, 0);
    EXPECT_EQ(run({path}).second, "LANDUSE=Åker\n\nAGOSLAGSKOD=1\nLANDUSE=Myr\n\n");
    EXPECT_EQ(run({path, "--table"}).second, "AGOSLAGSKOD,LANDUSE\n0,Åker\n1,Myr\n");
    EXPECT_EQ(run({path, "LANDUSE", "--table", "--fields=landuse"}).second, "LANDUSE\nÅker\nMyr\n");
    EXPECT_EQ(run({home->filePath("saknas.btr")}).first, 1);
    EXPECT_EQ(run({path, "BIOTOP"}).first, 1);
    EXPECT_EQ(run({}).first, 2);
}
