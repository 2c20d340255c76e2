#include "plan/data/property/NumberHistory.h"

#include "common/records/PlanRecords.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QSet>
#include <map>

namespace {

using NewKeys = QHash<StandKey, StandKey>;

QString fileOf(const TActProjPara& property) {
    return FastighetsFil(QStringLiteral("NYNUMMER.btr"), property);
}

// Each row says in its note which change it is of.
std::map<int, NewKeys> read(const TActProjPara& property) {
    std::map<int, NewKeys> changes;
    if (Paths::fileExists(fileOf(property)))
        for (RegisterWalk walk(fileOf(property), Omnumrering::definition()); walk.next();)
            changes[walk.row<Omnumrering>().NOTERING.text().toInt()].insert(
                StandKey::ofRecord(walk.record()), StandKey::ofRecord(walk.record().sliced(StandKey::length)));
    return changes;
}

} // namespace

int NumberHistory::changes(const TActProjPara& property) {
    const auto all = read(property);
    return all.empty() ? 0 : all.rbegin()->first;
}

QHash<StandKey, StandKey> NumberHistory::since(int change, const TActProjPara& property) {
    const auto all = read(property);
    NewKeys now;
    for (auto next = all.upper_bound(change); next != all.end(); ++next) {
        const QSet<StandKey> known(now.cbegin(), now.cend());
        for (StandKey& key : now)
            key = next->second.value(key, key);
        for (auto one = next->second.cbegin(); one != next->second.cend(); ++one)
            if (!known.contains(one.key()) && !now.contains(one.key())) // else it is a stand that came later
                now.insert(one.key(), one.value());
    }
    return now;
}

NumberHistory::NumberHistory(const std::vector<KeyChange>& changes, const TActProjPara& property, Register& stands) {
    if (changes.empty() || !Paths::fileExists(FastighetsFil(QStringLiteral("fastighet.xml"), property)))
        return;
    const QString path = fileOf(property), note = QString::number(1 + this->changes(property));
    if (!Paths::fileExists(path))
        CheckRegister(rows_, Register::create(path, Omnumrering::definition()));
    CheckRegister(rows_, rows_.open(path, Omnumrering::definition()));
    RegisterTransaction together(stands, {&rows_});
    CheckRegister(stands, together.status());
    for (const KeyChange& change : changes) {
        QByteArray record = Omnumrering::definition().emptyRecord();
        change.from.store(record.data());
        change.to.store(record.data() + StandKey::length);
        reinterpret_cast<Omnumrering*>(record.data())->NOTERING.set(note);
        CheckRegister(rows_, rows_.insert(record));
    }
    CheckRegister(stands, together.commit());
}
