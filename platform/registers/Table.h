// A register as windows and programs use it: a current record, states, fields with labels and texts, a filter, a
// master. Data-aware controls listen to the signals; the one owner of a table decides through the on... functions.
//
// Every move, refresh and close first posts a pending edit, also one of a detail table's. Code that only looks at
// records must not do that to its user: it reads through a RegisterWalk (RegisterWalk.h), which leaves the table alone.
//
// Operations that the register refuses throw RegisterError; the table then is where it was, a pending edit still
// pending.
#pragma once

#include "platform/registers/Definition.h"
#include "platform/registers/RecordManager.h"
#include <QObject>
#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

class Table;

// A field of a table, stored or calculated. Getters without a record read the table's current one (also a half-made
// edit); those with a record read any record of the register, as grids, filters and walks do.
class Field {
public:
    const QString& name() const { return definition_.name; }
    const FieldDefinition& definition() const { return definition_; }
    FieldType type() const { return definition_.type; }
    int size() const { return definition_.size; }
    int index() const { return index_; } // in Table::fields()
    bool isCalculated() const { return bool(calculate_); }
    Table& table() const { return table_; }

    int asInteger() const;
    double asFloat() const;
    bool asBoolean() const { return asFloat() != 0; }
    QVariant value() const;
    QString asText() const;      // as stored, numbers with point, dates yyyy-MM-dd; key texts keep leading blanks
    QString editText() const;    // what an edit control starts from: decimal comma, codes as texts
    QString displayText() const; // what is shown: the display format, codes as texts

    QVariant value(QByteArrayView record) const;
    QString displayText(QByteArrayView record) const;

    // In edit or insert state only (RegisterError otherwise).
    void setText(QStringView text);
    void setInteger(qint64 value);
    void setFloat(double value);
    void setBoolean(bool value) { setInteger(value); }
    void setDate(const QDate& date);
    void setValue(const QVariant& value);
    // What a person typed: goes through onSetText and the rule below; throws RegisterError with a text for the person.
    void setEditText(const QString& text);
    void setEntered(const QVariant& value); // the same for what a person chose, or typed in another unit

    // Turn a code into its text and back. `display` tells showing from editing.
    std::function<QString(const Field& field, QByteArrayView record, bool display)> onGetText;
    std::function<void(Field& field, const QString& text)> onSetText;

    const QString& displayLabel() const { return label_; }
    void setDisplayLabel(const QString& label);
    int displayWidth() const { return width_; }
    void setDisplayWidth(int characters);
    const QString& displayFormat() const { return format_; } // a mask such as ",0.00" (Numbers::formatMask)
    void setDisplayFormat(const QString& mask) { format_ = mask; }
    bool isVisible() const { return visible_; }
    void setVisible(bool visible);
    bool isReadOnly() const { return isCalculated(); }

    // What the field may hold is one rule for all values that come from outside: typed, computed by a formula, read
    // from a file. Least and greatest equal: no limit.
    void setRange(double least, double greatest) { least_ = least, greatest_ = greatest; }
    double minValue() const { return least_; }
    double maxValue() const { return greatest_; }
    std::function<QString(const QString& text)> storedForm;                 // of a text: "31" is G1. None: as it is
    std::function<bool(const Field& field, QByteArrayView record)> accepts; // codes of a list. None: any
    // Why the record may not have its value, for a person; empty: it may. What `before` has already may stay.
    QString refusal(QByteArrayView record, QByteArrayView before) const;
    int tag = 0; // the owner's own mark

private:
    friend class Table;
    Field(Table& table, FieldDefinition definition, int index);
    void set(const std::function<bool(QByteArray&)>& store, const QString& shown);
    bool fromOutside_ = false; // while setEditText() stores
    QString format(QByteArrayView record, bool display) const;

    Table& table_;
    FieldDefinition definition_;
    int index_;
    std::function<QVariant(QByteArrayView record)> calculate_;
    QString label_, format_;
    int width_;
    bool visible_ = true;
    double least_ = 0, greatest_ = 0;
};

class Table : public QObject {
    Q_OBJECT
public:
    enum class State { Closed, Browse, Edit, Insert };

    // The fields exist from now on, open or not. `definition` must outlive the table (those of common/records do).
    explicit Table(const RecordDefinition& definition, QObject* parent = nullptr);
    ~Table() override;

    const RecordDefinition& definition() const { return definition_; }
    void setPath(const QString& path) { path_ = path; } // while closed
    const QString& path() const { return path_; }
    void open(RegisterMode mode = RegisterMode::Normal); // on the first record
    void open(const QString& path, RegisterMode mode = RegisterMode::Normal);
    void close();
    bool isOpen() const { return state_ != State::Closed; }
    bool isReadOnly() const { return mode_ == RegisterMode::ReadOnly; }

    State state() const { return state_; }
    bool isEditing() const { return state_ == State::Edit || state_ == State::Insert; }
    bool isModified() const { return modified_; } // anything changed since edit() or insert()

    // Moving. next() on the last record stays there and sets eof(), previous() on the first sets bof().
    // for (table.first(); !table.eof(); table.next())
    void first();
    void last();
    bool next();
    bool previous();
    bool bof() const { return bof_; }
    bool eof() const { return eof_; }
    bool isEmpty() const { return position_ == 0 && state_ != State::Insert; }
    // Reads the current record and the row lists anew. The record stays the current one also when the filter no longer
    // passes it: somebody is working on it.
    void refresh();
    // The same, when others have written to the register since the last time and nothing is being edited. True: it did.
    bool catchUp();

    // A position names a record whatever happens around it.
    qint64 position() const { return position_; } // 0: none, or a new record
    bool goTo(qint64 position);                   // false when the record is gone or filtered away

    qint64 recordCount(); // of the register, without filter and master; costs nothing
    // All rows that the table shows, in its order: for grids and scroll bars. Kept until something changes.
    const std::vector<qint64>& positions() const;

    void edit();   // nothing when already editing
    void insert(); // a new record
    void post();
    void cancel();
    void remove(); // the current record; then the next one is current, else the one before
    // For RegisterTransaction: whoever posts many records does it in one. Each post on its own waits for the disk.
    Register& cursor() { return register_; }

    Field& field(QStringView name); // throws RegisterError when there is none
    Field* findField(QStringView name) const;
    const std::vector<std::unique_ptr<Field>>& fields() const { return fields_; }
    // A field whose value follows from the record's stored ones; usable in filters, grids and exports like any other.
    Field& addCalculatedField(const QString& name, FieldType type, const QString& label, int decimals,
                              std::function<QVariant(QByteArrayView record)> calculate);

    int index() const { return index_; } // number in definition().keys: the first, or the one that a master asks for
    QStringList indexFields() const;

    struct LocateOptions {
        bool ignoreCase = false, partial = false; // partial: texts that begin with the value
    };
    // Moves to the first shown row with these values; false and no move when there is none.
    bool locate(const QStringList& fields, const QVariantList& values, LocateOptions options);
    bool locate(const QStringList& fields, const QVariantList& values) { return locate(fields, values, {}); }
    bool locate(const QString& field, const QVariant& value) { return locate(QStringList{field}, {value}, {}); }
    // A field's value in the row found, without moving; invalid when there is none.
    QVariant lookup(const QString& field, const QVariant& value, const QString& result) const;

    void setFilter(std::function<bool(QByteArrayView record)> accept); // holds while filtered
    bool hasFilter() const { return bool(filter_); }                   // on or off
    void setFiltered(bool on); // goes to the first row that passes when the current one does not
    bool isFiltered() const { return filtered_; }
    bool accepts(QByteArrayView record) const; // by the filter, when on

    // Shows only the rows whose key begins with the master's values and follows the master.
    void setMaster(Table* master, const QStringList& masterFields = {}, const QStringList& detailFields = {});
    Table* master() const { return master_; }

    // The raw record, all zeros when there is none. editRecord() needs edit or insert state and counts as a change;
    // whoever writes through it tells the controls with recordTouched().
    QByteArrayView record() const { return record_; }
    QByteArray& editRecord();
    void recordTouched();
    template <class Row> const Row& row() const { return rowOf<Row>(record_); }
    template <class Row> Row& editRow() { return *reinterpret_cast<Row*>(editRecord().data()); }

    // Nested. While disabled the signals for controls are held back; enabling again sends them once.
    void disableControls();
    void enableControls();
    bool controlsDisabled() const { return disabled_ > 0; }

    // The owner's decisions. An exception from onBeforePost or onBeforeDelete leaves everything as it was.
    std::function<void()> onNewRecord, onBeforePost, onAfterPost, onBeforeDelete, onAfterDelete;
    // Another program has changed the same field meanwhile, or deleted the record (`gone`). True: the edit gives way to
    // what is stored now.
    std::function<bool(bool gone)> onConflict;
    // Another program has changed other fields than the edit, and the two are put together. First: figures that a
    // person may enter, and nobody has, are to be taken out, since they are nobody's change.
    std::function<void(QByteArray& record)> onJoining;
    // Then: what follows from the fields is to be derived anew. `theirs`: as the other one has stored it.
    std::function<void(QByteArray& record, const QByteArray& theirs)> onJoined;

Q_SIGNALS:
    void stateChanged();
    void recordChanged();            // another record is current, or any of its fields may differ
    void fieldChanged(Field* field); // one field of the current record was set
    void rowsChanged();              // rows came, went, changed or are ordered otherwise
    void layoutChanged();            // labels, widths, visibility
    void flushEdits();               // before a post: controls hand over what is typed and not yet stored

private:
    friend class Field;
    friend class RegisterWalk;
    enum class Others { Joined, Disagree, Gone };
    Others joinOthers();
    void check(RegisterStatus status) const;
    void requireOpen() const;
    void settle();
    void setState(State state);
    bool arrive(RegisterStatus status, bool forward);
    void arrived();
    void noRows();
    bool isOfMaster(QByteArrayView record) const;
    bool shows(QByteArrayView record) const;
    Register& searcher() const;
    bool find(const QStringList& fields, const QVariantList& values, LocateOptions options) const;
    void refilter();
    QVariantList masterKey() const;
    void applyMaster();
    void followMaster();
    void changed(Field* field);
    void tell(void (Table::*signal)(), bool& held); // now, or when the controls move again
    void stateDiffers() { tell(&Table::stateChanged, stateHeld_); }
    void recordDiffers() { tell(&Table::recordChanged, recordHeld_); }
    void rowsDiffer() { tell(&Table::rowsChanged, rowsHeld_); }
    void layoutDiffers() { tell(&Table::layoutChanged, layoutHeld_); }

    const RecordDefinition& definition_;
    QString path_;
    Register register_;         // stands on the current record
    mutable Register searcher_; // looks for others
    RegisterMode mode_ = RegisterMode::Normal;
    State state_ = State::Closed;
    std::vector<std::unique_ptr<Field>> fields_;
    QByteArray record_;
    qint64 position_ = 0, returnTo_ = 0;
    int index_ = 0, disabled_ = 0;
    bool bof_ = true, eof_ = true, modified_ = false, filtered_ = false;
    bool recordHeld_ = false, rowsHeld_ = false, stateHeld_ = false, layoutHeld_ = false;
    std::function<bool(QByteArrayView)> filter_;
    Table* master_ = nullptr;
    std::vector<Table*> details_;
    QStringList masterFields_, detailFields_;
    QVariantList masterValues_;
    mutable std::vector<qint64> positions_;
    mutable quint64 positionsState_ = 0; // of the register when positions_ was read; 0: read it anew
    quint64 caughtUp_ = 0;               // its state then
};

// Holds a table's controls still for a scope. What they cannot read at its end is logged; their next use tells of it.
class ControlsGuard {
public:
    explicit ControlsGuard(Table& table) : table_(table) { table.disableControls(); }
    ~ControlsGuard();
    ControlsGuard(const ControlsGuard&) = delete;
    ControlsGuard& operator=(const ControlsGuard&) = delete;

private:
    Table& table_;
};
