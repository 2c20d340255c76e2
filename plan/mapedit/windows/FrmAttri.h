// The attributes of map objects: the fields that the definitions give a code, and how an area's label looks. What is
// shown goes on to every new object of the code; "Ändra" gives it to the current one. What is typed for an object that
// was fetched is stored when the field is left.
#pragma once

#include "maplib/definitions/LagraKod.h"
#include "plan/mapedit/edit/NewAttributes.h"

#include <QWidget>

class QCheckBox;
class QDoubleSpinBox;
class QLineEdit;
class QPushButton;
class QTableWidget;
class QToolButton;

class TfmAttribut : public QWidget, public NewAttributes {
public:
    explicit TfmAttribut(QWidget* parent);
    ~TfmAttribut() override;
    std::function<void()> moveLabel; // "Flytta"
    std::function<void()> finish;    // Escape while a tool waits
    std::function<void()> closed;    // by the user

    void ShowAttributes(ObjectType type, int code, bool withObject);
    void EndEditing(); // the object is forgotten
    // A tool has made or fetched an object: it gets what is shown, when it is of the shown kind.
    void ApplyToObject(ObjectType type);
    void StepCounter(bool up);

    bool prepare() override;
    bool numberAgreed() override;
    void mapWentBack() override;
    void step(bool up) override { StepCounter(up); }
    QByteArray data() const override { return data_; }
    QString counter() const override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    bool isCurrent() const;
    void endTyping(); // what is typed in an open cell counts
    void typed();
    void put(const QByteArray& data);
    void remember();
    void followStand();
    void apply();
    void fillGrid();
    void showAllRows();
    void showStyle(const AttributeStyle& style);
    AttributeStyle style() const;
    void defaults();
    void edited(int row);
    void changed();
    void updateButtons();

    ObjectType type_ = ObjectType::Line;
    int code_ = -1, definition_ = -1, counter_ = 0; // counter_: a field from 1, 0 none
    quint64 object_ = 0;                            // named as the store's references do
    QByteArray data_;
    std::vector<TRivAttriEditFData> fields_;
    bool changed_ = false, showing_ = false;
    bool fetched_ = false; // the object had its attributes before it was shown; else it got what is shown

    QString map_; // whose numbers these are
    // Where the numbers of new objects have come. They go on there also when other attributes have been shown
    // meanwhile, and begin anew with another stand in the stand window.
    struct Numbering {
        int definition = -1;
        QByteArray data;
        std::optional<QByteArray> shownStand;
    } next_;
    struct Numbered {
        Ref<Area> area;
        QByteArray data, next; // what it got, and what came after it
        bool there = true;
    };
    std::vector<Numbered> numbered_;
    QByteArray agreed_; // the stand that is to have several areas
    QByteArray goesOn_; // the last one that got the next free number: so does the next

    QTableWidget* grid_;
    QWidget* label_;
    QToolButton *italic_, *bold_, *underline_, *up_, *down_;
    QDoubleSpinBox* height_;
    QLineEdit* formula_;
    QCheckBox* shown_;
    QPushButton *apply_, *default_, *remove_, *move_;
};
