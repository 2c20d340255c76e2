// FormatText("{0} av {1:03d}", {name, 7}): numbered placeholders with an optional printf form. A type that does not
// fit its form is converted, never read as another; an unknown number stays as written.
#pragma once

#include <QString>
#include <initializer_list>
#include <variant>

class FormatArg {
public:
    FormatArg() = default;
    FormatArg(const QString& v) : value(v) {}
    FormatArg(const char* v) : value(v ? QString::fromUtf8(v) : QStringLiteral("<null>")) {}
    FormatArg(int v) : value(qint64(v)) {}
    FormatArg(unsigned v) : value(qint64(v)) {}
    FormatArg(long v) : value(qint64(v)) {}
    FormatArg(long long v) : value(qint64(v)) {}
    FormatArg(double v) : value(v) {}
    FormatArg(bool v) : value(v) {}
    std::variant<std::monostate, QString, qint64, double, bool> value;
};

QString FormatText(const QString& format, std::initializer_list<FormatArg> arguments);
// printf-like with the arguments' own types: only %d %i %u %x %c %s %f %g %e with flags, width and decimals.
QString FormatPrintf(const QString& format, std::initializer_list<FormatArg> arguments);
