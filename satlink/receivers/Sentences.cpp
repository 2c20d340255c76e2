#include "satlink/receivers/Sentences.h"

#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <QDate>
#include <algorithm>
#include <cmath>

namespace Sentences {

namespace {

// Two digits a value.
bool pairs(QByteArrayView text, int (&values)[3]) {
    if (text.size() < 6 || !std::all_of(text.begin(), text.begin() + 6, [](char c) { return c >= '0' && c <= '9'; }))
        return false;
    for (int i = 0; i < 3; ++i)
        values[i] = (text[2 * i] - '0') * 10 + text[2 * i + 1] - '0';
    return true;
}

} // namespace

QByteArray sentence(QByteArrayView body) {
    const QByteArray sum = QByteArray::number(XorChecksum(body), 16).toUpper().rightJustified(2, '0');
    return '$' + body.toByteArray() + '*' + sum + "\r\n";
}

bool split(QByteArrayView line, TextPieces& fields) {
    line = line.trimmed();
    if (const qsizetype star = line.indexOf('*'); star > 0) {
        bool isNumber = false;
        const int sum = line.sliced(star + 1)
                            .first(std::min<qsizetype>(2, line.size() - star - 1))
                            .toByteArray()
                            .toInt(&isNumber, 16);
        if (!isNumber || sum != XorChecksum(line.sliced(1, star - 1)))
            return false;
        line = line.first(star);
    }
    SplitText(line, ',', fields);
    return true;
}

QByteArray fieldOf(const QString& text) {
    QByteArray bytes = Text::encode(Text::upper(text));
    for (char& byte : bytes)
        if (byte == ',' || byte == '*' || byte == '$' || (byte >= 0 && byte < ' '))
            byte = ' ';
    return bytes;
}

std::optional<double> degreesOf(QByteArrayView text) {
    text = text.trimmed();
    const qsizetype point = std::find(text.begin(), text.end(), '.') - text.begin();
    const QByteArrayView degrees = text.first(std::max<qsizetype>(point - 2, 0));
    const auto minutes = realNumber(text.sliced(degrees.size()));
    const auto whole = degrees.isEmpty() ? std::optional<int>(0) : wholeNumber(degrees);
    if (!minutes || !whole || *minutes < 0 || *whole < 0)
        return {};
    return *whole + *minutes / 60;
}

QByteArray minutesText(double degrees) {
    constexpr qint64 parts = 10000000; // of a minute
    const qint64 all = std::llround(std::fabs(degrees) * 60 * parts);
    QByteArray text;
    Numbers::appendFixed(text, double(all / (60 * parts)) * 100 + double(all % (60 * parts)) / parts, 7);
    while (text.endsWith('0'))
        text.chop(1);
    if (text.endsWith('.'))
        text.chop(1);
    const qsizetype whole = text.contains('.') ? text.indexOf('.') : text.size();
    return QByteArray(std::max<qsizetype>(4 - whole, 0), '0') + text;
}

std::optional<double> timeOf(QByteArrayView text) {
    int time[3];
    if (!pairs(text, time) || time[0] > 23 || time[1] > 59 || time[2] > 60)
        return {};
    return (time[0] * 3600 + time[1] * 60 + time[2]) / 86400.0;
}

std::optional<double> dateOf(QByteArrayView text) {
    int date[3];
    const int century = QDate::currentDate().year() / 100 * 100;
    if (!pairs(text, date) || !QDate::isValid(century + date[2], date[1], date[0]))
        return {};
    return double(QDate(1899, 12, 30).daysTo(QDate(century + date[2], date[1], date[0])));
}

QByteArrayView Reader::text(size_t field) {
    good_ = good_ && field < fields_.size();
    return good_ ? fields_[field] : QByteArrayView();
}

void Reader::place(size_t field, double& degrees) {
    const auto value = degreesOf(text(field));
    const QByteArrayView hemisphere = text(field + 1);
    const bool negative = hemisphere.startsWith('S') || hemisphere.startsWith('W');
    set(degrees, value && negative ? -*value : value);
}

} // namespace Sentences
