// The menus and tool buttons of a main window, from rows that the program's rooms add in any order.
#pragma once

#include <QKeySequence>
#include <QObject>
#include <QStringList>
#include <functional>
#include <vector>

class QAction;
class QMainWindow;

struct Command {
    QString name = {}; // objectName of the action
    // "&Arkiv" or "&Arkiv/E&xportera"; a menu that is missing is made, "&" does not count. Empty: none.
    QString menu = {};
    QString text = {}; // with its "&"
    QString hint = {}; // tooltip; the text itself when empty
    QString icon = {}; // name of a picture in platform/widgets/icons
    QKeySequence shortcut = {};
    bool toolbar = false;
    bool separator = false;             // a line before it in the menu
    int order = 100;                    // place in the menu, then in the order added
    std::function<void()> run = {};     // may throw: it is logged and shown
    std::function<bool()> enabled = {}; // none: always
    std::function<bool()> checked = {}; // given: the command shows a tick
};

class CommandMenus : public QObject {
public:
    // `known`: the menus as people know them; others stand before the last `atEnd` of these.
    CommandMenus(QMainWindow& window, std::vector<Command> commands, const QStringList& known, int atEnd);

    struct Tool {
        QAction* action;
        QString menu; // of the first level
    };
    const std::vector<Tool>& tools() const { return tools_; }
    void refresh(); // asks every command whether it is enabled and ticked; by itself when a menu opens or one has run
    std::function<void()> refreshed = {};

private:
    std::vector<Command> commands_;
    std::vector<QAction*> actions_;
    std::vector<Tool> tools_;
};
