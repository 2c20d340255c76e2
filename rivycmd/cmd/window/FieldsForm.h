// A form made from what a walk over fields tells: a caption and a control for each, and the reason at the field that
// the run would refuse. A macro ("%2%") may stand in any field with a text or a number.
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
#include <map>

class QComboBox;
class QGridLayout;
class QHBoxLayout;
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

    // What stands in a number's field in place of a number, by the address of the value.
    std::map<const void*, QString> unread;

    // A walk over keys says where each begins. Its fields stand side by side, on the line of that number.
    void startKey(int line);
    void startColumn();        // the lines to come stand beside those before
    std::map<int, bool> given; // by line: a key that need not stand in the file does

    bool yesNo(bool&, const Name&) override;
    bool number(double&, Range, const Name&, int, Unit) override;
    bool integer(int&, Range, const Name&) override;
    bool word(int&, const std::vector<Word>&, int, const Name&) override;
    bool letter(QChar&, const Name&) override;
    bool text(QString&, const Name&) override;
    bool file(QString&, const Name&) override;
    bool rest(QString&, const Name&) override;
    bool projection(TProjektion&, const Name&) override;
    bool on(bool&, const Name&) override;
    bool instead(bool&, const QString&, const Name&) override;
    bool choice(int&, const QStringList&, const Name&) override;
    bool colour(Cmyk&, const Name&) override;
    bool spec(QString&, const Name&, const QString&) override;
    bool map(QString&, const Name&) override;
    bool sheets(TDelbladUrval&, const Name&) override;
    bool extent(TUtbredning&, const Name&) override;
    bool oneOf(QString&, const QStringList&, const Name&) override;
    void again() override;
    bool follows(bool on) override;
    bool own(bool differs, const Name&) override;
    void line(const QString& caption) override { lineCaption_ = caption; }
    void note(const QString& text) override;
    bool forming() const override { return true; }
    void refuse(const QString&) override;

private:
    struct Row {
        QString caption, word; // what a check box in place of all values writes
        int key;
        QWidget* line; // with the fields of one key; null: the field has its own line
        QLabel* label;
        QWidget* control;
        QLabel* unit;
    };
    // The control that the walk's next field has already; null: there is none yet, and what stood there is gone.
    template <class Control> Control* next(const Name& name);
    void add(const Name& name, QWidget* control, bool captionInside = false);
    // Of a field that a person types in.
    QLineEdit& edit(const Name& name, const QString& start);
    QComboBox& combo(const Name& name, const QStringList& choices);
    bool numberField(const void* value, QString start, Range range, const Name& name, double& read);
    QString start(const QString& otherwise) const; // the text that the next field begins with
    QString textOf(const Row& row) const;
    void require(bool good, const QString& reason); // of the field just walked over
    void requireQuotable(const QString& text);
    void walk();
    void edited(bool others); // the user has; `others`: other fields may follow now
    void remove(std::size_t from);

    QWidget& page_;
    QHBoxLayout* columns_;
    QGridLayout* grid_ = nullptr; // of the column
    Walk walk_;
    std::vector<Row> rows_;
    QStringList given_; // texts for the rows to come
    std::size_t at_ = 0;
    int key_ = -1, column_ = -1; // of the walk
    QWidget* line_ = nullptr;
    QString lineCaption_;
    bool enabled_ = true;
    Faults* faults_ = nullptr; // while it checks
    bool filling_ = false;
};
