// Records of text files: fields between delimiters, in double quotes where they hold one.
#pragma once

#include <QStringList>

namespace Records {

QStringList split(QStringView line, QChar delimiter);
inline QString quoted(QString text) { // a quote inside is doubled
    return u'"' + text.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

} // namespace Records
