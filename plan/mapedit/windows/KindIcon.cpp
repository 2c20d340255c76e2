#include "plan/mapedit/windows/KindIcon.h"

#include <QPainter>
#include <QPalette>

QIcon kindIcon(ObjectType kind, const QPalette& palette) {
    constexpr int size = 20, ratio = 2;
    QPixmap picture(size * ratio, size * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor ink = palette.color(QPalette::ButtonText);
    painter.setPen(QPen(ink, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    switch (kind) {
    case ObjectType::Point:
        painter.setBrush(ink);
        painter.drawEllipse(QPointF(10, 10), 3, 3);
        break;
    case ObjectType::Line:
        painter.drawPolyline(QPolygonF{{3, 16}, {8, 6}, {13, 12}, {17, 4}});
        break;
    case ObjectType::Area:
        painter.setBrush(QColor(120, 180, 100));
        painter.drawPolygon(QPolygonF{{3, 14}, {6, 4}, {16, 5}, {17, 13}, {10, 17}});
        break;
    case ObjectType::Text: {
        QFont font;
        font.setPixelSize(17);
        font.setBold(true);
        painter.setFont(font);
        painter.drawText(QRectF(0, 0, size, size), Qt::AlignCenter, QStringLiteral("A"));
        break;
    }
    case ObjectType::Symbol:
        painter.drawPolygon(QPolygonF{{10, 3}, {17, 16}, {3, 16}});
        painter.setBrush(ink);
        painter.drawEllipse(QPointF(10, 12), 1, 1);
        break;
    }
    return picture;
}
