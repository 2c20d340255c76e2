// What stands on paper, as plain marks: texts, filled places and pictures, in hundredths of a millimetre. Letters are
// measured once in these units, so screen, paper and PDF break lines and pages at the same place.
#pragma once

#include <QFont>
#include <QImage>
#include <QString>
#include <array>
#include <functional>
#include <vector>

class QPainter;

using Hundredths = int; // of a millimetre
constexpr Hundredths ofMillimetres(double mm) {
    return Hundredths(mm * 100 + (mm < 0 ? -0.5 : 0.5));
}

// The letter styles of one report, by number.
class Letters {
public:
    struct Style {
        double points = 8.5;
        bool bold = false, italic = false, underline = false;
        unsigned colour = 0xff000000;
        bool operator==(const Style&) const = default;
    };
    int style(const Style& style);

    const QFont& font(int style) const { return measured_[size_t(style)].font; }
    unsigned colour(int style) const { return measured_[size_t(style)].style.colour; }
    Hundredths ascent(int style) const { return measured_[size_t(style)].ascent; }
    Hundredths descent(int style) const { return measured_[size_t(style)].descent; }
    Hundredths width(int style, QStringView text) const;

    // The lines of a text that may be so wide; a longer word is broken.
    std::vector<QStringView> lines(int style, QStringView text, Hundredths width) const;
    Hundredths widestWord(int style, QStringView text) const; // what such a width leaves whole
    // The text, or as much of it as fits with "…" behind it.
    QString fitted(int style, const QString& text, Hundredths width) const;

private:
    struct Measured {
        Style style;
        QFont font;
        Hundredths ascent, descent;
        std::array<float, 0x180> widths; // of the Latin letters
        std::function<double(QStringView)> measure;
    };
    double widthOf(const Measured& measured, QChar c) const;
    std::vector<Measured> measured_;
};

class Sheet {
public:
    void text(Hundredths x, Hundredths baseline, int style, QStringView text);
    void fill(Hundredths x, Hundredths y, Hundredths w, Hundredths h, unsigned colour);
    void picture(Hundredths x, Hundredths y, Hundredths w, Hundredths h, const QImage& picture);

    size_t marks() const { return marks_.size(); }
    // Marks `from` to `to` of another sheet, moved.
    void add(const Sheet& other, Hundredths dx, Hundredths dy, size_t from = 0, size_t to = size_t(-1));
    void pack(); // nothing more will come

    void paint(QPainter& painter, const Letters& letters) const;
    QString plainText(const Letters& letters) const;

private:
    struct Mark {
        enum Kind : quint8 { Text, Fill, Picture } kind;
        quint8 style;
        quint16 length; // of a text
        Hundredths x, y;
        quint32 a, b; // where a text begins; the number of a picture or a fill's colour, and its size's number
    };
    struct Size {
        Hundredths w, h;
    };
    std::vector<Mark> marks_;
    std::vector<Size> sizes_;
    std::vector<QImage> pictures_;
    QString texts_;
};
