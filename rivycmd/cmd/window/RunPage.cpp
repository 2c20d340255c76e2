#include "rivycmd/cmd/window/RunPage.h"

#include "platform/base/Messages.h"

#include <map>

static std::map<char, RunWindows>& table() {
    static std::map<char, RunWindows> windows;
    return windows;
}

bool RunPage::confirmStart(const QString& caption) {
    return messages().confirm(QStringLiteral("Starta körningen"), caption);
}

void addRunWindows(const RunWindows& windows) {
    table().emplace(windows.letter, windows);
}

const RunWindows* runWindowsOf(char letter) {
    const auto found = table().find(letter);
    return found == table().end() ? nullptr : &found->second;
}
