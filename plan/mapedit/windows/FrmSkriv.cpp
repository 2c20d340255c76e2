#include "plan/mapedit/windows/FrmSkriv.h"

#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"

#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>

namespace {

class TFormSkriv : public QDialog {
public:
    using Show = std::function<bool(const TypedTransform&)>;
    TFormSkriv(const TypedTransform& values, int parts, const Show& show);
    const TypedTransform& values() const { return values_; }

private:
    QFormLayout* group(const QString& name, const QString& title, bool wanted);
    QLineEdit* field(QFormLayout* rows, const QString& name, const QString& label, double value, int decimals);
    void showMove();
    void read();
    static double unit() { return inKm ? RivData::UnitGround() / 1000 : RivData::UnitMm(); }

    static inline bool inKm = true; // as it was chosen last
    TypedTransform values_;
    const Show& show_;
    const bool oneFactor_;
    QLineEdit *east_, *south_, *degrees_, *scaleX_, *scaleY_;
    QRadioButton *km_, *mm_;
    QPushButton* ok_;
    bool filling_ = true;
};

QFormLayout* TFormSkriv::group(const QString& name, const QString& title, bool wanted) {
    auto* box = new QGroupBox(title, this);
    box->setObjectName(name);
    box->setVisible(wanted);
    layout()->addWidget(box);
    return new QFormLayout(box);
}

QLineEdit* TFormSkriv::field(QFormLayout* rows, const QString& name, const QString& label, double value, int decimals) {
    auto* edit = new QLineEdit(Numbers::formatFixedSv(value, decimals), this);
    edit->setObjectName(name);
    rows->addRow(label, edit);
    connect(edit, &QLineEdit::textChanged, this, &TFormSkriv::read);
    return edit;
}

TFormSkriv::TFormSkriv(const TypedTransform& values, int parts, const Show& show)
    : QDialog(QApplication::activeWindow()), values_(values), show_(show),
      oneFactor_((parts & TypedTransform::ScaleBoth) != TypedTransform::ScaleBoth) {
    setObjectName(QStringLiteral("FormSkriv"));
    setWindowTitle(QStringLiteral("Skriv"));
    new QVBoxLayout(this);
    QFormLayout* move = group(QStringLiteral("GroupBoxFlytta"), QStringLiteral("Flytta"), parts & TypedTransform::Move);
    east_ = field(move, QStringLiteral("EditFlyttVO"), QStringLiteral("&V-Ö"), 0, 3);
    south_ = field(move, QStringLiteral("EditFlyttNS"), QStringLiteral("&N-S"), 0, 3);
    km_ = new QRadioButton(QStringLiteral("&Km"), this);
    mm_ = new QRadioButton(QStringLiteral("&mm"), this);
    (inKm ? km_ : mm_)->setChecked(true);
    auto* units = new QHBoxLayout;
    units->addWidget(km_);
    units->addWidget(mm_);
    move->addRow(QStringLiteral("Uttryckt i"), units);
    connect(km_, &QRadioButton::toggled, this, [this](bool km) {
        inKm = km;
        showMove();
    });
    QFormLayout* turn = group(QStringLiteral("GroupBoxVrida"), QStringLiteral("Vrida"), parts & TypedTransform::Rotate);
    degrees_ = field(turn, QStringLiteral("EditGrader"), QStringLiteral("&Grader"), values.degrees, 1);
    QFormLayout* scale = group(QStringLiteral("GroupBoxSkala"), QStringLiteral("Skala"), parts & TypedTransform::Scale);
    scaleX_ = field(scale, QStringLiteral("EditSkalaVO"),
                    oneFactor_ ? QStringLiteral("&Skala") : QStringLiteral("V-&Ö"), values.scaleX, 3);
    scaleY_ = field(scale, QStringLiteral("EditSkalaNS"), QStringLiteral("N-&S"), values.scaleY, 3);
    scale->setRowVisible(scaleY_, !oneFactor_);
    auto* buttons = new QDialogButtonBox(this);
    ok_ = buttons->addButton(QStringLiteral("Ok"), QDialogButtonBox::AcceptRole);
    ok_->setObjectName(QStringLiteral("ButtonOk"));
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole)
        ->setObjectName(QStringLiteral("ButtonAvbryt"));
    layout()->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    showMove();
    ok_->setEnabled(show_(values_));
    adjustSize();
    const QRect screen = this->screen()->availableGeometry(); // beside what is seen of the map
    this->move(screen.left(), screen.center().y() - height() / 2);
}

void TFormSkriv::showMove() {
    filling_ = true;
    east_->setText(Numbers::formatFixedSv(values_.move.x * unit(), 3));
    south_->setText(Numbers::formatFixedSv(values_.move.y * unit(), 3));
    filling_ = false;
}

void TFormSkriv::read() {
    if (filling_)
        return;
    const auto number = [](const QLineEdit* edit, double otherwise) {
        return Numbers::parseOr(edit->text(), otherwise);
    };
    // The offsets are whole units: a field that still shows them, rounded, must not change them.
    const auto offset = [&](const QLineEdit* edit, qint32 now) {
        return edit->text() == Numbers::formatFixedSv(now * unit(), 3) ? now
                                                                       : RivMath::RoundCoord(number(edit, 0) / unit());
    };
    values_.move = {offset(east_, values_.move.x), offset(south_, values_.move.y)};
    values_.degrees = number(degrees_, 0);
    values_.scaleX = number(scaleX_, 1);
    values_.scaleY = oneFactor_ ? values_.scaleX : number(scaleY_, 1);
    ok_->setEnabled(values_.scaleX > 0 && values_.scaleY > 0 && show_(values_));
}

} // namespace

bool FrmSkriv::EditTransform(TypedTransform& values, int parts,
                             const std::function<bool(const TypedTransform&)>& show) {
    TFormSkriv form(values, parts, show);
    if (form.exec() != QDialog::Accepted)
        return false;
    values = form.values();
    return true;
}
