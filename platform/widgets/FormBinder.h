// Binds the controls of a form to the fields of tables. A control says in its .ui file what it shows, with dynamic
// properties:
//
//     field       a field's name: "ALDER". On a QLabel, QLineEdit, QComboBox, QCheckBox, QPlainTextEdit, QTextEdit, or
//                 on a QGroupBox of radio buttons (the n-th one stands for n, or for its own property `value`)
//     mask        how a QLabel or QLineEdit shows the field's number: ",0" (Numbers::formatMask)
//     fieldLabel  a QLabel shows the field's display label instead
//     table       the table's name: "AVD"; on the control or on any panel around it, the nearest one counts. Also on a
//                 TableGrid or TableNavigator
//
// The form then makes one binder and says which table goes by which name:
//
//     binder_ = new FormBinder(this);
//     binder_->setTable("AVD", &data.TableAVD);
//     binder_->setChoices(DBComboBoxVegtyp, choicesByPosition(CSV_VEGETATIONSTYPER));
//
// Typing puts the table into edit state. What is typed goes into the record when the field is left, or before the table
// posts. Escape takes it back. A value that the field refuses stays in its box, with a message. When another record
// comes, only the controls whose text differs are touched, and none of them signals.
#pragma once

#include "platform/registers/Choices.h"

#include <QHash>
#include <QObject>
#include <QPointer>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <memory>
#include <vector>

class Field;
class QComboBox;
class QLineEdit;
class QWidget;
class Table;

class FormBinder : public QObject {
    Q_OBJECT
public:
    explicit FormBinder(QWidget* form);
    ~FormBinder() override;

    // Binds every control that names the table; another table (or none) may take its place at any time.
    void setTable(const QString& name, Table* table);
    // For a control without properties, or to give it another field. An empty field unbinds it.
    void bind(QWidget* control, const QString& table, const QString& field);

    // The lines of a combo. With them the field's stored value is the line's code; a combo without them shows the
    // field's text and hands the chosen or typed text to the field.
    void setChoices(QComboBox* combo, const Choices& choices);
    // The lines come from a register: `key` is stored, `text` shown, `remark` beside it in the list. Follows its
    // changes.
    void setLookup(QComboBox* combo, Table* list, const QString& key, const QString& text, const QString& remark = {});
    const Choices& choices(const QComboBox* combo) const;
    // The edit shows and takes a number in another unit than the field has it. `unit`: the stored value of 1.
    void setUnit(const QLineEdit* edit, std::function<double()> unit);

    Field* fieldOf(const QWidget* control) const; // null when it is not bound or its table is not given
    void refresh();                               // shows all fields anew, for texts that changed without the record

    // Hands over what is typed and not yet stored. `store` throws the field's refusal; `tryStore` shows it, keeps the
    // text and puts the user back into the field.
    void store();
    bool tryStore(QWidget* control);
    bool holdsTyped(const QWidget* control) const; // and not yet stored, or refused

private:
    struct Binding;
    struct Source;
    void rescan();
    void connectControl(Binding& binding);
    void show(Binding& binding, bool force = false);
    void showAll(Source& source, bool force);
    void showAccess(Source& source);
    void storeTyped(Binding& binding);
    void typed(Binding& binding);
    void takeBack(Binding& binding);
    Binding* bindingOf(const QWidget* control) const;
    bool eventFilter(QObject* object, QEvent* event) override;

    QWidget* form_;
    std::vector<std::unique_ptr<Binding>> bindings_;
    std::vector<std::unique_ptr<Source>> sources_;
    QHash<const QObject*, Binding*> byControl_;
};
