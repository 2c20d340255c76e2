#include "plan/mapedit/windows/FrmYtpun.h"

#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"

#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

namespace {

class TFormYtpunkter : public QDialog {
public:
    explicit TFormYtpunkter(const YtPunkt::Parameters& parameters);
    YtPunkt::Parameters parameters() const;

private:
    QCheckBox* check(QBoxLayout& rows, const QString& name, const QString& text, bool on);
    QButtonGroup* choice(QBoxLayout& rows, const QString& name, const QString& title, const QStringList& items, int on);
    void update();
    static std::optional<double> number(const QLineEdit& edit) {
        constexpr double most = 99999;
        return UbeUtils::StrToFloatRange(edit.text(), 0, most);
    }

    QCheckBox *allAreas_, *done_, *crossings_, *bridges_;
    QButtonGroup *islands_, *lines_;
    QFormLayout* numbers_;
    QLineEdit *code_, *tolerance_;
    QPushButton* ok_;
};

QCheckBox* TFormYtpunkter::check(QBoxLayout& rows, const QString& name, const QString& text, bool on) {
    auto* box = new QCheckBox(text, this);
    box->setObjectName(name);
    box->setChecked(on);
    rows.addWidget(box);
    return box;
}

QButtonGroup* TFormYtpunkter::choice(QBoxLayout& rows, const QString& name, const QString& title,
                                     const QStringList& items, int on) {
    auto* box = new QGroupBox(title, this);
    box->setObjectName(name);
    auto* inside = new QVBoxLayout(box);
    auto* group = new QButtonGroup(box);
    for (int i = 0; i < items.size(); ++i) {
        auto* button = new QRadioButton(items[i], box);
        button->setChecked(i == on);
        group->addButton(button, i);
        inside->addWidget(button);
    }
    connect(group, &QButtonGroup::idToggled, this, &TFormYtpunkter::update);
    rows.addWidget(box);
    return group;
}

TFormYtpunkter::TFormYtpunkter(const YtPunkt::Parameters& parameters) : QDialog(QApplication::activeWindow()) {
    setObjectName(QStringLiteral("FormYtpunkter"));
    setWindowTitle(QStringLiteral("Parametrar för punkt till yta"));
    auto* rows = new QVBoxLayout(this);
    numbers_ = new QFormLayout;
    const auto field = [&](const QString& name, const QString& label, const QString& text) {
        auto* edit = new QLineEdit(text, this);
        edit->setObjectName(name);
        numbers_->addRow(label, edit);
        connect(edit, &QLineEdit::textChanged, this, &TFormYtpunkter::update);
        return edit;
    };
    code_ = field(QStringLiteral("EditYtpPolykod"), QStringLiteral("&Polygonbildande kod"),
                  QString::number(parameters.polygonCode));
    tolerance_ = field(QStringLiteral("EditYtpTole"), QStringLiteral("&Tolerans (mm):"),
                       Numbers::formatFixedSv(parameters.tolerance, 3));
    auto* buttons = new QDialogButtonBox(this);
    ok_ = buttons->addButton(QStringLiteral("Ok"), QDialogButtonBox::AcceptRole);
    ok_->setObjectName(QStringLiteral("BitBtnOk"));
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole)
        ->setObjectName(QStringLiteral("BitBtnAvbryt"));
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    lines_ = choice(*rows, QStringLiteral("RadioGroupYtpTypavLinje"), QStringLiteral("Typ av linjer"),
                    {QStringLiteral("Delade"), QStringLiteral("Koordinat i korsning"), QStringLiteral("Spagetti")},
                    parameters.lines);
    rows->addLayout(numbers_);
    islands_ = choice(*rows, QStringLiteral("RadioGroupYtpOar"), QStringLiteral("Skapa öar automatiskt"),
                      {QStringLiteral("NEJ"), QStringLiteral("JA"), QStringLiteral("JA, med hjälp av punktsymbolerna")},
                      parameters.islands);
    auto* verify = new QGroupBox(QStringLiteral("Verifiering"), this);
    auto* verified = new QVBoxLayout(verify);
    done_ = check(*verified, QStringLiteral("CheckBoxVeriSlut"), QStringLiteral("Vid &klart"), parameters.verifyDone);
    crossings_ = check(*verified, QStringLiteral("CheckBoxVeriVidKors"), QStringLiteral("Vid ko&rsning"),
                       parameters.verifyCrossings);
    rows->addWidget(verify);
    allAreas_ = check(*rows, QStringLiteral("CheckBoxYtpKollAllaYtor"),
                      QStringLiteral("Kolla bland alla &ytor vid koll om finns redan"), parameters.allAreas);
    bridges_ = check(*rows, QStringLiteral("CheckBoxYtpTillatBroar"), QStringLiteral("Tillåt \"&broar\" till öar"),
                     parameters.bridges);
    rows->addWidget(buttons);
    update();
}

void TFormYtpunkter::update() {
    const bool crossed = lines_->checkedId() == int(YtPunkt::Meeting::Anywhere);
    numbers_->setRowVisible(tolerance_, crossed);
    ok_->setEnabled(number(*code_) && (!crossed || number(*tolerance_)));
}

YtPunkt::Parameters TFormYtpunkter::parameters() const {
    return {.allAreas = allAreas_->isChecked(),
            .islands = islands_->checkedId(),
            .verifyDone = done_->isChecked(),
            .verifyCrossings = crossings_->isChecked(),
            .polygonCode = int(number(*code_).value_or(1)),
            .lines = lines_->checkedId(),
            .tolerance = number(*tolerance_).value_or(0.1),
            .bridges = bridges_->isChecked()};
}

} // namespace

void FrmYtpun::EditParameters(YtPunkt::Parameters& parameters) {
    TFormYtpunkter form(parameters);
    if (form.exec() == QDialog::Accepted)
        parameters = form.parameters();
}
