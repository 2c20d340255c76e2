// A form made from what a walk over fields tells: a caption and a control for each, and the reason at the field that
// the run would refuse. It holds texts, not values, so that a macro ("%2%") may stand in any of them.
//
//     FieldsForm form(page, [&](Fields& f) { function.fields(f, para); });
//     form.show({QStringLiteral("2.000"), QStringLiteral("1.000"), QStringLiteral("Nej")});
//
// Which fields follow may depend on one that is changed; the form then changes with it. The walk's object gets the
// values on the way, as far as they are any.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/cmd/Fields.h"

#include <functional>

class QGridLayout;
class QLabel;

class FieldsForm : public Fields {
public:
    using Walk = std::function<void(Fields&)>;
    FieldsForm(QWidget& page, Walk walk);
    ~FieldsForm() override;

    void show(const QStringList& texts); // as they stand in the file; fields without one begin with the object's values
    QStringList texts() const;           // one a field
    bool hasMacros() const;              // then the object's values are not the whole truth
    void check(Faults& faults);          // marks the controls whose text the run would refuse
    QWidget* wrong();                    // the first of them; null: none
    std::function<void()> changed;

    bool yesNo(bool&, const Name&) override;
    bool number(double&, Range, const Name&, int, Unit) override;
    bool integer(int&, Range, const Name&) override;
    bool word(int&, const std::vector<Word>&, int, const Name&) override;
    bool letter(QChar&, const Name&) override;
    bool text(QString&, const Name&) override;
    bool rest(QString&, const Name&) override;
    bool projection(TProjektion&, const Name&) override;
    bool instead(bool&, const QString&, const Name&) override;
    bool forming() const override { return true; }
    void refuse() override;

private:
    enum Kind { Check, Edit, Choice, Projection };
    struct Row {
        Kind kind;
        QString caption, word; // what a check box in place of all values writes
        QLabel* label;
        QWidget* control;
        QLabel* unit;
    };
    Row& next(Kind kind, const Name& name, const QString& start); // the control of the next field, with its text
    QString textOf(const Row& row) const;
    void setText(Row& row, const QString& text);
    void walk();
    void edited(bool others); // the user has; `others`: other fields may follow now
    void remove(std::size_t from);

    QWidget& page_;
    QGridLayout* grid_;
    Walk walk_;
    std::vector<Row> rows_;
    QStringList given_; // texts for the rows to come
    std::size_t at_ = 0;
    Faults* faults_ = nullptr; // while it checks
    bool filling_ = false;
};
