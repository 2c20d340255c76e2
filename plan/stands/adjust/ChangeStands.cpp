#include "plan/stands/adjust/ChangeStands.h"

#include "plan/data/property/StandRows.h"
#include "plan/stands/measures/Measures.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

#include <cstring>

void addLayers(std::vector<KeyChange>& changes, const QSet<StandKey>& chosen, TDataModule1& plan) {
    QSet<StandKey> named = chosen;
    for (size_t i = 0, count = changes.size(); i < count; ++i) {
        const KeyChange change = changes[i];
        if (change.from.layer() != 0 && !change.from.sameStand(change.to))
            continue; // it leaves its stand
        RegisterWalk walk(plan.TableAVD);
        for (bool found = walk.find(change.from.values(StandKey::AVDSKIKT)); found; found = walk.next()) {
            const StandKey other = StandKey::ofRecord(walk.record());
            if (!other.sameStand(change.from))
                break;
            StandKey to = other;
            for (int i = 0; i < StandKey::PartCount; ++i)
                if (const auto part = StandKey::Part(i);
                    part != StandKey::AVDSKIKT && other.part(part) == change.from.part(part))
                    to.set(part, change.to.part(part));
            if (to != other && !named.contains(other)) {
                named.insert(other);
                changes.push_back({other, to});
            }
        }
    }
}

namespace {

// The other figures follow, as when a person types; what was set keeps its value.
void deriveFigures(QByteArray& record, const QByteArray& before, const Table& stands, const CalculationBasis& basis) {
    const QByteArray set = record;
    Avd& stand = *reinterpret_cast<Avd*>(record.data());
    Measures::clearOldEconomy(stand, rowOf<Avd>(before));
    basis.calculate(stand);
    for (const auto& field : stands.fields()) {
        const FieldDefinition& place = field->definition();
        if (!field->isCalculated() &&
            memcmp(set.constData() + place.offset, before.constData() + place.offset, size_t(place.size)) != 0)
            memcpy(record.data() + place.offset, set.constData() + place.offset, size_t(place.size));
    }
}

} // namespace

bool changeStands(const QString& caption, const std::function<void(QByteArray&)>& change, TDataModule1& plan) {
    if (!plan.isOpen() || selectionHasEmptied(plan))
        return false;
    QString current;
    try {
        StandRows rows(plan);
        std::vector<qint64> positions;
        for (RegisterWalk walk(plan.TableAVD, RegisterWalk::Shown); walk.next();)
            positions.push_back(walk.position());
        std::vector<KeyChange> keys;
        QSet<StandKey> chosen;
        const CalculationBasis basis = plan.basis();
        LongRun run(caption, qint64(positions.size()));
        for (const qint64 position : positions) {
            if (!run.step()) {
                messages().status(QStringLiteral("Avbrutet: inget bestånd har ändrats."));
                return false;
            }
            CheckRegister(rows.stands, rows.stands.goTo(position));
            QByteArray record = rows.stands.record();
            const StandKey before = StandKey::ofRecord(record);
            current = standName(before);
            change(record);
            chosen.insert(before);
            if (const StandKey after = StandKey::ofRecord(record); after != before) {
                keys.push_back({before, after});
                before.store(record.data());
            }
            if (record != rows.stands.record()) {
                deriveFigures(record, rows.stands.record(), plan.TableAVD, basis);
                rows.store(record);
            }
        }
        current.clear();
        addLayers(keys, chosen, plan);
        rows.rename(keys);
        rows.commit();
        return true;
    } catch (const std::exception& error) {
        const QString text = QString::fromUtf8(error.what());
        ShowError(QStringLiteral("Inget bestånd har ändrats.\n") +
                  (current.isEmpty() ? text : QStringLiteral("Vid %1: %2").arg(current, text)));
        return false;
    }
}
