// Columns of a grid that stay at its left edge when the user scrolls on: whoever reads a stand's fortieth field still
// sees which stand it is. It lies over the grid, with the same rows and the same marked row; nothing is edited here.
#pragma once

#include <QTableView>
#include <functional>

class FixedColumns : public QTableView {
    Q_OBJECT
public:
    // `keeps` is asked for a column's number in the model.
    FixedColumns(QTableView* grid, std::function<bool(int column)> keeps);
    int covered() const; // pixels at the grid's left edge

private:
    void place();
    void paintEvent(QPaintEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    QTableView* grid_;
    std::function<bool(int)> keeps_;
};
