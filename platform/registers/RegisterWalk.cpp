#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"

RegisterWalk::RegisterWalk(const Table& table, Rows rows) : key_(table.index_) {
    if (!table.isOpen()) // has no rows
        return;
    register_.openBeside(table.register_);
    if (rows == Shown) {
        if (table.filtered_)
            accept_ = [&table](QByteArrayView record) { return table.accepts(record); };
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
    while (status == RegisterStatus::Ok && accept_ && !accept_(register_.record()))
        status = forward ? register_.next() : register_.previous();
    return arrive(status);
}

bool RegisterWalk::next() {
    return move(true);
}
bool RegisterWalk::previous() {
    return move(false);
}

bool RegisterWalk::goTo(qint64 position) {
    return started_ = arrive(register_.goTo(position, key_));
}

bool RegisterWalk::find(const QVariantList& keyValues) {
    return started_ = arrive(register_.equal(key_, keyValues));
}
