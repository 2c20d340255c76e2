#include "rivycmd/cmd/window/TFrameProjektion.h"

#include "maplib/geom/RivMath.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"
#include "rivycmd/cmd/frProjektion.h"
#include "ui_frProjektion.h"

using frProjektion::System;

TFrameProjektion::TFrameProjektion(QWidget* parent) : QWidget(parent), ui_(std::make_unique<Ui::frProjektionFrame>()) {
    ui_->setupUi(this);
    for (int kind = 0; kind < 4; ++kind) {
        TProjektion named;
        named.ellipsoid = quint8(kind);
        ui_->ComboBoxEllipsoid->addItem(frProjektion::EllipsoidName(named));
    }
    connect(ui_->ComboBoxEllipsoid, &QComboBox::currentIndexChanged, this, &TFrameProjektion::ComboBoxEllipsoidChange);
    connect(ui_->ComboBoxSystem, &QComboBox::currentIndexChanged, this, &TFrameProjektion::UpdateControls);
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textChanged, this, &TFrameProjektion::UpdateControls);
    ShowTransform(false);
    SetProjection(RivData::map().projection);
}

TFrameProjektion::~TFrameProjektion() = default;

void TFrameProjektion::ShowTransform(bool show) {
    ui_->CheckBoxTransKarta->setVisible(show);
}

bool TFrameProjektion::transform() const {
    return ui_->CheckBoxTransKarta->isEnabled() && ui_->CheckBoxTransKarta->isChecked();
}

// The systems of the ellipsoid by their place in the table; the usual one first chosen.
void TFrameProjektion::ComboBoxEllipsoidChange() {
    const int ellipsoid = ui_->ComboBoxEllipsoid->currentIndex();
    const bool before = std::exchange(loading_, true);
    QComboBox& systems = *ui_->ComboBoxSystem;
    systems.clear();
    systems.addItem(QStringLiteral("Egen"), -1);
    const auto& table = frProjektion::Systems();
    for (std::size_t i = 0; i < table.size(); ++i)
        if (table[i].ellipsoid == ellipsoid)
            systems.addItem(QString::fromUtf16(table[i].name), int(i));
    for (const char* usual : {"SWEREF 99 TM", "2.5 gon V RT90", "UTM Zone 33 - Sverige"})
        if (const int at = systems.findText(QLatin1String(usual)); at > 0)
            systems.setCurrentIndex(at);
    loading_ = before;
    UpdateControls();
}

void TFrameProjektion::SetProjection(const TProjektion& projection) {
    loading_ = true;
    projection_ = projection;
    ui_->ComboBoxEllipsoid->setCurrentIndex(projection.ellipsoid);
    ComboBoxEllipsoidChange();
    const int system = ui_->ComboBoxSystem->findText(frProjektion::SystemName(projection));
    ui_->ComboBoxSystem->setCurrentIndex(std::max(0, system));
    const auto show = [](QLineEdit* edit, double value) {
        edit->setText(Numbers::formatGeneral(value).replace(u'.', u','));
    };
    show(ui_->Edita, projection.axis);
    show(ui_->EditfInv, projection.inverseFlattening);
    ui_->EditLong0->setText(projection.meridian);
    show(ui_->EditK0, projection.scale);
    show(ui_->EditFN, projection.falseNorthing);
    show(ui_->EditFE, projection.falseEasting);
    loading_ = false;
    UpdateControls();
}

void TFrameProjektion::UpdateControls() {
    if (loading_)
        return;
    loading_ = true;
    faults_.clear();
    constexpr double any = 1e300, above = 1e-300; // an axis or a scale of 0 cannot be reckoned with
    const auto show = [](QLineEdit* edit, double value) {
        edit->setText(Numbers::formatGeneral(value).replace(u'.', u','));
    };
    TProjektion p = projection_;
    p.ellipsoid = quint8(std::max(0, ui_->ComboBoxEllipsoid->currentIndex()));
    const bool own = p.ellipsoid == TProjektion::Own;
    const int system = own ? -1 : ui_->ComboBoxSystem->currentData().toInt();
    ui_->ComboBoxSystem->setVisible(!own);
    if (own) {
        faults_.number(*ui_->Edita, above, any, p.axis);
        faults_.number(*ui_->EditfInv, 0, any, p.inverseFlattening);
    } else {
        p = frProjektion::OnEllipsoid(p);
        show(ui_->Edita, p.axis);
        show(ui_->EditfInv, p.inverseFlattening);
    }
    if (system < 0) {
        faults_.number(*ui_->EditK0, above, any, p.scale);
        faults_.number(*ui_->EditFN, -any, any, p.falseNorthing);
        faults_.number(*ui_->EditFE, -any, any, p.falseEasting);
        const QString meridian = ui_->EditLong0->text().trimmed();
        if (faults_.require(*ui_->EditLong0, meridian.size() <= 16 && RivMath::ParseDms(meridian).has_value(),
                            QStringLiteral("Ska vara grader, minuter och sekunder: 154829.8")))
            p.meridian = meridian;
    } else {
        const System& chosen = frProjektion::Systems()[std::size_t(system)];
        p.meridian = QString::fromUtf16(chosen.meridian);
        p.scale = chosen.scale;
        p.falseNorthing = chosen.falseNorthing;
        p.falseEasting = chosen.falseEasting;
        ui_->EditLong0->setText(p.meridian);
        show(ui_->EditK0, p.scale);
        show(ui_->EditFN, p.falseNorthing);
        show(ui_->EditFE, p.falseEasting);
    }
    for (QLineEdit* edit : {ui_->Edita, ui_->EditfInv})
        edit->setEnabled(own);
    for (QLineEdit* edit : {ui_->EditLong0, ui_->EditK0, ui_->EditFN, ui_->EditFE})
        edit->setEnabled(system < 0);
    projection_ = p;
    ui_->CheckBoxTransKarta->setEnabled(!RivMath::SameProjection(p, RivData::map().projection));
    loading_ = false;
    if (changed)
        changed();
}
