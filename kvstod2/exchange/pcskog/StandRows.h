// What belongs to one stand and lies in tables of its own. Each writes its rows under the stand's numbers in pcSKOG.
#pragma once

#include "common/StandKey.h"
#include "common/records/PlanRecords.h"
#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "platform/registers/RegisterWalk.h"

#include <charconv>

// A stored float as the number that was entered: 2.6, not 2.59999990463257.
inline double exact(float stored) {
    char text[32];
    double value = 0;
    std::from_chars(text, std::to_chars(text, text + sizeof text, stored).ptr, value);
    return value;
}
// Whole units, where sums of decimals may come out a trifle below them.
inline double wholeUnits(double value) {
    return std::floor(value + 1e-6);
}

// A register's rows of one stand after the other, in one walk: stands must be asked for in the order of their keys.
template <class Row> class RowsOfStands {
public:
    explicit RowsOfStands(const QString& path) : walk_(path, Row::definition()), more_(walk_.next()) {}
    // Calls `take` with each row and its whole record.
    template <class Take> void of(const StandKey& stand, Take take) {
        while (more_ && StandKey::ofRecord(walk_.record()) < stand)
            more_ = walk_.next();
        for (; more_ && StandKey::ofRecord(walk_.record()) == stand; more_ = walk_.next())
            take(walk_.row<Row>(), walk_.record());
    }

private:
    RegisterWalk walk_;
    bool more_;
};

// Identity, parcel, number, part and layer, as all tables of stands have them. Starts the row.
void beginStandRow(PcSkogExporter& exporter, const Avd& stand, px::Table& table);

// Returns the volume of all measures, m3sk.
double ExportStandMeasures(PcSkogExporter& exporter, const Avd& stand, px::Table& atg);
void ExportStandHistory(const Avd& stand, PcSkogExporter& exporter, RowsOfStands<Historik>& history,
                        px::Table& besthist);
// Species that are one to pcSKOG become one row.
void ExportStandSpecies(PcSkogExporter& exporter, const Avd& stand, px::Table& tsl);
