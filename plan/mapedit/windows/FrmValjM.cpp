#include "plan/mapedit/windows/FrmValjM.h"

#include "maplib/state/Meny.h"
#include "maplib/state/TabletSettings.h"
#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/edit/Caption.h"

#include <QApplication>
#include <QEventLoop>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QScopeGuard>
#include <QScreen>
#include <utility>

TFormValjFromMeny::TFormValjFromMeny(const QString& caption, const std::vector<Item>& items, int selected,
                                     QWidget* parent)
    : QDialog(parent), chosen_(int(items.size()) - 1) {
    setObjectName(QStringLiteral("FormValjFromMeny"));
    setWindowTitle(shownCaption(caption.isEmpty() ? QStringLiteral("Välj") : caption));
    auto* rows = new QGridLayout(this);
    rows->setColumnStretch(1, 1);
    rows->setVerticalSpacing(2);
    for (int i = 0; i < int(items.size()); ++i) {
        auto* panel = new QLabel(items[size_t(i)].caption, this);
        panel->setObjectName(QStringLiteral("Panel%1").arg(i));
        panel->setMargin(5);
        panel->setAutoFillBackground(true);
        auto* label = new QLabel(items[size_t(i)].text, this);
        label->setObjectName(QStringLiteral("Label%1").arg(i));
        for (QLabel* part : {panel, label}) {
            part->setTextFormat(Qt::PlainText);
            part->setMouseTracking(true);
            part->installEventFilter(this);
            part->setProperty("item", i);
        }
        rows->addWidget(panel, i, 0);
        rows->addWidget(label, i, 1);
        panels_.push_back(panel);
    }
    setMinimumWidth(150);
    setMaximumWidth(screen()->availableSize().width());
    select(selected < 0 || selected >= int(items.size()) ? 0 : selected);
}

void TFormValjFromMeny::select(int item) {
    selected_ = item;
    for (int i = 0; i < int(panels_.size()); ++i) {
        panels_[size_t(i)]->setBackgroundRole(i == item ? QPalette::Highlight : QPalette::Button);
        panels_[size_t(i)]->setForegroundRole(i == item ? QPalette::HighlightedText : QPalette::ButtonText);
    }
}

void TFormValjFromMeny::choose(int item) {
    chosen_ = item;
    accept();
}

bool TFormValjFromMeny::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate)
        wasActive_ = true;
    if (event->type() == QEvent::WindowDeactivate && wasActive_ && !isModal())
        reject();
    return QDialog::event(event);
}

bool TFormValjFromMeny::eventFilter(QObject* part, QEvent* event) {
    const int item = part->property("item").toInt();
    if (event->type() == QEvent::MouseMove) { // not where the menu has opened under a pointer at rest
        select(item);
    } else if (event->type() == QEvent::MouseButtonRelease) {
        if (static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton)
            choose(item);
        else
            reject();
        return true;
    }
    return QDialog::eventFilter(part, event);
}

void TFormValjFromMeny::keyPressEvent(QKeyEvent* event) {
    const int count = int(panels_.size());
    pressed_ = event->key();
    switch (event->key()) {
    case Qt::Key_Tab:
    case Qt::Key_Down:
        return select((selected_ + 1) % count);
    case Qt::Key_Backtab:
    case Qt::Key_Up:
        return select((selected_ + count - 1) % count);
    }
}

void TFormValjFromMeny::keyReleaseEvent(QKeyEvent* event) {
    if (event->isAutoRepeat() || event->key() != pressed_)
        return;
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        choose(selected_);
    else if (event->key() == Qt::Key_Escape)
        reject();
}

void TFormValjFromMeny::tabletSays(const TabletInput& said) {
    constexpr double step = 5; // mm on the tablet
    const int count = int(panels_.size()), y = digBord().last().y;
    if (said.kind == TabletInput::Button && said.button == 1)
        return choose(selected_);
    if (said.kind == TabletInput::Button || said.kind == TabletInput::Escape)
        return reject();
    const int moved = y - tabletY_.value_or(y);
    if (tabletY_ && std::abs(moved) * tabletSettings().tablet.resolution <= step)
        return;
    tabletY_ = y;
    if (moved)
        select((selected_ + (moved > 0 ? 1 : count - 1)) % count);
}

int FrmValjM::ShowChoiceMenu(const QString& caption, const std::vector<TFormValjFromMeny::Item>& items, int selected,
                             bool modal) {
    TFormValjFromMeny menu(caption, items, selected, QApplication::activeWindow());
    const auto toMap = std::exchange(digBord().input, [&](const TabletInput& said) { menu.tabletSays(said); });
    const auto back = qScopeGuard([&] { digBord().input = toMap; });
    if (modal) {
        menu.exec();
        return menu.chosen();
    }
    QEventLoop waits;
    QObject::connect(&menu, &QDialog::finished, &waits, &QEventLoop::quit);
    menu.show();
    menu.activateWindow();
    waits.exec();
    return menu.chosen();
}

bool FrmValjM::RunMenuCommand(QString& word) {
    const QString menus = QStringLiteral("#MENY");
    if (!word.startsWith(menus))
        return false;
    while (word.startsWith(menus) && word.size() > menus.size()) {
        const int number = word[menus.size()].digitValue();
        const auto& tables = Meny::MenuTables().menus;
        word.clear();
        if (number < 0 || number >= int(tables.size()))
            break;
        std::vector<TFormValjFromMeny::Item> items;
        QStringList words;
        for (const Meny::MenuEntry& entry : tables[size_t(number)])
            if (!entry.caption.isEmpty()) {
                items.push_back({entry.caption});
                words << entry.word;
            }
        items.push_back({QStringLiteral("Gå ur")});
        words << QString();
        word = words[ShowChoiceMenu({}, items)];
    }
    return true;
}
