#include "platform/widgets/CommandMenus.h"

#include "platform/widgets/Application.h"
#include "platform/widgets/Icons.h"

#include <QAction>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <algorithm>

static QString plain(QString text) {
    return text.remove(u'&');
}

CommandMenus::CommandMenus(QMainWindow& window, std::vector<Command> commands, const QStringList& known, int atEnd)
    : QObject(&window), commands_(std::move(commands)) {
    const auto placeOf = [&](const QString& title) {
        return int(std::find_if(known.begin(), known.end(),
                                [&](const QString& other) { return plain(other) == plain(title); }) -
                   known.begin());
    };
    const auto rank = [&](const Command& command) {
        const int place = placeOf(command.menu.section(u'/', 0, 0)), count = int(known.size());
        return place == count ? 2 * (count - atEnd) - 1 : 2 * place;
    };
    std::stable_sort(commands_.begin(), commands_.end(), [&](const Command& a, const Command& b) {
        const int first = rank(a), second = rank(b);
        return first != second ? first < second : a.order < b.order;
    });

    const auto menuOf = [&](const QString& path) {
        QWidget* owner = window.menuBar();
        QMenu* menu = nullptr;
        for (const QString& title : path.split(u'/', Qt::SkipEmptyParts)) {
            QMenu* next = nullptr;
            for (QAction* action : owner->actions())
                if (action->menu() && plain(action->menu()->title()) == plain(title))
                    next = action->menu();
            if (!next) {
                next = menu ? menu->addMenu(title) : window.menuBar()->addMenu(known.value(placeOf(title), title));
                next->setObjectName(QStringLiteral("menu") + plain(title));
                next->setToolTipsVisible(true);
                connect(next, &QMenu::aboutToShow, this, &CommandMenus::refresh);
            }
            owner = menu = next;
        }
        return menu;
    };
    for (const Command& command : commands_) {
        QMenu* menu = menuOf(command.menu);
        if (command.separator && menu && !menu->isEmpty())
            menu->addSeparator();
        auto* action = new QAction(icon(command.icon), command.text, &window);
        action->setObjectName(command.name);
        action->setShortcut(command.shortcut);
        action->setCheckable(bool(command.checked));
        QString hint = command.hint.isEmpty() ? plain(command.text).remove(QStringLiteral("...")) : command.hint;
        if (!command.shortcut.isEmpty())
            hint += QStringLiteral(" (%1)").arg(command.shortcut.toString(QKeySequence::NativeText));
        action->setToolTip(hint);
        connect(action, &QAction::triggered, this, [this, name = command.name, run = command.run] {
            guarded(name, [&] {
                if (run)
                    run();
            });
            refresh();
        });
        menu ? menu->addAction(action) : window.addAction(action);
        actions_.push_back(action);
        if (command.toolbar)
            tools_.push_back({action, command.menu.section(u'/', 0, 0)});
    }
}

void CommandMenus::refresh() {
    for (size_t i = 0; i < commands_.size(); ++i)
        guarded(commands_[i].name, [&] {
            actions_[i]->setEnabled(!commands_[i].enabled || commands_[i].enabled());
            if (commands_[i].checked)
                actions_[i]->setChecked(commands_[i].checked());
        });
    if (refreshed)
        refreshed();
}
