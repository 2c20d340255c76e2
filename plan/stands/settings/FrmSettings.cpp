#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "ui_FrmSettings.h"

#include <QFontDialog>
#include <QRadioButton>

namespace {

class TfrmSettings : public QDialog {
public:
    TfrmSettings() {
        ui_.setupUi(this);
        const StandSettings& s = standSettings();
        for (const auto& [box, value] : boxes())
            box->setChecked(s.*value);
        for (QRadioButton* unit : {ui_.rbM3sk, ui_.rbM3fub})
            unit->setChecked(unit->text().compare(s.atgardsvolymenhet, Qt::CaseInsensitive) == 0);
        connect(ui_.cbStandardtexter, &QCheckBox::toggled, this, [this] { showFont(); });
        for (QPushButton* button : {ui_.Label1, ui_.Label2})
            connect(button, &QPushButton::clicked, this, [this] { chooseFont(); });
        showFont();
        connect(ui_.buttonBox, &QDialogButtonBox::accepted, this, [this] { store(); });
        connect(ui_.buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }

private:
    std::vector<std::pair<QCheckBox*, bool StandSettings::*>> boxes() {
        return {{ui_.cbVisaDGS, &StandSettings::visaDGS},
                {ui_.cbVisaBKoder, &StandSettings::visaBKoder},
                {ui_.cbRimlighetskontroll, &StandSettings::rimlighetskontroll},
                {ui_.cbVisaNumeriskaKoder, &StandSettings::visaNumeriskaKoder},
                {ui_.cbAutoresize, &StandSettings::autoresize},
                {ui_.cbAnvH5, &StandSettings::anvH5Slask},
                {ui_.cbStegaBestandsnummer, &StandSettings::stegaViaBestandsnummer},
                {ui_.cbStandardtexter, &StandSettings::typsnittAnvand}};
    }
    void showFont() {
        const StandSettings& s = standSettings();
        ui_.Label1->setText(QStringLiteral("%1, %2").arg(s.typsnitt).arg(s.typsnittStorlek));
        ui_.Label1->setFont(QFont(s.typsnitt, s.typsnittStorlek));
        for (QPushButton* button : {ui_.Label1, ui_.Label2})
            button->setEnabled(ui_.cbStandardtexter->isChecked());
    }
    void chooseFont() {
        StandSettings& s = standSettings();
        bool chosen = false;
        const QFont font =
            QFontDialog::getFont(&chosen, QFont(s.typsnitt, s.typsnittStorlek), this,
                                 QStringLiteral("Standardtypsnitt för noteringar"), QFontDialog::ScalableFonts);
        if (!chosen)
            return;
        s.typsnitt = font.family();
        s.typsnittStorlek = font.pointSize();
        showFont();
    }
    void store() {
        StandSettings& s = standSettings();
        for (const auto& [box, value] : boxes())
            s.*value = box->isChecked();
        for (const QRadioButton* unit : {ui_.rbM3sk, ui_.rbM3fub})
            if (unit->isChecked())
                s.atgardsvolymenhet = unit->text();
        SparaInstallningar(); // first: the calculation reads there by which unit measures are priced
        if (TFormMdiFplAvd* window = AktuelltAvdFonster())
            window->propertyChanged();
        ByggAvdNrListaAktivt();
        accept();
    }
    Ui::frmSettings ui_;
};

} // namespace

bool VisaInstallningar() {
    return TfrmSettings().exec() == QDialog::Accepted;
}
