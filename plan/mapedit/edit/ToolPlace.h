// Where a window of the map's tools opens: where the user has put it, else where it leaves most of the map in sight.
#pragma once

#include <QObject>
#include <QPoint>
#include <functional>

class ToolPlace : public QObject {
public:
    // `first`: the upper left corner until the user has moved the window; of its frame.
    ToolPlace(QWidget* window, std::function<QPoint()> first);
    void put(); // there, once more

    // Beside the map window, or at the map's right edge where the screen has no room for that.
    static QPoint besideMap(const QWidget& window);

private:
    bool eventFilter(QObject* object, QEvent* event) override;

    QWidget& window_;
    std::function<QPoint()> first_;
    QPoint put_;
};
