#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"

RegisterWalk::RegisterWalk(const Table& table, Rows rows) : key_(table.index_) {
    if (!table.isOpen()) // has no rows
        return;
    register_.openBeside(table.register_);
    if (rows == Shown) {
        if (table.filtered_)
            accept_ = [&table](QByteArrayView record) { return table.accepts(record); };
        all_ = !table.master_;
        if (table.master_ && table.masterValues_.isEmpty())
            register_.setNoRows(key_);
        else
            register_.setRange(key_, table.masterValues_);
    }
}

RegisterWalk::RegisterWalk(const Register& reg, int key) : key_(key) {
    register_.openBeside(reg);
}

RegisterWalk::RegisterWalk(const QString& path, const RecordDefinition& definition, int key) : key_(key) {
    if (const RegisterStatus status = register_.open(path, definition, RegisterMode::ReadOnly);
        status != RegisterStatus::Ok)
        refused_.emplace(status, register_.errorText());
}

bool RegisterWalk::arrive(RegisterStatus status) {
    started_ = true;
    if (refused_)
        throw *refused_;
    if (status != RegisterStatus::Ok && register_.isOpen() && !meansNoRecord(status))
        throw RegisterError(status, register_.errorText());
    return status == RegisterStatus::Ok;
}

bool RegisterWalk::move(bool forward) {
    RegisterStatus status = started_ ? (forward ? register_.next() : register_.previous())
                                     : (forward ? register_.first(key_) : register_.last(key_));
    if (!started_)
        seen_ = 0, state_ = register_.changeCount(), forward_ = forward;
    for (; status == RegisterStatus::Ok; status = forward ? register_.next() : register_.previous()) {
        ++seen_;
        if (!accept_ || accept_(register_.record()))
            break;
    }
    // Whoever has come from one end to the other has met every record, or the file's index is damaged.
    if (status == RegisterStatus::End && seen_ >= 0 && all_ && forward == forward_) {
        if (const RegisterStatus whole = register_.checkSeen(seen_, state_); whole != RegisterStatus::Ok)
            status = whole;
        seen_ = notAll;
    }
    return arrive(status);
}

bool RegisterWalk::next() {
    return move(true);
}
bool RegisterWalk::previous() {
    return move(false);
}

bool RegisterWalk::goTo(qint64 position) {
    seen_ = notAll;
    return started_ = arrive(register_.goTo(position, key_));
}

bool RegisterWalk::find(const QVariantList& keyValues) {
    seen_ = notAll;
    return started_ = arrive(register_.equal(key_, keyValues));
}
