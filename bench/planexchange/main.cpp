// A plan of 10,000 stands on its way out, beside what a reader needs to load the file and a bare walk through the
// register. XML should take no longer than loading it, 60 fields as text at most ten walks, the same in a shapefile's
// table no longer than ogr2ogr takes to copy that, and a backup a third of the time of zip -9.
// Reading back a handheld's file in which every stand has changed should take at most twice changeStands() over all.
#include "bench/LargeProperty.h"
#include "plan/exchange/backup/Backup.h"
#include "plan/exchange/gtd/ExportGtd.h"
#include "plan/exchange/handheld/StandMerge.h"
#include "plan/exchange/text/TextExport.h"
#include "plan/exchange/xml/FplXmlExport.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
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

// Every field of every stand has a value, as different as in a forest.
static bool fillStands(Table& stands) {
    static const QStringList words{"Gran", "Tall", "Björk", "Grov gran vid bäcken", "Spara torrakorna", "G26"};
    std::minstd_rand random;
    Register& reg = stands.cursor();
    RegisterTransaction all(reg);
    for (RegisterStatus at = reg.first(); at == RegisterStatus::Ok; at = reg.next()) {
        QByteArray record = reg.record();
        for (const FieldDefinition& field : Avd::definition().fields)
            if (field.offset >= StandKey::length && field.isNull(record))
                field.setText(record, field.type == FieldType::Date ? QStringLiteral("2024-05-17")
                                                                    : words[qsizetype(random() % 6)]);
            else if (field.offset >= StandKey::length && field.isNumber() && field.number(record) == 0)
                field.setNumber(
                    record, field.type == FieldType::Boolean ? 1 : 1 + double(random() % 100) + field.decimals / 4.0);
        if (reg.update(record) != RegisterStatus::Ok)
            return false;
    }
    return all.commit() == RegisterStatus::Ok;
}

static StandColumns sixtyFields(TDataModule1& plan) {
    std::vector<CatalogueField> fields;
    for (const auto& field : plan.TableAVD.fields())
        if (field->isVisible() && fields.size() < 60)
            fields.push_back({field->name(), field->name(), true, true, true, false, true});
    writeFieldCatalogue(AktivaFaltFil(plan.project()), fields);
    return StandColumns::chosen(plan, true);
}

// A map's table, before the stands' figures come to it.
static bool writeKeys(const QString& path, const TDataModule1& plan) {
    RDb3File keys;
    if (!RDb3File::create(path, {QStringLiteral("KEY,C,64,0")}, {.language = 0x57}) || !keys.open(path))
        return false;
    for (RegisterWalk walk(plan.TableAVD); walk.next();) {
        keys.append();
        keys.setText(QStringLiteral("KEY"), StandKey::ofRecord(walk.record()).text());
    }
    return keys.close();
}

static void comeBack(const QTemporaryDir& home, TDataModule1& plan, LongRun& run) {
    const QString path = home.filePath(QStringLiteral("fastighet.xml"));
    FplXmlExport::writeForHandheld(home.filePath(QStringLiteral("support.xml")), path, true, plan, run);
    const double changed = seconds([&] {
        changeStands(
            QStringLiteral("bench"), [](QByteArray& stand) { reinterpret_cast<Avd*>(stand.data())->ALDER += 1; },
            DataModule1());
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
    const StandColumns columns = sixtyFields(plan);
    const double text = seconds(
        [&] { TextExport::writeText(home.filePath(QStringLiteral("plan.txt")), columns, {}, true, plan, run); });
    std::printf("%zu fields as text: %.0f ms, %.1f times a bare walk (%.0f ms)\n", columns.all().size(), text * 1000,
                text / walked, walked * 1000);

    const QString table = home.filePath(QStringLiteral("Ytor.dbf"));
    if (!writeKeys(table, plan))
        return 1;
    const double joined = seconds([&] { TextExport::addToDbf(table, columns, {}, plan, run); });
    const double copied = seconds([&] {
        QProcess::execute(QStringLiteral("ogr2ogr"), {"-q", home.filePath(QStringLiteral("copy.dbf")), table});
    });
    std::printf("the same in a shapefile's table: %.0f ms, %.1f times ogr2ogr\n", joined * 1000, joined / copied);

    const QStringList files = Backup::files(home.path(), plan.project().property, {.years = {plan.project().year}});
    const double backup = seconds([&] { Backup::pack(home.path(), files, home.filePath(QStringLiteral("a.zip"))); });
    const double zipped = seconds([&] {
        QProcess zip;
        zip.setWorkingDirectory(home.path());
        zip.start(QStringLiteral("zip"), QStringList{"-9", "-q", "b.zip"} + files);
        zip.waitForFinished(-1);
    });
    const auto size = [&](const char* name) { return double(QFileInfo(home.filePath(QLatin1String(name))).size()); };
    std::printf("backup: %.0f ms, %.2f times zip -9, %.2f of its size\n", backup * 1000, backup / zipped,
                size("a.zip") / size("b.zip"));
    comeBack(home, plan, run);
}
