#include "platform/base/Format.h"

#include "platform/base/Numbers.h"

#include <cmath>

namespace {

struct Form {
    QString flags;
    int width = 0, decimals = -1;
    char16_t kind = 0;
};

// What follows the "%" or the ":" of a placeholder. Returns the place after it; kind 0 when it is no form.
qsizetype readForm(QStringView text, qsizetype at, Form& form) {
    const auto number = [&] {
        int n = 0;
        while (at < text.size() && text[at] >= u'0' && text[at] <= u'9')
            n = std::min(n * 10 + text[at++].digitValue(), 999);
        return n;
    };
    while (at < text.size() && QStringView(u"-+ 0#").contains(text[at]))
        form.flags += text[at++];
    form.width = number();
    if (at < text.size() && text[at] == u'.') {
        ++at;
        form.decimals = number();
    }
    while (at < text.size() && QStringView(u"lhzjtL").contains(text[at])) // the arguments know their size
        ++at;
    if (at < text.size() && QStringView(u"diuxXcsfFgGeE").contains(text[at]))
        form.kind = text[at++].unicode();
    return at;
}

QString plain(const FormatArg& arg) {
    if (const auto* text = std::get_if<QString>(&arg.value))
        return *text;
    if (const auto* number = std::get_if<qint64>(&arg.value))
        return QString::number(*number);
    if (const auto* number = std::get_if<double>(&arg.value))
        return Numbers::formatGeneral(*number);
    if (const auto* flag = std::get_if<bool>(&arg.value))
        return *flag ? QStringLiteral("true") : QStringLiteral("false");
    return {};
}

double asDouble(const FormatArg& arg) {
    if (const auto* number = std::get_if<double>(&arg.value))
        return *number;
    if (const auto* number = std::get_if<qint64>(&arg.value))
        return double(*number);
    if (const auto* flag = std::get_if<bool>(&arg.value))
        return *flag;
    return Numbers::parseOr(plain(arg), 0);
}

qint64 asInteger(const FormatArg& arg) {
    if (const auto* number = std::get_if<qint64>(&arg.value))
        return *number;
    const double value = std::trunc(asDouble(arg));
    return std::fabs(value) < 9.2e18 ? qint64(value) : 0;
}

QString apply(const Form& form, const FormatArg& arg) {
    const auto has = [&](char16_t flag) { return form.flags.contains(QChar(flag)); };
    const QChar kind = QChar(form.kind).toLower();
    QString text, sign;
    bool zeros = has(u'0') && !has(u'-');
    if (kind == u's' || kind == u'c') {
        const auto* code = std::get_if<qint64>(&arg.value);
        text = kind == u'c' && code ? QString(QChar(char16_t(*code))) : plain(arg);
        if (kind == u'c')
            text.truncate(1);
        else if (form.decimals >= 0)
            text.truncate(form.decimals);
        zeros = false;
    } else if (kind == u'x' || kind == u'u') {
        const qint64 value = asInteger(arg);
        // A negative number of 32 bits shows its 32 bits.
        const quint64 bits = value < 0 && value >= INT32_MIN ? quint32(value) : quint64(value);
        text = QString::number(bits, kind == u'x' ? 16 : 10);
        if (kind == u'x' && has(u'#') && bits)
            sign = QStringLiteral("0x");
    } else if (kind == u'd' || kind == u'i') {
        const qint64 value = asInteger(arg);
        text = QString::number(value);
        if (value < 0) {
            text.remove(0, 1);
            sign = QStringLiteral("-");
        }
    } else {
        const double value = asDouble(arg);
        const int decimals = form.decimals < 0 ? 6 : std::min(form.decimals, 100);
        text = kind == u'f' ? Numbers::formatFixed(std::fabs(value), decimals)
                            : QString::number(std::fabs(value), kind.toLatin1(), decimals);
        if (std::signbit(value) && !std::isnan(value))
            sign = QStringLiteral("-");
        zeros = zeros && std::isfinite(value);
    }
    if (QStringView(u"diux").contains(kind) && form.decimals >= 0) {
        text = text.rightJustified(form.decimals, u'0');
        zeros = false;
    }
    if (sign.isEmpty() && QStringView(u"difge").contains(kind))
        sign = has(u'+') ? QStringLiteral("+") : has(u' ') ? QStringLiteral(" ") : QString();
    if (zeros)
        text = text.rightJustified(form.width - int(sign.size()), u'0');
    text.prepend(sign);
    if (form.kind == u'X' || form.kind == u'E' || form.kind == u'G')
        text = text.toUpper();
    return has(u'-') ? text.leftJustified(form.width) : text.rightJustified(form.width);
}

} // namespace

QString FormatText(const QString& format, std::initializer_list<FormatArg> arguments) {
    QString text;
    for (qsizetype at = 0; at < format.size(); ++at) {
        const qsizetype end = format[at] == u'{' ? format.indexOf(u'}', at) : -1;
        if (end > at + 1) {
            const QStringView inside = QStringView(format).sliced(at + 1, end - at - 1);
            const qsizetype colon = inside.indexOf(u':');
            const std::optional<qint64> number = Numbers::parseInt(colon < 0 ? inside : inside.first(colon));
            if (number && *number >= 0 && *number < qint64(arguments.size())) {
                const FormatArg& arg = arguments.begin()[*number];
                Form form;
                if (colon >= 0)
                    readForm(inside, colon + 1, form);
                text += form.kind ? apply(form, arg) : plain(arg);
                at = end;
                continue;
            }
        }
        text += format[at];
    }
    return text;
}

QString FormatPrintf(const QString& format, std::initializer_list<FormatArg> arguments) {
    QString text;
    const FormatArg* next = arguments.begin();
    for (qsizetype at = 0; at < format.size(); ++at) {
        if (format[at] != u'%') {
            text += format[at];
            continue;
        }
        if (at + 1 < format.size() && format[at + 1] == u'%') {
            text += format[++at];
            continue;
        }
        Form form;
        const qsizetype end = readForm(format, at + 1, form);
        if (form.kind == 0 || next == arguments.end()) { // no form, or no argument left: as written
            text += format[at];
            continue;
        }
        text += apply(form, *next++);
        at = end - 1;
    }
    return text;
}
