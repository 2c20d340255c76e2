#include "plan/mapwindow/dialogs/FrmInpas.h"

#include "maplib/dialogs/settings/FrmSparO.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FormState.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

bool placeAtSheetCorners(TInpassData& data) {
    const auto corners = RivData::SheetCorners(true);
    if (!corners) {
        ShowError(QStringLiteral("Bladets inpassnings rektangel är EJ definierad."));
        return false;
    }
    const PointD nw = corners->a, se = corners->b;
    data.map = {PointD(nw.x, se.y), nw, PointD(se.x, nw.y), se};
    return true;
}

TFormInpassning::TFormInpassning(const TabletFitting::Records& records, bool alternative, const QString& file,
                                 QWidget* parent)
    : QDialog(parent), records_(records), file_(file) {
    setObjectName(QStringLiteral("FormInpassning"));
    setWindowTitle(QStringLiteral("Inpassning"));
    auto* rows = new QVBoxLayout(this);
    auto* top = new QFormLayout;
    rows->addLayout(top);
    const auto list = [&](const QString& name, const QString& caption, const QStringList& items) {
        auto* box = new QComboBox;
        box->setObjectName(name);
        box->addItems(items);
        top->addRow(caption, box);
        return box;
    };
    type_ = list(QStringLiteral("ComboBoxTyp"), QStringLiteral("&Typ:"),
                 {QStringLiteral("Behåll skalan"), QStringLiteral("Helmert"), QStringLiteral("Affin"),
                  QStringLiteral("Affin - överbestämning"), QStringLiteral("Automatiskt mot skärm")});
    source_ =
        list(QStringLiteral("ComboBoxKalla"), QStringLiteral("&Kart koordinater:"),
             {QStringLiteral("Peka"), QStringLiteral("Inpassnings rektangeln"), QStringLiteral("Peka mot km rutnät")});
    alternative_ = new QCheckBox(QStringLiteral("&Alternativ inpassning"));
    alternative_->setObjectName(QStringLiteral("CheckBoxAlternativ"));
    alternative_->setChecked(alternative);
    top->addRow(alternative_);
    buildPlaces(rows);
    buildFileButtons(rows);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    ok_ = buttons->button(QDialogButtonBox::Ok);
    rows->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, [this] { end(Request::Accepted); });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(type_, &QComboBox::activated, this, &TFormInpassning::SetEnabled1);
    connect(source_, &QComboBox::activated, this, &TFormInpassning::sourceChosen);
    connect(alternative_, &QCheckBox::toggled, this, &TFormInpassning::showRecord);
    showRecord();
    RestoreFormPos(this, true, false);
}

void TFormInpassning::buildPlaces(QVBoxLayout* rows) {
    places_ = new QGroupBox(QStringLiteral("Punkter"));
    auto* grid = new QGridLayout(places_);
    const QStringList heads{
        {}, QStringLiteral("Öst (km)"),      QStringLiteral("Nord (km)"), {}, QStringLiteral("Digbord"),
        {}, QStringLiteral("Avvikelse (mm)")};
    for (int column = 0; column < heads.size(); ++column)
        grid->addWidget(new QLabel(heads[column]), 0, column);
    for (int i = 0; i < int(rows_.size()); ++i) {
        Row& row = rows_[size_t(i)];
        const QString corner = QString::fromUtf16(TabletFitting::corners[size_t(i)]);
        const auto edit = [&](const QString& name) {
            auto* field = new QLineEdit;
            field->setObjectName(name + corner);
            field->setMinimumWidth(fontMetrics().horizontalAdvance(QStringLiteral("-99999,99999 00")));
            connect(field, &QLineEdit::textEdited, this, &TFormInpassning::SetEnabled1);
            return field;
        };
        const auto point = [&](const QString& name, Request::Kind kind) {
            auto* button = new QPushButton(QStringLiteral("Peka"));
            button->setObjectName(name + corner);
            button->setAutoDefault(false);
            connect(button, &QPushButton::clicked, this, [this, kind, i] { end(kind, i); });
            return button;
        };
        row.east = edit(QStringLiteral("EditOst"));
        row.north = edit(QStringLiteral("EditNord"));
        row.tablet = new QLabel;
        row.residual = new QLabel;
        row.pointMap = point(QStringLiteral("ButtonPekaSkarm"), Request::PointMap);
        row.all = {new QLabel(corner), row.east,   row.north,
                   row.pointMap,       row.tablet, point(QStringLiteral("ButtonPekaDigbord"), Request::PointTablet),
                   row.residual};
        for (int column = 0; column < row.all.size(); ++column)
            grid->addWidget(row.all[column], i + 1, column);
    }
    grid->setColumnMinimumWidth(4, fontMetrics().horizontalAdvance(QStringLiteral("00000 , 00000 ")));
    grid->setColumnMinimumWidth(6, fontMetrics().horizontalAdvance(QStringLiteral("V 0,0000  N 0,0000 ")));
    rows->addWidget(places_);

    scaleRow_ = new QWidget;
    auto* scales = new QFormLayout(scaleRow_);
    scales->setContentsMargins({});
    scale_ = new QLineEdit;
    scale_->setObjectName(QStringLiteral("EditSkala"));
    connect(scale_, &QLineEdit::textEdited, this, &TFormInpassning::SetEnabled1);
    scales->addRow(QStringLiteral("Inmatnings &skala:   1:"), scale_);
    rows->addWidget(scaleRow_);
    rows->addWidget(newScale_ = new QLabel);
    rows->addWidget(mean_ = new QLabel);
}

void TFormInpassning::buildFileButtons(QVBoxLayout* rows) {
    auto* line = new QHBoxLayout;
    const auto button = [&](const QString& name, const QString& text, const std::function<void()>& run) {
        auto* made = new QPushButton(text);
        made->setObjectName(name);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, run);
        line->addWidget(made);
    };
    button(QStringLiteral("Ny"), QStringLiteral("&Ny"), [this] {
        records_ = {};
        for (TInpassData& record : records_)
            record.inputScale = RivData::InputScale();
        file_.clear();
        showRecord();
    });
    button(QStringLiteral("Oppna"), QStringLiteral("&Öppna..."), [this] { open(); });
    button(QStringLiteral("Spara"), QStringLiteral("S&para"), [this] { save(file_.isEmpty()); });
    button(QStringLiteral("SparaSom"), QStringLiteral("Spara so&m..."), [this] { save(true); });
    button(QStringLiteral("Kontroll"), QStringLiteral("K&ontroll"), [this] {
        if (data().tablet[0].x <= 0)
            ShowError(QStringLiteral("Ingen inpassning är gjord"));
        else
            end(Request::Check);
    });
    rows->addLayout(line);
}

bool TFormInpassning::alternative() const {
    return alternative_->isChecked();
}

TFormInpassning::Request TFormInpassning::ask() {
    request_ = {};
    exec();
    SaveFormPos(this);
    return request_;
}

void TFormInpassning::end(Request::Kind kind, int point) {
    request_ = {kind, point};
    accept();
}

void TFormInpassning::open() {
    QString path = file_;
    if (!FrmSparO::AskFileName(true, QStringLiteral("Kartans inpassningar"), ProjUtil::MapFolder(), path,
                               QStringLiteral("*.INP")))
        return;
    if (const auto read = TabletFitting::read(path)) {
        records_ = *read;
        file_ = path;
        showRecord();
    }
}

void TFormInpassning::save(bool as) {
    if (as && !FrmSparO::AskFileName(false, QStringLiteral("Kartans inpassningar"), ProjUtil::MapFolder(), file_,
                                     QStringLiteral("*.INP")))
        return;
    if (!TabletFitting::write(file_, records_))
        ShowError(QStringLiteral("Filen %1 kunde inte sparas.").arg(file_));
}

void TFormInpassning::showRecord() {
    const TInpassData& shown = data();
    showing_ = true;
    type_->setCurrentIndex(shown.type);
    source_->setCurrentIndex(shown.source);
    const int decimals = shown.source == TInpassData::Kilometres ? 0 : 5;
    for (size_t i = 0; i < rows_.size(); ++i) {
        rows_[i].east->setText(Numbers::formatFixedSv(shown.map[i].x / 1000, decimals));
        rows_[i].north->setText(Numbers::formatFixedSv(shown.map[i].y / 1000, decimals));
        rows_[i].tablet->setText(QStringLiteral("%1 , %2").arg(shown.tablet[i].x).arg(shown.tablet[i].y));
    }
    scale_->setText(Numbers::formatFixedSv(shown.inputScale, 0));
    showing_ = false;
    SetEnabled1();
}

void TFormInpassning::sourceChosen() {
    if (source_->currentIndex() == TInpassData::SheetCorners && !placeAtSheetCorners(data()))
        source_->setCurrentIndex(TInpassData::Pointed);
    data().source = TInpassData::Source(source_->currentIndex());
    showRecord();
}

static QString residualText(PointD off) {
    const auto part = [](double value, char16_t below, char16_t above) {
        const QString letter = value < 0 ? QString(QChar(below)) : value > 0 ? QString(QChar(above)) : QString();
        return letter + u' ' + Numbers::formatFixedSv(std::abs(value), 4);
    };
    return part(off.x, u'V', u'O') + QStringLiteral("  ") + part(off.y, u'N', u'S');
}

void TFormInpassning::SetEnabled1() {
    if (showing_)
        return;
    TInpassData& edited = data();
    edited.type = TInpassData::Type(type_->currentIndex());
    const bool automatic = edited.type == TInpassData::Automatic,
               fromSheet = edited.source == TInpassData::SheetCorners;
    source_->setEnabled(!automatic);
    places_->setVisible(!automatic);
    scaleRow_->setVisible(edited.type == TInpassData::KeepScale);
    faults_.clear();
    for (int i = 0; i < int(rows_.size()); ++i) {
        Row& row = rows_[size_t(i)];
        const bool needed = i < std::max(edited.points(), 2);
        for (QWidget* widget : row.all)
            widget->setVisible(needed);
        row.pointMap->setVisible(needed && !fromSheet);
        for (auto [field, value] :
             {std::pair(row.east, &edited.map[size_t(i)].x), std::pair(row.north, &edited.map[size_t(i)].y)}) {
            double kilometres = *value / 1000;
            if (!automatic && needed && faults_.number(*field, -99999, 99999, kilometres) && field->isModified())
                *value = kilometres * 1000;
        }
    }
    if (edited.type == TInpassData::KeepScale)
        faults_.number(*scale_, 1, 1e9, edited.inputScale);
    const auto result = faults_.first() ? std::nullopt : TabletFitting::compute(edited);
    const auto scale = [](double value) { return QStringLiteral("1:") + Numbers::formatFixedSv(value, 0); };
    newScale_->setText(
        !result || edited.type == TInpassData::KeepScale
            ? QString()
            : QStringLiteral("Ny skala:  ") + scale(result->scaleX) +
                  (edited.type == TInpassData::Helmert ? QString() : QStringLiteral("   ") + scale(result->scaleY)));
    const bool residuals = result && edited.type == TInpassData::Overdetermined;
    mean_->setText(residuals ? QStringLiteral("Medelfel:  ") + Numbers::formatFixedSv(result->residuals.mean, 4)
                             : QString());
    for (size_t i = 0; i < rows_.size(); ++i)
        rows_[i].residual->setText(residuals ? residualText(result->residuals.each[i]) : QString());
    ok_->setEnabled(automatic || result);
}
