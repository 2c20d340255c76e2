#include "plan/stands/standwindow/StandBefore.h"

#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/StandRows.h"
#include "platform/registers/RegisterWalk.h"

// Names of parcels and texts of the property are no stand's.
std::vector<QByteArray> StandBefore::rowsOf(const Table& table) const {
    std::vector<QByteArray> rows;
    if (!table.isOpen())
        return rows;
    RegisterWalk walk(table);
    for (bool found = walk.find(key_.values()); found && StandKey::ofRecord(walk.record()) == key_; found = walk.next())
        if (&table != &plan_.TableTLG || !IsFastFritextTyp(walk.row<Tillreg>().TYP))
            rows.push_back(walk.record().toByteArray());
    return rows;
}

StandBefore::Rows StandBefore::read() const {
    return {plan_.TableAVD.cursor().record(), rowsOf(plan_.TableHIS), rowsOf(plan_.TableTLG)};
}

void StandBefore::shown() {
    const Table& stands = plan_.TableAVD;
    if (!stands.isOpen() || !stands.position() || stands.isEditing()) {
        if (!stands.isEditing())
            before_ = now_ = {}, key_ = {};
        return;
    }
    const StandKey key = StandKey::ofRecord(stands.record());
    const bool same = key == key_ && !before_.stand.isEmpty();
    key_ = key;
    Rows rows = read();
    if (same && rows == now_)
        return;
    overtaken_ = same;
    before_ = now_ = std::move(rows);
}

// Whether all that differs is the row that has just been written, or one that has gone. Else others have written, too.
static bool isOneChange(const std::vector<QByteArray>& before, const std::vector<QByteArray>& now,
                        QByteArrayView written) {
    const auto in = [](const std::vector<QByteArray>& rows, const QByteArray& row) {
        return std::ranges::find(rows, row) != rows.end();
    };
    return std::ranges::all_of(now, [&](const QByteArray& row) { return row == written || in(before, row); }) &&
           std::ranges::count_if(before, [&](const QByteArray& row) { return !in(now, row); }) <= 1;
}

void StandBefore::stored(Table& table) {
    if (before_.stand.isEmpty())
        return;
    if (std::exchange(back_, false)) // whoever writes on does not want it again
        before_ = now_;
    if (table.isEditing()) {
        // Writing begins with what the register holds now: what others have written is not taken for the window's own.
        const QByteArray& held = plan_.TableAVD.cursor().record();
        if (&table == &plan_.TableAVD && held != now_.stand && StandKey::ofRecord(held) == key_) {
            before_ = now_ = read();
            overtaken_ = true;
        }
        return;
    }
    // Posted, not given up: then the record would still be the one that was to be stored.
    if (&table != &plan_.TableAVD) {
        std::vector<QByteArray>& known = &table == &plan_.TableHIS ? now_.history : now_.texts;
        std::vector<QByteArray> rows = rowsOf(table);
        if (isOneChange(known, rows, table.record()))
            known = std::move(rows);
        else
            before_ = now_ = read(), overtaken_ = true;
    } else if (table.record() == table.cursor().record() && StandKey::ofRecord(table.record()) == key_) {
        now_.stand = table.record().toByteArray();
    }
}

bool StandBefore::putBack(const QByteArray& typed, const QByteArray& typedUpon) {
    // What was typed upon another record than the present one would bring that back, without what others have written.
    if (before_.stand.isEmpty() || (typed.isEmpty() ? !differs() : typedUpon != now_.stand))
        return false;
    {
        StandRows rows(plan_);
        CheckRegister(rows.stands, rows.stands.equal(0, key_.values()));
        if (rows.stands.record() != now_.stand || rowsOf(plan_.TableHIS) != now_.history ||
            rowsOf(plan_.TableTLG) != now_.texts)
            return false; // the tables are read again, and shown() sees it
        if (before_.stand != now_.stand)
            CheckRegister(rows.stands, rows.stands.update(before_.stand));
        const auto replace = [this](Register& reg, const std::vector<QByteArray>& now,
                                    const std::vector<QByteArray>& before) {
            if (now == before)
                return;
            for (const QByteArray& row : now) {
                QVariantList values = key_.values();
                if (&reg.definition() == &Tillreg::definition()) // a parcel's name may have the key of its stand 0
                    values << reinterpret_cast<const Tillreg*>(row.constData())->TYP;
                CheckRegister(reg, reg.equal(0, values));
                CheckRegister(reg, reg.remove());
            }
            for (const QByteArray& row : before)
                CheckRegister(reg, reg.insert(row));
        };
        replace(rows.history, now_.history, before_.history);
        replace(rows.texts, now_.texts, before_.texts);
        rows.commit();
        if (!typed.isEmpty())
            now_.stand = typed;
        std::swap(now_, before_);
        back_ = !back_;
    }
    return true;
}
