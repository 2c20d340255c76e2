#include "rivycmd/cmd/window/ChoiceFields.h"

#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/extents/FrmUtbre.h"
#include "maplib/dialogs/settings/KontFSel.h"
#include "maplib/project/ProjUtil.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QToolButton>

namespace {

template <class Control> Control* named(QWidget& field, const char* name) {
    auto* control = new Control;
    control->setObjectName(QLatin1String(name));
    if (!field.layout()) {
        auto* row = new QHBoxLayout(&field);
        row->setContentsMargins(0, 0, 0, 0);
        field.setFocusProxy(control);
    }
    field.layout()->addWidget(control);
    return control;
}

QToolButton* dots(QWidget& field, const char* name) {
    auto* button = named<QToolButton>(field, name);
    button->setText(QStringLiteral(".."));
    return button;
}

} // namespace

MapField::MapField(const QString& map) : kind_(named<QComboBox>(*this, "ComboBoxKarta")) {
    EditKartNamn = named<QLineEdit>(*this, "EditKartNamn");
    kind_->addItems({QStringLiteral("Aktuell karta"), QStringLiteral("Fast      Namn:"),
                     QStringLiteral("Via styrparameter.  Nr: 1")});
    const bool parameter = map.size() > 1 && map[0] == u'%' && map[1] >= u'1' && map[1] <= u'9';
    kind_->setCurrentIndex(parameter ? 2 : map.isEmpty() || map[0] == u'%' ? 0 : 1);
    if (kind_->currentIndex() == 1)
        EditKartNamn->setText(map);
    show();
    connect(kind_, &QComboBox::activated, this, [this] {
        show();
        changed();
    });
    connect(EditKartNamn, &QLineEdit::textEdited, this, [this] { changed(); });
}

void MapField::show() {
    EditKartNamn->setVisible(kind_->currentIndex() == 1);
}

QString MapField::map() const {
    return kind_->currentIndex() == 0   ? QStringLiteral("%ACTBASKAT%")
           : kind_->currentIndex() == 2 ? QStringLiteral("%1%")
                                        : EditKartNamn->text().trimmed();
}

SheetsField::SheetsField(const TDelbladUrval& chosen) : sheets(chosen) {
    auto* combo = named<QComboBox>(*this, "ComboBoxDelblad");
    if (sheets.kind == TDelbladUrval::None)
        sheets.kind = TDelbladUrval::Current;
    FrmBlaUr::EditDelbladUrval(false, false, combo, sheets);
    connect(combo, &QComboBox::activated, this, [this](int item) {
        sheets.kind = TDelbladUrval::Kind(item + 1);
        changed();
    });
    connect(dots(*this, "ButtonDelbladSkikt"), &QToolButton::clicked, this, [this, combo] {
        if (FrmBlaUr::EditDelbladUrval(true, false, combo, sheets))
            changed();
    });
}

ExtentField::ExtentField(const TUtbredning& chosen) : extent(chosen) {
    auto* combo = named<QComboBox>(*this, "ComboBoxUtbredning");
    FrmUtbre::EditUtbredning(false, combo, extent);
    connect(combo, &QComboBox::activated, this, [this, combo](int item) {
        extent.kind = FrmUtbre::KindOfItem(item, extent.runLetter);
        if (QByteArrayView("EIK").contains(extent.kind)) // there is more to say
            FrmUtbre::EditUtbredning(true, combo, extent);
        changed();
    });
    connect(dots(*this, "ButtonUtbredning"), &QToolButton::clicked, this, [this, combo] {
        if (FrmUtbre::EditUtbredning(true, combo, extent))
            changed();
    });
}

FileField::FileField(const QString& kind, const QString& spec)
    : kind(kind), files_(named<QComboBox>(*this, "ComboBoxFil")) {
    show(spec);
    connect(files_, &QComboBox::activated, this, [this] { changed(); });
    connect(dots(*this, "ButtonFil"), &QToolButton::clicked, this, [this] {
        const QString before = this->spec();
        if (this->kind == QLatin1String("S_")) {
            FrmSelek::EditChoice(*files_);
        } else {
            KontFSel::FillSettingsCombo(this->kind, files_);
            show(files_->currentText());
        }
        if (this->spec() != before)
            changed();
    });
}

void FileField::show(QString spec) {
    if (this->kind == QLatin1String("S_")) {
        FrmSelek::FillChoices(*files_);
    } else {
        files_->clear();
        files_->addItem(QStringLiteral("-"));
        files_->addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
    }
    const bool named = spec.size() > 1;
    if (named && files_->findText(spec, Qt::MatchFixedString) < 0)
        files_->addItem(spec); // a file that is missing here is not forgotten
    files_->setCurrentIndex(named ? files_->findText(spec, Qt::MatchFixedString) : spec == QLatin1String("R"));
}

QString FileField::spec() const {
    const int item = files_->currentIndex();
    if (kind == QLatin1String("S_") && item < 2)
        return item == 1 ? QStringLiteral("R") : QStringLiteral("-");
    return item > 0 ? files_->currentText() : QString();
}
