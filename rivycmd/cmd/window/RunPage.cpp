#include "rivycmd/cmd/window/RunPage.h"

#include <map>

static std::map<char, RunWindows>& table() {
    static std::map<char, RunWindows> windows;
    return windows;
}

void addRunWindows(const RunWindows& windows) {
    table().emplace(windows.letter, windows);
}

const RunWindows* runWindowsOf(char letter) {
    const auto found = table().find(letter);
    return found == table().end() ? nullptr : &found->second;
}
