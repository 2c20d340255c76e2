#include "kvstod2/exchange/pcskog/StandRows.h"

#include "kvstod2/session/Library.h"

#include <cmath>

namespace {

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    if (Library::instance().log().active())
        Library::instance().log().writeLine(FormatText(format, arguments));
}

// pcSKOG's classes 1 to 4. PRI counts years where the property says so, else it is a class already.
int priorityClass(int priority, bool inYears) {
    if (priority < 0)
        return -1;
    if (!inYears)
        return std::min(priority, 4);
    return priority <= 1 ? priority : priority <= 5 ? 2 : priority <= 10 ? 3 : 4;
}

} // namespace

// ---- measures and history -----------------------------------------------------------------------------------------

double ExportStandMeasures(PcSkogExporter& exporter, const Avd& stand, px::Table& atg) {
    const Fast& property = Library::instance().property();
    const CodeTables& codes = exporter.codes;
    double volume = 0;
    int number = 0;
    for (int i = 0; i < 4; ++i) {
        const int code = stand.CUT[i], priority = std::max<int>(stand.PRI[i], 0), year = property.YEAR + priority - 1;
        if (code == 0)
            continue;
        if (!codes.measureNames.contains(code)) {
            exporter.ReportStandHeader();
            exporter.AddExportError(QStringLiteral("Åtgärd nummer {0} har en felaktig kod {1}... Åtgärden ignoreras"),
                                    {i + 1, code});
            continue;
        }
        const QString name = codes.measureNames.value(code);
        const int theirs = codes.measure(code), rank = priorityClass(priority, property.PRIORITET);
        log(QStringLiteral("{6}/{7}.{8}: Åtgärder nummer {0}/{1}='{2}'/{3} {4}/{9}/{5}"),
            {i, code, name, theirs, priority, year, stand.SKIFTE.text(), stand.AVDNR.text(), stand.AVDDEL.text(),
             rank});
        volume += exact(stand.UTGV[i]);

        beginStandRow(exporter, stand, atg);
        atg.Field("atgnr").SetInt(++number);
        atg.Field("atgtyp").SetText(codes.measureTypes.value(PlanFieldText(stand.TYP[i]).toLower()));
        atg.Field("prioritet").SetInt(std::max(rank, 0));
        atg.Field("atgardtxt").SetText(name);
        atg.Field("atgard").SetInt(theirs);
        atg.Field("uttagproc").SetInt(stand.UTGP[i]);
        atg.Field("uttagm3sk").SetInt(int(exact(stand.UTGV[i])));
        if (atg.HasField("atgar"))
            atg.Field("atgar").SetInt(year);
        atg.Field("skogviewid").SetInt(++exporter.measureCounter);
        exporter.stampRow(atg);
        exporter.endRow(atg);
    }
    return volume;
}

void ExportStandHistory(const Avd& stand, PcSkogExporter& exporter, RowsOfStands<Historik>& history,
                        px::Table& besthist) {
    history.of(StandKey::of(stand), [&](const Historik& row, QByteArrayView) {
        beginStandRow(exporter, stand, besthist);
        besthist.Field("ar").SetInt(row.HISDATE.year);
        besthist.Field("atg").SetText(QString::number(exporter.codes.measure(row.HISKOD)));
        besthist.Field("atgtxt").SetText(exporter.codes.measureNames.value(row.HISKOD));
        besthist.Field("uttag").SetInt(int(exact(row.VOLYM)));
        besthist.Field("arg").SetDouble(exact(row.AREAL));
        besthist.Field("notering").SetText(PlanFieldText(row.NOTERING));
        exporter.endRow(besthist);
    });
}

// ---- species ------------------------------------------------------------------------------------------------------

namespace {

struct SpeciesRow {
    int code = 0, species = 0, quality = 0;             // pcSKOG's code and the plan's
    int share = 0, stems = 0, diameter = 0, height = 0; // mm and dm
    double basalArea = 0;
    int merged = 1;
};

std::vector<SpeciesRow> speciesRows(const CodeTables& codes, const Avd& stand) {
    std::vector<SpeciesRow> rows;
    for (int i = 0; i < 6; ++i) {
        if (stand.TSL[i] == 0)
            continue;
        const SpeciesRow row{codes.species(stand.TSLKOD[i]),
                             stand.TSLKOD[i],
                             stand.KVALITET[i],
                             stand.TSL[i],
                             stand.STAMTSL[i],
                             stand.DIAMTSL[i],
                             stand.HTSL[i],
                             exact(stand.GYTSL[i])};
        const auto same =
            std::find_if(rows.begin(), rows.end(), [&](const SpeciesRow& r) { return r.code == row.code; });
        if (same == rows.end()) {
            rows.push_back(row);
            continue;
        }
        same->share += row.share;
        same->stems += row.stems;
        same->diameter += row.diameter;
        same->height += row.height;
        same->basalArea += row.basalArea;
        ++same->merged;
    }
    for (SpeciesRow& row : rows) {
        if (row.merged > 1)
            log(QStringLiteral("tsl {0} {1} -> {2} #{3}"),
                {int(&row - rows.data()), row.species, row.code, row.merged});
        row.diameter /= row.merged; // in whole tenths, as the plan has them
        row.height /= row.merged;
    }
    return rows;
}

} // namespace

void ExportStandSpecies(PcSkogExporter& exporter, const Avd& stand, px::Table& tsl) {
    for (const SpeciesRow& row : speciesRows(exporter.codes, stand)) {
        beginStandRow(exporter, stand, tsl);
        tsl.Field("tslk").SetInt(row.code);
        tsl.Field("tradford").SetInt(row.share);
        tsl.Field("dgv").SetDouble(row.diameter / 10.0);
        tsl.Field("mhojd").SetDouble(row.height / 10.0);
        tsl.Field("stamant").SetDouble(row.stems);
        tsl.Field("grundyta").SetInt(int(wholeUnits(row.basalArea)));
        tsl.Field("osandel").SetInt(row.quality);
        tsl.Field("skogviewid").SetInt(exporter.standCounter);
        exporter.stampRow(tsl);
        exporter.endRow(tsl);
    }
}
