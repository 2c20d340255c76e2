#include "plan/data/property/NumberHistory.h"

#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QFileInfo>
#include <QSet>
#include <map>
#include <optional>

namespace {

using NewKeys = QHash<StandKey, StandKey>;

QString fileOf(const TActProjPara& property) {
    return FastighetsFil(QStringLiteral("NYNUMMER.btr"), property);
}

// Each row says in its note which change it is of, that of a deleted stand also in which plan year: "17 2024". Those
// without a stand come first, and name a plan year and the change up to which it has followed: "2024 16".
int changeOf(const Omnumrering& row) {
    return row.NOTERING.text().section(u' ', 0, 0).toInt();
}

std::map<int, NewKeys> read(const TActProjPara& property) {
    std::map<int, NewKeys> changes;
    if (Paths::fileExists(fileOf(property)))
        for (RegisterWalk walk(fileOf(property), Omnumrering::definition()); walk.next();)
            if (const auto [from, to] = keyChangeOf(walk.record()); from != StandKey()) {
                const QString year = walk.row<Omnumrering>().NOTERING.text().section(u' ', 1, 1);
                NewKeys& change = changes[changeOf(walk.row<Omnumrering>())];
                if (year.isEmpty() || year == property.year)
                    change.insert(from, to);
            }
    return changes;
}

struct Behind {
    qint64 row;
    QString year;
    int change;
};
std::vector<Behind> yearsBehind(const Register& rows) {
    std::vector<Behind> years;
    for (RegisterWalk walk(rows); walk.next() && StandKey::ofRecord(walk.record()) == StandKey();) {
        const QString note = walk.row<Omnumrering>().NOTERING.text();
        years.push_back({walk.position(), note.section(u' ', 0, 0), note.section(u' ', 1, 1).toInt()});
    }
    return years;
}

} // namespace

KeyChange keyChangeOf(QByteArrayView record) {
    return {StandKey::ofRecord(record), StandKey::ofRecord(record.sliced(StandKey::length))};
}

QByteArray recordOf(const KeyChange& change, const QString& note) {
    QByteArray record = Omnumrering::definition().emptyRecord();
    change.from.store(record.data());
    change.to.store(record.data() + StandKey::length);
    reinterpret_cast<Omnumrering*>(record.data())->NOTERING.set(note);
    return record;
}

int NumberHistory::changes(const TActProjPara& property) {
    // The latest one was written last: who only asks whether there is a new one need not read them all.
    if (Paths::fileExists(fileOf(property)))
        for (RegisterWalk walk(fileOf(property), Omnumrering::definition(), -1); walk.previous();)
            if (StandKey::ofRecord(walk.record()) != StandKey())
                return changeOf(walk.row<Omnumrering>());
    return 0;
}

QDateTime NumberHistory::lastChange(const TActProjPara& property) {
    return QFileInfo(Paths::resolve(fileOf(property))).lastModified();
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

NumberHistory::Note::Note(const std::vector<KeyChange>& changes, const QStringList& years, const TActProjPara& property,
                          Register& stands) {
    if (changes.empty())
        return;
    const QString path = fileOf(property);
    const int before = NumberHistory::changes(property);
    if (!Paths::fileExists(path))
        CheckRegister(rows_, Register::create(path, Omnumrering::definition()));
    CheckRegister(rows_, rows_.open(path, Omnumrering::definition()));
    RegisterTransaction together(stands, {&rows_});
    CheckRegister(stands, together.status());
    const auto add = [&](const KeyChange& change, const QString& note) {
        CheckRegister(rows_, rows_.insert(recordOf(change, note)));
    };
    for (const KeyChange& change : changes)
        add(change, QString::number(before + 1) + (change.to == StandKey() ? u' ' + property.year : QString()));
    for (const QString& year : years)
        add({}, year + u' ' + QString::number(before));
    CheckRegister(stands, together.commit());
}

void NumberHistory::catchUp(const TActProjPara& property,
                            const std::function<void(Register&, const std::vector<KeyChange>&)>& follow) {
    Register rows;
    if (!Paths::fileExists(fileOf(property)))
        return;
    CheckRegister(rows, rows.open(fileOf(property), Omnumrering::definition()));
    std::optional<RegisterError> failure;
    for (const Behind& year : yearsBehind(rows))
        try {
            const QString path = FastighetsFil(AvdFilnamn(year.year), property);
            Register stands;
            const bool exists = Paths::fileExists(path);
            if (exists)
                CheckRegister(stands, stands.open(path, Avd::definition()));
            RegisterTransaction together(rows, exists ? std::vector{&stands} : std::vector<Register*>());
            CheckRegister(rows, together.status());
            if (rows.goTo(year.row) != RegisterStatus::Ok)
                continue; // another program has just done it
            if (exists) {
                TActProjPara follower = property;
                follower.year = year.year;
                std::vector<KeyChange> changes;
                const NewKeys newKeys = since(year.change, follower);
                for (auto one = newKeys.cbegin(); one != newKeys.cend(); ++one)
                    if (one.value() != StandKey())
                        changes.push_back({one.key(), one.value()});
                follow(stands, changes);
            }
            CheckRegister(rows, rows.remove());
            CheckRegister(rows, together.commit());
        } catch (const RegisterError& error) {
            failure = failure.value_or(error);
        }
    if (failure)
        throw *failure;
}
