// An output driver that writes down what reaches it, one short line an operation: "M 0 0", "L 4 0".
#pragma once

#include "maplib/draw/OutputDriver.h"

#include <QStringList>

class Recorder : public OutputDriver {
public:
    QStringList lines;
    bool pens = false; // widths and colours too

    void MoveTo(double x, double y) override { add("M", {x, y}); }
    void LineTo(double x, double y) override { add("L", {x, y}); }
    void Dot(double x, double y) override { add("D", {x, y}); }
    void LineWidth(double mm) override {
        if (pens)
            add("W", {mm});
    }
    void Color(const Cmyk& c) override {
        if (pens)
            add("C", {double(c[0]), double(c[1]), double(c[2]), double(c[3])});
    }
    void Text(const TextRun& r) override {
        lines << QStringLiteral("T %1 %2 %3").arg(r.text).arg(number(r.baseLeft.x()), number(r.baseLeft.y()));
    }
    void WideText(const TextRun& r) override { Text(r); }
    void Polygon(PolygonOp op, double x, double y) override { add("P", {double(op), x, y}); }
    void Circle(bool filled, double x, double y, double r) override { add("O", {double(filled), x, y, r}); }
    void Quad(bool filled, const std::array<QPointF, 4>& c) override {
        add("Q", {double(filled), c[0].x(), c[0].y(), c[2].x(), c[2].y()});
    }
    QString all() const { return lines.join(u','); }
    // Strokes without the moves that lead nowhere: "0-4 6-10" for a line along x.
    QString strokesAlongX() const {
        QStringList out;
        QString at;
        for (const QString& line : lines) {
            const QString x = line.section(u' ', 1, 1);
            if (line[0] == u'L' && x != at)
                out << at + u'-' + x;
            at = x;
        }
        return out.join(u' ');
    }

private:
    static QString number(double v) { return QString::number(std::abs(v) < 5e-7 ? 0.0 : v, 'g', 6); }
    void add(const char* op, std::initializer_list<double> values) {
        QString line = QString::fromLatin1(op);
        for (double v : values)
            line += u' ' + number(v);
        lines << line;
    }
};
