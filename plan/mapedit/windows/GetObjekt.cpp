#include "plan/mapedit/windows/GetObjekt.h"

#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/symbology/LagraMan.h"

#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

namespace {

int codeOf(const QListWidget& list) {
    const QListWidgetItem* item = list.currentItem();
    return item ? item->data(FrmGetOb::CodeDelegate::Code).toInt() : -1;
}

QString named(ObjectType type, int code) {
    constexpr int most = 26;
    return code < 0 ? QString()
                    : QStringLiteral("\"%1 %2\"")
                          .arg(QString::number(code), LagraMan::GetDefinitionName(type, code).left(most));
}

QListWidget* codeList(const QString& name, QWidget* owner) {
    auto* list = new QListWidget(owner);
    list->setObjectName(name);
    list->setItemDelegate(new FrmGetOb::CodeDelegate(list));
    list->setMinimumSize(260, 260);
    return list;
}

} // namespace

TFormGetObjekt::TFormGetObjekt(const CodeChoice& choice, QWidget* parent) : QDialog(parent), given_(choice) {
    setObjectName(QStringLiteral("FormGetObjekt"));
    setWindowTitle(choice.replace ? QStringLiteral("Byt ut") : QStringLiteral("Välj kod"));
    auto* grid = new QGridLayout(this);
    auto* label = new QLabel(QStringLiteral("&Typ:"), this);
    label->setObjectName(QStringLiteral("LabelTyp"));
    type_ = new QComboBox(this);
    type_->setObjectName(QStringLiteral("ComboBoxTyp"));
    type_->addItems({QStringLiteral("Punkter"), QStringLiteral("Linjer"), QStringLiteral("Ytor"),
                     QStringLiteral("Text"), QStringLiteral("Symboler - Manér nr")});
    type_->setCurrentIndex(int(choice.type));
    label->setBuddy(type_);
    auto* what = new QHBoxLayout;
    what->addWidget(label);
    what->addWidget(type_, 1);
    grid->addLayout(what, 0, 0);

    replaces_ = new QRadioButton(QStringLiteral("&Byt ut till"), this);
    replaces_->setObjectName(QStringLiteral("RadioButtonByt"));
    deletes_ = new QRadioButton(QStringLiteral("Ta b&ort"), this);
    deletes_->setObjectName(QStringLiteral("RadioButtonTaBort"));
    (choice.to < 0 && choice.fromIsGiven ? deletes_ : replaces_)->setChecked(true);
    auto* ways = new QHBoxLayout;
    ways->addWidget(replaces_);
    ways->addWidget(deletes_);
    ways->addStretch();
    grid->addLayout(ways, 0, 1);

    fromText_ = new QLabel(this);
    fromText_->setObjectName(QStringLiteral("LabelFran"));
    toText_ = new QLabel(this);
    toText_->setObjectName(QStringLiteral("LabelTill"));
    grid->addWidget(fromText_, 1, 0);
    grid->addWidget(toText_, 1, 1);
    from_ = codeList(QStringLiteral("ListBoxFran"), this);
    to_ = codeList(QStringLiteral("ListBoxTill"), this);
    grid->addWidget(from_, 2, 0);
    grid->addWidget(to_, 2, 1);
    buttons_ = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    grid->addWidget(buttons_, 3, 0, 1, 2);

    for (QWidget* part : std::initializer_list<QWidget*>{label, type_, from_})
        part->setVisible(!choice.fromIsGiven);
    for (QWidget* part : std::initializer_list<QWidget*>{replaces_, deletes_, toText_, to_})
        part->setVisible(choice.replace);

    connect(type_, &QComboBox::currentIndexChanged, this, &TFormGetObjekt::showType);
    for (QListWidget* list : {from_, to_}) {
        connect(list, &QListWidget::currentItemChanged, this, &TFormGetObjekt::updateLabels);
        connect(list, &QListWidget::itemActivated, buttons_->button(QDialogButtonBox::Ok), &QPushButton::click);
    }
    connect(replaces_, &QRadioButton::toggled, this, &TFormGetObjekt::updateLabels);
    connect(buttons_, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons_, &QDialogButtonBox::rejected, this, &QDialog::reject);
    fill(*from_, choice.from);
    fill(*to_, choice.to);
    updateLabels();
}

void TFormGetObjekt::fill(QListWidget& list, int code) {
    list.clear();
    const auto type = ObjectType(type_->currentIndex());
    for (const int each : FrmGetOb::ListCodes(type, FrmGetOb::Defined)) {
        auto* item = new QListWidgetItem(named(type, each), &list);
        item->setData(FrmGetOb::CodeDelegate::Type, int(type));
        item->setData(FrmGetOb::CodeDelegate::Code, each);
        if (each == code)
            list.setCurrentItem(item);
    }
}

void TFormGetObjekt::showType() {
    fill(*from_, -1);
    fill(*to_, -1);
    updateLabels();
}

void TFormGetObjekt::updateLabels() {
    const auto type = ObjectType(type_->currentIndex());
    const int from = given_.fromIsGiven ? given_.from : codeOf(*from_);
    to_->setEnabled(replaces_->isChecked());
    if (given_.replace) {
        fromText_->setText((deletes_->isChecked() ? QStringLiteral("Ta bort ") : QStringLiteral("Byt ut ")) +
                           named(type, from));
        toText_->setText(deletes_->isChecked() ? QString() : QStringLiteral("till ") + named(type, codeOf(*to_)));
    } else {
        fromText_->setText(named(type, from));
    }
    const bool whole = from >= 0 && (!given_.replace || deletes_->isChecked() || codeOf(*to_) >= 0);
    buttons_->button(QDialogButtonBox::Ok)->setEnabled(whole);
}

CodeChoice TFormGetObjekt::choice() const {
    CodeChoice choice = given_;
    choice.type = ObjectType(type_->currentIndex());
    if (!choice.fromIsGiven)
        choice.from = codeOf(*from_);
    choice.to = !choice.replace ? choice.from : deletes_->isChecked() ? -1 : codeOf(*to_);
    return choice;
}

std::optional<int> chooseReplacement(ObjectType type, int from, int to) {
    CodeChoice choice{.type = type, .from = from, .to = to, .fromIsGiven = true, .replace = true};
    return chooseCodes(choice, QApplication::activeWindow()) ? std::optional(choice.to) : std::nullopt;
}

bool chooseCodes(CodeChoice& choice, QWidget* parent) {
    TFormGetObjekt window(choice, parent);
    if (window.exec() != QDialog::Accepted)
        return false;
    choice = window.choice();
    return true;
}
