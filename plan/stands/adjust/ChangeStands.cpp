#include "plan/stands/adjust/ChangeStands.h"
#include "common/records/Avd.h"
#include "plan/data/property/RunScope.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

#include <QSet>

namespace {

// A stand that moves takes along those of its layers that were not chosen themselves.
void addLayers(std::vector<KeyChange>& changes, const QSet<StandKey>& chosen, TDataModule1& plan) {
    for (size_t i = 0, count = changes.size(); i < count; ++i) {
        const KeyChange change = changes[i];
        if (change.from.sameStand(change.to))
            continue;
        for (const StandKey& layer : withLayers(change.from, plan)) {
            if (chosen.contains(layer))
                continue;
            StandKey to = layer;
            for (int part = 0; part < StandKey::AVDSKIKT; ++part)
                to.set(StandKey::Part(part), change.to.part(StandKey::Part(part)));
            changes.push_back({layer, to});
        }
    }
}

} // namespace

bool changeStands(const QString& caption, const std::function<void(QByteArray&)>& change, TDataModule1& plan) {
    if (!plan.isOpen())
        return false;
    Table& stands = plan.TableAVD;
    QString current;
    try {
        const RunScope scope(plan);
        const std::vector<qint64> rows = stands.positions();
        Register reg;
        CheckRegister(reg, reg.open(stands.path(), stands.definition()));
        RegisterTransaction all(reg);
        CheckRegister(reg, all.status());
        std::vector<KeyChange> keys;
        QSet<StandKey> chosen;
        std::vector<std::pair<qint64, QByteArray>> written; // with what was there before
        LongRun run(caption, qint64(rows.size()));
        for (const qint64 row : rows) {
            if (!run.step()) {
                messages().status(QStringLiteral("Avbrutet: inget bestånd har ändrats."));
                return false;
            }
            CheckRegister(reg, reg.goTo(row));
            const StandKey before = StandKey::ofRecord(reg.record());
            current = standName(before);
            QByteArray record = reg.record();
            change(record);
            chosen.insert(before);
            if (const StandKey after = StandKey::ofRecord(record); after != before) {
                keys.push_back({before, after});
                before.store(record.data());
            }
            if (record == reg.record())
                continue;
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            RecalculateAvd(stand);
            stand.SENASTDATUM.set(QDate::currentDate());
            written.push_back({row, reg.record()});
            CheckRegister(reg, reg.update(record));
        }
        current.clear();
        CheckRegister(reg, all.commit());
        addLayers(keys, chosen, plan);
        if (!BytNycklar(keys, plan)) { // it has said why, and keys are as they were
            RegisterTransaction back(reg);
            for (const auto& [row, record] : written) {
                CheckRegister(reg, reg.goTo(row));
                CheckRegister(reg, reg.update(record));
            }
            CheckRegister(reg, back.commit());
            return false;
        }
        return true;
    } catch (const std::exception& error) {
        const QString text = QString::fromUtf8(error.what());
        ShowError(QStringLiteral("Inget bestånd har ändrats.\n") +
                  (current.isEmpty() ? text : QStringLiteral("Vid %1: %2").arg(current, text)));
        return false;
    }
}
