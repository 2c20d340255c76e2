#include "plan/mapedit/windows/TextPanel.h"

#include "maplib/draw/RitaText.h"
#include "maplib/state/Meny.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/PlaceName.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/TextHant.h"
#include "plan/mapedit/tools/TextWork.h"
#include "plan/mapedit/windows/FrmSymbo.h"
#include "plan/mapedit/windows/FrmTextI.h"

#include <QDoubleSpinBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QToolButton>

// Places are shown as they lie on a keypad, 1 at the lower left, and stored with 1 at the upper left.
static int otherWay(int place) {
    return place <= 3 ? place + 6 : place >= 7 ? place - 6 : place;
}

TextPanel::TextPanel(QWidget* parent) : QWidget(parent) {
    auto* rows = new QGridLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    form_ = button(QStringLiteral("ButtonKartText"), QStringLiteral("&Karttext:"),
                   QStringLiteral("Skriv på flera rader"), &TextPanel::openForm);
    text_ = textField(QStringLiteral("EditTextInmat"), LagraTxt::maxText);
    rows->addWidget(form_, 0, 0);
    rows->addWidget(text_, 0, 1, 1, 5);

    groupLabel_ = new QLabel(QStringLiteral("Re&gtext:"), this);
    group_ = textField(QStringLiteral("EditTextRegInmat"), LagraTxt::maxGroupText);
    groupLabel_->setBuddy(group_);
    count_ = new QLabel(this);
    count_->setObjectName(QStringLiteral("LabelAntKarttext"));
    count_->setToolTip(QStringLiteral("Så många gånger står texten på kartan"));
    rows->addWidget(groupLabel_, 1, 0);
    rows->addWidget(group_, 1, 1, 1, 4);
    rows->addWidget(count_, 1, 5);
    nameAsText_ = button(QStringLiteral("ButtonRegLikaKartText"), QStringLiteral("&Reg=Kart"),
                         QStringLiteral("Registertexten blir som karttexten"), &TextPanel::nameAsText);
    textAsName_ = button(QStringLiteral("ButtonKartLikaRegText"), QStringLiteral("Kart=R&eg"),
                         QStringLiteral("Karttexten blir som registertexten"), &TextPanel::textAsName);
    auto* names = new QHBoxLayout;
    names->addWidget(nameAsText_);
    names->addWidget(textAsName_);
    names->addStretch();
    rows->addLayout(names, 2, 1, 1, 5);

    sizeLabel_ = new QLabel(this);
    sizeLabel_->setObjectName(QStringLiteral("LabelMm"));
    size_ = new QDoubleSpinBox(this);
    size_->setObjectName(QStringLiteral("EditStorlek"));
    size_->setRange(0.1, 25.5);
    size_->setDecimals(1);
    size_->setSingleStep(0.5);
    size_->setSuffix(QStringLiteral(" mm"));
    connect(size_, &QDoubleSpinBox::valueChanged, this, &TextPanel::store);
    parish_ = textField(QStringLiteral("EditOracleLKF"), PlaceName::parish.length);
    rows->addWidget(sizeLabel_, 3, 0);
    rows->addWidget(size_, 3, 1);
    rows->addWidget(parish_, 3, 1);
    const auto style = [&](const QString& name, const QString& letter, const QString& hint, int column) {
        auto* button = new QToolButton(this);
        button->setObjectName(name);
        button->setText(letter);
        button->setToolTip(hint);
        button->setCheckable(true);
        rows->addWidget(button, 3, column);
        connect(button, &QToolButton::toggled, this, &TextPanel::store);
        return button;
    };
    italic_ = style(QStringLiteral("SpeedButtonKursivt"), QStringLiteral("K"), QStringLiteral("Kursivt"), 2);
    bold_ = style(QStringLiteral("SpeedButtonFet"), QStringLiteral("F"), QStringLiteral("Fet"), 3);
    underline_ = style(QStringLiteral("SpeedButtonUnderstryk"), QStringLiteral("U"), QStringLiteral("Understruken"), 4);

    place_ = new QSpinBox(this);
    place_->setObjectName(QStringLiteral("EditLage"));
    place_->setToolTip(QStringLiteral("Vilken punkt av texten som hamnar där man klickar, som på ett sifferbord"));
    place_->setRange(1, 9);
    place_->setWrapping(true);
    connect(place_, &QSpinBox::valueChanged, this, &TextPanel::store);
    auto* label = new QLabel(QStringLiteral("&Läge:"), this);
    label->setBuddy(place_);
    rows->addWidget(label, 4, 0);
    rows->addWidget(place_, 4, 1);
    new_ = button(QStringLiteral("ButtonNyText"), QStringLiteral("N&y"), QStringLiteral("Töm fälten för en ny text"),
                  &TextPanel::beginNew);
    change_ = button(QStringLiteral("BitBtnAndraText"), QStringLiteral("Än&dra"), QStringLiteral("Ändra texten"),
                     &TextPanel::change);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(new_);
    buttons->addWidget(change_);
    rows->addLayout(buttons, 4, 2, 1, 4);
    connect(text_, &QLineEdit::returnPressed, this,
            [this] { (selected_ || nameAsText_->isHidden() ? change_ : nameAsText_)->click(); });
}

QLineEdit* TextPanel::textField(const QString& name, int longest) {
    auto* edit = new QLineEdit(this);
    edit->setObjectName(name);
    edit->setMaxLength(longest);
    connect(edit, &QLineEdit::textChanged, this, &TextPanel::store);
    return edit;
}

QPushButton* TextPanel::button(const QString& name, const QString& text, const QString& hint,
                               void (TextPanel::*run)()) {
    auto* made = new QPushButton(text, this);
    made->setObjectName(name);
    made->setToolTip(hint);
    made->setAutoDefault(false);
    connect(made, &QPushButton::clicked, this, run);
    return made;
}

int TextPanel::code() const {
    return toolState().code(symbols_ ? ObjectType::Symbol : ObjectType::Text);
}

bool TextPanel::placeNames() const {
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Text, code());
    return !symbols_ && LagraTxt::Modes().attributeMode == 2 && definition && definition->PlaceName;
}

void TextPanel::showKind(bool symbols, bool named) {
    symbols_ = symbols;
    form_->setObjectName(symbols ? QStringLiteral("ButtonSymbolVal") : QStringLiteral("ButtonKartText"));
    form_->setText(symbols ? QStringLiteral("&Symboler:") : QStringLiteral("&Karttext:"));
    form_->setToolTip(symbols ? QStringLiteral("Välj bland symbolerna") : QStringLiteral("Skriv på flera rader"));
    for (QWidget* part : std::initializer_list<QWidget*>{groupLabel_, group_, count_, textAsName_})
        part->setVisible(named);
    nameAsText_->setVisible(named && !symbols);
    const ToolState::Lettering& lettering = toolState().lettering(symbols);
    showing_ = true;
    text_->setText(lettering.text);
    group_->setText(lettering.group);
    place_->setValue(otherWay(lettering.alignment));
    showing_ = false;
    showStyle();
}

// A code that doesn't leave the style free shows its own.
void TextPanel::showStyle() {
    const TManerDef* definition = LagraMan::GetDefinition(symbols_ ? ObjectType::Symbol : ObjectType::Text, code());
    const bool free = !symbols_ && definition && definition->StylePrefix, own = definition && !free;
    const ToolState::Lettering& lettering = toolState().lettering(symbols_);
    showing_ = true;
    size_->setValue(own ? double(definition->Height) : lettering.height);
    italic_->setChecked(own ? definition->Italic : lettering.italic);
    bold_->setChecked(own ? definition->Bold : lettering.bold);
    underline_->setChecked(own ? definition->Underline : lettering.underline);
    parish_->setText(PlaceName::value(lettering.record, PlaceName::parish));
    showing_ = false;
    for (QWidget* control : std::initializer_list<QWidget*>{size_, italic_, bold_, underline_})
        control->setEnabled(free);
    const bool names = placeNames();
    parish_->setVisible(names);
    size_->setVisible(!names);
    sizeLabel_->setText(names ? QStringLiteral("LKF-kod:") : QStringLiteral("Storlek:"));
}

void TextPanel::store() {
    if (showing_)
        return;
    ToolState::Lettering& lettering = toolState().lettering(symbols_);
    lettering.text = text_->text();
    lettering.group = group_->text();
    lettering.alignment = otherWay(place_->value());
    if (size_->isEnabled()) {
        lettering.height = size_->value();
        lettering.italic = italic_->isChecked();
        lettering.bold = bold_->isChecked();
        lettering.underline = underline_->isChecked();
    }
    if (!symbols_ && LagraTxt::Modes().attributeMode == 2) {
        const bool names = placeNames();
        PlaceName::prepare(lettering.record, names);
        if (names)
            PlaceName::set(lettering.record, PlaceName::parish, parish_->text().trimmed());
        Meny::ShowStatus(PlaceName::described(lettering.record));
    }
}

// How often the text that is worked on stands on the map.
static int places() {
    const TextGroup* group = mapStore().find(toolState().current.text.group);
    return group ? int(group->placements.size()) : 0;
}

void TextPanel::setSelected(bool selected) {
    selected_ = selected;
    change_->setEnabled(selected);
    count_->setText(selected && !symbols_ ? QString::number(places()) : QString());
    Box around;
    if (selected && mapStore().find(toolState().current.text))
        around = TextHant::extentOf(TextHant::textOf(toolState().current.text));
    if (MapView* view = mapView())
        view->showText(around);
}

void TextPanel::showSelected() {
    setSelected(selected_ && mapStore().find(toolState().current.text));
}

void TextPanel::load() {
    const TextRef& ref = toolState().current.text;
    const TextPlacement* text = mapStore().find(ref);
    if (!text)
        return;
    const TextGroup& group = *mapStore().find(ref.group);
    ToolState::Lettering& lettering = toolState().lettering(symbols_);
    lettering.text = text->text;
    lettering.group = group.name;
    lettering.alignment = text->alignment;
    lettering.record = group.attributes.empty() ? PlaceName::Record{} : group.attributes.front().data;
    if (const auto& style = text->style) {
        lettering.height = style->height / 10.0;
        lettering.italic = style->flags & 1;
        lettering.bold = style->flags & 4;
        lettering.underline = style->flags & 8;
    }
    showKind(symbols_, group_->isVisibleTo(this));
    setSelected(true);
}

void TextPanel::change() {
    if (editSession().defer([panel = QPointer(this)] {
            if (panel)
                panel->change();
        }))
        return;
    if (selected_ && TextHant::ChangeText(code(), symbols_))
        setSelected(true);
}

void TextPanel::beginNew() {
    const bool running = editSession().running();
    if (finish)
        finish();
    if (running)
        return;
    setSelected(false);
    toolState().lettering(symbols_).record = {};
    text_->clear();
    group_->clear();
    Meny::ShowStatus({});
    if (comeForward)
        comeForward();
    text_->setFocus();
}

void TextPanel::openForm() {
    if (editSession().defer([panel = QPointer(this)] {
            if (panel)
                panel->openForm();
        }))
        return;
    if (!symbols_)
        return editText();
    QString symbols = text_->text();
    if (!FrmSymbo::PickSymbols(symbols, code(), this))
        return;
    text_->setText(symbols);
    change();
}

void TextPanel::editText() {
    ToolState::Lettering& lettering = toolState().lettering(false);
    TextEntry entry{selected_, lettering.group, lettering.text, lettering.record, selected_ ? places() : 0};
    if (!FrmTextI::EditTexts(entry, code(), this))
        return;
    if (selected_ && !entry.existing)
        setSelected(false);
    lettering.record = entry.record;
    showStyle();
    group_->setText(entry.group);
    text_->setText(entry.text);
    change();
}

void TextPanel::nameAsText() {
    if (!editSession().running() && !text_->text().isEmpty())
        group_->setText(text_->text());
    if (selected_)
        TextHant::NameText();
}

void TextPanel::textAsName() {
    if (editSession().running() || group_->text().isEmpty())
        return;
    text_->setText(group_->text());
    change();
}
