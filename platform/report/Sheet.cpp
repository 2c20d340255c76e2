#include "platform/report/Sheet.h"

#include <QFontMetricsF>
#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

constexpr double hundredthsAPoint = 2540.0 / 72;

bool breaksAfter(QChar c) {
    return c == u' ' || c == u'-' || c == u'/';
}

} // namespace

// ---- letters -------------------------------------------------------------------------------------------------------

int Letters::style(const Style& wanted) {
    for (size_t i = 0; i < measured_.size(); ++i)
        if (measured_[i].style == wanted)
            return int(i);
    if (measured_.size() == 255)
        return 0;
    Measured made;
    made.style = wanted;
    made.font = QFont(QStringLiteral("Liberation Sans"));
    made.font.setPixelSize(std::max(1, int(std::lround(wanted.points * hundredthsAPoint))));
    made.font.setBold(wanted.bold);
    made.font.setItalic(wanted.italic);
    made.font.setUnderline(wanted.underline);
    made.font.setHintingPreference(QFont::PreferNoHinting);
    made.font.setKerning(false); // a text is as wide as its letters together
    const QFontMetricsF metrics(made.font);
    made.ascent = Hundredths(std::lround(metrics.ascent())), made.descent = Hundredths(std::lround(metrics.descent()));
    for (size_t c = 0; c < made.widths.size(); ++c)
        made.widths[c] = float(metrics.horizontalAdvance(QChar(char16_t(c))));
    made.measure = [metrics](QStringView text) { return metrics.horizontalAdvance(text.toString()); };
    measured_.push_back(std::move(made));
    return int(measured_.size()) - 1;
}

double Letters::widthOf(const Measured& measured, QChar c) const {
    return c.unicode() < measured.widths.size() ? measured.widths[c.unicode()] : measured.measure(QStringView(&c, 1));
}

Hundredths Letters::width(int style, QStringView text) const {
    double width = 0;
    for (const QChar c : text)
        width += widthOf(measured_[size_t(style)], c);
    return Hundredths(std::lround(width));
}

std::vector<QStringView> Letters::lines(int style, QStringView text, Hundredths width) const {
    std::vector<QStringView> lines;
    const Measured& measured = measured_[size_t(style)];
    for (const QStringView paragraph : text.split(u'\n')) {
        qsizetype from = 0, good = 0; // `good`: where the line may be broken
        double used = 0;
        for (qsizetype at = 0; at < paragraph.size(); ++at) {
            const QChar c = paragraph[at];
            used += widthOf(measured, c);
            if (used > width && c != u' ' && at > from) {
                const qsizetype end = good > from ? good : at;
                lines.push_back(paragraph.sliced(from, end - from).trimmed());
                from = good = end;
                used = 0;
                for (qsizetype i = from; i <= at; ++i)
                    used += widthOf(measured, paragraph[i]);
            }
            if (breaksAfter(c))
                good = at + 1;
        }
        lines.push_back(paragraph.sliced(from).trimmed());
    }
    return lines;
}

Hundredths Letters::widestWord(int style, QStringView text) const {
    double widest = 0, word = 0;
    for (const QChar c : text) {
        if (c != u' ' && c != u'\n')
            widest = std::max(widest, word += widthOf(measured_[size_t(style)], c));
        if (breaksAfter(c) || c == u'\n')
            word = 0;
    }
    return Hundredths(std::ceil(widest));
}

QString Letters::fitted(int style, const QString& text, Hundredths most) const {
    if (width(style, text) <= most)
        return text;
    const Measured& measured = measured_[size_t(style)];
    double used = widthOf(measured, QChar(u'…'));
    qsizetype count = 0;
    while (count < text.size() && (used += widthOf(measured, text[count])) <= most)
        ++count;
    return text.left(count).trimmed() + u'…';
}

// ---- sheets --------------------------------------------------------------------------------------------------------

void Sheet::text(Hundredths x, Hundredths baseline, int style, QStringView text) {
    text = text.left(0xffff);
    if (text.isEmpty())
        return;
    marks_.push_back({Mark::Text, quint8(style), quint16(text.size()), x, baseline, quint32(texts_.size()), 0});
    texts_ += text;
}

void Sheet::fill(Hundredths x, Hundredths y, Hundredths w, Hundredths h, unsigned colour) {
    sizes_.push_back({w, h});
    marks_.push_back({Mark::Fill, 0, 0, x, y, colour, quint32(sizes_.size() - 1)});
}

void Sheet::picture(Hundredths x, Hundredths y, Hundredths w, Hundredths h, const QImage& picture) {
    sizes_.push_back({w, h});
    pictures_.push_back(picture);
    marks_.push_back({Mark::Picture, 0, 0, x, y, quint32(pictures_.size() - 1), quint32(sizes_.size() - 1)});
}

void Sheet::add(const Sheet& other, Hundredths dx, Hundredths dy, size_t from, size_t to) {
    for (size_t i = from; i < std::min(to, other.marks_.size()); ++i) {
        const Mark& mark = other.marks_[i];
        const Size size = mark.kind == Mark::Text ? Size{} : other.sizes_[mark.b];
        if (mark.kind == Mark::Text)
            text(mark.x + dx, mark.y + dy, mark.style, QStringView(other.texts_).sliced(mark.a, mark.length));
        else if (mark.kind == Mark::Fill)
            fill(mark.x + dx, mark.y + dy, size.w, size.h, mark.a);
        else
            picture(mark.x + dx, mark.y + dy, size.w, size.h, other.pictures_[mark.a]);
    }
}

void Sheet::pack() {
    marks_.shrink_to_fit();
    sizes_.shrink_to_fit();
    texts_.squeeze();
}

void Sheet::paint(QPainter& painter, const Letters& letters) const {
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform); // or hairlines vanish on screen
    int style = -1;
    for (const Mark& mark : marks_) {
        if (mark.kind == Mark::Text) {
            if (style != mark.style) {
                style = mark.style;
                painter.setFont(letters.font(style));
                painter.setPen(QColor::fromRgb(letters.colour(style)));
            }
            painter.drawText(QPointF(mark.x, mark.y), QString::fromRawData(texts_.constData() + mark.a, mark.length));
            continue;
        }
        const QRectF place(mark.x, mark.y, sizes_[mark.b].w, sizes_[mark.b].h);
        if (mark.kind == Mark::Fill) {
            painter.fillRect(place, QColor::fromRgb(mark.a));
        } else {
            painter.drawImage(place, pictures_[mark.a]);
        }
    }
}

// As a typewriter would: one letter takes 1.7 mm, and what stood on one line stands on one.
QString Sheet::plainText(const Letters& letters) const {
    std::vector<const Mark*> texts;
    for (const Mark& mark : marks_)
        if (mark.kind == Mark::Text)
            texts.push_back(&mark);
    std::stable_sort(texts.begin(), texts.end(), [](const Mark* a, const Mark* b) { return a->y < b->y; });
    QString all;
    for (size_t from = 0; from < texts.size();) {
        size_t to = from + 1;
        while (to < texts.size() && texts[to]->y - texts[from]->y < 80)
            ++to;
        std::stable_sort(texts.begin() + qsizetype(from), texts.begin() + qsizetype(to),
                         [](const Mark* a, const Mark* b) { return a->x < b->x; });
        QString line;
        Hundredths end = 0; // of the text before
        for (; from < to; ++from) {
            const Mark& mark = *texts[from];
            const QStringView words = QStringView(texts_).sliced(mark.a, mark.length);
            const qsizetype gap = line.isEmpty() || mark.x - end > 60 ? 2 : 0;
            const qsizetype column = mark.x / 170;
            line += QString(std::max(line.isEmpty() ? 0 : gap, column - line.size()), u' ');
            line += words;
            end = mark.x + letters.width(mark.style, words);
        }
        all += line + u'\n';
    }
    return all;
}
