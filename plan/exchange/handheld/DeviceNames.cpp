#include "plan/exchange/handheld/DeviceNames.h"

#include "plan/data/property/NumberHistory.h"
#include "platform/registers/RegisterWalk.h"

#include <algorithm>

static const QString neverTakenIn = QStringLiteral("ny"), notSent = QStringLiteral("kvar");

// New stands are not always of the trakt that others are.
static QString numberOf(const StandKey& key) {
    return key.with(StandKey::TRAKT, {}).with(StandKey::KOD, {}).text();
}

DeviceNames::DeviceNames(const SheetStamps& known, const HandheldFile* sent, TDataModule1& plan)
    : known_(known), plan_(plan),
      changes_(NumberHistory::since(known.stamp(SheetStamps::numbers).toInt(), plan.project())) {
    if (sent) {
        sent_.emplace();
        for (const HandheldStand& stand : sent->stands)
            sent_->insert(stand.key);
    }
    QSet<StandKey> names(changes_.keyBegin(), changes_.keyEnd());
    names += QSet<StandKey>(changes_.cbegin(), changes_.cend());
    names.remove(StandKey());
    for (const StandKey& name : std::as_const(names)) {
        const bool isOnMapOnly = known_.stamp(numberOf(name)) == notSent;
        const auto [key, origin] = isOnMapOnly ? today(name, changes_) : meaning(name);
        if (origin == HandheldStand::NumberTaken || origin == HandheldStand::NewNumberTaken)
            newKeys_.insert(name, StandKey());
        else if (key != name)
            newKeys_.insert(name, key);
    }
}

void DeviceNames::noteLeftOut(const Table& stands, SheetStamps& stamps) {
    QSet<StandKey> sent;
    for (RegisterWalk walk(stands, RegisterWalk::Shown); walk.next();)
        sent.insert(StandKey::ofRecord(walk.record()));
    for (RegisterWalk walk(stands); walk.next();)
        if (const StandKey key = StandKey::ofRecord(walk.record()); !sent.contains(key))
            stamps.set(numberOf(key), notSent);
}

bool DeviceNames::isHere(const StandKey& stand) const {
    return RegisterWalk(plan_.TableAVD).find(stand.values());
}

bool DeviceNames::isOlders(const StandKey& name) const {
    const auto isIt = [&](const StandKey& key) { return key.sameNumber(name); };
    return std::any_of(changes_.cbegin(), changes_.cend(), isIt) ||
           (known_.stamp(numberOf(name)) == notSent && std::none_of(changes_.keyBegin(), changes_.keyEnd(), isIt));
}

DeviceNames::Name DeviceNames::meaning(const StandKey& name) const {
    const QString own = known_.stamp(name.text());
    const bool wasSent = sent_ ? sent_->contains(name) : changes_.contains(name) || !isOlders(name);
    if (own == neverTakenIn || (own.isEmpty() && !wasSent))
        return {name, isOlders(name) ? HandheldStand::NewNumberTaken : HandheldStand::MadeThere};
    return today(name, own.isEmpty() ? changes_ : NumberHistory::since(own.toInt(), plan_.project()));
}

DeviceNames::Name DeviceNames::today(const StandKey& name, const QHash<StandKey, StandKey>& changes) const {
    const StandKey key = changes.value(name, name), main = name.main();
    if (key != StandKey())
        return {key, HandheldStand::Sent};
    // A layer may have been deleted alone.
    const bool taken = isHere(name) || (changes.value(main, main) == StandKey() && isHere(main));
    return {name, taken ? HandheldStand::NumberTaken : HandheldStand::DeletedHere};
}

void DeviceNames::follow(HandheldFile& file) const {
    for (HandheldStand& stand : file.stands) {
        const auto [key, origin] = meaning(stand.key);
        if (key != stand.key)
            std::erase_if(stand.values, [&](const HandheldValue& value) {
                return value.field >= StandKey::SKIFTE && value.field <= StandKey::AVDSKIKT &&
                       value.text() == stand.key.part(StandKey::Part(value.field));
            });
        stand.key = key;
        stand.origin = origin;
    }
}

void DeviceNames::note(const HandheldFile& file, const std::vector<size_t>& keeps, bool sentBack,
                       SheetStamps& stamps) const {
    const QString now = QString::number(NumberHistory::changes(plan_.project()));
    if (sentBack) {
        stamps.erase([](const QString& name, const QString& stamp) {
            return name.size() == StandKey::length && stamp != neverTakenIn && stamp != notSent;
        });
        stamps.set(SheetStamps::numbers, now);
    }
    for (size_t i = 0; i < file.stands.size(); ++i) {
        const HandheldStand& stand = file.stands[i];
        const bool stayed = std::binary_search(keeps.begin(), keeps.end(), i);
        if (stand.origin == HandheldStand::NewNumberTaken || (stand.origin == HandheldStand::MadeThere && stayed))
            stamps.set(stand.key.text(), neverTakenIn);
        else if ((stand.origin == HandheldStand::MadeThere || stand.origin == HandheldStand::DeletedHere) && !stayed &&
                 isHere(stand.key))
            stamps.set(stand.key.text(), now);
    }
}
