#include "plan/mapwindow/forest/ArealBerakning.h"

#include "maplib/definitions/OpenMap.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/data/property/AreaKeeper.h"
#include "plan/data/property/CalculationBasis.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/StandRows.h"
#include "plan/data/property/Stands.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/mapwindow/forest/StandMeasure.h"
#include "platform/base/LongRun.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <cmath>
#include <map>

namespace {

// Square metres that lines take from each parcel.
using LineDeductionTable = std::map<int, StandMeasure::LineGround>;

constexpr float smallest = 0.001f; // ha
constexpr int productiveForest = 0;

// As when a person types it: volumes follow, and deductions that were given in percent. Old stands keep their share.
void setArea(Avd& stand, float area, const CalculationBasis& basis) {
    for (int i = 0; i < 3; ++i) {
        float& hectares = stand.PROCD[i];
        if (!(hectares > 0) || !stand.HAPROC[i])
            continue;
        if (stand.VERSION >= 1)
            hectares = area * stand.AREALAVDRAGHAPROC[i] / 100;
        else if (stand.AREAL > 0)
            hectares = hectares / stand.AREAL * area;
    }
    stand.AREAL = area;
    basis.calculate(stand);
}

bool AreaChangeApplies(const Avd& stand, const StandKey& key, float area) {
    if (!(area > smallest) || area == stand.AREAL)
        return false;
    const int layer = key.layer();
    return layer != 1 && layer != 2;
}

// A stand may go on in other sheets than the open one. They are as their files have them.
class OtherSheets {
public:
    OtherSheets() {
        const auto& open = ProjUtil::ActiveProject();
        const MapState& map = RivData::map();
        for (int row = 1; row <= MapState::rows; ++row)
            for (int column = 1; column <= MapState::columns; ++column)
                if (RivData::SheetExists(row, column) && (row != map.row || column != map.column)) {
                    const auto& sheet = sheets_.emplace_back(std::make_unique<OpenMap>(
                        MapPlace{open.projectFolder, open.mapName, ProjUtil::SheetNumberText(row, column)}));
                    if (!sheet->error().isEmpty())
                        throw RegisterError(RegisterStatus::IoError, sheet->error());
                    const SessionScope there(sheet->session());
                    measures_.push_back(std::make_unique<StandMeasure>());
                }
    }
    double hectares(QByteArrayView key, StandMeasure::Deduct deduct, StandMeasure::LineGround& taken,
                    StandMeasure::Counted& counted) const {
        double sum = 0;
        for (size_t i = 0; i < sheets_.size(); ++i) {
            const SessionScope there(sheets_[i]->session());
            sum += measures_[i]->hectares(key, deduct, taken, counted);
        }
        return sum;
    }
    std::optional<Node> numberPlace(const StandKey& key) const { // all have the units of the map
        for (const auto& sheet : sheets_) {
            const SessionScope there(sheet->session());
            if (const auto place = StandAreaWalk::numberPlace(key))
                return place;
        }
        return {};
    }

private:
    std::vector<std::unique_ptr<OpenMap>> sheets_;
    std::vector<std::unique_ptr<StandMeasure>> measures_;
};

QString shortName(const StandKey& key) {
    const QString name = key.part(StandKey::SKIFTE) + u'/' + key.part(StandKey::AVDNR);
    return key.number(StandKey::AVDDEL) ? name + u'.' + key.part(StandKey::AVDDEL) : name;
}

int parcelOf(const StandKey& key) {
    const QString text = key.part(StandKey::SKIFTE);
    if (const auto number = Numbers::parseInt(text))
        return int(*number);
    throw RegisterError(RegisterStatus::InvalidKey,
                        QStringLiteral("Skiftet \"%1\" i %2 är inget tal.").arg(text, standName(key)));
}

void WriteLinjAre(const LineDeductionTable& table, const TDataModule1& plan) {
    QStringList lines{QStringLiteral("\"Skifte\",\"Nummer\",\"Namn\",\"Areal(ha)\",\"Längd(m)\",\"Bredd(m)\"")};
    for (const auto& [parcel, ground] : table)
        for (int code = 0; code < StandMeasure::lineCodes; ++code) {
            const double taken = ground[size_t(code)];
            const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Line, code);
            if (taken > 0 && definition->GroundWidth > 0)
                lines += QStringLiteral("%1,%2,\"%3\",%4,%5,%6")
                             .arg(parcel)
                             .arg(code)
                             .arg(definition->Name, Numbers::formatFixed(taken / 10000, 2),
                                  Numbers::formatFixed(taken / double(definition->GroundWidth), 0),
                                  Numbers::formatFixed(double(definition->GroundWidth), 0));
        }
    QString error;
    const QString path = FastighetsFil(QStringLiteral("linj0101.are"), plan.project());
    if (!Text::writeLines(path, lines, Text::CodePage::Ansi1252, &error))
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("%1 kan inte sparas: %2").arg(path, error));
}

// A layer that covers its whole stand follows it.
int followMainStands(StandRows& rows, const std::vector<qint64>& positions, const CalculationBasis& basis) {
    int changed = 0;
    AreaKeeper areas(rows.stands);
    for (auto position = positions.rbegin(); position != positions.rend(); ++position) {
        CheckRegister(rows.stands, rows.stands.goTo(*position));
        QByteArray record = rows.stands.record();
        const StandKey key = StandKey::ofRecord(record);
        Avd kept = *reinterpret_cast<const Avd*>(record.constData());
        areas.update(kept, key);
        Avd& stand = *reinterpret_cast<Avd*>(record.data());
        const int layer = key.layer();
        if ((layer != 1 && layer != 2) || !stand.SAMAREALHUVUDAVD || !(kept.AREAL > smallest) ||
            kept.AREAL == stand.AREAL)
            continue;
        setArea(stand, kept.AREAL, basis);
        rows.store(record);
        ++changed;
    }
    return changed;
}

} // namespace

ArealBerakning::Outcome ArealBerakning::UpdateFromMap(Mode mode, TDataModule1& plan, bool store) {
    LongRun run(mode == Mode::Areas ? QStringLiteral("Beräknar arealer...") : QStringLiteral("Kooridnatsätter..."));
    const StandMeasure map;
    const OtherSheets others;
    const std::vector<int> groups = GruppkodLista(plan);
    const CalculationBasis basis = plan.basis();
    StandRows rows(plan);
    const std::vector<qint64> positions = rows.stands.positions();
    run.setMaximum(qint64(positions.size()));
    LineDeductionTable taken;
    Outcome outcome;
    for (const qint64 position : positions) {
        CheckRegister(rows.stands, rows.stands.goTo(position));
        QByteArray record = rows.stands.record();
        Avd& stand = *reinterpret_cast<Avd*>(record.data());
        const StandKey key = StandKey::ofRecord(record);
        run.setText(shortName(key));
        const QByteArrayView bytes(key.bytes(), StandKey::length);
        bool changed = false;
        if (mode == Mode::Areas) {
            const bool forest =
                size_t(stand.AGOSLAG) < groups.size() && groups[size_t(stand.AGOSLAG)] == productiveForest;
            const auto deduct = key.layer() != 0 ? StandMeasure::Deduct::Nothing
                                : forest         ? StandMeasure::Deduct::AllLines
                                                 : StandMeasure::Deduct::Lines;
            StandMeasure::LineGround& lines = taken[parcelOf(key)];
            StandMeasure::Counted counted;
            const double here = map.hectares(bytes, deduct, lines, counted); // first: this sheet is the one that counts
            const auto area = float(here + others.hectares(bytes, deduct, lines, counted));
            changed = AreaChangeApplies(stand, key, area);
            if (area <= smallest && stand.AREAL > smallest && key.layer() == 0)
                outcome.missing += shortName(key);
            if (counted.twins)
                outcome.twins += shortName(key);
            if (changed)
                setArea(stand, area, basis);
        } else if (const std::optional<Node> here = StandAreaWalk::numberPlace(key),
                   place = here ? here : others.numberPlace(key);
                   place) {
            const PointD at = RivData::ToWorld(*place);
            const auto x = qint32(std::floor(at.x + 0.5)), y = qint32(std::floor(at.y + 0.5));
            changed = stand.KOORDX1 != x || stand.KOORDY1 != y;
            stand.KOORDX1 = x, stand.KOORDY1 = y;
        }
        if (changed) {
            rows.store(record);
            ++outcome.changed;
        }
        if (!run.step())
            return {};
    }
    if (mode == Mode::Areas)
        outcome.changed += followMainStands(rows, positions, basis);
    if (store) {
        if (mode == Mode::Areas)
            WriteLinjAre(taken, plan);
        rows.commit();
    }
    outcome.complete = true;
    return outcome;
}
