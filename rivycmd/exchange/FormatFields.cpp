#include "rivycmd/exchange/MapFormat.h"

bool FormatFields::text(Fields& f, QString& value, const Fields::Name& name) {
    QString written = f.writing() ? u'\'' + value + u'\'' : value;
    if (!f.raw(written, name))
        return false;
    value = written;
    return true;
}

bool FormatFields::yesNo(Fields& f, bool& value, const Fields::Name& name) {
    QString written = value ? QStringLiteral("J") : QStringLiteral("N");
    return f.writing() ? text(f, written, name) : f.yesNo(value, name);
}

bool FormatFields::zeroOne(Fields& f, bool& value, const Fields::Name& name) {
    QString written = value ? QStringLiteral("1") : QStringLiteral("0");
    if (f.writing())
        return text(f, written, name);
    int word = value;
    const bool read = f.word(
        word, {{QStringLiteral("0"), QStringLiteral("Nej")}, {QStringLiteral("1"), QStringLiteral("Ja")}}, 1, name);
    value = word == 1;
    return read;
}

bool FormatFields::integer(Fields& f, int& value, int min, int max, const Fields::Name& name) {
    QString written = QString::number(value);
    return f.writing() ? text(f, written, name) : f.integer(value, min, max, name);
}
