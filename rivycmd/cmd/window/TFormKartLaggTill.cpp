#include "rivycmd/cmd/window/TFormKartLaggTill.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "ui_FrmKarLa.h"

#include <QDialogButtonBox>

namespace {

constexpr double any = 1e300;

// At least `decimals`, and more where something would be lost.
void putNumber(QLineEdit* edit, double value, int decimals) {
    const QString text = Numbers::formatFixedSv(value, decimals);
    edit->setText(Numbers::parse(text) == value ? text : Numbers::formatGeneral(value).replace(u'.', u','));
}

} // namespace

TFormKartLaggTill::TFormKartLaggTill(const TSkapaKartaPara& para) : ui_(std::make_unique<Ui::FrmKarLa>()), para_(para) {
    ui_->setupUi(this);
    ui_->FrameProjektion1->SetProjection(para.projection);
    ui_->EditKartMapp->setText(para.name);
    putNumber(ui_->EditRikeNorr, para.extent.north / 1000, 3);
    putNumber(ui_->EditRikeSyd, para.extent.south / 1000, 3);
    putNumber(ui_->EditRikeVast, para.extent.west / 1000, 3);
    putNumber(ui_->EditRikeOst, para.extent.east / 1000, 3);
    putNumber(ui_->EditSkalaTryck, para.printScale, 0);
    putNumber(ui_->EditSkalaInmatning, para.inputScale, 0);
    putNumber(ui_->EditUpplosKart, para.unitMm, 6);
    putNumber(ui_->EditUpplosMark, para.unitGround(), 5);
    putNumber(ui_->EditSkalaPkt, para.pointScale, 2);
    putNumber(ui_->EditSkalaLin, para.lineScale, 2);
    putNumber(ui_->EditSkalaLinBre, para.lineWidthScale, 2);
    putNumber(ui_->EditSkalaYta, para.areaScale, 2);
    ui_->CheckBox32BitarsKoord->setChecked(para.wide);

    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textEdited, this, [this] {
            followResolution();
            UpdateControls();
        });
    connect(ui_->CheckBox32BitarsKoord, &QCheckBox::toggled, this, &TFormKartLaggTill::UpdateControls);
    ui_->FrameProjektion1->changed = [this] { UpdateControls(); };
    connect(ui_->BitBtnOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->BitBtnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui_->HelpBtn, &QPushButton::clicked, this,
            [] { UbeUtils::ShowHelp(QStringLiteral("Rivy"), QStringLiteral("Lagg_till_karta")); });
    UpdateControls();
}

TFormKartLaggTill::~TFormKartLaggTill() = default;

void TFormKartLaggTill::followResolution() {
    const auto number = [](const QLineEdit* edit) { return Numbers::parseOr(edit->text().replace(u',', u'.'), 0); };
    const double scale = number(ui_->EditSkalaTryck);
    if (ui_->EditUpplosMark->hasFocus()) {
        const double onMap = scale > 0 ? number(ui_->EditUpplosMark) / scale * 1000 : 0;
        putNumber(ui_->EditUpplosKart, onMap > 0 ? onMap : 0.001, 6);
    } else if (ui_->EditUpplosKart->hasFocus() || ui_->EditSkalaTryck->hasFocus()) {
        const double ground = number(ui_->EditUpplosKart) * scale / 1000;
        putNumber(ui_->EditUpplosMark, ground > 0 ? ground : 0.001, 5);
    }
}

void TFormKartLaggTill::UpdateControls() {
    faults_.clear();
    TSkapaKartaPara& p = para_;
    p.name = ui_->EditKartMapp->text().trimmed();
    p.wide = ui_->CheckBox32BitarsKoord->isChecked();
    p.projection = ui_->FrameProjektion1->GetProjection();
    faults_.require(*ui_->EditKartMapp, ProjUtil::IsValidFileName(p.name),
                    QStringLiteral("Kan inte vara namn på en karta"));
    const bool exists =
        !p.name.isEmpty() && Paths::folderExists(ProjUtil::MapFolder(ProjUtil::ActiveProject().projectFolder, p.name));
    ui_->LabelMappFinnsRedan->setVisible(exists);
    faults_.require(*ui_->EditKartMapp, !exists, QStringLiteral("Karta eller fil finns redan."));

    const struct {
        QLineEdit* edit;
        double& side;
    } sides[] = {{ui_->EditRikeNorr, p.extent.north},
                 {ui_->EditRikeSyd, p.extent.south},
                 {ui_->EditRikeVast, p.extent.west},
                 {ui_->EditRikeOst, p.extent.east}};
    for (const auto& [edit, side] : sides)
        if (double km = 0; faults_.number(*edit, -any, any, km))
            side = km * 1000;
    faults_.require(*ui_->EditRikeOst, p.extent.west < p.extent.east, QStringLiteral("Öst ska ligga öster om väst"));
    faults_.require(*ui_->EditRikeNorr, p.extent.south < p.extent.north, QStringLiteral("Norr ska ligga norr om syd"));

    constexpr double scales = 999999999;
    faults_.number(*ui_->EditSkalaTryck, 1, scales, p.printScale);
    faults_.number(*ui_->EditSkalaInmatning, 1, scales, p.inputScale);
    faults_.number(*ui_->EditUpplosKart, 1e-7, 1, p.unitMm); // less could not be read back
    faults_.number(*ui_->EditUpplosMark, 1e-14, scales);
    const std::pair<QLineEdit*, double*> factors[]{{ui_->EditSkalaPkt, &p.pointScale},
                                                   {ui_->EditSkalaLin, &p.lineScale},
                                                   {ui_->EditSkalaLinBre, &p.lineWidthScale},
                                                   {ui_->EditSkalaYta, &p.areaScale}};
    for (const auto& [edit, factor] : factors)
        faults_.number(*edit, 0.01, 999, *factor);
    ui_->LabelLinSkalLikaMed->setText(u'=' + Numbers::formatFixedSv(p.lineScale * p.lineWidthScale, 2));

    const auto problem = faults_.first() ? FrmKarLa::Origin::Fits : FrmKarLa::ComputeOrigin(p).problem;
    ui_->LabelKartForLiten->setVisible(problem == FrmKarLa::Origin::TooSmall);
    ui_->LabelForHogUpplosning->setVisible(problem == FrmKarLa::Origin::TooFine);
    ui_->BitBtnOk->setEnabled(!faults_.first() && problem == FrmKarLa::Origin::Fits && ui_->FrameProjektion1->valid());
}

bool FrmKarLa::EditSkapaKartaPara(QString& text) {
    if (text.contains(u'%')) { // the form has numbers, and would write those of a map that is not meant
        messages().info(QStringLiteral("Parametrarna innehåller styrparametrar (%1%) och ändras som text i fältet."));
        return false;
    }
    TSkapaKartaPara para;
    para.extent = {1360000, 6200000, 1365000, 6205000};
    para.projection = RivData::map().projection;
    if (const auto read = ParseSkapaKartaPara(text))
        para = *read;
    else
        para.name = text.section(u';', 0, 0).trimmed();
    TFormKartLaggTill form(para);
    if (!UbeUtils::ExecForm(form))
        return false;
    text = BuildSkapaKartaText(form.para());
    return true;
}
