#include "plan/stands/selection/ApplySelection.h"
#include "common/Dictionary.h"
#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

#include <QUuid>

// No function: all stands are shown.
static void filterBy(std::function<bool(QByteArrayView)> accepts, TDataModule1& plan) {
    Table& stands = plan.TableAVD;
    const ControlsGuard guard(stands);
    const bool filtered = bool(accepts);
    stands.setFilter(std::move(accepts));
    stands.setFiltered(filtered);
    stands.first();
}

SelectedStands applySelection(const std::shared_ptr<const Selection>& selection, bool fixed, TDataModule1& plan) {
    Table& stands = plan.TableAVD;
    stands.refresh(); // what is being written is stored, or nothing happens
    SelectedStands chosen;
    {
        LongRun run(QStringLiteral("Söker bestånd"), plan.AvdAntal());
        RegisterWalk walk(stands);
        while (walk.next()) {
            if (!run.step()) {
                chosen = {};
                chosen.stopped = true;
                break;
            }
            if (selection->ExekveraUrval(walk.record())) {
                chosen.keys.push_back(StandKey::ofRecord(walk.record()));
                chosen.area += walk.row<Avd>().AREAL;
            }
        }
    }
    if (chosen.keys.empty() || fixed) {
        selectStands(chosen.keys, plan);
        return chosen;
    }
    filterBy([selection](QByteArrayView record) { return selection->ExekveraUrval(record); }, plan);
    return chosen;
}

void selectStands(const std::vector<StandKey>& stands, TDataModule1& plan) {
    if (stands.empty()) {
        filterBy({}, plan);
        return;
    }
    struct Fixed {
        QSet<StandKey> keys;
        QObject connected;
    };
    const auto fixed = std::make_shared<Fixed>();
    fixed->keys = QSet<StandKey>(stands.begin(), stands.end());
    QObject::connect(&plan, &TDataModule1::keysChanged, &fixed->connected,
                     [keys = &fixed->keys](const auto& newKeys) { followKeys(*keys, newKeys); });
    filterBy([fixed](QByteArrayView record) { return fixed->keys.contains(StandKey::ofRecord(record)); }, plan);
}

bool hasSelection(TDataModule1& plan) {
    return plan.isOpen() && plan.TableAVD.hasFilter();
}

bool switchSelection(bool on, TDataModule1& plan) {
    if (!hasSelection(plan))
        return false;
    Table& stands = plan.TableAVD;
    const ControlsGuard guard(stands);
    stands.setFiltered(on);
    if (!on)
        return true;
    if (!stands.positions().empty())
        return true;
    stands.setFiltered(false);
    return false;
}

std::vector<StandKey> shownStands(TDataModule1& plan) {
    std::vector<StandKey> keys;
    RegisterWalk walk(plan.TableAVD, RegisterWalk::Shown);
    while (walk.next())
        keys.push_back(StandKey::ofRecord(walk.record()));
    return keys;
}

qint64 ByggPrFilter(const std::vector<StandKey>& stands, TDataModule1& plan) {
    const QString path = FastighetsFil(QStringLiteral("PRFILTER.BTR"), plan.project());
    if (!CreateBtrvTable(PlanDir(), QStringLiteral("OMNUMRERING"), path)) {
        ShowError(QStringLiteral("Kunde inte skapa %1\r\nAvbryter!").arg(path));
        return 0;
    }
    Register filter;
    if (filter.open(path, Omnumrering::definition()) != RegisterStatus::Ok) {
        ShowError(QStringLiteral("Kunde inte öppna %1\r\nAvbryter!").arg(path));
        return 0;
    }
    RegisterTransaction all(filter);
    RegisterStatus status = all.status();
    QByteArray record = Omnumrering::definition().emptyRecord();
    const QString note = QUuid::createUuid().toString(QUuid::WithoutBraces);
    reinterpret_cast<Omnumrering*>(record.data())->NOTERING.set(note);
    for (const StandKey& key : stands) {
        if (status != RegisterStatus::Ok)
            break;
        key.store(record.data()); // its first ten fields
        status = filter.insert(record);
    }
    if (status == RegisterStatus::Ok)
        status = all.commit();
    if (status == RegisterStatus::Ok) {
        PublishSelection(note);
        return qint64(stands.size());
    }
    ShowError(filter.errorText());
    return 0;
}
