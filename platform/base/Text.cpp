#include "platform/base/Text.h"

#include "platform/base/Files.h"

#include <array>
#include <unordered_map>

namespace Text {

namespace {

// Bytes 0x80 to 0x9F of 1252; the rest of the page is Unicode as it stands.
constexpr char16_t ansiLow[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

constexpr char16_t oemHigh[128] = {
    0x00C7, 0x00FC, 0x00E9, 0x00E2, 0x00E4, 0x00E0, 0x00E5, 0x00E7, 0x00EA, 0x00EB, 0x00E8, 0x00EF, 0x00EE,
    0x00EC, 0x00C4, 0x00C5, 0x00C9, 0x00E6, 0x00C6, 0x00F4, 0x00F6, 0x00F2, 0x00FB, 0x00F9, 0x00FF, 0x00D6,
    0x00DC, 0x00F8, 0x00A3, 0x00D8, 0x00D7, 0x0192, 0x00E1, 0x00ED, 0x00F3, 0x00FA, 0x00F1, 0x00D1, 0x00AA,
    0x00BA, 0x00BF, 0x00AE, 0x00AC, 0x00BD, 0x00BC, 0x00A1, 0x00AB, 0x00BB, 0x2591, 0x2592, 0x2593, 0x2502,
    0x2524, 0x00C1, 0x00C2, 0x00C0, 0x00A9, 0x2563, 0x2551, 0x2557, 0x255D, 0x00A2, 0x00A5, 0x2510, 0x2514,
    0x2534, 0x252C, 0x251C, 0x2500, 0x253C, 0x00E3, 0x00C3, 0x255A, 0x2554, 0x2569, 0x2566, 0x2560, 0x2550,
    0x256C, 0x00A4, 0x00F0, 0x00D0, 0x00CA, 0x00CB, 0x00C8, 0x0131, 0x00CD, 0x00CE, 0x00CF, 0x2518, 0x250C,
    0x2588, 0x2584, 0x00A6, 0x00CC, 0x2580, 0x00D3, 0x00DF, 0x00D4, 0x00D2, 0x00F5, 0x00D5, 0x00B5, 0x00FE,
    0x00DE, 0x00DA, 0x00DB, 0x00D9, 0x00FD, 0x00DD, 0x00AF, 0x00B4, 0x00AD, 0x00B1, 0x2017, 0x00BE, 0x00B6,
    0x00A7, 0x00F7, 0x00B8, 0x00B0, 0x00A8, 0x00B7, 0x00B9, 0x00B3, 0x00B2, 0x25A0, 0x00A0,
};

// What a character looks like where a page lacks it. The likeness may itself be outside the page; then the next
// attempt is the character without its accents.
struct Likeness {
    char16_t from, to;
};
constexpr Likeness likenesses[] = {
    {0x2018, u'\''},  {0x2019, u'\''},  {0x201A, u'\''},  {0x2039, u'<'},   {0x203A, u'>'},   {0x201C, u'"'},
    {0x201D, u'"'},   {0x201E, u'"'},   {0x2013, u'-'},   {0x2014, u'-'},   {0x2010, u'-'},   {0x2011, u'-'},
    {0x2012, u'-'},   {0x2015, u'-'},   {0x2212, u'-'},   {0x2022, 0x00B7}, {0x2026, u'.'},   {0x2030, u'%'},
    {0x2122, u'T'},   {0x0152, u'O'},   {0x0153, u'o'},   {0x02C6, u'^'},   {0x02DC, u'~'},   {0x2032, u'\''},
    {0x2033, u'"'},   {0x0131, u'i'},   {0x2017, u'='},   {0x2044, u'/'},   {0x2215, u'/'},   {0x0110, 0x00D0},
    {0x0111, u'd'},   {0x0141, u'L'},   {0x0142, u'l'},   {0x2020, 0x253C}, {0x2021, 0x256C}, {0x2264, u'='},
    {0x2265, u'='},   {0x2000, u' '},   {0x2002, u' '},   {0x2003, u' '},   {0x2009, u' '},   {0x202F, u' '},
    {0x2500, u'-'},   {0x2550, u'-'},   {0x252C, u'-'},   {0x2534, u'-'},   {0x2566, u'-'},   {0x2569, u'-'},
    {0x250C, u'+'},   {0x2510, u'+'},   {0x2514, u'+'},   {0x2518, u'+'},   {0x251C, u'+'},   {0x253C, u'+'},
    {0x2554, u'+'},   {0x2557, u'+'},   {0x255A, u'+'},   {0x255D, u'+'},   {0x256C, u'+'},   {0x2502, 0x00A6},
    {0x2524, 0x00A6}, {0x2551, 0x00A6}, {0x2560, 0x00A6}, {0x2563, 0x00A6}, {0x2588, 0x00A6}, {0x2591, 0x00A6},
    {0x2592, 0x00A6}, {0x2593, 0x00A6}, {0x25A0, 0x00A6}, {0x2580, 0x00AF}, {0x2584, u'_'},
};

struct Page {
    std::array<char16_t, 256> toUnicode;
    std::unordered_map<char16_t, char> high; // characters of bytes 0x80 and up

    explicit Page(CodePage page) {
        for (int i = 0; i < 256; ++i) {
            char16_t c = char16_t(i);
            if (i >= 128 && page == CodePage::Oem850)
                c = oemHigh[i - 128];
            else if (i >= 128 && i < 160)
                c = ansiLow[i - 128];
            toUnicode[i] = c;
            if (i >= 128)
                high.emplace(c, char(i));
        }
    }

    bool exact(char16_t c, char& out) const {
        if (c < 128) {
            out = char(c);
            return true;
        }
        const auto found = high.find(c);
        if (found == high.end())
            return false;
        out = found->second;
        return true;
    }

    char best(char16_t c, char replacement) const {
        char out;
        if (exact(c, out))
            return out;
        for (const Likeness& like : likenesses)
            if (like.from == c && exact(like.to, out))
                return out;
        const QString plain = QChar(c).decomposition();
        if (!plain.isEmpty() && exact(plain[0].unicode(), out))
            return out;
        return replacement;
    }
};

const Page& page(CodePage which) {
    static const Page ansi(CodePage::Ansi1252), oem(CodePage::Oem850);
    return which == CodePage::Oem850 ? oem : ansi;
}

std::array<char, 256> conversion(CodePage from, CodePage to) {
    std::array<char, 256> table;
    for (int i = 0; i < 256; ++i)
        table[i] = page(to).best(page(from).toUnicode[i], '?');
    return table;
}

// Letters that would leave the code page keep their form, as the system's own conversion keeps them.
QChar upperOf(QChar c) {
    return c.unicode() == 0x00B5 || c.unicode() == 0x0192 ? c : c.toUpper();
}

// Order of a character: blank, other signs, digits, letters with å, ä, ö after z. The second value parts letters
// that differ only in an accent.
struct Weight {
    int first, second;
};

Weight weigh(QChar c) {
    switch (c.unicode()) {
    case 0x00E5:
        return {3000 + 'z' + 1, 0};
    case 0x00E4:
        return {3000 + 'z' + 2, 0};
    case 0x00E6:
        return {3000 + 'z' + 2, 1};
    case 0x00F6:
        return {3000 + 'z' + 3, 0};
    case 0x00F8:
        return {3000 + 'z' + 3, 1};
    case 0x00FC:
        return {3000 + 'y', 1}; // ü is sorted as y
    default:
        break;
    }
    if (c.isLetter()) {
        const QString plain = c.unicode() < 128 ? QString() : c.decomposition();
        if (!plain.isEmpty() && plain[0].isLetter())
            return {3000 + plain[0].toLower().unicode(), c.unicode()};
        return {3000 + c.unicode() + (c.unicode() > 'z' ? 10 : 0), 0};
    }
    if (c.isDigit())
        return {2000 + c.digitValue(), 0};
    return {c.isSpace() ? 0 : c.unicode() < 1900 ? 1 + c.unicode() : 1901, c.unicode()};
}

Weight weight(QChar c) {
    static const std::array<Weight, 256> table = [] {
        std::array<Weight, 256> t;
        for (int i = 0; i < 256; ++i)
            t[i] = weigh(QChar(char16_t(i)).toLower());
        return t;
    }();
    return c.unicode() < 256 ? table[c.unicode()] : weigh(c.toLower());
}

bool isBlank(QChar c) {
    return c.unicode() <= u' ';
}

} // namespace

QString decode(QByteArrayView bytes, CodePage which) {
    const Page& from = page(which);
    QString text(bytes.size(), Qt::Uninitialized);
    QChar* out = text.data();
    for (const char c : bytes)
        *out++ = QChar(from.toUnicode[uchar(c)]);
    return text;
}

QString decodeField(QByteArrayView field, CodePage page) {
    const qsizetype end = field.indexOf('\0');
    return decode(end < 0 ? field : field.first(end), page);
}

QByteArray encode(QStringView text, CodePage which, char replacement) {
    const Page& to = page(which);
    QByteArray bytes;
    bytes.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (c.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate()) {
            bytes.append(replacement); // one character, one sign
            ++i;
        } else if (c.unicode() < 128) {
            bytes.append(char(c.unicode()));
        } else {
            bytes.append(to.best(c.unicode(), replacement));
        }
    }
    return bytes;
}

char ansiToOem(char c) {
    static const auto table = conversion(CodePage::Ansi1252, CodePage::Oem850);
    return table[uchar(c)];
}

QString upper(QStringView text) {
    QString result = text.toString();
    for (QChar& c : result)
        c = upperOf(c);
    return result;
}

QString lower(QStringView text) {
    QString result = text.toString();
    for (QChar& c : result)
        c = c.toLower();
    return result;
}

int compare(QStringView a, QStringView b) {
    const qsizetype common = std::min(a.size(), b.size());
    int accents = 0;
    for (qsizetype i = 0; i < common; ++i) {
        const Weight x = weight(a[i]), y = weight(b[i]);
        if (x.first != y.first)
            return x.first < y.first ? -1 : 1;
        if (accents == 0 && x.second != y.second)
            accents = x.second < y.second ? -1 : 1;
    }
    if (a.size() != b.size())
        return a.size() < b.size() ? -1 : 1;
    return accents;
}

bool sameText(QStringView a, QStringView b) {
    return a.size() == b.size() && startsWithText(a, b);
}

bool startsWithText(QStringView text, QStringView start) {
    if (start.size() > text.size())
        return false;
    for (qsizetype i = 0; i < start.size(); ++i)
        if (text[i] != start[i] && text[i].toLower() != start[i].toLower())
            return false;
    return true;
}

bool endsWithText(QStringView text, QStringView end) {
    return end.size() <= text.size() && startsWithText(text.last(end.size()), end);
}

QStringList splitCommaText(QStringView text) {
    QStringList items;
    qsizetype at = 0;
    const auto skipBlanks = [&] {
        while (at < text.size() && isBlank(text[at]))
            ++at;
    };
    skipBlanks();
    while (at < text.size()) {
        QString item;
        if (text[at] == u'"') {
            for (++at; at < text.size(); ++at) {
                if (text[at] == u'"') {
                    if (at + 1 >= text.size() || text[at + 1] != u'"') {
                        ++at;
                        break;
                    }
                    ++at;
                }
                item += text[at];
            }
        } else {
            while (at < text.size() && !isBlank(text[at]) && text[at] != u',')
                item += text[at++];
        }
        items += item;
        skipBlanks();
        if (at < text.size() && text[at] == u',') {
            ++at;
            skipBlanks();
            if (at >= text.size())
                items += QString(); // "a," has an empty item at its end
        }
    }
    return items;
}

QString joinCommaText(const QStringList& items) {
    if (items.size() == 1 && items[0].isEmpty())
        return QStringLiteral("\"\"");
    QString text;
    for (qsizetype i = 0; i < items.size(); ++i) {
        if (i > 0)
            text += u',';
        const QString& item = items[i];
        if (std::any_of(item.begin(), item.end(), [](QChar c) { return isBlank(c) || c == u',' || c == u'"'; }))
            text += u'"' + QString(item).replace(u'"', QStringLiteral("\"\"")) + u'"';
        else
            text += item;
    }
    return text;
}

QStringList split(QStringView text, QChar separator) {
    QStringList parts;
    if (!text.isEmpty())
        for (const QStringView part : text.split(separator))
            parts += part.toString();
    return parts;
}

std::map<QString, QString> splitKeyValues(QStringView text, QChar itemSeparator, QChar pairSeparator, bool keepCase) {
    std::map<QString, QString> values;
    for (const QStringView item : text.split(itemSeparator)) {
        const qsizetype at = item.indexOf(pairSeparator);
        if (at < 0 || item.indexOf(pairSeparator, at + 1) >= 0)
            continue;
        const QStringView key = item.first(at);
        values[keepCase ? key.toString() : lower(key)] = item.sliced(at + 1).toString();
    }
    return values;
}

QString rightAdjust(int width, QStringView text) {
    while (!text.isEmpty() && text.last() == u' ')
        text.chop(1);
    return text.toString().rightJustified(width, u' ');
}

QString digitsOf(QStringView text) {
    QString digits;
    for (const QChar c : text)
        if (c >= u'0' && c <= u'9')
            digits += c;
    return digits;
}

QString quote(QStringView text, QChar mark) {
    return mark + text.toString().replace(mark, QString(u'\\') + mark) + mark;
}

QString unquote(QStringView text, QChar mark) {
    if (text.size() < 2 || text.front() != mark || text.back() != mark)
        return text.toString();
    return text.sliced(1, text.size() - 2).toString().replace(QString(u'\\') + mark, QString(mark));
}

bool wildcardMatch(QStringView pattern, QStringView text, Qt::CaseSensitivity sensitivity) {
    // On a mismatch the last "*" takes one character more; that is enough, since an earlier one could gain nothing.
    qsizetype p = 0, t = 0, star = -1, resume = 0;
    const auto same = [&](QChar a, QChar b) {
        return a == b || (sensitivity == Qt::CaseInsensitive && a.toLower() == b.toLower());
    };
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == u'*') {
            star = p++;
            resume = t;
        } else if (p < pattern.size() && (pattern[p] == u'?' || same(pattern[p], text[t]))) {
            ++p;
            ++t;
        } else if (star >= 0) {
            p = star + 1;
            t = ++resume;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == u'*')
        ++p;
    return p == pattern.size();
}

QStringList splitLines(QStringView text) {
    QStringList lines;
    qsizetype start = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'\r' && text[i] != u'\n')
            continue;
        lines += text.sliced(start, i - start).toString();
        if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n')
            ++i;
        start = i + 1;
    }
    if (start < text.size())
        lines += text.sliced(start).toString();
    return lines;
}

Lines readLines(const QString& path, CodePage which) {
    Lines result;
    std::optional<QByteArray> bytes = Files::readAll(path, &result.error);
    if (!bytes)
        return result;
    if (bytes->endsWith('\x1A')) // the end mark of old text files
        bytes->chop(1);
    result.ok = true;
    result.lines = splitLines(decode(*bytes, which));
    return result;
}

bool writeLines(const QString& path, const QStringList& lines, CodePage which, QString* error) {
    QByteArray bytes;
    for (const QString& line : lines)
        bytes += encode(line, which) + "\r\n";
    return Files::writeAll(path, bytes, error);
}

} // namespace Text
