// Records of text files: fields between delimiters, in double quotes where they hold one.
#pragma once

#include <QStringList>
#include <functional>
#include <optional>

namespace Records {

QStringList split(QStringView line, QChar delimiter);
inline QString quoted(QString text) { // a quote inside is doubled
    return u'"' + text.replace(u'"', QStringLiteral("\"\"")) + u'"';
}
// No value comes twice; blank ones are none. `next` ends with nothing.
bool allDiffer(const std::function<std::optional<QString>()>& next);

} // namespace Records
