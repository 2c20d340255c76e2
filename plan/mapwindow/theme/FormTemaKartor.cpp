// The dialog "Ägoslags- och åtgärds-kartor".
#include "common/records/Fast.h"
#include "plan/mapwindow/theme/FrmTemaK.h"
#include "plan/stands/catalogue/FieldCatalogue.h"
#include "platform/base/Settings.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

namespace {

const QString settings = Settings::root + QStringLiteral("\\Skapa Temakartor");

class TFormTemaKartor : public QDialog {
public:
    explicit TFormTemaKartor(TDataModule1& plan);
    FrmTemaK::Wanted wanted() const;
    int label() const { return labels_->currentIndex(); }

private:
    void done(int result) override;
    QCheckBox* addChoice(QVBoxLayout* column, const QString& name, const QString& text);

    QButtonGroup* themes_;
    QComboBox* labels_;
    QStringList fields_;
    QCheckBox *legend_, *layers_, *patterns_;
};

TFormTemaKartor::TFormTemaKartor(TDataModule1& plan) {
    setObjectName(QStringLiteral("FormTemaKartor"));
    setWindowTitle(QStringLiteral("Ägoslags- och åtgärds-kartor"));
    auto* column = new QVBoxLayout(this);
    auto* group = new QGroupBox(QStringLiteral("&Karta"));
    group->setObjectName(QStringLiteral("Karta"));
    column->addWidget(group);
    auto* lines = new QVBoxLayout(group);
    themes_ = new QButtonGroup(this);
    const QString stored = Settings::text(settings, QStringLiteral("Temakarta"), QStringLiteral("Ägoslag"));
    for (const char* text : {"Svart-vitt", "Ägoslag", "Åtgärd", "Budget"}) {
        auto* button = new QRadioButton(QString::fromUtf8(text));
        themes_->addButton(button, int(themes_->buttons().size()));
        button->setChecked(button->text() == stored);
        lines->addWidget(button);
    }

    auto* caption = new QLabel(QStringLiteral("&Bestånds formel"));
    labels_ = new QComboBox;
    labels_->setObjectName(QStringLiteral("ComboBoxFormel"));
    labels_->setToolTip(QStringLiteral("Fält vars första fyra tecken skrivs vid beståndets nummer"));
    caption->setBuddy(labels_);
    column->addWidget(caption);
    column->addWidget(labels_);
    QStringList names;
    LasFilterFalt(names, fields_, plan);
    names.prepend({});
    fields_.prepend({});
    labels_->addItems(names);
    labels_->setCurrentIndex(std::clamp(int(plan.TableFAST.row<Fast>().BESTFORMEL), 0, int(names.size()) - 1));

    legend_ = addChoice(column, QStringLiteral("CheckBoxLegender"), QStringLiteral("Visa &legender"));
    layers_ = addChoice(column, QStringLiteral("CheckBoxOFUB"), QStringLiteral("Visa &ÖF/UB"));
    patterns_ = addChoice(column, QStringLiteral("CheckBoxRaster"), QStringLiteral("Visa &extra raster"));

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    QPushButton* go = buttons->addButton(QStringLiteral("&Rita upp"), QDialogButtonBox::AcceptRole);
    go->setObjectName(QStringLiteral("BitBtnOk"));
    go->setDefault(true);
    QPushButton* cancel = buttons->button(QDialogButtonBox::Cancel);
    cancel->setText(QStringLiteral("Avbryt"));
    cancel->setAutoDefault(false);
    go->setFocus();
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    RestoreFormPos(this);
}

// Settings go by what the box says, without its shortcut.
static QString settingOf(const QCheckBox* box) {
    const QString name = box->text().remove(u'&');
    return name == QStringLiteral("Visa ÖF/UB") ? QStringLiteral("Visa ÖF och UB") : name;
}

QCheckBox* TFormTemaKartor::addChoice(QVBoxLayout* column, const QString& name, const QString& text) {
    auto* box = new QCheckBox(text);
    box->setObjectName(name);
    box->setChecked(Settings::boolean(settings, settingOf(box), true));
    column->addWidget(box);
    return box;
}

FrmTemaK::Wanted TFormTemaKartor::wanted() const {
    return {.theme = themes_->checkedId(),
            .legend = legend_->isChecked(),
            .layers = layers_->isChecked(),
            .patterns = patterns_->isChecked(),
            .labelField = fields_.value(labels_->currentIndex())};
}

void TFormTemaKartor::done(int result) {
    if (const QAbstractButton* theme = themes_->checkedButton())
        Settings::setText(settings, QStringLiteral("Temakarta"), theme->text());
    Settings::setText(settings, QStringLiteral("Formel"), labels_->currentText());
    for (const QCheckBox* box : {legend_, layers_, patterns_})
        Settings::setBoolean(settings, settingOf(box), box->isChecked());
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

bool FrmTemaK::ShowThemeMapDialog(TDataModule1& plan) {
    TFormTemaKartor form(plan);
    if (form.exec() != QDialog::Accepted)
        return false;
    const Wanted wanted = form.wanted();
    if (plan.TableFAST.row<Fast>().BESTFORMEL != form.label()) {
        plan.TableFAST.edit();
        plan.TableFAST.editRow<Fast>().BESTFORMEL = qint16(form.label());
        plan.TableFAST.post();
    }
    FillLegendTexts(plan);
    ShowLegend(wanted.legend ? LegendOf(wanted.theme) : QString(), plan);
    CreateThemeMap(wanted, plan);
    return true;
}
