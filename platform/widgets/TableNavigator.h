// The row of buttons that moves a table and stores, adds, deletes and takes back: in toolbars and over grids.
#pragma once

#include <QPointer>
#include <QWidget>
#include <array>
#include <functional>

class QToolButton;
class Table;

class TableNavigator : public QWidget {
    Q_OBJECT
public:
    enum Button { First, Prior, Next, Last, Insert, Delete, Post, Cancel, Refresh, Buttons };

    explicit TableNavigator(QWidget* parent = nullptr);
    void setTable(Table* table); // null: all buttons grey
    Table* table() const;
    void setVisibleButtons(const QList<Button>& buttons);
    QToolButton* button(Button button) const { return buttons_[button]; }
    void press(Button button); // as a click does

    // Take the place of the table's own insert() and remove(), which asks first.
    std::function<void()> onInsert, onDelete;
    std::function<bool()> mayMove; // asked before another record comes; empty: always

Q_SIGNALS:
    void clicked(int button); // after it is done

private:
    void update();
    QPointer<Table> table_;
    std::array<QToolButton*, Buttons> buttons_;
};
