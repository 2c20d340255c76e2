#include "kvstod2/exchange/pcskog/Property.h"

#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "kvstod2/exchange/pcskog/Places.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Dates.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <set>

namespace {

constexpr int numbers = 10000; // in one parish

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    Library::instance().log().writeLine(FormatText(format, arguments));
}

struct Place {
    int code = 0;
    QString name;
};

QString LanName(PcSkogExporter& exporter, int county) {
    px::Table& table = exporter.tables.system("lank.db");
    return county != 0 && FindRowByInt(county, table, "lank") ? table.Field("namn").GetText() : QString();
}

// A code that the plan has stays; otherwise the name is looked up among those with the same codes above it.
Place placeOf(px::Table& table, const char* codeField, const Place& own, const QMap<QString, int>& above) {
    if (own.code != 0 || own.name.isEmpty() || above.values().contains(0))
        return own;
    for (; !table.AtEnd(); table.NextRecord()) {
        bool same = Text::sameText(table.Field("namn").GetText().trimmed(), own.name);
        for (auto one = above.begin(); same && one != above.end(); ++one)
            same = table.Field(one.key()).GetInt() == *one;
        if (same)
            return {table.Field(codeField).GetInt(), table.Field("namn").GetText()};
    }
    return own;
}

Place query_kommunkod(PcSkogExporter& exporter, int county, const Place& own) {
    log(QStringLiteral("query_kommunkod lanskod {0}, kommunkod {1}, kommunnamn \"{2}\""), {county, own.code, own.name});
    return placeOf(exporter.tables.system("kommunk.db"), "kommunk", own, {{"lank", county}});
}

Place query_sockenkod(PcSkogExporter& exporter, int county, int municipality, const Place& own) {
    log(QStringLiteral("query_sockenkod lanskod {0}, kommunkod {1}, sockenkod {2}, sockennamn \"{3}\""),
        {county, municipality, own.code, own.name});
    return placeOf(exporter.tables.system("sockenk.db"), "sockenk", own, {{"lank", county}, {"kommunk", municipality}});
}

// The first free number from `wanted` on, going round at `end`; -1 when none is.
int freeNumber(int wanted, int end, const std::set<qint64>& taken, qint64 base) {
    for (int step = 0; step < end; ++step)
        if (const int number = (wanted + step) % end; !taken.contains(base + number))
            return number;
    return -1;
}

// The wide identity is the parish with a number behind it. The narrow one is the same, cut to fit 31 bits.
bool chooseIds(PcSkogExporter& exporter, px::Table& fastigh, qint64 parish, const Fast& property, int& number) {
    std::set<qint64> wide, narrow;
    for (fastigh.First(); !fastigh.AtEnd(); fastigh.NextRecord()) {
        narrow.insert(fastigh.Field("fastid").GetInt());
        if (fastigh.HasField("fastidext"))
            wide.insert(fastigh.Field("fastidext").GetInt64());
    }
    if (wide.empty())
        wide = narrow;
    const auto full = [&](int place) {
        exporter.AddExportError(QStringLiteral("Det finns inga lediga fastighetsnummer i LKS {0:02d}{1:02d}{2:02d}. "
                                               "Rensa ut lite bland dina pcSkogsfastigheter. Felkod "
                                               "Fastighetsnummer.{3}"),
                                {property.LANKOD, property.KOMMUNKOD, property.SOCKENKOD, place});
        return false;
    };
    const int wanted = std::abs(Numbers::leadingInt(PlanFieldText(property.FASTID).right(4))) % numbers;
    const qint64 base = parish * numbers;
    log(QStringLiteral("truefastid {0}, fastnr {1}"), {base, std::max(wanted, 1)});
    number = freeNumber(std::max(wanted, 1), numbers, wide, base);
    if (number < 0)
        return full(1);
    const qint64 wideId = base + number;
    int scale = numbers;
    qint64 value = wideId;
    for (; value > INT32_MAX; value /= 10)
        scale /= 10;
    log(QStringLiteral("truefastid {0}, fastnr {1}"), {wideId, number});
    log(QStringLiteral("n2 {0}, skala {1}"), {value, scale});
    const qint64 narrowBase = value / scale * scale;
    const int rest = freeNumber(number % scale, scale, narrow, narrowBase);
    if (rest < 0)
        return full(2);
    log(QStringLiteral("n3 {0}, n4 {1}"), {narrowBase, narrowBase + rest});
    pcSkogRun().fastidext = wideId;
    pcSkogRun().fastid = qint32(narrowBase + rest);
    return true;
}

// Where pcSKOG's viewer finds the map, and what its other table of properties holds.
void listProperty(PcSkogExporter& exporter) {
    const PcSkogRun& run = pcSkogRun();
    if (px::Table& files = exporter.plan("sv2files.db"); files.IsOpen()) {
        files.NewRecord();
        files.Field("fastid").SetInt(run.fastid);
        files.Field("fastnamn").SetText(run.name);
        files.Field("path").SetText(PcSkogMapFolder(run.fastid));
        files.Field("karta").SetBool(true);
        exporter.endRow(files);
    }
    if (px::Table& native = exporter.plan("pcskog2native.db"); native.IsOpen()) {
        native.NewRecord();
        native.Field("fastid").SetInt(run.fastid);
        exporter.endRow(native);
    }
}

} // namespace

QString create_unique_fastnamn(const QString& name, int longest, const QStringList& taken) {
    const LogScope scope(Library::instance().log(), QStringLiteral("create_unique_fastnamn"));
    const QString whole = name.left(longest);
    if (!taken.contains(whole))
        return whole;
    for (int number = 2; number <= taken.size() + 2; ++number) {
        const QString suffix = FormatText(QStringLiteral("({0})"), {number});
        const QString candidate = whole.left(std::max<qsizetype>(longest - suffix.size(), 0)) + suffix;
        if (candidate.size() <= longest && !taken.contains(candidate))
            return candidate;
    }
    return {};
}

bool create_fastighet(PcSkogExporter& exporter) {
    const LogScope scope(Library::instance().log(), QStringLiteral("create_fastighet"));
    const Fast& property = Library::instance().property();
    const int county = property.LANKOD == 11 ? 12 : property.LANKOD;
    if (property.LANKOD == 11)
        log(QStringLiteral("Ändrar från län Kristianstad till Skåne"), {});
    const QString countyName = LanName(exporter, county);
    log(QStringLiteral("Län \"{0}\" {1}"), {countyName, county});
    const Place municipality =
        query_kommunkod(exporter, county, {property.KOMMUNKOD, PlanFieldText(property.KOMMUNNAMN)});
    log(QStringLiteral("Kommun \"{0}\" {1}"), {municipality.name, municipality.code});
    const Place parish =
        query_sockenkod(exporter, county, municipality.code, {property.SOCKENKOD, PlanFieldText(property.SOCKENNAMN)});
    log(QStringLiteral("Socken \"{0}\" {1}"), {parish.name, parish.code});
    if (county <= 0 || municipality.code <= 0 || parish.code <= 0) {
        exporter.AddExportError(QStringLiteral("Länskod({0}), kommunkod({1}) och/eller sockenkod({2}) är 0. LKS måste "
                                               "anges vid export till pcSkog."),
                                {county, municipality.code, parish.code});
        return false;
    }

    px::Table& fastigh = exporter.plan("fastigh.db");
    if (!FindRowByText(fastigh, "fastnamn", exporter.templateName)) {
        exporter.AddExportError(QStringLiteral("Hittade inte mallen '{0}' i pcSkog."), {exporter.templateName});
        return false;
    }
    const QByteArray settings = fastigh.Record();
    int number = 0;
    if (!chooseIds(exporter, fastigh, (qint64(county) * 100 + municipality.code) * 100 + parish.code, property, number))
        return false;
    const QString wanted = PlanFieldText(property.FASTIGHETSBETECKNIN);
    const PcSkogRun& run = pcSkogRun();
    pcSkogRun().name =
        create_unique_fastnamn(wanted, fastigh.Field("fastnamn").definition().length, PropertyNames(fastigh));
    if (run.name.isEmpty() && !wanted.isEmpty()) {
        exporter.AddExportError(QStringLiteral("Alla namn som liknar '{0}' är upptagna i pcSkog."), {wanted});
        return false;
    }

    fastigh.NewRecord();
    fastigh.SetRecord(settings);
    fastigh.Field("fastid").SetInt(run.fastid);
    fastigh.Field("fastnamn").SetText(run.name);
    if (fastigh.HasField("fastidext"))
        fastigh.Field("fastidext").SetInt64(run.fastidext);
    fastigh.Field("lank").SetInt(county);
    fastigh.Field("kommunk").SetInt(municipality.code);
    fastigh.Field("sockenk").SetInt(parish.code);
    fastigh.Field("fastnr").SetInt(number);
    fastigh.Field("lan").SetText(countyName);
    fastigh.Field("kommun").SetText(municipality.name);
    fastigh.Field("socken").SetText(parish.name);
    fastigh.Field("ar").SetInt(property.YEAR);
    fastigh.Field("agare").SetText(PlanFieldText(property.AGARE));
    fastigh.Field("padress").SetText(PlanFieldText(property.POSTNR));
    fastigh.Field("port").SetText(PlanFieldText(property.POSTADRESS));
    if (property.INDELDATE.year != 0)
        fastigh.Field("idatum").SetText(Dates::isoDate(property.INDELDATE.date()));
    fastigh.Field("planlaggar").SetText(PlanFieldText(property.INDELARE));
    exporter.stampRow(fastigh);
    if (property.AJOURDATUM.year != 0)
        fastigh.Field("planstart").SetInt(property.AJOURDATUM.year);
    if (fastigh.HasField("hoh"))
        fastigh.Field("hoh").SetInt(property.HOJDHAV);
    if (!exporter.endRow(fastigh))
        return false;
    listProperty(exporter);
    return true;
}
