#include "rivycmd/cmd/RunTable.h"

#include <vector>

namespace Runs {

namespace {

std::vector<RunEntry>& table() {
    static std::vector<RunEntry> entries;
    return entries;
}

template <class Fits> const RunEntry* find(Fits fits) {
    for (const RunEntry& entry : table())
        if (fits(entry))
            return &entry;
    return nullptr;
}

} // namespace

void add(const RunEntry& entry) {
    if (!ofLetter(QLatin1Char(entry.letter)))
        table().push_back(entry);
}

const RunEntry* ofLetter(QChar letter) {
    return find([&](const RunEntry& entry) { return QLatin1Char(entry.letter) == letter.toUpper(); });
}

const RunEntry* ofCommand(const QString& command) {
    return find([&](const RunEntry& entry) { return !command.isEmpty() && entry.command == command; });
}

} // namespace Runs
