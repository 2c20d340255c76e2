#include "platform/base/Numbers.h"

#include <QRegularExpression>
#include <QStringList>
#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace Numbers {

namespace {

constexpr int maxDecimals = 100;

QString notFinite(double value) {
    return std::isnan(value) ? QStringLiteral("NAN") : value < 0 ? QStringLiteral("-INF") : QStringLiteral("INF");
}

// A value as people read it: 0.d1d2d3... times ten to `point`.
struct Decimal {
    char digits[20];
    int count = 0; // of digits, without zeros at the end; none for zero
    int point = 0;
    bool negative = false;

    Decimal(double value, int significant) {
        negative = value < 0;
        char text[48];
        const auto end = std::to_chars(text, text + sizeof text, std::fabs(value), std::chars_format::scientific,
                                       std::clamp(significant, 1, 17) - 1);
        const char* at = text;
        for (; *at != 'e'; ++at)
            if (*at != '.')
                digits[count++] = *at;
        at += at[1] == '+' ? 2 : 1;
        std::from_chars(at, end.ptr, point);
        ++point;
        trim();
    }

    // Halves away from zero.
    void roundTo(int decimals) {
        const int keep = point + decimals;
        if (keep >= count)
            return;
        const bool up = keep >= 0 && digits[keep] >= '5';
        count = std::max(keep, 0);
        while (up && count > 0 && digits[count - 1] == '9')
            --count;
        if (up && count > 0) {
            ++digits[count - 1];
        } else if (up) { // 99.95 becomes 100.0
            digits[count++] = '1';
            ++point;
        }
        trim();
    }

    void trim() {
        while (count > 0 && digits[count - 1] == '0')
            --count;
        if (count == 0) {
            point = 0;
            negative = false;
        }
    }

    char digit(int place) const { // place 0 is the first after the point, -1 the units
        const int i = point + place;
        return i >= 0 && i < count ? digits[i] : '0';
    }
};

// Room for a number behind what `text` holds, and the number in it.
template <class Text, class Letter> void appendTo(Text& text, const Decimal& number, int decimals, Letter separator) {
    const int whole = std::max(number.point, 1);
    const auto before = text.size();
    text.resize(before + number.negative + whole + (decimals > 0 ? decimals + 1 : 0));
    Letter* out = text.data() + before;
    if (number.negative)
        *out++ = Letter('-');
    for (int place = -whole; place < decimals; ++place) {
        if (place == 0)
            *out++ = separator;
        *out++ = Letter(number.digit(place));
    }
}

QString fixed(double value, int decimals, int significant, QChar separator) {
    if (!std::isfinite(value))
        return notFinite(value);
    decimals = std::clamp(decimals, 0, maxDecimals);
    Decimal number(value, significant);
    number.roundTo(decimals);
    QString text;
    appendTo(text, number, decimals, separator);
    return text;
}

// Numbers as files are full of them, without the way through all their digits. False for one that is larger or so near
// a half that only its digits tell how it is rounded.
bool appendQuickly(QByteArray& bytes, double value, int decimals) {
    static constexpr std::array<double, 7> powers{1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6};
    constexpr double most = 1e11, nearHalf = 1e-3;
    if (decimals >= int(powers.size()))
        return false;
    const double scaled = std::fabs(value) * powers[std::size_t(decimals)];
    if (!(scaled < most))
        return false;
    quint64 digits = quint64(scaled);
    const double rest = scaled - double(digits);
    if (std::fabs(rest - 0.5) < nearHalf)
        return false;
    digits += rest > 0.5;
    char text[24];
    char *const end = text + sizeof text, *at = end;
    const bool negative = value < 0 && digits > 0;
    for (int place = decimals; place >= 0 || digits > 0; digits /= 10) {
        *--at = char('0' + digits % 10);
        if (--place == 0)
            *--at = '.';
    }
    if (negative)
        *--at = '-';
    bytes.append(at, end - at);
    return true;
}

// "%10.2m" and its kin: width, decimals and one letter.
QString formatPrintfMask(const QString& mask, double value) {
    qsizetype at = 1;
    const bool left = at < mask.size() && mask[at] == u'-';
    if (left)
        ++at;
    const auto number = [&](int otherwise) {
        int n = 0;
        const qsizetype start = at;
        while (at < mask.size() && mask[at].isDigit())
            n = std::min(n * 10 + mask[at++].digitValue(), 1000);
        return at == start ? otherwise : n;
    };
    const int width = number(0);
    int decimals = -1;
    if (at < mask.size() && mask[at] == u'.') {
        ++at;
        decimals = number(0);
    }
    const QChar kind = at < mask.size() ? mask[at].toLower() : QChar(u'g');
    QString text;
    const auto grouped = [&](int places) {
        QString form = QStringLiteral(",0");
        if (places > 0)
            form += u'.' + QString(places, u'0');
        return formatMask(form, value);
    };
    if (kind == u'm')
        text = grouped(decimals < 0 ? 2 : decimals) + QStringLiteral(" kr");
    else if (kind == u'n')
        text = grouped(decimals < 0 ? 2 : decimals);
    else if (kind == u'd')
        text = fixed(value, 0, 15, u',').rightJustified(std::max(decimals, 0), u'0');
    else if (kind == u'f')
        text = formatFixedSv(value, decimals < 0 ? 2 : decimals);
    else
        text = formatGeneral(value, decimals < 0 ? 15 : decimals).replace(u'.', u',');
    const QString tail = mask.mid(at + 1).replace(QStringLiteral("%%"), QStringLiteral("%"));
    return (left ? text.leftJustified(width) : text.rightJustified(width)) + tail;
}

// Sections of a mask between ";" outside quotes.
QStringList maskSections(const QString& mask) {
    QStringList sections{QString()};
    QChar open;
    for (const QChar c : mask) {
        if (open.isNull() && c == u';') {
            sections += QString();
            continue;
        }
        if (c == u'"' || c == u'\'')
            open = open.isNull() ? c : open == c ? QChar() : open;
        sections.last() += c;
    }
    return sections;
}

struct Mask {
    int whole = 0, decimals = 0;   // digit places on either side of the point
    int wholeZeros = 0, zeros = 0; // of them always shown: from the first "0" in, up to the last "0" out
    bool thousands = false;

    explicit Mask(const QString& section) {
        bool afterPoint = false;
        QChar open;
        for (const QChar c : section) {
            if (c == u'"' || c == u'\'') {
                open = open.isNull() ? c : open == c ? QChar() : open;
            } else if (!open.isNull()) {
                continue;
            } else if (c == u'0' || c == u'#') {
                if (afterPoint) {
                    ++decimals;
                    if (c == u'0')
                        zeros = decimals;
                } else {
                    ++whole;
                    if (c == u'0' || wholeZeros > 0)
                        ++wholeZeros;
                }
            } else if (c == u'.') {
                afterPoint = true;
            } else if (c == u',') {
                thousands = true;
            }
        }
    }
};

QString applySection(const QString& section, const Mask& mask, const Decimal& number, bool minus) {
    // Whole digits first: those the number has, at least as many as the mask's zeros.
    QString whole;
    const int wholeDigits = std::max({number.count == 0 ? 0 : number.point, mask.wholeZeros, 0});
    for (int place = -wholeDigits; place < 0; ++place) {
        whole += QLatin1Char(number.digit(place));
        if (mask.thousands && place < -1 && (-place - 1) % 3 == 0)
            whole += u' ';
    }
    QString decimals;
    const int shown = std::clamp(number.count - number.point, mask.zeros, mask.decimals);
    for (int place = 0; place < shown; ++place)
        decimals += QLatin1Char(number.digit(place));

    QString text;
    if (minus)
        text += u'-';
    bool wholeDone = false, decimalsDone = false, afterPoint = false;
    QChar open;
    for (const QChar c : section) {
        if (c == u'"' || c == u'\'') {
            if (open.isNull() || open == c) {
                open = open.isNull() ? c : QChar();
                continue;
            }
        } else if (open.isNull() && (c == u'0' || c == u'#' || c == u'.')) {
            if (!wholeDone) {
                text += whole;
                wholeDone = true;
            }
            if (c == u'.')
                afterPoint = true;
            if (afterPoint && !decimalsDone) {
                if (!decimals.isEmpty())
                    text += u',' + decimals;
                decimalsDone = true;
            }
            continue;
        } else if (open.isNull() && c == u',') {
            continue;
        }
        text += c;
    }
    return text;
}

} // namespace

QString formatFixed(double value, int decimals, int significant) {
    return fixed(value, decimals, significant, u'.');
}

void appendFixed(QByteArray& bytes, double value, int decimals) {
    if (!std::isfinite(value)) {
        bytes += notFinite(value).toLatin1();
        return;
    }
    decimals = std::clamp(decimals, 0, maxDecimals);
    if (appendQuickly(bytes, value, decimals))
        return;
    Decimal number(value, 15);
    number.roundTo(decimals);
    appendTo(bytes, number, decimals, '.');
}

QString formatFixedSv(double value, int decimals, int significant) {
    return fixed(value, decimals, significant, u',');
}

QString formatGeneral(double value, int significant) {
    if (!std::isfinite(value))
        return notFinite(value);
    significant = std::clamp(significant, 1, 17);
    const Decimal number(value, significant);
    if (number.count == 0)
        return QStringLiteral("0");
    const int decimals = number.count - number.point;
    if (number.point <= significant && number.point > -4)
        return fixed(value, std::max(decimals, 0), significant, u'.');
    QString text;
    if (number.negative)
        text += u'-';
    text += QLatin1Char(number.digits[0]);
    if (number.count > 1)
        text += u'.' + QString::fromLatin1(number.digits + 1, number.count - 1);
    return text + u'E' + QString::number(number.point - 1);
}

QString formatMask(const QString& mask, double value) {
    if (!std::isfinite(value))
        return notFinite(value);
    if (mask.startsWith(u'%'))
        return formatPrintfMask(mask, value);
    if (mask.isEmpty())
        return formatGeneral(value).replace(u'.', u',');
    const QStringList sections = maskSections(mask);
    const auto section = [&](int i) { return i < sections.size() && !sections[i].isEmpty() ? i : 0; };
    int use = value < 0 ? section(1) : value == 0 ? section(2) : 0;
    Mask form(sections[use]);
    Decimal number(value, 15);
    number.roundTo(form.decimals);
    if (number.count == 0 && value != 0) { // rounded away: the section for zero
        use = section(2);
        form = Mask(sections[use]);
    }
    return applySection(sections[use], form, number, number.negative && use == 0);
}

// "650 000" as "650000". Empty for a text with other blanks.
static QString ungrouped(QStringView text) {
    static const QRegularExpression grouped(QStringLiteral("^[-+]?\\d{1,3}(\\s\\d{3})+([.,]\\d*)?$"));
    return grouped.match(text.toString()).hasMatch() ? text.toString().remove(QRegularExpression(QStringLiteral("\\s")))
                                                     : QString();
}
static bool hasBlank(QStringView text) {
    return std::any_of(text.begin(), text.end(), [](QChar c) { return c.isSpace(); });
}

std::optional<double> parse(QStringView text) {
    text = text.trimmed();
    if (hasBlank(text))
        return parse(ungrouped(text));
    char buffer[400];
    if (text.isEmpty() || text.size() >= qsizetype(sizeof buffer))
        return {};
    int length = 0;
    for (const QChar c : text) {
        const char16_t u = c.unicode();
        if (!((u >= u'0' && u <= u'9') || u == u'.' || u == u',' || u == u'-' || u == u'+' || u == u'e' || u == u'E'))
            return {};
        buffer[length++] = u == u',' ? '.' : char(u);
    }
    const char* start = buffer;
    if (*start == '+' && buffer[1] != '-')
        ++start;
    double value = 0;
    const auto end = std::from_chars(start, buffer + length, value);
    if (end.ptr != buffer + length || end.ec != std::errc() || !std::isfinite(value))
        return {};
    return value;
}

std::optional<qint64> parseInt(QStringView text) {
    text = text.trimmed();
    if (hasBlank(text))
        return parseInt(ungrouped(text));
    if (text.size() > 1 && text[0] == u'+' && text[1] != u'-')
        text = text.sliced(1);
    const QByteArray bytes = text.toLatin1();
    qint64 value = 0;
    const auto end = std::from_chars(bytes.begin(), bytes.end(), value);
    if (bytes.isEmpty() || end.ptr != bytes.end() || end.ec != std::errc())
        return {};
    return value;
}

double parseOr(QStringView text, double otherwise) {
    return parse(text).value_or(otherwise);
}

int parseIntOr(QStringView text, int otherwise) {
    const std::optional<qint64> value = parseInt(text);
    return value && *value == int(*value) ? int(*value) : otherwise;
}

int leadingInt(QStringView text) {
    text = text.trimmed();
    const bool negative = !text.isEmpty() && text[0] == u'-';
    if (negative || (!text.isEmpty() && text[0] == u'+'))
        text = text.sliced(1);
    qint64 value = 0;
    for (const QChar c : text) {
        if (c < u'0' || c > u'9')
            break;
        value = std::min<qint64>(value * 10 + (c.unicode() - u'0'), qint64(1) << 32);
    }
    return int(std::clamp<qint64>(negative ? -value : value, std::numeric_limits<int>::min(),
                                  std::numeric_limits<int>::max()));
}

double roundHalfEven(double value) {
    // Added and taken away again it leaves nothing behind the point: as nearbyint(), without the call.
    constexpr double whole = 6755399441055744, half = 2251799813685248; // 1.5 * 2^52 and 2^51
    return std::fabs(value) < half ? (value + whole) - whole : std::nearbyint(value);
}

double roundHalfAway(double value) {
    return std::round(value);
}

qint32 toInt32(double value) {
    if (std::isnan(value))
        return 0;
    return qint32(std::clamp<double>(roundHalfEven(value), std::numeric_limits<qint32>::min(),
                                     std::numeric_limits<qint32>::max()));
}

} // namespace Numbers
