// The map's extracts as rectangles on its extent: the chosen one filled, another one drawn bold.
#pragma once

#include "maplib/geom/Node.h"

#include <QWidget>
#include <functional>
#include <optional>
#include <vector>

class ExtractPicture : public QWidget {
public:
    explicit ExtractPicture(QWidget* parent = nullptr);

    Box extent; // of the map; all in internal units
    std::vector<std::optional<Box>> extracts;
    int chosen = -1;
    std::optional<Box> given;
    std::function<void(int extract)> clicked; // the smallest one under the pointer

private:
    QRectF place(const Box& box) const; // in pixels
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
};
