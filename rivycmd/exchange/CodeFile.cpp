#include "rivycmd/exchange/CodeFile.h"

#include "platform/base/Text.h"

QString CodeFile::nextWord(const QString& line, qsizetype& at, QStringView alone) {
    while (at < line.size() && line[at] == u' ')
        ++at;
    const qsizetype start = at;
    for (bool quoted = false; at < line.size() && (quoted || line[at] != u' '); ++at)
        quoted ^= line[at] == u'"';
    const QString word = line.sliced(start, at - start).trimmed();
    if (word.startsWith(u';'))
        return {};
    if (word == QLatin1String("\"\""))
        return QStringLiteral("\"");
    if (word.size() == 3 && word.startsWith(u'"') && word.endsWith(u'"') && alone.contains(word[1]))
        return word.sliced(1, 1);
    return word;
}

QString CodeFile::upperOutsideQuotes(const QString& text) {
    QString result;
    bool quoted = false;
    for (const QString& piece : text.split(u'"')) {
        result += quoted ? piece : Text::upper(piece);
        result += u'"';
        quoted = !quoted;
    }
    result.chop(1);
    return result;
}

QString CodeFile::secondName(const QString& line) {
    QString name = line.mid(6).trimmed();
    if (name.startsWith(u'"'))
        name.remove(0, 1);
    if (name.endsWith(u'"'))
        name.chop(1);
    return name;
}
