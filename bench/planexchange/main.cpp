// A plan of 10,000 stands on its way out and back, each beside other work on the same data. XML should take no longer
// than loading it, 60 fields as text at most ten bare walks through the register, the same in a shapefile's table no
// longer than ogr2ogr takes to copy it. Reading back a handheld's file in which every stand has changed should take at
// most twice changeStands() over all, a backup a third of the time of "zip -9".
#include "bench/LargeProperty.h"
#include "plan/exchange/backup/Backup.h"
#include "plan/exchange/gtd/ExportGtd.h"
#include "plan/exchange/handheld/StandMerge.h"
#include "plan/exchange/text/TextExport.h"
#include "plan/exchange/xml/FplXmlExport.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Xml.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RegisterWalk.h"

#include <QApplication>
#include <QFileInfo>
#include <QProcess>
#include <random>

// What a busy machine adds is left out.
static double least(const auto& work) {
    double best = seconds(work);
    for (int more = 0; more < 4; ++more)
        best = std::min(best, seconds(work));
    return best;
}

// Every field of every stand has a value, and hardly two have the same.
static bool fillStands(Table& stands) {
    std::minstd_rand chance;
    Register& reg = stands.cursor();
    RegisterTransaction all(reg);
    for (RegisterStatus at = reg.first(); at == RegisterStatus::Ok; at = reg.next()) {
        QByteArray record = reg.record();
        for (const FieldDefinition& field : Avd::definition().fields)
            if (field.offset >= StandKey::length && field.isNull(record))
                field.setText(record, field.type == FieldType::Date ? u"2024-05-17" : u"Gran");
            else if (field.offset >= StandKey::length && field.isNumber() && field.number(record) == 0)
                field.setNumber(record, field.type == FieldType::Boolean
                                            ? 1
                                            : 7 + double(chance() % 50) * (field.decimals ? 0.1 : 1));
        if (reg.update(record) != RegisterStatus::Ok)
            return false;
    }
    return all.commit() == RegisterStatus::Ok;
}

static void table(const QTemporaryDir& home, const StandColumns& columns, TDataModule1& plan, LongRun& run) {
    const QString path = home.filePath(QStringLiteral("ytor.dbf"));
    RDb3File file;
    if (!RDb3File::create(path, {QStringLiteral("KEY,C,64,0")}) || !file.open(path))
        std::abort();
    for (RegisterWalk walk(plan.TableAVD); walk.next();) {
        file.append();
        file.setText(QStringLiteral("KEY"), StandKey::ofRecord(walk.record()).text());
    }
    file.close();
    const QString keys = home.filePath(QStringLiteral("nycklar.dbf"));
    Files::copy(path, keys);
    const double ours = least([&] {
        Files::copy(keys, path);
        TextExport::addToDbf(path, columns, {}, plan, run);
    });
    const double copied = least([&] {
        QProcess::execute(QStringLiteral("ogr2ogr"), {QStringLiteral("-f"), QStringLiteral("ESRI Shapefile"),
                                                      home.filePath(QStringLiteral("kopia.dbf")), path});
    });
    std::printf("%zu fields in a shapefile's table: %.0f ms, %.1f times ogr2ogr's copy\n", columns.all().size(),
                ours * 1000, ours / copied);
}

static void comeBack(const QTemporaryDir& home, TDataModule1& plan, LongRun& run) {
    const QString path = home.filePath(QStringLiteral("fastighet.xml"));
    FplXmlExport::writeForHandheld(home.filePath(QStringLiteral("support.xml")), path, true, plan, run);
    const double changed = seconds([&] {
        changeStands(QStringLiteral("bench"),
                     [](QByteArray& stand) { reinterpret_cast<Avd*>(stand.data())->ALDER += 1; });
    });
    for (const bool changesOnly : {true, false}) {
        QByteArray xml = Files::readAll(path).value_or(QByteArray());
        xml.replace(changesOnly ? " lutn=\"" : " changed_fields=\"lutn\" lutn=\"1",
                    changesOnly ? " changed_fields=\"lutn\" lutn=\"1" : " lutn=\"2");
        Files::writeAll(path, xml);
        int stands = 0;
        const double merged = seconds([&] {
            if (const auto file = readFastighet(path, changesOnly))
                stands = mergeStands(*file, plan).value_or(Merged()).changed;
        });
        std::printf("%d stands back from a handheld%s: %.0f ms, %.1f times changeStands()\n", stands,
                    changesOnly ? "" : " with all fields", merged * 1000, merged / changed);
    }
}

static void backup(const QTemporaryDir& home, const TActProjPara& project) {
    const QString ours = home.filePath(QStringLiteral("a.zip")), theirs = home.filePath(QStringLiteral("b.zip"));
    BackupChoice choice;
    choice.years << project.year;
    const QStringList files = Backup::files(home.path(), project.property, choice);
    const double packed = least([&] { Backup::pack(home.path(), files, ours); });
    QProcess zip;
    zip.setWorkingDirectory(home.path());
    const double zipped = least([&] {
        QFile::remove(theirs);
        zip.start(QStringLiteral("zip"), QStringList{QStringLiteral("-9q"), theirs} + files);
        zip.waitForFinished(-1);
    });
    std::printf("a backup: %.0f ms, %.2f times zip -9, %.2f of its size\n", packed * 1000, packed / zipped,
                double(QFileInfo(ours).size()) / double(QFileInfo(theirs).size()));
}

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication app(argc, argv);
    const ScriptedMessages quiet; // about code registers that are not needed here
    const QTemporaryDir home;
    if (!openLargeProperty(home, 10000) || !fillStands(DataModule1().TableAVD))
        return 1;
    TDataModule1& plan = DataModule1();
    LongRun run(QStringLiteral("bench"));
    const double walked = seconds([&] {
        double area = 0;
        for (RegisterWalk walk(plan.TableAVD); walk.next();)
            area += walk.row<Avd>().AREAL;
        if (area < 1)
            std::abort();
    });
    const QString path = home.filePath(QStringLiteral("plan.xml"));
    const double xml = seconds([&] { FplXmlExport::writePlan(path, plan, run); });
    const double loaded = seconds([&] {
        if (!Xml::load(path))
            std::abort();
    });
    std::printf("XML with all fields: %.0f ms, %.1f times loading it\n", xml * 1000, xml / loaded);
    const double gtd = seconds(
        [&] { FplData::writeGtd(home.filePath(QStringLiteral("plan.gtd")), FplData::Stands::All, false, plan, run); });
    std::printf("GTD: %.0f ms, %.1f times a bare walk\n", gtd * 1000, gtd / walked);
    StandColumns columns = StandColumns::chosen(plan, true);
    QStringList others;
    for (size_t i = 60; i < columns.all().size(); ++i)
        others += columns.all()[i].source;
    columns.drop(others);
    const double text = seconds(
        [&] { TextExport::writeText(home.filePath(QStringLiteral("plan.txt")), columns, {}, true, plan, run); });
    std::printf("%zu fields as text: %.0f ms, %.1f times a bare walk (%.0f ms)\n", columns.all().size(), text * 1000,
                text / walked, walked * 1000);
    table(home, columns, plan, run);
    comeBack(home, plan, run);
    backup(home, plan.project());
}
