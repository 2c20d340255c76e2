// The rows that stands have in an open property's registers, written as one: stands, history and free texts, all of
// them or none, also when the program is killed. Other programs' open tables stay alive and see the change at once.
//
//     StandRows rows(plan);                     // throws RegisterError while another program writes for long
//     QByteArray stand = rows.newStand(key);    // as the stand window begins one
//     rows.store(stand);
//     rows.remove(another);
//     rows.commit();                            // without it everything is as it was
//
// What is posted through the property's own tables meanwhile, a free text for instance, belongs to it too. Controls
// stand still until the end of the scope. Others cannot write until commit(): ask a person nothing before it.
#pragma once

#include "plan/data/property/MapKeys.h"
#include "plan/data/property/OtherYears.h"
#include "plan/data/property/RunScope.h"
#include "platform/registers/RegisterWalk.h"

class StandRows {
public:
    // `others`: more registers that are to be written with these.
    explicit StandRows(TDataModule1& plan, const std::vector<Register*>& others = {});
    StandRows(const StandRows&) = delete;
    StandRows& operator=(const StandRows&) = delete;

    // Cursors of its own, for reading and writing anything else. Their failures go through CheckRegister().
    Register stands, history, texts;

    // All of these throw RegisterError. None keeps a stand from being shown by the selection.
    // Whether a stand that is not `leaving` its number has the new one.
    bool isTaken(const KeyChange& change, const QSet<StandKey>& leaving);
    bool hasNotes(const StandKey& stand);           // history or texts
    QByteArray newStand(const StandKey& key) const; // a record with a new stand's defaults
    void store(QByteArray stand);                   // a new one, or in place of the one with its key; dated today
    void remove(const StandKey& stand); // without its layers; history and texts stay while another year has it
    // New keys, all at once and once only, so that stands can change places. History and texts follow, and the name of
    // a parcel whose last stand moves; at commit() also the map, the other plan years and all who listen to
    // keysChanged(). Layers are stands of their own here: name them too.
    enum class Map { Follows, StaysAsItIs };
    void rename(const std::vector<KeyChange>& changes, Map map = Map::Follows);
    void freeNumber(const StandKey& number); // a stand of other plan years that has it gets another one, as by rename()
    void commit(); // also throws, with nothing changed, while somebody else holds a sheet of the map that must follow
    // The areas of `onMap` wait for the caller's carryOut(), or for the next opening. Null: there is nothing to do.
    std::unique_ptr<MapKeys::Change> commit(const std::vector<KeyChange>& onMap);

private:
    enum { Stands, History, Texts };
    Register& reg(int number) { return number == Stands ? stands : number == History ? history : texts; }
    std::vector<qint64> rowsOf(int number, const StandKey& stand);
    bool mayBeElsewhere(const StandKey& stand);
    void moveParcelNames(const std::vector<KeyChange>& changes);

    TDataModule1& plan_;
    OtherYears otherYears_;
    std::optional<RegisterError> behind_; // why one of them has not got its last new numbers
    const RunScope scope_;
    std::optional<RegisterTransaction> transaction_;
    std::vector<KeyChange> renamed_, deleted_, onMap_;
};
