#include "plan/data/property/OtherYears.h"

#include "common/records/Avd.h"
#include "plan/data/property/NumberHistory.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QSet>
#include <algorithm>

const OtherYears::Years& OtherYears::years() {
    if (!years_) {
        years_.emplace();
        for (const QString& year : PlanAr(property_.projectFolder, property_.property))
            if (year != property_.year) {
                Register& stands = *years_->stands.emplace_back(std::make_unique<Register>());
                CheckRegister(stands, stands.open(FastighetsFil(AvdFilnamn(year), property_), Avd::definition()));
                years_->names << year;
            }
    }
    return *years_;
}

bool OtherYears::have(const StandKey& stand) {
    return std::ranges::any_of(years().stands,
                               [&](const auto& year) { return RegisterWalk(*year).find(stand.values()); });
}

void OtherYears::makeRoom(std::vector<KeyChange>& changes, const Register& stands) {
    QSet<StandKey> leaving;
    for (const KeyChange& change : changes)
        leaving.insert(change.from);
    std::vector<StandKey> others;
    for (const KeyChange& change : changes)
        if (!leaving.contains(change.to) && have(change.to))
            others.push_back(change.to);
    if (others.empty())
        return;
    int last = 0;
    const auto see = [&](const StandKey& key) { last = std::max(last, key.number(StandKey::AVDNR)); };
    const auto seeAll = [&](const Register& year) {
        for (RegisterWalk walk(year); walk.next();)
            see(StandKey::ofRecord(walk.record()));
    };
    for (const KeyChange& change : changes)
        see(change.to);
    seeAll(stands);
    for (const auto& year : years().stands)
        seeAll(*year);
    for (const StandKey& other : others)
        changes.push_back({other, other.with(StandKey::AVDNR, QString::number(++last))});
}

void OtherYears::catchUp(const TActProjPara& property) {
    NumberHistory::catchUp(property, renameStands);
}

void OtherYears::catchUpOrSay(const TActProjPara& property) {
    try {
        catchUp(property);
    } catch (const RegisterError& error) {
        ShowWarning(QStringLiteral("Planen för ett annat år har inte fått beståndens nya nummer än. Den får dem nästa "
                                   "gång fastigheten öppnas.\n") +
                    error.text());
    }
}

void setKey(Register& reg, qint64 row, const StandKey& key) {
    CheckRegister(reg, reg.goTo(row));
    QByteArray record = reg.record();
    key.store(record.data());
    CheckRegister(reg, reg.update(record));
}

void renameStands(Register& stands, const std::vector<KeyChange>& changes) {
    struct Move {
        qint64 row;
        const KeyChange& change;
    };
    std::vector<Move> moves; // all are found before the first one moves
    QSet<StandKey> arriving;
    for (const KeyChange& change : changes)
        if (RegisterWalk walk(stands); walk.find(change.from.values())) {
            moves.push_back({walk.position(), change});
            arriving.insert(change.to);
        }
    int waiting = 0;
    for (const Move& move : moves) // no two stands may have the same key even for a moment
        if (arriving.contains(move.change.from))
            setKey(stands, move.row, StandKey().set(StandKey::AVDNR, QString::number(++waiting)));
    for (const Move& move : moves)
        setKey(stands, move.row, move.change.to);
}
