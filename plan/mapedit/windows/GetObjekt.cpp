#include "plan/mapedit/windows/GetObjekt.h"

#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/state/RivData.h"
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
    if (!item)
        return -1;
    const QVariant symbol = item->data(FrmGetOb::CodeDelegate::Symbol);
    return (symbol.isValid() ? symbol : item->data(FrmGetOb::CodeDelegate::Code)).toInt();
}

QString named(ObjectType type, int code) {
    constexpr int most = 26;
    return code < 0 ? QString()
                    : QStringLiteral("\"%1 %2\"")
                          .arg(QString::number(code), LagraMan::GetDefinitionName(type, code).left(most));
}

// Symbols that are letters come from their font, the others from the map's library.
QString libraryOf(int code) {
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Symbol, code);
    return definition && definition->TrueType ? definition->FontName : QString();
}

bool severalLibraries() {
    const auto codes = FrmGetOb::ListCodes(ObjectType::Symbol, FrmGetOb::Defined);
    return std::any_of(codes.begin(), codes.end(),
                       [&](int code) { return libraryOf(code) != libraryOf(codes.front()); });
}

QListWidget* codeList(const QString& name, QWidget* owner) {
    auto* list = new QListWidget(owner);
    list->setObjectName(name);
    list->setItemDelegate(new FrmGetOb::CodeDelegate(list));
    list->setMinimumSize(300, 260);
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
    if (choice.replace)
        type_->addItem(QStringLiteral("Symboler - Utseende"));
    type_->setCurrentIndex(choice.symbols ? int(Codes::types) : int(choice.type));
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
    libraryText_ = new QLabel(QStringLiteral("&Bara de med symbolfil som"), this);
    libraryText_->setObjectName(QStringLiteral("LabelSymFil"));
    library_ = new QComboBox(this);
    library_->setObjectName(QStringLiteral("ComboBoxSymFil"));
    libraryText_->setBuddy(library_);
    FrmGetOb::FillCodes(*library_, ObjectType::Symbol, FrmGetOb::Defined, choice.library);
    if (library_->currentIndex() < 0)
        library_->setCurrentIndex(0);
    connect(library_, &QComboBox::currentIndexChanged, this, &TFormGetObjekt::showType);
    auto* libraries = new QHBoxLayout;
    libraries->addWidget(libraryText_);
    libraries->addWidget(library_, 1);
    grid->addLayout(libraries, 3, 0, 1, 2);
    buttons_ = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    grid->addWidget(buttons_, 4, 0, 1, 2);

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

bool TFormGetObjekt::symbols() const {
    return type_->currentIndex() == Codes::types;
}

void TFormGetObjekt::fill(QListWidget& list, int code) {
    list.clear();
    const auto type = symbols() ? ObjectType::Symbol : ObjectType(type_->currentIndex());
    const int library = library_->currentData().toInt();
    for (const int each : symbols() ? FrmGetOb::SymbolsOf(library) : FrmGetOb::ListCodes(type, FrmGetOb::Defined)) {
        auto* item = new QListWidgetItem(symbols() ? QString::number(each) : named(type, each), &list);
        item->setData(FrmGetOb::CodeDelegate::Type, int(type));
        item->setData(FrmGetOb::CodeDelegate::Code, symbols() ? library : each);
        if (symbols())
            item->setData(FrmGetOb::CodeDelegate::Symbol, each);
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
    const bool byLook = symbols(), libraries = byLook && severalLibraries();
    libraryText_->setVisible(libraries);
    library_->setVisible(libraries);
    const auto shown = [&](int code) {
        return byLook ? (code < 0 ? QString() : QStringLiteral("\"%1\"").arg(code))
                      : named(ObjectType(type_->currentIndex()), code);
    };
    const int from = given_.fromIsGiven ? given_.from : codeOf(*from_);
    to_->setEnabled(replaces_->isChecked());
    if (given_.replace) {
        fromText_->setText((deletes_->isChecked() ? QStringLiteral("Ta bort ") : QStringLiteral("Byt ut ")) +
                           shown(from));
        toText_->setText(deletes_->isChecked() ? QString() : QStringLiteral("till ") + shown(codeOf(*to_)));
    } else {
        fromText_->setText(shown(from));
    }
    const bool whole = from >= 0 && (!given_.replace || deletes_->isChecked() || codeOf(*to_) >= 0);
    buttons_->button(QDialogButtonBox::Ok)->setEnabled(whole);
}

CodeChoice TFormGetObjekt::choice() const {
    CodeChoice choice = given_;
    choice.symbols = symbols();
    choice.type = choice.symbols ? ObjectType::Symbol : ObjectType(type_->currentIndex());
    choice.library = library_->currentData().toInt();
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
    if (choice.symbols) // the map goes on without those that draw with another library
        for (const int code : FrmGetOb::ListCodes(ObjectType::Symbol, FrmGetOb::Defined))
            if (libraryOf(code) != libraryOf(choice.library))
                RivData::map().selection.codes[size_t(ObjectType::Symbol)][size_t(code)] = false;
    return true;
}
