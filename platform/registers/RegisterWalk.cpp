#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"

RegisterWalk::RegisterWalk(const Table& table, Rows rows) : key_(table.index_) {
    if (!table.isOpen())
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

RegisterWalk::RegisterWalk(const QString& path, const RecordDefinition& definition, int key) : key_(key) {
    if (register_.open(path, definition, RegisterMode::ReadOnly) != RegisterStatus::Ok)
        register_.close();
}

bool RegisterWalk::move(bool forward) {
    RegisterStatus status = started_ ? (forward ? register_.next() : register_.previous())
                                     : (forward ? register_.first(key_) : register_.last(key_));
    started_ = true;
    while (status == RegisterStatus::Ok && accept_ && !accept_(register_.record()))
        status = forward ? register_.next() : register_.previous();
    return status == RegisterStatus::Ok;
}

bool RegisterWalk::next() {
    return move(true);
}
bool RegisterWalk::previous() {
    return move(false);
}

bool RegisterWalk::goTo(qint64 position) {
    started_ = register_.goTo(position, key_) == RegisterStatus::Ok;
    return started_;
}

bool RegisterWalk::find(const QVariantList& keyValues) {
    started_ = register_.equal(key_, keyValues) == RegisterStatus::Ok;
    return started_;
}
