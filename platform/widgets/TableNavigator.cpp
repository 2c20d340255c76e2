#include "platform/widgets/TableNavigator.h"

#include "platform/base/Messages.h"
#include "platform/registers/Table.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/Icons.h"

#include <QHBoxLayout>
#include <QToolButton>

TableNavigator::TableNavigator(QWidget* parent) : QWidget(parent) {
    static const struct {
        const char *name, *picture, *hint;
    } faces[Buttons] = {
        {"btnForsta", "first", "Första posten"},
        {"btnForegaende", "prior", "Föregående post"},
        {"btnNasta", "next", "Nästa post"},
        {"btnSista", "last", "Sista posten"},
        {"btnInfoga", "insert", "Ny post"},
        {"btnTaBort", "delete", "Ta bort posten"},
        {"btnSpara", "post", "Spara ändringar"},
        {"btnAngra", "cancel", "Ångra ändringar"},
        {"btnUppdatera", "refresh", "Läs om posterna"},
    };
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    for (int i = 0; i < Buttons; ++i) {
        auto* button = buttons_[size_t(i)] = new QToolButton;
        button->setObjectName(QString::fromLatin1(faces[i].name));
        button->setIcon(icon(QString::fromLatin1(faces[i].picture)));
        button->setToolTip(QString::fromUtf8(faces[i].hint));
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus); // the field being edited keeps the focus
        button->setAutoRepeat(i == Prior || i == Next);
        connect(button, &QToolButton::clicked, this, [this, i] { guarded(objectName(), [&] { press(Button(i)); }); });
        row->addWidget(button);
    }
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    update();
}

void TableNavigator::setVisibleButtons(const QList<Button>& buttons) {
    for (int i = 0; i < Buttons; ++i)
        buttons_[size_t(i)]->setVisible(buttons.contains(Button(i)));
}

void TableNavigator::setTable(Table* table) {
    if (table_)
        table_->disconnect(this);
    table_ = table;
    if (table) {
        connect(table, &Table::stateChanged, this, &TableNavigator::update);
        connect(table, &Table::recordChanged, this, &TableNavigator::update);
        connect(table, &QObject::destroyed, this, &TableNavigator::update);
    }
    update();
}

Table* TableNavigator::table() const {
    return table_;
}

void TableNavigator::update() {
    const bool open = table_ && table_->isOpen(), editing = open && table_->isEditing();
    const bool some = open && !table_->isEmpty(), writable = open && !table_->isReadOnly();
    buttons_[First]->setEnabled(some && !table_->bof());
    buttons_[Prior]->setEnabled(some && !table_->bof());
    buttons_[Next]->setEnabled(some && !table_->eof());
    buttons_[Last]->setEnabled(some && !table_->eof());
    buttons_[Insert]->setEnabled(writable);
    buttons_[Delete]->setEnabled(writable && some);
    buttons_[Post]->setEnabled(editing);
    buttons_[Cancel]->setEnabled(editing);
    buttons_[Refresh]->setEnabled(open);
}

void TableNavigator::press(Button button) {
    if (!table_ || !table_->isOpen() || (button <= Last && mayMove && !mayMove()))
        return;
    switch (button) {
    case First:
        table_->first();
        break;
    case Prior:
        table_->previous();
        break;
    case Next:
        table_->next();
        break;
    case Last:
        table_->last();
        break;
    case Insert:
        if (onInsert)
            onInsert();
        else
            table_->insert();
        break;
    case Delete:
        if (onDelete)
            onDelete();
        else if (messages().ask(QStringLiteral("Vill du ta bort posten?")) == Answer::Yes)
            table_->remove();
        break;
    case Post:
        table_->post();
        break;
    case Cancel:
        table_->cancel();
        break;
    case Refresh:
        table_->refresh();
        break;
    case Buttons:
        break;
    }
    update();
    Q_EMIT clicked(button);
}
