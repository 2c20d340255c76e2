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
    if (years_)
        return *years_;
    Years all;
    for (const QString& year : PlanAr(property_.projectFolder, property_.property))
        if (year != property_.year) {
            Register& stands = *all.stands.emplace_back(std::make_unique<Register>());
            CheckRegister(stands, stands.open(FastighetsFil(AvdFilnamn(year), property_), Avd::definition()));
            all.names << year;
        }
    return years_.emplace(std::move(all));
}

std::optional<StandKey> OtherYears::find(const StandKey& stand) {
    for (const auto& year : years().stands)
        if (RegisterWalk walk(*year); walk.find(stand.values(StandKey::TRAKT)))
            return StandKey::ofRecord(walk.record());
    return {};
}

QSet<StandKey> OtherYears::partsOf(const StandKey& stand) {
    QSet<StandKey> parts;
    for (const auto& year : years().stands) {
        RegisterWalk walk(*year);
        for (bool found = walk.find(stand.values(StandKey::AVDSKIKT));
             found && StandKey::ofRecord(walk.record()).sameStand(stand); found = walk.next())
            parts.insert(StandKey::ofRecord(walk.record()));
    }
    return parts;
}

int OtherYears::greatestNumber(const std::vector<KeyChange>& changes, const Register& stands) {
    int greatest = 0;
    const auto see = [&](const StandKey& key) { greatest = std::max(greatest, key.number(StandKey::AVDNR)); };
    const auto seeAll = [&](const Register& year) {
        for (RegisterWalk walk(year); walk.next();)
            see(StandKey::ofRecord(walk.record()));
    };
    for (const KeyChange& change : changes)
        see(change.to);
    seeAll(stands);
    for (const auto& year : years().stands)
        seeAll(*year);
    return greatest;
}

void OtherYears::complete(std::vector<KeyChange>& changes, const Register& stands) {
    QSet<StandKey> leaving;
    for (const KeyChange& change : changes)
        leaving.insert(change.from);
    const auto isHere = [&](const StandKey& key) { return RegisterWalk(stands).find(key.values()); };
    const auto add = [&](const StandKey& part, const StandKey& to) { // `to` names the stand, not the layer
        constexpr int layer = StandKey::offsets[StandKey::AVDSKIKT];
        leaving.insert(part);
        changes.push_back({part, StandKey(to.text().left(layer) + part.text().mid(layer))});
    };
    for (size_t i = 0, count = changes.size(); i < count; ++i)
        if (const auto [from, to] = changes[i]; from.layer() == 0 && !from.sameStand(to))
            for (const StandKey& part : partsOf(from))
                if (!leaving.contains(part) && !isHere(part))
                    add(part, to);
    int last = 0;
    for (size_t i = 0, count = changes.size(); i < count; ++i) {
        const StandKey to = changes[i].to, main = to.main();
        if (leaving.contains(to))
            continue;
        const bool sameStand = !leaving.contains(main) && isHere(main); // only a layer is in the way
        std::vector<StandKey> others;
        for (const StandKey& part : partsOf(to))
            if (!leaving.contains(part) && !isHere(part) && (part == to || !sameStand))
                others.push_back(part);
        if (others.empty())
            continue;
        if (last == 0)
            last = greatestNumber(changes, stands);
        const StandKey free = to.with(StandKey::AVDNR, QString::number(++last));
        for (const StandKey& part : others)
            add(part, free);
    }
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
