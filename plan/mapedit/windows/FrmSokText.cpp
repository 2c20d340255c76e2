#include "plan/mapedit/windows/FrmSokText.h"

#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/store/LagraTxt.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/ToolState.h"
#include "platform/base/Messages.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>
#include <QShowEvent>

TFormSokText::TFormSokText(QWidget* parent) : QWidget(parent, Qt::Tool) {
    setObjectName(QStringLiteral("FormSokText"));
    setWindowTitle(QStringLiteral("Sök text"));
    auto* rows = new QGridLayout(this);
    const auto field = [&](const QString& name, const QString& label, int row) {
        auto* edit = new QLineEdit(this);
        edit->setObjectName(name);
        edit->setMaxLength(LagraTxt::maxText);
        auto* text = new QLabel(label, this);
        text->setBuddy(edit);
        rows->addWidget(text, row, 0);
        rows->addWidget(edit, row, 1, 1, 3);
        return edit;
    };
    pattern_ = field(QStringLiteral("EditSok"), QStringLiteral("Sök &efter:"), 0);
    pattern_->setToolTip(QStringLiteral("* står för valfria tecken, ? för ett tecken"));
    with_ = field(QStringLiteral("EditErsatt"), QStringLiteral("Ersätt &med:"), 1);
    const auto choice = [&](const QString& name, const QString& text, int column) {
        auto* button = new QRadioButton(text, this);
        button->setObjectName(name);
        rows->addWidget(button, 2, column);
        connect(button, &QRadioButton::toggled, this, &TFormSokText::searchChanged);
        return button;
    };
    mapText_ = choice(QStringLiteral("RadioButtonKarttext"), QStringLiteral("&Karttext"), 1);
    registerText_ = choice(QStringLiteral("RadioButtonRegText"), QStringLiteral("&Reg.text"), 2);
    allCodes_ = new QCheckBox(QStringLiteral("Sök bland alla &nr"), this);
    allCodes_->setObjectName(QStringLiteral("CheckBoxAllaNr"));
    codes_ = new QComboBox(this);
    codes_->setObjectName(QStringLiteral("ComboBoxManer"));
    rows->addWidget(allCodes_, 3, 1, 1, 3);
    rows->addWidget(codes_, 4, 1, 1, 3);

    constexpr std::array<std::pair<const char16_t*, const char16_t*>, buttons> names{
        {{u"ButtonSok", u"&Sök"},
         {u"ButtonForra", u"<"},
         {u"ButtonNasta", u">"},
         {u"ButtonErsatt", u"Ersä&tt"},
         {u"ButtonErsattAlla", u"Ersätt &alla"}}};
    for (size_t i = 0; i < buttons; ++i) {
        auto* button = buttons_[i] = new QPushButton(QString::fromUtf16(names[i].second), this);
        button->setObjectName(QString::fromUtf16(names[i].first));
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, [this, i] { clicked(Button(i)); });
    }
    buttons_[Previous]->setAccessibleName(QStringLiteral("Föregående träff"));
    buttons_[Next]->setAccessibleName(QStringLiteral("Nästa träff"));
    rows->addWidget(buttons_[Search], 5, 1);
    rows->addWidget(buttons_[Previous], 5, 2);
    rows->addWidget(buttons_[Next], 5, 3);
    rows->addWidget(buttons_[Replace], 6, 1);
    rows->addWidget(buttons_[ReplaceAll], 6, 2, 1, 2);
    count_ = new QLabel(this);
    count_->setObjectName(QStringLiteral("LabelAntTraffar"));
    info_ = new QLabel(this);
    info_->setObjectName(QStringLiteral("LabelInfo"));
    rows->addWidget(count_, 7, 0, 1, 2);
    rows->addWidget(info_, 7, 2, 1, 2);

    mapText_->setChecked(true);
    allCodes_->setChecked(true);
    connect(pattern_, &QLineEdit::textChanged, this, &TFormSokText::searchChanged);
    connect(pattern_, &QLineEdit::returnPressed, buttons_[Search], &QPushButton::click);
    connect(allCodes_, &QCheckBox::toggled, this, &TFormSokText::searchChanged);
    connect(codes_, &QComboBox::activated, this, &TFormSokText::searchChanged);
    update();
}

void TFormSokText::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    if (event->spontaneous())
        return;
    FrmGetOb::FillCodes(*codes_, ObjectType::Text, FrmGetOb::DefinedAndSelected);
    codes_->setCurrentIndex(codes_->count() ? 0 : -1);
    pattern_->clear();
    pattern_->setFocus();
    searchChanged();
}

void TFormSokText::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape)
        close();
    else
        QWidget::keyPressEvent(event);
}

void TFormSokText::searchChanged() {
    search_.clear();
    info_->clear();
    update();
}

void TFormSokText::update() {
    const int count = search_.count();
    codes_->setEnabled(!allCodes_->isChecked());
    count_->setText(count >= 0 ? QStringLiteral("%1 träffar").arg(count) : QString());
    buttons_[Search]->setEnabled(!pattern_->text().isEmpty() &&
                                 (allCodes_->isChecked() || codes_->currentIndex() >= 0));
    buttons_[Previous]->setEnabled(count > 0 && search_.current() > 0);
    buttons_[Next]->setEnabled(count > 0 && search_.current() + 1 < count);
    buttons_[Replace]->setEnabled(count > 0);
    buttons_[ReplaceAll]->setEnabled(count > 0);
}

void TFormSokText::clicked(Button button) {
    if (editSession().defer([window = QPointer(this), button] {
            if (window)
                window->clicked(button);
        }))
        return;
    if (finish)
        finish();
    const QString with = with_->text().trimmed();
    Box changed;
    switch (button) {
    case Search:
        search_.find({pattern_->text(), registerText_->isChecked(),
                      allCodes_->isChecked() ? std::nullopt : std::optional(codes_->currentData().toInt())});
        break;
    case Previous:
    case Next:
        search_.step(button == Next ? 1 : -1);
        break;
    case Replace:
    case ReplaceAll:
        if (button == ReplaceAll && search_.deletes(with) &&
            messages().ask(search_.count() == 1
                               ? QStringLiteral("Ta bort 1 text?")
                               : QStringLiteral("Ta bort %1 texter?").arg(search_.count())) != Answer::Yes)
            return;
        if (!mapMayChange())
            return;
        changed = button == Replace ? search_.replace(with) : search_.replaceAll(with);
        break;
    case buttons:
        break;
    }
    if (mapView() && !changed.empty())
        mapView()->refresh(changed);
    showHit();
    update();
}

void TFormSokText::showHit() {
    info_->clear();
    const auto code = search_.choose();
    MapView* view = mapView();
    if (!code || !view)
        return;
    const Node at = mapStore().find(toolState().current.text)->anchor;
    if (!view->drawingArea().contains(at))
        return info_->setText(QStringLiteral("Utanför ritarean."));
    view->centre(at);
    if (showCurrent)
        showCurrent(*code);
}
