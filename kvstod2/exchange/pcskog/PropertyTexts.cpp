#include "kvstod2/exchange/pcskog/PropertyTexts.h"

#include "common/records/PlanRecords.h"
#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <functional>

namespace {

enum TextType { ParcelName = 1, PropertyComment = 24 };

// All texts of a type, in the register's order.
void eachText(PcSkogExporter& exporter, TextType type,
              const std::function<void(const Tillreg&, const QString&)>& take) {
    const QString path = Library::instance().planFile(QStringLiteral("FRITEXT.btr"));
    Register texts;
    if (const RegisterStatus status = texts.open(path, Tillreg::definition(), RegisterMode::ReadOnly);
        status != RegisterStatus::Ok) {
        exporter.AddExportError(QStringLiteral("Något gick fel när fritext({1}) skulle läsas in -- felkod {0}.0"),
                                {int(status), path});
        return;
    }
    for (RegisterWalk walk(path, Tillreg::definition()); walk.next();) {
        const Tillreg& row = walk.row<Tillreg>();
        const QString text = Text::decode(walk.record().sliced(sizeof(Tillreg))).trimmed();
        if (row.TYP == type && !text.isEmpty())
            take(row, text);
    }
}

} // namespace

bool clone_installningar(PcSkogExporter& exporter) {
    const LogScope scope(Library::instance().log(), QStringLiteral("clone_installningar"));
    px::Table& fastigh = exporter.plan("fastigh.db");
    const int from = FindRowByText(fastigh, "fastnamn", exporter.templateName) ? fastigh.Field("fastid").GetInt() : 0;
    if (from == 0) {
        exporter.AddExportError(QStringLiteral("Hittade inte mallen '{0}' i pcSkog."), {exporter.templateName});
        return false;
    }
    px::Table& planset = exporter.plan("planset.db");
    if (!FindRowByInt(from, planset, "fastid"))
        return true;
    exporter.coordinateUnit = planset.Field("avdkoord").GetInt();
    const QByteArray settings = planset.Record();
    planset.NewRecord();
    planset.SetRecord(settings);
    if (planset.HasField("fastidext"))
        planset.Field("fastidext").SetInt64(pcSkogRun().fastidext);
    planset.Field("fastid").SetInt(pcSkogRun().fastid);
    planset.Field("kod").SetBool(true); // the stands' kod is their lowest age for final felling
    planset.Field("kodord").SetText(QStringLiteral("LSÅld"));
    exporter.endRow(planset);
    return true;
}

void copy_skiftesnamn(PcSkogExporter& exporter) {
    const LogScope scope(Library::instance().log(), QStringLiteral("copy_skiftesnamn"));
    QMap<int, QString> names;
    eachText(exporter, ParcelName, [&](const Tillreg& row, const QString& text) {
        const int parcel = Text::digitsOf(row.SKIFTE.text()).toInt();
        if (!names.contains(parcel))
            names.insert(parcel, text);
    });
    if (names.isEmpty())
        return;
    px::Table& skifte = exporter.plan("skifte.db");
    for (auto name = names.begin(); skifte.IsOpen() && name != names.end(); ++name) {
        exporter.beginRow(skifte);
        skifte.Field("skiftenr").SetInt(name.key());
        skifte.Field("skiftetxt").SetText(*name);
        exporter.endRow(skifte);
    }
}

void copy_fastighetskommentar(PcSkogExporter& exporter) {
    const LogScope scope(Library::instance().log(), QStringLiteral("copy_fastighetskommentar"));
    eachText(exporter, PropertyComment, [&](const Tillreg&, const QString& text) {
        px::Table& fastkom = exporter.plan("fastkom.db");
        if (!fastkom.IsOpen())
            return;
        exporter.beginRow(fastkom);
        fastkom.Field("fastnamn").SetText(pcSkogRun().name);
        fastkom.Field("kommentar").SetText(text);
        exporter.endRow(fastkom);
    });
}
