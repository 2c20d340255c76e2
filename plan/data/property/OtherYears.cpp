#include "plan/data/property/OtherYears.h"

#include "common/records/Avd.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QSet>
#include <algorithm>

const std::vector<std::unique_ptr<Register>>& OtherYears::years() {
    if (!years_) {
        years_.emplace();
        for (const QString& year : PlanAr(property_.projectFolder, property_.property))
            if (year != property_.year) {
                Register& stands = *years_->emplace_back(std::make_unique<Register>());
                CheckRegister(stands, stands.open(FastighetsFil(AvdFilnamn(year), property_), Avd::definition()));
            }
    }
    return *years_;
}

bool OtherYears::have(const StandKey& stand) {
    return std::ranges::any_of(years(), [&](const auto& year) { return RegisterWalk(*year).find(stand.values()); });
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
    for (const auto& year : years())
        seeAll(*year);
    for (const StandKey& other : others)
        changes.push_back({other, other.with(StandKey::AVDNR, QString::number(++last))});
}

void OtherYears::follow(const std::vector<KeyChange>& changes) {
    if (changes.empty())
        return;
    QString failed;
    for (const auto& year : years())
        try {
            RegisterTransaction transaction(*year);
            CheckRegister(*year, transaction.status());
            std::vector<std::pair<qint64, StandKey>> moves; // all are found before the first one moves
            for (const KeyChange& change : changes)
                if (RegisterWalk walk(*year); walk.find(change.from.values()))
                    moves.emplace_back(walk.position(), change.to);
            const auto setKey = [&](qint64 row, const StandKey& key) {
                CheckRegister(*year, year->goTo(row));
                QByteArray record = year->record();
                key.store(record.data());
                CheckRegister(*year, year->update(record));
            };
            for (size_t i = 0; i < moves.size(); ++i) // stands may change places
                setKey(moves[i].first, StandKey().set(StandKey::AVDNR, QString::number(i + 1)));
            for (const auto& [row, key] : moves)
                setKey(row, key);
            CheckRegister(*year, transaction.commit());
        } catch (const RegisterError& error) {
            failed += u'\n' + error.text();
        }
    if (!failed.isEmpty())
        ShowWarning(QStringLiteral("Bestånden har sina gamla nummer kvar i planen för ett annat år.") + failed);
}
