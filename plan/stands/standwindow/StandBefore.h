// The stand as it was when it was shown: its record, history and notes, so that all that the window has stored since
// can be taken back, and is there again when that is done once more. What others have changed meanwhile wins: it is the
// new beginning.
#pragma once

#include "plan/data/property/PlanSession.h"

#include <vector>

class StandBefore {
public:
    explicit StandBefore(TDataModule1& plan) : plan_(plan) {}

    void shown();              // a stand is in the window, a new one or the same again
    void stored(Table& table); // the window has written into one of the three registers
    bool differs() const { return now_ != before_; }
    // Puts it back, and the next time what it took away; `typed`: the record of an edit that was given up for it, and
    // what it was begun with.
    // False: there is nothing to take back, or others have written into the stand. Throws RegisterError.
    bool putBack(const QByteArray& typed, const QByteArray& typedUpon);
    bool overtaken() const { return overtaken_; } // by others, since the stand was shown

private:
    struct Rows {
        QByteArray stand;
        std::vector<QByteArray> history, texts;
        bool operator==(const Rows&) const = default;
    };
    Rows read() const;
    std::vector<QByteArray> rowsOf(const Table& table) const;
    TDataModule1& plan_;
    StandKey key_;
    Rows before_, now_;                     // now_: as this window left it
    bool overtaken_ = false, back_ = false; // back_: before_ is what putBack() has taken away
};
