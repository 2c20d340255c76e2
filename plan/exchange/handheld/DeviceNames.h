// What the stands that a device has are called here. It goes on calling them what they were called when they were sent
// there, and names new ones itself. What else has to be known of a name is in its list of stamps (SheetStamps.h):
//
//     KEY;17       the name is as old as change 17 (NumberHistory.h), not as the sending
//     KEY;ny       a stand that was made there, and has never been taken in here
//     NUMBER;kvar  a stand that was not sent has it: a key without TRAKT and KOD
#pragma once

#include "plan/data/property/PlanSession.h"
#include "plan/exchange/handheld/HandheldFile.h"
#include "plan/exchange/handheld/SheetStamps.h"

#include <QHash>
#include <QSet>

class DeviceNames {
public:
    // `sent`: the file as which the stands left; null when nobody knows. Throws RegisterError.
    DeviceNames(const SheetStamps& known, const HandheldFile* sent, TDataModule1& plan);

    // Who gets a selection makes new stands without seeing the others' numbers.
    static void noteLeftOut(const Table& stands, SheetStamps& stamps);

    bool areTodays() const { return changes_.isEmpty(); }
    // For the areas on the device's map; a blank key for a stand whose number is another's by now.
    const QHash<StandKey, StandKey>& newKeys() const { return newKeys_; }
    // The file's stands get the keys that they have here, and their origin. What a person has changed in a number there
    // stays.
    void follow(HandheldFile& file) const;
    // After an import, for the next one: `keeps` are stands of the file that stayed here as they were. `sentBack`: the
    // device gets today's names.
    void note(const HandheldFile& file, const std::vector<size_t>& keeps, bool sentBack, SheetStamps& stamps) const;

private:
    struct Name {
        StandKey key;
        HandheldStand::Origin origin;
    };
    Name meaning(const StandKey& name) const;
    Name today(const StandKey& name, const QHash<StandKey, StandKey>& changes) const; // of a stand that was here
    bool isHere(const StandKey& stand) const;
    bool isOlders(const StandKey& name) const; // a stand has the number here that was sent under another, or not at all

    const SheetStamps known_;
    TDataModule1& plan_;
    std::optional<QSet<StandKey>> sent_;
    QHash<StandKey, StandKey> changes_, newKeys_;
};
