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

bool FormatFields::oneOf(Fields& f, int& value, const QStringList& words, const Fields::Name& name) {
    QString written = QString::number(value);
    if (f.writing())
        return text(f, written, name);
    std::vector<Fields::Word> choices;
    for (const QString& word : words)
        choices.push_back({QString::number(choices.size()), word});
    return f.word(value, choices, -1, name);
}

bool FormatFields::oneOf(Fields& f, bool& value, const QStringList& words, const Fields::Name& name) {
    int place = value;
    const bool read = oneOf(f, place, words, name);
    value = place != 0;
    return read;
}

bool FormatFields::integer(Fields& f, int& value, int min, int max, const Fields::Name& name) {
    QString written = QString::number(value);
    return f.writing() ? text(f, written, name) : f.integer(value, min, max, name);
}

void FormatFields::firstLine(Fields& f, QStringList& lines) {
    QString line = lines.value(0);
    if (!f.forming() && text(f, line, {}))
        lines = line.isEmpty() ? QStringList() : QStringList{line};
}

void FormatFields::furtherLines(Fields& f, QStringList& lines, int number) {
    if (f.forming())
        return;
    QString line;
    if (!f.writing()) {
        if (text(f, line, {}) && !line.isEmpty())
            lines += line;
        return;
    }
    line = lines.value(1);
    text(f, line, {});
    for (qsizetype i = 2; i < lines.size(); ++i) {
        f.again();
        line = QString::number(number);
        f.raw(line, {});
        text(f, lines[i], {});
    }
}
