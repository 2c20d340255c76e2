// Figures that are seen on every ground: black on white, or a colour of their own on white.
#pragma once

#include <QPainter>
#include <QPainterPath>

inline void strokeSeen(QPainter& painter, const QPainterPath& path, double width = 1, QColor color = Qt::black) {
    painter.strokePath(path, QPen(Qt::white, width + 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.strokePath(path, QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}
