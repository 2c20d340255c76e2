// The commands of the map window, one row each. Menus, keys, "#" words, tablet and action files all come through run(),
// which asks what the row wants before it lets the command go.
#pragma once

#include <QKeySequence>
#include <QString>
#include <functional>
#include <vector>

struct MapCommand {
    QString name;      // objectName of the action
    QString word = {}; // "#RITALLT"
    QString menu = {}, text = {};
    QKeySequence shortcut = {};
    bool endsEdit = true;    // a running tool ends first; the command goes when it has
    bool needsMap = true;    // a map is open
    bool changesMap = false; // and this program gets the right to write it, or says why not
    std::function<void()> run = {};
    std::function<void(int code)> runWithCode = {}; // in its place where the number that comes with a word matters
    std::function<bool()> checked = {};
    std::function<bool()> enabled = {}; // besides the three above; none: always
    QString icon = {};                  // in platform/widgets/icons; also puts the command among the tool buttons
    QString hint = {};                  // of its tool button; none: the text
    bool separator = false;             // a line before it in the menu
    int order = 100;                    // place in the menu, then in the order added
};

namespace MapCommands {

void add(const MapCommand& command);  // a second one of the same name takes the first one's place
const std::vector<MapCommand>& all(); // in the order in which they were added
const MapCommand* find(const QString& nameOrWord);
bool available(const MapCommand& command);
// False when there is no such command, or when it can't be had now. True also when it waits for the end of an edit.
// `code`: what a menu field or an action file gives with the word; -1: nothing.
bool run(const QString& nameOrWord, int code = -1);

} // namespace MapCommands
