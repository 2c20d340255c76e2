#include "common/records/Fast.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/runs/OtherWindows.h"
#include "plan/stands/runs/Projection.h"
#include "platform/base/Dates.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"

#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QSpinBox>

namespace {

class TFormAjour : public QDialog {
public:
    explicit TFormAjour(TDataModule1& plan) : plan_(plan), year_(plan.project().year.toInt()) {
        const Fast& property = plan.TableFAST.row<Fast>();
        setObjectName(QStringLiteral("FormAjour"));
        setWindowTitle(QStringLiteral("Framskrivning"));
        auto* column = new QVBoxLayout(this);
        column->setSpacing(10);
        const auto label = [](const char* name, const QString& text) {
            auto* made = new QLabel(text);
            made->setObjectName(QString::fromLatin1(name));
            return made;
        };
        auto* title = label("DBText1", property.FASTIGHETSBETECKNIN.text().trimmed());
        QFont bold = font();
        bold.setBold(true);
        title->setFont(bold);
        column->addWidget(title);
        column->addWidget(label("Labelframskriv", QStringLiteral("Fastigheten är framskriven till  ") +
                                                      Dates::isoDate(FramskrivenTill(plan, 0))));
        auto* choices = new QFormLayout;
        column->addLayout(choices);
        EditAntyear = new QSpinBox;
        EditAntyear->setObjectName(QStringLiteral("EditAntyear"));
        EditAntyear->setRange(1, 10);
        choices->addRow(QStringLiteral("&Antal år som ska skrivas fram"), EditAntyear);
        EditTodate = label("EditTodate", {});
        choices->addRow(QStringLiteral("Skriv fram till "), EditTodate);
        CheckBoxprior = new QCheckBox(QStringLiteral("&Uppdatera åtgärdstidpunkt"));
        CheckBoxprior->setObjectName(QStringLiteral("CheckBoxprior"));
        CheckBoxprior->setToolTip(QStringLiteral("Åtgärderna flyttas till en närmare period"));
        CheckBoxprior->setVisible(!property.PRIORITET); // measures timed by year always come nearer
        column->addWidget(CheckBoxprior);
        BytAktuelltAr = new QCheckBox(QStringLiteral("&Byt till detta år."));
        BytAktuelltAr->setObjectName(QStringLiteral("BytAktuelltAr"));
        BytAktuelltAr->setChecked(true);
        column->addWidget(BytAktuelltAr);
        if (plan.TableAVD.isFiltered()) {
            auto* warning =
                label("LabelUrval", QStringLiteral("Ett urval är aktivt: bara %1 av %2 bestånd kommer med till det nya "
                                                   "planåret.")
                                        .arg(AntalBestand(plan))
                                        .arg(plan.AvdAntal()));
            warning->setWordWrap(true);
            warning->setStyleSheet(QStringLiteral("color: #a03010"));
            column->addWidget(warning);
        }
        column->addStretch();
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
        column->addWidget(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, [this] { run(); });
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        const auto showDate = [this] {
            EditTodate->setText(Dates::isoDate(FramskrivenTill(plan_, EditAntyear->value())));
        };
        connect(EditAntyear, &QSpinBox::valueChanged, this, showDate);
        showDate();
    }
    int chosenYear() const { return BytAktuelltAr->isChecked() ? year_ + EditAntyear->value() : 0; }

private:
    void run() {
        const int years = EditAntyear->value();
        if (selectionHasEmptied(plan_))
            return;
        if (OppenIAnnatFonster(plan_, QString::number(year_ + years)))
            return;
        if (Paths::fileExists(FastighetsFil(AvdFilnamnForAr(year_ + years), plan_.project())) &&
            !messages().confirm(QStringLiteral("%1 finns redan. Vill du skriva över?").arg(year_ + years))) {
            reject();
            return;
        }
        const WaitCursor hourglass;
        try {
            LongRun progress(windowTitle());
            if (SkrivFramFastighet(plan_, years, CheckBoxprior->isChecked() && CheckBoxprior->isVisibleTo(this),
                                   progress))
                accept();
        } catch (const RegisterError& error) {
            ShowError(QStringLiteral("Fastigheten kunde inte skrivas fram. Registren är som förut.\n") + error.text());
        }
    }

    TDataModule1& plan_;
    int year_;
    QSpinBox* EditAntyear;
    QLabel* EditTodate;
    QCheckBox *CheckBoxprior, *BytAktuelltAr;
};

} // namespace

int VisaFramskrivning() {
    TFormAjour window(DataModule1());
    return window.exec() == QDialog::Accepted ? window.chosenYear() : 0;
}
