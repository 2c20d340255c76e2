// A plan of 10,000 stands on its way out, beside what a reader needs to load the file and a bare walk through the
// register. XML should take no longer than loading it, 60 fields as text at most ten walks.
#include "bench/LargeProperty.h"
#include "plan/exchange/gtd/ExportGtd.h"
#include "plan/exchange/text/TextExport.h"
#include "plan/exchange/xml/FplXmlExport.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Xml.h"
#include "platform/registers/RegisterWalk.h"

#include <QApplication>

// Every field of every stand has a value.
static bool fillStands(Table& stands) {
    Register& reg = stands.cursor();
    RegisterTransaction all(reg);
    for (RegisterStatus at = reg.first(); at == RegisterStatus::Ok; at = reg.next()) {
        QByteArray record = reg.record();
        for (const FieldDefinition& field : Avd::definition().fields)
            if (field.offset >= StandKey::length && field.isNull(record))
                field.setText(record, field.type == FieldType::Date ? u"2024-05-17" : u"Gran");
            else if (field.offset >= StandKey::length && field.isNumber() && field.number(record) == 0)
                field.setNumber(record, field.type == FieldType::Boolean ? 1 : 7 + field.decimals / 4.0);
        if (reg.update(record) != RegisterStatus::Ok)
            return false;
    }
    return all.commit() == RegisterStatus::Ok;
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
}
