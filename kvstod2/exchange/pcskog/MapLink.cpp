#include "kvstod2/exchange/pcskog/MapLink.h"

#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "kvstod2/exchange/pcskog/Places.h"
#include "kvstod2/session/Library.h"
#include "platform/base/FileError.h"
#include "platform/base/Files.h"
#include "platform/registers/Db3.h"

#include <map>
#include <tuple>

namespace {

using StandNumber = std::tuple<int, int, int>; // parcel, number, part; layers of a stand share it
using ViewerIds = std::map<StandNumber, int>;

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    if (Library::instance().log().active())
        Library::instance().log().writeLine(FormatText(format, arguments));
}

void say(const QString& caption, const QString& text) {
    Library::instance().say(nullptr, Library::Kind::Error, caption, text);
}

StandNumber standOf(const RDb3File& areas) {
    return {areas.integer("skifte"), areas.integer("avdnr"), areas.integer("avdnrdel")};
}

// In the order of parcel, number and part, from 1.
ViewerIds numberStands(RDb3File& areas) {
    ViewerIds ids;
    log(QStringLiteral("samlar ihop alla skifte/avd.del från ytor.dbf..."), {});
    for (int i = 0; areas.goTo(i); ++i)
        ids.emplace(standOf(areas), 0);
    log(QStringLiteral("skapar skogviewid (skifte/avd.del är nyckel till bestånd)..."), {});
    int number = 0;
    for (auto& [stand, id] : ids) {
        id = ++number;
        log(QStringLiteral("{0}/{1}.{2} --> {3}"), {std::get<0>(stand), std::get<1>(stand), std::get<2>(stand), id});
    }
    return ids;
}

void setId(RDb3File& areas, int id) {
    const RDb3File::FieldInfo& field = areas.fields()[size_t(areas.fieldIndex("id"))];
    if (!QByteArray("INFO").contains(field.type))
        log(QStringLiteral("Field '{0}' is not integer nor numerical but a '{1}'"),
            {field.name, QString(QChar(field.type))});
    else if (field.decimals > 0)
        areas.setFloat("id", id);
    else
        areas.setInteger("id", id);
}

// The map's table changes in a copy, which takes its place when it is whole.
void numberAreas(const QString& path, const ViewerIds& ids) {
    log(QStringLiteral("Uppdaterar kartan med skogviewid {0}..."), {path});
    const QString copy = path + QStringLiteral("~NY");
    QString error;
    RDb3File areas;
    if (!Files::copy(path, copy, &error) || !areas.open(copy))
        throw FileError(copy + QStringLiteral(": ") + error);
    for (int i = 0; areas.goTo(i); ++i) {
        const StandNumber stand = standOf(areas);
        const int id = ids.at(stand);
        if (areas.integer("id") == id)
            continue;
        log(QStringLiteral("ändrar dbf {0}/{1}.{2} <-- {3}"),
            {std::get<0>(stand), std::get<1>(stand), std::get<2>(stand), id});
        setId(areas, id);
    }
    areas.setDate(QDate::currentDate());
    if (!areas.close() || !Files::rename(copy, path)) {
        Files::remove(copy);
        throw FileError(QStringLiteral("%1 kan inte skrivas.").arg(path));
    }
}

// pcSKOG's rows lie in no order that can be relied on: all are looked at.
void numberRows(px::Table& avd, const ViewerIds& ids) {
    const PcSkogRun& run = pcSkogRun();
    const bool wide = avd.HasField("fastidext");
    log(wide ? QStringLiteral("Använder fastidext...") : QStringLiteral("Använder fastid (inte fastidext) ..."), {});
    for (; !avd.AtEnd(); avd.NextRecord()) {
        if (wide ? avd.Field("fastidext").GetInt64() != run.fastidext : avd.Field("fastid").GetInt() != run.fastid)
            continue;
        const int parcel = avd.Field("skiftenr").GetInt(), number = avd.Field("avdnr").GetInt(),
                  part = avd.Field("avdnrdel").GetInt(), layer = avd.Field("skikt").GetInt();
        log(QStringLiteral("ändrar (eventuellt) avd {6} {0}, {1}/{2}.{3}({4}) aktuellt skogviewid {5}"),
            {wide ? run.fastidext : run.fastid, parcel, number, part, layer, avd.Field("skogviewid").GetInt(),
             wide ? "fastidext" : "fastid"});
        const auto found = ids.find({parcel, number, part});
        if (found == ids.end() || found->second == avd.Field("skogviewid").GetInt())
            continue;
        log(QStringLiteral("ändrar avd {0}/{1}.{2}({4}) <-- {3}"), {parcel, number, part, found->second, layer});
        avd.Field("skogviewid").SetInt(found->second);
        avd.Post();
    }
}

bool link() {
    const QString path = PcSkogMapFolder(pcSkogRun().fastid, QStringLiteral("ytor.dbf"));
    log(QStringLiteral("ytor_dbf {0}"), {path});
    RDb3File areas;
    areas.open(path, true);
    for (const char* field : {"id", "skifte", "avdnr", "avdnrdel"})
        if (areas.fieldIndex(field) < 0) {
            say(QStringLiteral("pcSKOG-export"),
                QStringLiteral("Hittade inte alla nödvändiga fält (id, skifte, avdnr, avdnrdel) i ytor.dbf. Ingen "
                               "koppling kommer att ske."));
            return false;
        }
    if (!areas.isWhole())
        throw FileError(QStringLiteral("%1 är kortare än den säger. Exportera kartan igen.").arg(path));
    const ViewerIds ids = numberStands(areas);
    areas.close();
    numberAreas(path, ids);

    PcSkogTables tables;
    px::Table& avd = tables.plan(QStringLiteral("avd.db"));
    log(QStringLiteral("Uppdaterar databasen med skogviewid {0}..."), {avd.path()});
    if (!avd.IsOpen())
        throw FileError(avd.error());
    numberRows(avd, ids);
    tables.commit();
    log(QStringLiteral("Klar med pcSkogIdefix..."), {});
    return true;
}

} // namespace

bool LinkMapToStands() {
    const auto fail = [](const QString& text) {
        log(QStringLiteral("Exception {0}"), {text});
        say(QStringLiteral("Exception!"), text);
        return false;
    };
    try {
        return link();
    } catch (const std::exception& e) {
        return fail(QString::fromUtf8(e.what()));
    } catch (...) {
        return fail(QStringLiteral("unknown"));
    }
}
