#include "rivycmd/cmd/RunTable.h"

#include <deque>

namespace Runs {

namespace {

template <class Entry> std::deque<Entry>& table() { // entries stay where they are
    static std::deque<Entry> entries;
    return entries;
}

template <class Entry, class Fits> const Entry* find(Fits fits) {
    for (const Entry& entry : table<Entry>())
        if (fits(entry))
            return &entry;
    return nullptr;
}

} // namespace

void add(const RunEntry& entry) {
    if (!ofLetter(QLatin1Char(entry.letter)))
        table<RunEntry>().push_back(entry);
}

const RunEntry* ofLetter(QChar letter) {
    return find<RunEntry>([&](const RunEntry& entry) { return QLatin1Char(entry.letter) == letter.toUpper(); });
}

const RunEntry* ofCommand(const QString& command) {
    return find<RunEntry>([&](const RunEntry& entry) { return !command.isEmpty() && entry.command == command; });
}

void add(const BatchCommand& command) {
    if (!batchCommand(command.name))
        table<BatchCommand>().push_back(command);
}

const BatchCommand* batchCommand(const QString& name) {
    return find<BatchCommand>([&](const BatchCommand& command) { return command.name == name; });
}

} // namespace Runs
