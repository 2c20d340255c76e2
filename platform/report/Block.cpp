#include "platform/report/Block.h"

#include "platform/rtf/Rtf.h"

#include <QStringList>
#include <algorithm>
#include <cmath>

void Block::append(const Block& below, bool good) {
    if (below.isEmpty())
        return;
    const size_t marks = sheet.marks();
    if (isEmpty())
        heads = below.heads, newPage = newPage || below.newPage;
    else
        breaks.push_back({height, marks, good, below.heads});
    for (Break each : below.breaks) {
        each.y += height, each.mark += marks;
        breaks.push_back(std::move(each));
    }
    sheet.add(below.sheet, 0, height);
    height += below.height;
}

void Stack::add(Block&& block, Glue glue) {
    if (block.isEmpty())
        return;
    if (any_ && (open_ || glue == WithPrevious) && !block.newPage) {
        waiting_.append(block, false);
    } else {
        finish();
        waiting_ = std::move(block);
        any_ = true;
    }
    open_ = glue == WithNext;
}

void Stack::finish() {
    if (std::exchange(any_, false))
        out_(std::exchange(waiting_, {}));
    open_ = false;
}

namespace {

constexpr double hundredthsAPoint = 2540.0 / 72;

struct Word { // with the blank behind it
    QString text;
    int style;
    Hundredths width, bare; // with and without that blank
    bool ends = false;      // a line ends here
    bool glued = false;     // goes on in the next one, which has other letters
};

std::vector<Word> wordsOf(const RichParagraph& paragraph, Letters& letters, const Letters::Style& style) {
    std::vector<Word> words;
    for (const RichRun& run : paragraph.runs) {
        Letters::Style own = style;
        own.bold |= run.style.bold, own.italic |= run.style.italic, own.underline = run.style.underline;
        if (run.style.size > 12) // headings; all else has the page's size
            own.points = std::min(run.style.size, 18.0);
        if (run.style.color && *run.style.color != 0)
            own.colour = 0xff000000u | *run.style.color;
        const int number = letters.style(own);
        const QString text = QString(run.text).replace(u'\t', QStringLiteral("    "));
        for (qsizetype from = 0; from < text.size();) {
            qsizetype to = from;
            while (to < text.size() && text[to] != u' ' && text[to] != QChar::LineSeparator)
                ++to;
            const bool ends = to < text.size() && text[to] == QChar::LineSeparator;
            const QStringView bare = QStringView(text).sliced(from, to - from);
            const QString whole = bare.toString() + QString(to < text.size() && !ends ? 1 : 0, u' ');
            words.push_back(
                {whole, number, letters.width(number, whole), letters.width(number, bare), ends, to == text.size()});
            from = to + 1;
        }
    }
    return words;
}

void addParagraph(Block& block, const RichParagraph& paragraph, Letters& letters, const Letters::Style& style,
                  Hundredths width) {
    const int plain = letters.style(style);
    const auto points = [](double value) { return Hundredths(std::lround(value * hundredthsAPoint)); };
    const Hundredths indent =
        std::clamp(points(paragraph.left), 0, width / 2) + (paragraph.bullet && paragraph.left <= 0 ? 400 : 0);
    const Hundredths room = width - indent - std::clamp(points(paragraph.right), 0, width / 3);
    const std::vector<Word> words = wordsOf(paragraph, letters, style);
    block.height += block.height > 0 ? points(std::min(paragraph.before, 12.0)) : 0;
    size_t from = 0;
    bool first = true;
    do {
        Hundredths used = 0, ascent = letters.ascent(plain), descent = letters.descent(plain);
        size_t to = from;
        while (to < words.size()) {
            size_t end = to; // words that hang together
            Hundredths more = 0, bare = 0;
            do {
                bare = more + words[end].bare;
                more += words[end].width;
            } while (words[end++].glued && end < words.size());
            if (to > from && used + bare > room)
                break;
            for (; to < end; ++to) {
                ascent = std::max(ascent, letters.ascent(words[to].style));
                descent = std::max(descent, letters.descent(words[to].style));
            }
            used += more;
            if (words[to - 1].ends)
                break;
        }
        if (block.sheet.marks() > 0)
            block.breaks.push_back({block.height, block.sheet.marks(), true, nullptr});
        const Hundredths free = std::max(room - used, 0);
        Hundredths x = indent + (paragraph.align == RichParagraph::Align::Right    ? free
                                 : paragraph.align == RichParagraph::Align::Center ? free / 2
                                                                                   : 0);
        const Hundredths baseline = block.height + ascent;
        if (std::exchange(first, false) && paragraph.bullet)
            block.sheet.text(std::max(x - 350, 0), baseline, plain, u"•");
        for (; from < to; ++from) {
            block.sheet.text(x, baseline, words[from].style, words[from].text);
            x += words[from].width;
        }
        block.height += Hundredths((ascent + descent) * 1.12);
    } while (from < words.size());
    block.height += points(std::min(paragraph.after, 12.0));
}

} // namespace

Block richText(const QString& text, Letters& letters, const Letters::Style& style, Hundredths width) {
    Block block;
    if (Rtf::toPlainText(text).trimmed().isEmpty())
        return block;
    RichText paragraphs;
    if (Rtf::isRtf(text))
        paragraphs = Rtf::read(text);
    else
        for (const QString& line : text.trimmed().split(u'\n'))
            paragraphs.push_back({.runs = {{line.trimmed(), {}}}});
    while (!paragraphs.empty() && paragraphs.back().runs.empty())
        paragraphs.pop_back();
    for (const RichParagraph& paragraph : paragraphs)
        addParagraph(block, paragraph, letters, style, width);
    return block;
}
