#include "platform/registers/Table.h"
#include "platform/base/Log.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>

// ---- Field

Field::Field(Table& table, FieldDefinition definition, int index)
    : table_(table), definition_(std::move(definition)), index_(index), label_(definition_.label),
      width_(definition_.width) {}

QVariant Field::value(QByteArrayView record) const {
    return calculate_ ? calculate_(record) : definition_.value(record);
}

QVariant Field::value() const {
    return value(table_.record_);
}

int Field::asInteger() const {
    return int(Numbers::roundHalfEven(asFloat()));
}
double Field::asFloat() const {
    return calculate_ ? value().toDouble() : definition_.number(table_.record_);
}
QString Field::asText() const {
    if (!calculate_)
        return definition_.text(table_.record_);
    const QVariant calculated = value();
    return definition_.isText() ? calculated.toString() : Numbers::formatGeneral(calculated.toDouble());
}

QString Field::editText() const {
    return table_.isEmpty() ? QString() : format(table_.record_, false);
}
QString Field::displayText() const {
    return table_.isEmpty() ? QString() : format(table_.record_, true);
}
QString Field::displayText(QByteArrayView record) const {
    return format(record, true);
}

QString Field::format(QByteArrayView record, bool display) const {
    if (onGetText)
        return onGetText(*this, record, display);
    const QVariant calculated = calculate_ ? calculate_(record) : QVariant();
    if (calculate_ && !calculated.isValid())
        return {};
    switch (definition_.type) {
    case FieldType::Float:
    case FieldType::Currency: {
        const double number = calculate_ ? calculated.toDouble() : definition_.number(record);
        if (!display)
            return (calculate_ ? Numbers::formatGeneral(number) : definition_.text(record)).replace(u'.', u',');
        // What a 32-bit float holds beyond seven digits is noise.
        return format_.isEmpty() ? Numbers::formatFixedSv(number, definition_.decimals, definition_.size == 4 ? 7 : 15)
                                 : Numbers::formatMask(format_, number);
    }
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word: {
        const double number = calculate_ ? calculated.toDouble() : definition_.number(record);
        return display && !format_.isEmpty() ? Numbers::formatMask(format_, number)
                                             : QString::number(qint64(Numbers::roundHalfEven(number)));
    }
    case FieldType::Boolean:
        return (calculate_ ? calculated.toBool() : definition_.number(record) != 0) ? QStringLiteral("Sant")
                                                                                    : QStringLiteral("Falskt");
    default: {
        const QString text = calculate_ ? calculated.toString() : definition_.text(record);
        return definition_.rightAdjusted ? text.trimmed() : text;
    }
    }
}

void Field::set(const std::function<bool(QByteArray&)>& store, const QString& shown) {
    if (isCalculated() || !table_.isEditing())
        throw RegisterError(RegisterStatus::ReadOnly,
                            QStringLiteral("%1 kan inte ändras: posten är inte under redigering").arg(label_));
    const QByteArray before = table_.record_;
    if (!store(table_.record_))
        throw RegisterError(RegisterStatus::WrongLength,
                            QStringLiteral("\"%1\" är inget giltigt värde för %2").arg(shown, label_));
    if (const QString refused = fromOutside_ ? refusal(table_.record_, before) : QString(); !refused.isEmpty()) {
        table_.record_ = before;
        throw RegisterError(RegisterStatus::WrongLength, refused);
    }
    if (table_.record_ != before)
        table_.changed(this);
}

QString Field::refusal(QByteArrayView record, QByteArrayView before) const {
    const qsizetype from = definition_.offset, size = definition_.size;
    if (isCalculated() || record.sliced(from, size) == before.sliced(from, size))
        return {};
    const QString value = definition_.text(record).trimmed().replace(u'.', u',');
    if (definition_.isNumber() && least_ < greatest_)
        if (const double number = definition_.number(record); number < least_ || number > greatest_)
            return QStringLiteral("%1 är inte ett giltigt värde för %2. Tillåtna värden är %3 till %4.")
                .arg(value, label_, Numbers::formatFixedSv(least_, 0), Numbers::formatFixedSv(greatest_, 0));
    return !accepts || accepts(*this, record)
               ? QString()
               : QStringLiteral("\"%1\" är inget giltigt värde för %2").arg(value, label_);
}

void Field::setText(QStringView text) {
    set([&](QByteArray& record) { return definition_.setText(record, text); }, text.toString());
}
void Field::setInteger(qint64 value) {
    setFloat(double(value));
}
void Field::setFloat(double value) {
    set([&](QByteArray& record) { return definition_.setNumber(record, value); }, Numbers::formatGeneral(value));
}
void Field::setDate(const QDate& date) {
    set([&](QByteArray& record) { return definition_.setDate(record, date); }, date.toString(Qt::ISODate));
}
void Field::setValue(const QVariant& value) {
    set([&](QByteArray& record) { return definition_.setValue(record, value); }, value.toString());
}
void Field::setEditText(const QString& text) {
    if (isReadOnly())
        throw RegisterError(RegisterStatus::ReadOnly, QStringLiteral("%1 kan inte ändras").arg(label_));
    const QScopedValueRollback rule(fromOutside_, true);
    if (onSetText)
        return onSetText(*this, text);
    // 12,5 years are a slip of the hand, or a number for another field: not 12.
    const bool whole = type() == FieldType::Smallint || type() == FieldType::Integer || type() == FieldType::Word;
    if (const auto number = whole ? Numbers::parse(text) : std::nullopt; number && *number != std::trunc(*number))
        throw RegisterError(
            RegisterStatus::WrongLength,
            QStringLiteral("%1 är inte ett giltigt värde för %2: här går bara hela tal.").arg(text.trimmed(), label_));
    setText(storedForm ? storedForm(text) : text);
}

void Field::setEntered(const QVariant& value) {
    const QScopedValueRollback rule(fromOutside_, true);
    setValue(value);
}

void Field::setDisplayLabel(const QString& label) {
    if (std::exchange(label_, label) != label)
        table_.layoutDiffers();
}
void Field::setDisplayWidth(int characters) {
    if (std::exchange(width_, characters) != characters)
        table_.layoutDiffers();
}
void Field::setVisible(bool visible) {
    if (std::exchange(visible_, visible) != visible)
        table_.layoutDiffers();
}
// ---- Table

Table::Table(const RecordDefinition& definition, QObject* parent)
    : QObject(parent), definition_(definition), record_(definition.emptyRecord()) {
    for (const FieldDefinition& field : definition.fields)
        fields_.emplace_back(new Field(*this, field, int(fields_.size())));
}

Table::~Table() {
    if (master_) // without a look at its rows: what its filter asks may be gone
        std::erase(master_->details_, this);
    for (Table* detail : details_)
        detail->master_ = nullptr;
}

void Table::check(RegisterStatus status) const {
    // What comes of several people's work is said so that they know what to do.
    if (status == RegisterStatus::Busy)
        throw RegisterError(status, QStringLiteral("Ett annat program skriver just nu i %1. Det som du har ändrat här "
                                                   "finns kvar: försök igen om en stund.")
                                        .arg(Paths::nameOf(path_)));
    if (status == RegisterStatus::Conflict)
        throw RegisterError(status, QStringLiteral("Någon annan har ändrat samma uppgifter i %1. Det som du har ändrat "
                                                   "här är inte sparat: ångra för att läsa om dem.")
                                        .arg(Paths::nameOf(path_)));
    if (status == RegisterStatus::InvalidPosition)
        throw RegisterError(
            status, QStringLiteral("Någon annan har tagit bort det som du vill ändra i %1.").arg(Paths::nameOf(path_)));
    if (status != RegisterStatus::Ok)
        throw RegisterError(status,
                            QStringLiteral("%1 (%2, definition %3): %4")
                                .arg(Paths::nameOf(path_), path_, definition_.name, registerStatusText(status)));
}

void Table::requireOpen() const {
    if (!isOpen())
        check(RegisterStatus::NotOpen);
}

void Table::open(const QString& path, RegisterMode mode) {
    close();
    path_ = path;
    open(mode);
}

void Table::open(RegisterMode mode) {
    if (isOpen())
        return;
    check(register_.open(path_, definition_, mode));
    mode_ = mode;
    positionsState_ = 0;
    setState(State::Browse);
    applyMaster();
    first();
    caughtUp_ = register_.changeCount();
    rowsDiffer();
}

void Table::close() {
    if (!isOpen())
        return;
    settle();
    register_.close();
    searcher_.close();
    positionsState_ = 0;
    record_ = definition_.emptyRecord();
    position_ = 0;
    bof_ = eof_ = true;
    setState(State::Closed);
    rowsDiffer();
}

void Table::setState(State state) {
    if (std::exchange(state_, state) == state)
        return;
    stateDiffers();
}

// Before anything that leaves the current record.
void Table::settle() {
    // Its details first: when one of their rows cannot be stored, the master does not move away from it.
    for (Table* detail : details_)
        detail->settle();
    if (!isEditing())
        return;
    Q_EMIT flushEdits();
    if (modified_)
        post();
    else
        cancel();
}

bool Table::accepts(QByteArrayView record) const {
    return !filtered_ || !filter_ || filter_(record);
}

bool Table::isOfMaster(QByteArrayView record) const {
    return !master_ || (!masterValues_.isEmpty() &&
                        definition_.keyOf(index_, record)
                            .startsWith(definition_.keyOf(index_, masterValues_).value_or(QByteArray(1000, '\xff'))));
}

bool Table::shows(QByteArrayView record) const {
    return isOfMaster(record) && accepts(record);
}

// The cursor has moved, or not, and goes on until a record passes the filter. True when the table is on a new record
// now; otherwise the cursor is put back.
bool Table::arrive(RegisterStatus status, bool forward) {
    while (status == RegisterStatus::Ok && !accepts(register_.record()))
        status = forward ? register_.next() : register_.previous();
    if (status == RegisterStatus::Ok) {
        bof_ = eof_ = false;
        arrived();
        return true;
    }
    if (position_ && register_.position() != position_)
        register_.goTo(position_, index_);
    if (!meansNoRecord(status))
        check(status);
    return false;
}

void Table::arrived() {
    record_ = register_.record();
    position_ = register_.position();
    modified_ = false;
    for (Table* detail : details_)
        detail->followMaster();
    recordDiffers();
}

void Table::noRows() {
    position_ = 0;
    record_ = definition_.emptyRecord();
    bof_ = eof_ = true;
    for (Table* detail : details_)
        detail->followMaster();
    recordDiffers();
}

void Table::first() {
    requireOpen();
    settle();
    if (arrive(register_.first(index_), true))
        bof_ = true;
    else
        noRows();
}

void Table::last() {
    requireOpen();
    settle();
    if (arrive(register_.last(index_), false))
        eof_ = true;
    else
        noRows();
}

bool Table::next() {
    requireOpen();
    settle();
    if (position_ && arrive(register_.next(), true))
        return true;
    eof_ = true;
    return false;
}

bool Table::previous() {
    requireOpen();
    settle();
    if (position_ && arrive(register_.previous(), false))
        return true;
    bof_ = true;
    return false;
}

void Table::refresh() {
    requireOpen();
    settle();
    positionsState_ = 0;
    caughtUp_ = register_.changeCount();
    if (!position_) {
        first();
    } else if (register_.reread() != RegisterStatus::Ok || !isOfMaster(register_.record())) {
        // Gone: the row that follows it takes its place.
        QVariantList key;
        for (const KeySegment& segment : definition_.keys[size_t(index_)].segments)
            key << definition_.fields[size_t(segment.field)].value(record_);
        position_ = 0;
        if (!arrive(register_.greater(index_, key, true), true))
            last();
    } else {
        arrived();
    }
    rowsDiffer();
}

bool Table::catchUp() {
    if (!isOpen() || isEditing() || caughtUp_ == register_.changeCount())
        return false;
    refresh();
    return true;
}

bool Table::goTo(qint64 position) {
    requireOpen();
    settle();
    if (!position)
        return false;
    if (register_.goTo(position, index_) == RegisterStatus::Ok && shows(register_.record()))
        return arrive(RegisterStatus::Ok, true);
    return arrive(RegisterStatus::InvalidPosition, true);
}

qint64 Table::recordCount() {
    return register_.count();
}

const std::vector<qint64>& Table::positions() const {
    const quint64 state = register_.changeCount();
    if (positionsState_ != state || state == 0) {
        positions_.clear();
        if (!isOpen() || (master_ && masterValues_.isEmpty())) {
            // no rows
        } else if (filtered_ && filter_) {
            RegisterWalk walk(*this, RegisterWalk::Shown);
            while (walk.next())
                positions_.push_back(walk.position());
        } else {
            Register& all = searcher();
            all.setRange(index_, masterValues_);
            positions_ = all.positions(index_);
            all.setRange(index_, {});
        }
        positionsState_ = state;
    }
    return positions_;
}

void Table::edit() {
    requireOpen();
    if (isEditing())
        return;
    if (isReadOnly())
        check(RegisterStatus::ReadOnly);
    if (!position_) {
        insert();
        return;
    }
    // What is edited is what the register holds now, not what was read a while ago.
    const QByteArray shown = record_;
    const RegisterStatus found = register_.reread();
    if (found == RegisterStatus::InvalidPosition)
        refresh();
    check(found);
    record_ = register_.record();
    modified_ = false;
    setState(State::Edit);
    if (record_ != shown) {
        recordTouched();
        modified_ = false;
    }
}

void Table::insert() {
    requireOpen();
    if (isReadOnly())
        check(RegisterStatus::ReadOnly);
    settle();
    returnTo_ = std::exchange(position_, 0);
    record_ = definition_.emptyRecord();
    if (master_)
        for (qsizetype i = 0; i < masterValues_.size(); ++i)
            definition_.find(detailFields_[i])->setValue(record_, masterValues_[i]);
    bof_ = eof_ = false;
    setState(State::Insert);
    for (Table* detail : details_)
        detail->followMaster();
    if (onNewRecord)
        onNewRecord();
    modified_ = false;
    recordDiffers();
}

// Somebody else has written into the record meanwhile, a calculation's figures for instance. Both changes stay, unless
// they are of one field. What follows from other fields is nobody's change.
Table::Others Table::joinOthers() {
    Register others;
    others.openBeside(register_);
    if (others.goTo(position_) != RegisterStatus::Ok)
        return Others::Gone;
    QByteArray mine = record_, before = register_.record(), theirs = others.record();
    if (onJoining)
        for (QByteArray* record : {&mine, &before, &theirs})
            onJoining(*record);
    QByteArray joined = theirs, withTheirs = theirs; // the second one has theirs where both have changed a field
    for (const FieldDefinition& field : definition_.fields) {
        const auto in = [&field](const QByteArray& record) {
            return QByteArrayView(record).sliced(field.offset, field.size ? field.size : record.size() - field.offset);
        };
        if (in(mine) == in(before) || in(mine) == in(theirs))
            continue;
        if (field.size == 0)
            return Others::Disagree;
        std::ranges::copy(in(mine), joined.begin() + field.offset);
        if (in(theirs) == in(before))
            std::ranges::copy(in(mine), withTheirs.begin() + field.offset);
    }
    if (onJoined)
        for (QByteArray* record : {&joined, &withTheirs})
            onJoined(*record, others.record());
    if (joined != withTheirs || register_.reread() != RegisterStatus::Ok)
        return Others::Disagree;
    record_ = joined;
    recordTouched();
    stateDiffers(); // editing begins anew, with what they have stored
    return Others::Joined;
}

void Table::post() {
    if (!isEditing())
        return;
    Q_EMIT flushEdits();
    if (onBeforePost)
        onBeforePost();
    RegisterStatus status = RegisterStatus::Ok;
    if (state_ == State::Insert)
        status = register_.insert(record_);
    else if (record_ != register_.record())
        status = register_.update(record_);
    if (status == RegisterStatus::Conflict) {
        const Others others = joinOthers();
        if (others == Others::Joined)
            status = register_.update(record_);
        else if (onConflict && onConflict(others == Others::Gone))
            return cancel();
    }
    check(status);
    position_ = register_.position();
    if (register_.key() != index_)
        register_.goTo(position_, index_);
    modified_ = false;
    caughtUp_ = register_.changeCount();
    setState(State::Browse);
    for (Table* detail : details_)
        detail->followMaster();
    rowsDiffer();
    if (onAfterPost)
        onAfterPost();
}

void Table::cancel() {
    if (!isEditing())
        return;
    const bool inserting = state_ == State::Insert;
    modified_ = false;
    setState(State::Browse);
    if (!inserting) {
        // As it is stored now: another may have changed it meanwhile.
        if (register_.reread() == RegisterStatus::Ok)
            arrived();
        else
            refresh();
    } else {
        position_ = std::exchange(returnTo_, 0);
        if (!position_ || register_.goTo(position_, index_) != RegisterStatus::Ok)
            first();
        else
            arrived();
    }
}

void Table::remove() {
    requireOpen();
    if (state_ == State::Insert) {
        cancel();
        return;
    }
    if (!position_)
        check(RegisterStatus::NoPosition);
    if (isEditing())
        cancel();
    if (onBeforeDelete)
        onBeforeDelete();
    if (const RegisterStatus status = register_.reread(); status != RegisterStatus::InvalidPosition) {
        check(status);
        check(register_.remove());
    }
    position_ = 0;
    positionsState_ = 0;
    if (onAfterDelete)
        onAfterDelete();
    if (!arrive(register_.next(), true))
        last();
    rowsDiffer();
}

Field* Table::findField(QStringView name) const {
    for (const std::unique_ptr<Field>& field : fields_)
        if (name.compare(field->name(), Qt::CaseInsensitive) == 0)
            return field.get();
    return nullptr;
}

Field& Table::field(QStringView name) {
    if (Field* found = findField(name))
        return *found;
    throw RegisterError(RegisterStatus::InvalidKey,
                        QStringLiteral("Registret %1 har inget fält %2").arg(definition_.name, name));
}

Field& Table::addCalculatedField(const QString& name, FieldType type, const QString& label, int decimals,
                                 std::function<QVariant(QByteArrayView record)> calculate) {
    FieldDefinition definition;
    definition.name = name, definition.type = type, definition.label = label;
    definition.decimals = decimals, definition.width = 10;
    fields_.emplace_back(new Field(*this, definition, int(fields_.size())));
    fields_.back()->calculate_ = std::move(calculate);
    return *fields_.back();
}

// The key that begins with these fields in this order; -1: none.
static int keyWith(const RecordDefinition& definition, const QStringList& fields) {
    for (size_t k = 0; k < definition.keys.size(); ++k) {
        const std::vector<KeySegment>& segments = definition.keys[k].segments;
        const auto same = [&](const QString& field, const KeySegment& segment) {
            return definition.fields[size_t(segment.field)].name.compare(field, Qt::CaseInsensitive) == 0;
        };
        if (size_t(fields.size()) <= segments.size() &&
            std::equal(fields.begin(), fields.end(), segments.begin(), same))
            return int(k);
    }
    return -1;
}

QStringList Table::indexFields() const {
    QStringList names;
    for (const KeySegment& segment : definition_.keys[size_t(index_)].segments)
        names << definition_.fields[size_t(segment.field)].name;
    return names;
}

Register& Table::searcher() const {
    if (!searcher_.isOpen())
        searcher_.openBeside(register_);
    return searcher_;
}

static bool matches(const Field& field, QByteArrayView record, const QVariant& wanted, Table::LocateOptions options) {
    const QVariant value = field.value(record);
    if (!field.definition().isText()) {
        if (field.type() == FieldType::Date)
            return value.toDate() == wanted.toDate();
        const std::optional<double> number =
            wanted.typeId() == QMetaType::QString ? Numbers::parse(wanted.toString()) : wanted.toDouble();
        return number && (field.size() == 4 ? float(value.toDouble()) == float(*number) : value.toDouble() == *number);
    }
    const QString text = value.toString().trimmed(), start = wanted.toString().trimmed();
    const Qt::CaseSensitivity letters = options.ignoreCase ? Qt::CaseInsensitive : Qt::CaseSensitive;
    return options.partial ? text.startsWith(start, letters) : text.compare(start, letters) == 0;
}

// Puts the searcher on the first shown row with these values.
bool Table::find(const QStringList& fields, const QVariantList& values, LocateOptions options) const {
    requireOpen();
    std::vector<const Field*> wanted;
    for (const QString& name : fields)
        wanted.push_back(&const_cast<Table*>(this)->field(name));
    Register& rows = searcher();
    const int key = options.ignoreCase || options.partial ? -1 : keyWith(definition_, fields);
    // By a key the rows lie together; else all are looked at in the table's order.
    RegisterStatus status = key >= 0 ? rows.equal(key, values) : rows.first(index_);
    for (; status == RegisterStatus::Ok; status = rows.next()) {
        bool same = true;
        for (size_t i = 0; same && i < wanted.size(); ++i)
            same = matches(*wanted[i], rows.record(), values.value(qsizetype(i)), options);
        if (same && shows(rows.record()))
            return true;
        if (!same && key >= 0)
            return false;
    }
    if (!meansNoRecord(status))
        check(status);
    return false;
}

bool Table::locate(const QStringList& fields, const QVariantList& values, LocateOptions options) {
    requireOpen();
    settle();
    return find(fields, values, options) && goTo(searcher_.position());
}

QVariant Table::lookup(const QString& field, const QVariant& value, const QString& result) const {
    if (!find({field}, {value}, {}))
        return {};
    return const_cast<Table*>(this)->field(result).value(searcher_.record());
}

void Table::setFilter(std::function<bool(QByteArrayView record)> accept) {
    filter_ = std::move(accept);
    positionsState_ = 0;
    if (filtered_)
        refilter();
}

void Table::setFiltered(bool on) {
    if (on == filtered_)
        return;
    if (isOpen())
        settle();
    filtered_ = on;
    positionsState_ = 0;
    refilter();
}

void Table::refilter() {
    if (!isOpen())
        return;
    if (!isEditing() && (!position_ || !accepts(record_)))
        first();
    rowsDiffer();
}

void Table::setMaster(Table* master, const QStringList& masterFields, const QStringList& detailFields) {
    if (master_)
        std::erase(master_->details_, this);
    master_ = master;
    masterValues_.clear();
    if (master_) {
        master_->details_.push_back(this);
        masterFields_ = masterFields;
        if (masterFields_.isEmpty()) // what the index begins with and the master has too
            for (const QString& name : indexFields()) {
                if (!master_->findField(name))
                    break;
                masterFields_ << name;
            }
        detailFields_ = detailFields.isEmpty() ? masterFields_ : detailFields;
        const int key = keyWith(definition_, detailFields_);
        if (key < 0)
            check(RegisterStatus::InvalidKey);
        index_ = key;
    }
    if (isOpen()) {
        applyMaster();
        positionsState_ = 0;
        first();
        rowsDiffer();
    }
}

QVariantList Table::masterKey() const {
    QVariantList values;
    if (master_ && !master_->isEmpty())
        for (const QString& name : masterFields_)
            values << master_->field(name).value();
    return values;
}

// Keeps the cursor within the master's rows.
void Table::applyMaster() {
    masterValues_ = masterKey();
    if (master_ && masterValues_.isEmpty())
        register_.setNoRows(index_);
    else
        register_.setRange(index_, masterValues_);
}

void Table::followMaster() {
    if (!isOpen() || masterKey() == masterValues_)
        return;
    settle();
    applyMaster();
    positionsState_ = 0;
    first();
    rowsDiffer();
}

QByteArray& Table::editRecord() {
    if (!isEditing())
        check(RegisterStatus::ReadOnly);
    modified_ = true;
    return record_;
}

void Table::recordTouched() {
    modified_ = modified_ || isEditing();
    recordDiffers();
}

void Table::changed(Field* field) {
    modified_ = true;
    if (disabled_)
        recordHeld_ = true;
    else
        Q_EMIT fieldChanged(field);
}

void Table::tell(void (Table::*signal)(), bool& held) {
    if (disabled_)
        held = true;
    else
        (this->*signal)();
}

void Table::disableControls() {
    ++disabled_;
}

void Table::enableControls() {
    if (disabled_ == 0 || --disabled_ > 0)
        return;
    if (std::exchange(layoutHeld_, false))
        Q_EMIT layoutChanged();
    if (std::exchange(stateHeld_, false))
        Q_EMIT stateChanged();
    if (std::exchange(rowsHeld_, false))
        Q_EMIT rowsChanged();
    if (std::exchange(recordHeld_, false))
        Q_EMIT recordChanged();
}

ControlsGuard::~ControlsGuard() {
    try {
        table_.enableControls();
    } catch (const RegisterError& error) {
        Log(error.text());
    }
}
