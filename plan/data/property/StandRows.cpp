#include "plan/data/property/StandRows.h"

#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/NumberHistory.h"
#include "plan/data/property/Stands.h"

#include <QHash>
#include <QSet>

StandRows::StandRows(TDataModule1& plan, const std::vector<Register*>& others)
    : plan_(plan), otherYears_(plan.project()), scope_(plan) {
    try {
        OtherYears::catchUp(plan.project());
    } catch (const RegisterError& error) {
        behind_ = error; // only who gives stands new numbers has to wait for it
    }
    const Table* tables[] = {&plan.TableAVD, &plan.TableHIS, &plan.TableTLG};
    plan.followNumbers();
    for (int i = 0; i < 3; ++i)
        CheckRegister(reg(i), reg(i).open(tables[i]->path(), tables[i]->definition()));
    std::vector<Register*> together{&history, &texts};
    together.insert(together.end(), others.begin(), others.end());
    CheckRegister(stands, transaction_.emplace(stands, together).status());
}

// Texts of parcels and the property are no stand's.
std::vector<qint64> StandRows::rowsOf(int number, const StandKey& stand) {
    std::vector<qint64> rows;
    RegisterWalk walk(reg(number));
    for (bool found = walk.find(stand.values()); found && StandKey::ofRecord(walk.record()) == stand;
         found = walk.next())
        if (number != Texts || !IsFastFritextTyp(walk.row<Tillreg>().TYP))
            rows.push_back(walk.position());
    return rows;
}

bool StandRows::isTaken(const KeyChange& change, const QSet<StandKey>& leaving) {
    const StandKey& to = change.to;
    RegisterWalk walk(stands);
    if (to.sameNumber(change.from))
        return !leaving.contains(to) && walk.find(to.values());
    for (bool found = walk.find(to.values(StandKey::TRAKT)); found; found = walk.next()) {
        const StandKey other = StandKey::ofRecord(walk.record());
        if (!other.sameNumber(to))
            break;
        if (!leaving.contains(other))
            return true;
    }
    return false;
}

bool StandRows::hasNotes(const StandKey& stand) {
    return !rowsOf(History, stand).empty() || !rowsOf(Texts, stand).empty();
}

QByteArray StandRows::newStand(const StandKey& key) const {
    QByteArray record = plan_.newStand();
    key.store(record.data());
    return record;
}

void StandRows::store(QByteArray stand) {
    Avd& row = *reinterpret_cast<Avd*>(stand.data());
    RecalculateAvd(row);
    row.SENASTDATUM.set(QDate::currentDate());
    const RegisterStatus found = stands.equal(0, StandKey::ofRecord(stand).values());
    if (found != RegisterStatus::KeyNotFound)
        CheckRegister(stands, found);
    if (found == RegisterStatus::Ok)
        dropOldValue(row, stands.row<Avd>());
    CheckRegister(stands, found == RegisterStatus::Ok ? stands.update(stand) : stands.insert(stand));
}

// Also when another year's register cannot be read: it is not to lose anything.
bool StandRows::mayBeElsewhere(const StandKey& stand) {
    try {
        return behind_ || otherYears_.find(stand);
    } catch (const RegisterError&) {
        return true;
    }
}

void StandRows::remove(const StandKey& stand) {
    const bool elsewhere = mayBeElsewhere(stand);
    for (const int number : {Stands, History, Texts})
        for (const qint64 row : number != Stands && elsewhere ? std::vector<qint64>() : rowsOf(number, stand)) {
            CheckRegister(reg(number), reg(number).goTo(row));
            CheckRegister(reg(number), reg(number).remove());
        }
    deleted_.push_back({stand, {}});
}

void StandRows::freeNumber(const StandKey& number) {
    std::vector<KeyChange> changes{{{}, number}};
    otherYears_.complete(changes, stands);
    rename({changes.begin() + 1, changes.end()});
}

void StandRows::rename(const std::vector<KeyChange>& wanted, Map map) {
    std::vector<KeyChange> changes;
    QSet<StandKey> leaving, arriving;
    for (const KeyChange& change : wanted)
        if (change.from != change.to) {
            changes.push_back(change);
            leaving.insert(change.from);
        }
    for (const KeyChange& change : changes) {
        if (arriving.contains(change.to) || isTaken(change, leaving))
            throw RegisterError(RegisterStatus::DuplicateKey,
                                QStringLiteral("Två bestånd skulle få samma nummer: %1.").arg(standName(change.to)));
        arriving.insert(change.to);
    }
    if (changes.empty())
        return;
    if (behind_)
        throw *behind_;
    otherYears_.complete(changes, stands);
    struct Move {
        Register& reg;
        qint64 row;
        const StandKey& to;
    };
    std::vector<Move> belongings; // all are found before the first one moves
    for (const KeyChange& change : changes)
        for (const int number : {History, Texts})
            for (const qint64 row : rowsOf(number, change.from))
                belongings.push_back({reg(number), row, change.to});
    moveParcelNames(changes);
    renameStands(stands, changes);
    for (const Move& move : belongings)
        setKey(move.reg, move.row, move.to);
    renamed_ = changes;
    if (map == Map::Follows)
        onMap_ = changes;
}

// Before the stands have moved. A parcel that loses all its stands gives its name to where the first of them goes,
// unless that parcel has a name and keeps it.
void StandRows::moveParcelNames(const std::vector<KeyChange>& changes) {
    constexpr int parcelName = 1;
    QHash<StandKey, StandKey> parcelOf; // of each stand that leaves its parcel
    struct Move {
        StandKey from, to;
        qint64 row;
    };
    std::vector<Move> moves;
    for (const KeyChange& change : changes)
        if (const StandKey to = fritextKey(parcelName, change.to); to != fritextKey(parcelName, change.from))
            parcelOf.insert(change.from, to);
    const auto nameAt = [&](const StandKey& parcel) {
        RegisterWalk walk(texts);
        return walk.find(parcel.values() << parcelName) ? walk.position() : 0;
    };
    QSet<StandKey> seen;
    for (const KeyChange& change : changes) {
        const StandKey from = fritextKey(parcelName, change.from);
        if (!parcelOf.contains(change.from) || seen.contains(from))
            continue;
        seen.insert(from);
        bool empty = true;
        RegisterWalk walk(stands);
        const auto inParcel = [&] { return fritextKey(parcelName, StandKey::ofRecord(walk.record())) == from; };
        for (bool found = walk.find(from.values(StandKey::AVDNR)); empty && found && inParcel(); found = walk.next())
            empty = parcelOf.contains(StandKey::ofRecord(walk.record()));
        if (const qint64 row = empty ? nameAt(from) : 0)
            moves.push_back({from, parcelOf[change.from], row});
    }
    for (size_t before = moves.size() + 1; moves.size() < before;) { // one that stays may keep others from coming
        before = moves.size();
        QSet<StandKey> leaving, taken;
        for (const Move& move : moves)
            leaving.insert(move.from);
        std::erase_if(moves, [&](const Move& move) {
            const bool free = !taken.contains(move.to) && (leaving.contains(move.to) || !nameAt(move.to));
            taken.insert(move.to);
            return !free;
        });
    }
    for (const Move& move : moves)
        setKey(texts, move.row, move.to);
}

void StandRows::commit() {
    if (const auto map = commit(onMap_))
        map->carryOut();
}

std::unique_ptr<MapKeys::Change> StandRows::commit(const std::vector<KeyChange>& onMap) {
    std::unique_ptr<MapKeys::Change> map;
    if (!onMap.empty() && MapKeys::hasMap(plan_.project())) {
        map = std::make_unique<MapKeys::Change>(plan_.project(), onMap);
        map->note(stands);
    }
    std::vector<KeyChange> changes = deleted_; // another year's stand of that number may have got a new one since
    changes.insert(changes.end(), renamed_.begin(), renamed_.end());
    const NumberHistory::Note noted(changes, renamed_.empty() ? QStringList() : otherYears_.names(), plan_.project(),
                                    stands);
    CheckRegister(stands, transaction_->commit());
    if (!changes.empty())
        plan_.countOwnNumbers();
    if (map)
        map->stored();
    if (!renamed_.empty())
        OtherYears::catchUpOrSay(plan_.project());
    tellKeysChanged(renamed_, plan_); // a selection among them, before the tables are read again
    return map;
}
