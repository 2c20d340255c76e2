#include "rivycmd/exchange/files/Records.h"

#include <QSet>

bool Records::allDiffer(const std::function<std::optional<QString>()>& next) {
    QSet<QString> seen;
    while (const auto value = next())
        if (const QString text = value->trimmed(); !text.isEmpty()) {
            const qsizetype before = seen.size();
            seen.insert(text);
            if (seen.size() == before)
                return false;
        }
    return true;
}

QStringList Records::split(QStringView line, QChar delimiter) {
    QStringList fields;
    qsizetype at = 0;
    for (;;) {
        QString field;
        qsizetype start = at;
        while (start < line.size() && line[start] == u' ' && delimiter != u' ')
            ++start;
        if (start < line.size() && line[start] == u'"') {
            for (at = start + 1; at < line.size(); ++at) {
                if (line[at] != u'"')
                    field += line[at];
                else if (at + 1 < line.size() && line[at + 1] == u'"')
                    field += line[at++];
                else
                    break;
            }
            while (at < line.size() && line[at] != delimiter)
                ++at;
        } else {
            while (at < line.size() && line[at] != delimiter)
                ++at;
            field = line.sliced(start, at - start).toString();
        }
        fields += field;
        if (at >= line.size())
            return fields;
        ++at;
    }
}
