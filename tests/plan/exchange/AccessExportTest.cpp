#include "plan/exchange/access/frmadoexport.h"

#include "plan/data/property/DataModule2.h"
#include "plan/exchange/access/ADOExport.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/registers/RegisterWalk.h"

#include <QProcess>
#include <gtest/gtest.h>

#include "tests/plan/runs/Ekbacken.h"

namespace {

class AccessExport : public Ekbacken {
protected:
    QString target() const { return home->filePath("koder.mdb"); }
    // As mdbtools reads it: a line a row, tabs between the values.
    QStringList read(const QString& table) const {
        QProcess reader;
        reader.start("mdb-export", {"-Q", "-d", "\t", target(), table});
        EXPECT_TRUE(reader.waitForFinished());
        EXPECT_EQ(reader.readAllStandardError(), "");
        return QString::fromUtf8(reader.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
    }
};

TEST_F(AccessExport, EveryCodeArrives) {
    ASSERT_TRUE(frmadoexport::ExportHelpRegisters(target(), false, false)) << says.last().toStdString();
    const std::pair<CodeRegister, const char*> tables[] = {
        {CodeRegister::BONITET, "Bonitetsregister"},   {CodeRegister::BESKRIV, "Beskrivningskoder"},
        {CodeRegister::TREESLAG, "Trädslagsregister"}, {CodeRegister::LANDUSE, "Ägoslagsregister"},
        {CodeRegister::SORTIM, "Sortimentsregister"},  {CodeRegister::RESURS, "Resursregister"},
        {CodeRegister::COUNTY, "Länssregister"},       {CodeRegister::KVCUT, "Åtgärdsregister"}};
    for (const auto& [number, table] : tables) {
        const Table& reg = Datapaket::Oppna(number);
        const QStringList found = read(table);
        ASSERT_FALSE(found.isEmpty()) << table;
        QStringList names;
        for (const auto& field : reg.fields())
            names << field->name();
        EXPECT_EQ(found[0], names.join('\t'));
        qsizetype row = 0;
        for (RegisterWalk walk(reg); walk.next();) {
            QStringList texts;
            for (const auto& field : reg.fields()) {
                texts << field->definition().text(walk.record()).trimmed();
                if (field->type() == FieldType::Float) // the reader prints all digits
                    texts.last() = QString::number(texts.last().toDouble(), 'g', 16);
                if (field->type() == FieldType::Currency)
                    texts.last() = Numbers::formatFixed(texts.last().toDouble(), 4);
            }
            EXPECT_EQ(found.value(++row), texts.join('\t')) << table;
        }
        EXPECT_EQ(row, found.size() - 1);
    }
    Datapaket::StangAllaReg();
}

TEST_F(AccessExport, CodesLeaveAsTheirTextsUnderTheirLabels) {
    ASSERT_TRUE(frmadoexport::ExportHelpRegisters(target(), true, true)) << says.last().toStdString();
    const QStringList species = read(QStringLiteral("Trädslagsregister"));
    EXPECT_TRUE(species[0].startsWith(QStringLiteral("Kod\tTrädslag\tGrupp\tSortiment 1"))) << species[0].toStdString();
    EXPECT_TRUE(species[1].startsWith(QStringLiteral("1\tTall\tTall\t"))) << species[1].toStdString();
}

TEST_F(AccessExport, AnOldFileStaysWhenTheNewOneIsNotFinished) {
    ASSERT_TRUE(Files::writeAll(target(), "old"));
    EXPECT_FALSE(frmadoexport::ExportHelpRegisters(home->filePath("saknas/koder.mdb"), false, false));
    EXPECT_TRUE(says.last().startsWith("Error: Kunde inte skriva")) << says.last().toStdString();
    says.cancelAfter(3);
    EXPECT_FALSE(frmadoexport::ExportHelpRegisters(target(), false, false));
    EXPECT_EQ(Files::readAll(target()), "old");
}

TEST_F(AccessExport, LongTextsAndWideTablesFit) {
    JetFile database;
    std::vector<JetFile::Column> columns{{"Text", JetFile::Text, 255}, {"Memo", JetFile::Memo}};
    std::vector<QVariant> row{QString(255, u'å'), QString(9000, u'ö')};
    while (columns.size() < JetFile::mostColumns) { // the definition needs several pages
        columns.push_back({QStringLiteral("Kolumn %1").arg(columns.size()), JetFile::Long});
        row.push_back(int(row.size()));
    }
    database.addTable(QStringLiteral("Bred"), columns);
    database.addRow(row);
    database.addTable(QStringLiteral("Lång"), {{"Nr", JetFile::Long}}); // more pages than one row can tell of
    constexpr int rows = 200000;
    for (int i = 1; i <= rows; ++i)
        database.addRow({i});
    EXPECT_THROW(database.addTable("a.b", {{"Nr", JetFile::Long}}), JetError);
    ASSERT_TRUE(database.save(target()));
    QStringList texts;
    for (const QVariant& value : row)
        texts << value.toString();
    EXPECT_EQ(read("Bred").value(1), texts.join('\t'));
    const QStringList numbers = read(QStringLiteral("Lång"));
    EXPECT_EQ(numbers.size(), rows + 1);
    EXPECT_EQ(numbers.last(), QString::number(rows));
}

} // namespace
