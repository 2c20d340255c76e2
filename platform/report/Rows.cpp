#include "platform/report/Rows.h"

#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/Db3.h"

#include <algorithm>
#include <bit>
#include <numeric>

// ---- tables --------------------------------------------------------------------------------------------------------

Source::Source(int number, const QString& name, const RecordDefinition& definition,
               std::function<void(QByteArray&)> read)
    : number(number), name(name), table(definition), record(definition.emptyRecord()), read_(std::move(read)),
      blank_(record) {}

void Source::open(const QString& file) {
    close();
    const QString path = file.isEmpty() ? QString() : Paths::resolve(file);
    if (path.isEmpty() || !Paths::fileExists(path))
        return;
    const RecordDefinition& definition = table.definition();
    if (Paths::extensionOf(path).compare(QLatin1String(".dbf"), Qt::CaseInsensitive) == 0) {
        if (!readDbase(path))
            throw RegisterError(RegisterStatus::NotARegister,
                                QStringLiteral("%1 kan inte läsas (%2)").arg(path, definition.name));
        return;
    }
    if (const RegisterStatus status = register_.open(path, definition, RegisterMode::ReadOnly);
        status != RegisterStatus::Ok)
        throw RegisterError(status, register_.errorText());
}

void Source::open(std::vector<QByteArray> records) {
    close();
    loaded_ = std::move(records);
    isLoaded_ = true;
}

void Source::close() {
    register_.close();
    loaded_.clear();
    isLoaded_ = false;
    goTo(0);
}

bool Source::readDbase(const QString& path) {
    RDb3File file;
    isLoaded_ = file.open(path, true);
    for (int i = 0; isLoaded_ && i < file.recordCount() && file.goTo(i); ++i) {
        if (file.isDeleted())
            continue;
        QByteArray row = blank_;
        for (const FieldDefinition& field : table.definition().fields)
            if (const QVariant value = file.value(field.name); value.isValid())
                field.setValue(row,
                               value.typeId() == QMetaType::QString ? QVariant(value.toString().trimmed()) : value);
        loaded_.push_back(row);
    }
    return isLoaded_;
}

bool Source::take(RegisterStatus status) {
    position_ = status == RegisterStatus::Ok ? register_.position() : 0;
    record = position_ ? register_.record() : blank_;
    if (position_)
        read_(record);
    return position_ != 0;
}

bool Source::first() {
    if (isLoaded_) {
        goTo(loaded_.empty() ? 0 : 1);
        return position_ != 0;
    }
    return register_.isOpen() && take(register_.first(0));
}

bool Source::next() {
    if (isLoaded_) {
        goTo(size_t(position_) < loaded_.size() ? position_ + 1 : 0);
        return position_ != 0;
    }
    return take(register_.next());
}

void Source::goTo(qint64 position) {
    if (position == position_)
        return;
    if (position == 0 || isLoaded_) {
        position_ = position;
        record = position ? loaded_[size_t(position - 1)] : blank_;
        return;
    }
    take(register_.goTo(position));
}

// ---- joins ---------------------------------------------------------------------------------------------------------

namespace {

size_t hashOf(const Rows::Join& join, bool partner, const QByteArray& record) {
    size_t hash = 0;
    for (const auto& [theirs, own] : join.fields) {
        const FieldDefinition& field = (partner ? theirs : own)->definition();
        // Fields of two registers may differ in size: what they say counts, not their bytes.
        if (field.isNumber())
            hash = qHash(field.number(record), hash);
        else
            hash = qHash(QStringView(field.text(record)).trimmed(), hash);
    }
    return hash;
}

// Bytes that sort as the values do, whatever the field.
void appendKey(QByteArray& key, const Rows::Sort& sort) {
    const FieldDefinition& field = sort.field->definition();
    const qsizetype from = key.size();
    if (field.isNumber() || field.type == FieldType::Date) {
        const double value = field.type == FieldType::Date ? double(field.date(sort.source->record).toJulianDay())
                                                           : field.number(sort.source->record);
        quint64 bits = std::bit_cast<quint64>(value + 0.0);
        bits = bits >> 63 ? ~bits : bits | quint64(1) << 63;
        for (int shift = 56; shift >= 0; shift -= 8)
            key += char(bits >> shift);
    } else {
        QString text = field.text(sort.source->record);
        if (!field.rightAdjusted)
            text = Text::lower(text).replace(u'å', u'{').replace(u'ä', u'|').replace(u'ö', u'}');
        key += Text::encode(text).leftJustified(std::clamp(field.size, 1, 80), ' ', true);
    }
    if (sort.descending)
        for (qsizetype i = from; i < key.size(); ++i)
            key[i] = char(~key[i]);
}

} // namespace

void Rows::forget() {
    for (Joined& table : tables_)
        table.indexed = false, table.index.clear();
    found_.clear();
}

void Rows::makeIndex(Joined& table) {
    for (bool more = table.source->first(); more; more = table.source->next())
        if (!table.join.accepts || table.join.accepts())
            table.index.emplace_back(hashOf(table.join, false, table.source->record), table.source->position());
    std::stable_sort(table.index.begin(), table.index.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    table.index.shrink_to_fit();
    table.indexed = true;
}

bool Rows::fits(const Joined& table) const {
    for (const auto& [theirs, own] : table.join.fields) {
        const FieldDefinition &a = theirs->definition(), &b = own->definition();
        const QByteArray &first = table.join.with->record, &second = table.source->record;
        if (a.isNumber() && b.isNumber() ? a.number(first) != b.number(second)
                                         : a.text(first).trimmed() != b.text(second).trimmed())
            return false;
    }
    return true;
}

// A table that is not joined keeps its first row that fits.
void Rows::showOnly(Joined& table) {
    if (!table.indexed) {
        bool more = table.source->first();
        while (more && table.join.accepts && !table.join.accepts())
            more = table.source->next();
        table.index = {{0, more ? table.source->position() : 0}};
        table.indexed = true;
    }
    table.source->goTo(table.index[0].second);
}

// Calls `take` for every combination of rows from this table on; false stops.
template <class Take> bool Rows::each(size_t number, const Take& take) {
    if (number == tables_.size())
        return take();
    Joined& table = tables_[number];
    if (!table.join.with && number > 0) {
        showOnly(table);
        return each(number + 1, take);
    }
    if (!table.join.with) {
        bool goOn = true;
        for (bool more = table.source->first(); more && goOn; more = goOn && table.source->next())
            goOn = (table.join.accepts && !table.join.accepts()) || each(number + 1, take);
        return goOn;
    }
    if (!table.indexed)
        makeIndex(table);
    const size_t hash = hashOf(table.join, true, table.join.with->record);
    auto at = std::lower_bound(table.index.begin(), table.index.end(), hash,
                               [](const auto& entry, size_t wanted) { return entry.first < wanted; });
    bool any = false;
    for (; at != table.index.end() && at->first == hash; ++at) {
        table.source->goTo(at->second);
        if (!fits(table))
            continue;
        any = true;
        if (!each(number + 1, take))
            return false;
    }
    if (any || number == 0)
        return true;
    table.source->goTo(0); // a row without a partner stays
    return each(number + 1, take);
}

bool Rows::find(const std::function<bool()>& accepts, const std::vector<Sort>& sorting,
                const std::function<bool()>& goOn) {
    found_.clear();
    std::vector<QByteArray> keys;
    if (tables_.empty())
        return true;
    const bool finished = each(0, [&] {
        if (accepts()) {
            for (const Joined& table : tables_)
                found_.push_back(table.source->position());
            QByteArray key;
            for (const Sort& sort : sorting)
                appendKey(key, sort);
            keys.push_back(key);
        }
        return goOn();
    });
    if (!finished)
        return false;
    if (!std::is_sorted(keys.begin(), keys.end())) {
        std::vector<size_t> order(keys.size());
        std::iota(order.begin(), order.end(), size_t(0));
        std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) { return keys[a] < keys[b]; });
        std::vector<qint64> sorted;
        sorted.reserve(found_.size());
        for (const size_t row : order)
            sorted.insert(sorted.end(), found_.begin() + qsizetype(row * tables_.size()),
                          found_.begin() + qsizetype((row + 1) * tables_.size()));
        found_ = std::move(sorted);
    }
    return true;
}

void Rows::show(size_t row) {
    for (size_t i = 0; i < tables_.size(); ++i)
        tables_[i].source->goTo(found_[row * tables_.size() + i]);
}

void Rows::showNone() {
    for (size_t i = 0; i < tables_.size(); ++i)
        if (i > 0 && !tables_[i].join.with)
            showOnly(tables_[i]);
        else
            tables_[i].source->goTo(0);
}
