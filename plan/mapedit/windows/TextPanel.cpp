#include "plan/mapedit/windows/TextPanel.h"

#include "maplib/draw/RitaText.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"

#include <QDoubleSpinBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QToolButton>

// Places are shown as they lie on a keypad, 1 at the lower left, and stored with 1 at the upper left.
static int otherWay(int place) {
    return place <= 3 ? place + 6 : place >= 7 ? place - 6 : place;
}

TextPanel::TextPanel(QWidget* parent) : QWidget(parent) {
    auto* rows = new QGridLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    const auto line = [&](const QString& name, const QString& label, int row) {
        auto* edit = new QLineEdit(this);
        edit->setObjectName(name);
        edit->setMaxLength(name == QStringLiteral("EditTextRegInmat") ? LagraTxt::maxGroupText : LagraTxt::maxText);
        auto* text = new QLabel(label, this);
        text->setBuddy(edit);
        rows->addWidget(text, row, 0);
        rows->addWidget(edit, row, 1, 1, 5);
        connect(edit, &QLineEdit::textChanged, this, &TextPanel::store);
        return edit;
    };
    text_ = line(QStringLiteral("EditTextInmat"), QStringLiteral("&Text:"), 0);
    group_ = line(QStringLiteral("EditTextRegInmat"), QStringLiteral("Re&gtext:"), 1);
    size_ = new QDoubleSpinBox(this);
    size_->setObjectName(QStringLiteral("EditStorlek"));
    size_->setRange(0.1, 25.5);
    size_->setDecimals(1);
    size_->setSingleStep(0.5);
    size_->setSuffix(QStringLiteral(" mm"));
    rows->addWidget(new QLabel(QStringLiteral("Storlek:"), this), 2, 0);
    rows->addWidget(size_, 2, 1);
    connect(size_, &QDoubleSpinBox::valueChanged, this, &TextPanel::store);
    const auto style = [&](const QString& name, const QString& letter, const QString& hint, int column) {
        auto* button = new QToolButton(this);
        button->setObjectName(name);
        button->setText(letter);
        button->setToolTip(hint);
        button->setCheckable(true);
        rows->addWidget(button, 2, column);
        connect(button, &QToolButton::toggled, this, &TextPanel::store);
        return button;
    };
    italic_ = style(QStringLiteral("SpeedButtonKursivt"), QStringLiteral("K"), QStringLiteral("Kursivt"), 2);
    bold_ = style(QStringLiteral("SpeedButtonFet"), QStringLiteral("F"), QStringLiteral("Fet"), 3);
    underline_ = style(QStringLiteral("SpeedButtonUnderstryk"), QStringLiteral("U"), QStringLiteral("Understruken"), 4);
    place_ = new QSpinBox(this);
    place_->setObjectName(QStringLiteral("EditLage"));
    place_->setRange(1, 9);
    place_->setWrapping(true);
    auto* label = new QLabel(QStringLiteral("&Läge:"), this);
    label->setBuddy(place_);
    rows->addWidget(label, 3, 0);
    rows->addWidget(place_, 3, 1);
    connect(place_, &QSpinBox::valueChanged, this, &TextPanel::store);
    change_ = new QPushButton(QStringLiteral("Än&dra"), this);
    change_->setObjectName(QStringLiteral("BitBtnAndraText"));
    change_->setToolTip(QStringLiteral("Ändra texten"));
    change_->setAutoDefault(false);
    change_->setEnabled(false);
    rows->addWidget(change_, 3, 2, 1, 4);
    connect(change_, &QPushButton::clicked, this, &TextPanel::change);
    connect(text_, &QLineEdit::returnPressed, change_, &QPushButton::click);
}

void TextPanel::showKind(bool symbols) {
    const ToolState::Lettering& lettering = toolState().lettering(symbols_ = symbols);
    showing_ = true;
    text_->setText(lettering.text);
    group_->setText(lettering.group);
    place_->setValue(otherWay(lettering.alignment));
    showing_ = false;
    showStyle();
}

void TextPanel::showStyle() {
    const ObjectType type = symbols_ ? ObjectType::Symbol : ObjectType::Text;
    const TManerDef* definition = LagraMan::GetDefinition(type, toolState().code(type));
    const bool free = !symbols_ && definition && definition->StylePrefix;
    const ToolState::Lettering& lettering = toolState().lettering(symbols_);
    showing_ = true;
    size_->setValue(lettering.height);
    italic_->setChecked(lettering.italic);
    bold_->setChecked(lettering.bold);
    underline_->setChecked(lettering.underline);
    showing_ = false;
    for (QWidget* control : std::initializer_list<QWidget*>{size_, italic_, bold_, underline_})
        control->setEnabled(free);
}

void TextPanel::store() {
    if (showing_)
        return;
    toolState().lettering(symbols_) = {text_->text(),          group_->text(),       otherWay(place_->value()),
                                       size_->value(),         italic_->isChecked(), bold_->isChecked(),
                                       underline_->isChecked()};
}

void TextPanel::setSelected(bool selected) {
    change_->setEnabled(selected);
}

void TextPanel::load() {
    const TextBuffer& text = LagraTxt::Buffer();
    ToolState::Lettering lettering = toolState().lettering(symbols_);
    lettering.text = text.placement.text;
    lettering.group = text.groupText;
    lettering.alignment = text.placement.alignment;
    if (const auto& style = text.placement.style) {
        lettering.height = style->height / 10.0;
        lettering.italic = style->flags & 1;
        lettering.bold = style->flags & 4;
        lettering.underline = style->flags & 8;
    }
    toolState().lettering(symbols_) = lettering;
    showKind(symbols_);
    setSelected(true);
}

void TextPanel::change() {
    const SymbolModeScope mode(symbols_);
    if (editSession().running() || !LagraTxt::CurrentPlacement() || text_->text().isEmpty() || !mapMayChange())
        return;
    LagraTxt::LoadPlacement();
    Box changed;
    RitaText::MeasureText(changed);
    TextPlacement& text = LagraTxt::Buffer().placement;
    const ToolState::Lettering& lettering = toolState().lettering(symbols_);
    text.text = lettering.text;
    if (size_->isEnabled())
        text.style = LetterStyle{quint8(2 + lettering.italic + 4 * lettering.bold + 8 * lettering.underline),
                                 quint8(lettering.height * 10)};
    if (!text.bent)
        RitaText::SetTextPlacement(text.start, text.end, text.rotated, text.spread, false, lettering.alignment);
    LagraTxt::SetGroupText(lettering.group);
    LagraTxt::ReplaceText(false);
    LagraTxt::ReplaceGroupText();
    LagraTxt::StorePlacementValues();
    RitaText::MeasureText(changed);
    if (MapView* view = mapView())
        view->refresh(changed);
}
