#include "maplib/dialogs/places/FrmTrans.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"

#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QStackedWidget>
#include <QVBoxLayout>

using BlockLib::Transformation;

namespace {

constexpr double km = 1000, any = 1e300;
enum Move { MoveAndTurn, MoveOnly, TurnOnly };
enum Fit { Helmert, Affine, AffineOverFour };

QLabel* label(const QString& text, const char* name = "") {
    auto* made = new QLabel(text);
    made->setObjectName(QLatin1String(name));
    if (text.isEmpty()) // its text comes later
        made->setMinimumWidth(70);
    return made;
}

void heads(QGridLayout& grid) {
    int column = 1;
    for (const QString& name : {QStringLiteral("FRÅN Väst-Öst"), QStringLiteral("Syd-Norr"),
                                QStringLiteral("TILL Väst-Öst"), QStringLiteral("Syd-Norr")})
        grid.addWidget(label(name), 0, column++);
}

// "V0,1200", "O0,0500": how far a point ends up from where it belongs, in mm on the map.
QString error(double value, QChar negative, QChar positive) {
    return (value < 0   ? QString(negative)
            : value > 0 ? QString(positive)
                        : QString()) +
           Numbers::formatFixedSv(std::abs(value), 4);
}

} // namespace

TFormTransformera::TFormTransformera(const Transformation& wanted, bool ofMap) : wanted_(wanted), ofMap_(ofMap) {
    setObjectName(QStringLiteral("TFormTransformera"));
    setWindowTitle(QStringLiteral("Transformera"));
    wanted_.type = std::min(wanted_.type, Transformation::Affine); // a projection has a window of its own

    auto* head = new QHBoxLayout;
    head->addWidget(choices(QStringLiteral("RadioGroupTyp"), QStringLiteral("Typ"),
                            {QStringLiteral("&Flytta / vrida"), QStringLiteral("Affin / Helmert via &koordinater"),
                             QStringLiteral("Affin / Helmert via &parametrar")},
                            types_),
                    1);
    auto* extent = choices(QStringLiteral("RadioGroupUtsnitt"), QStringLiteral("Utsnitt"),
                           {QStringLiteral("P&eka"), QStringLiteral("&Hela delbladet")}, extents_);
    extent->setVisible(ofMap);
    head->addWidget(extent);

    PageControl1 = new QStackedWidget;
    PageControl1->setObjectName(QStringLiteral("PageControl1"));
    for (QWidget* page : {movePage(), pointsPage(), numbersPage()})
        PageControl1->addWidget(page);

    auto* buttons = new QDialogButtonBox;
    BitBtnOk = buttons->addButton(QStringLiteral("Ok"), QDialogButtonBox::AcceptRole);
    BitBtnOk->setObjectName(QStringLiteral("BitBtnOk"));
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole)
        ->setObjectName(QStringLiteral("BitBtnAvbryt"));
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* column = new QVBoxLayout(this);
    column->addLayout(head);
    column->addWidget(PageControl1, 1);
    column->addWidget(buttons);

    types_->button(wanted_.type)->setChecked(true);
    if (wanted_.type != Transformation::Affine)
        (wanted_.type == Transformation::MovedByPoints ? moves_ : fits_)
            ->button(std::clamp(wanted_.mode, 0, 2))
            ->setChecked(true);
    connect(types_, &QButtonGroup::idClicked, this, &TFormTransformera::showValues);
    showValues();
}

QGroupBox* TFormTransformera::choices(const QString& name, const QString& caption, const QStringList& items,
                                      QButtonGroup*& group) {
    auto* box = new QGroupBox(caption);
    box->setObjectName(name);
    auto* column = new QVBoxLayout(box);
    group = new QButtonGroup(box);
    for (int i = 0; i < items.size(); ++i) {
        auto* item = new QRadioButton(items[i]);
        item->setObjectName(name + QString::number(i));
        item->setChecked(i == 0);
        group->addButton(item, i);
        column->addWidget(item);
    }
    connect(group, &QButtonGroup::idClicked, this, &TFormTransformera::UpdateParameters);
    return box;
}

QLineEdit* TFormTransformera::field(const QString& name, double& value, double unit, int decimals) {
    auto* edit = new QLineEdit;
    edit->setObjectName(name);
    connect(edit, &QLineEdit::textChanged, this, &TFormTransformera::UpdateParameters);
    fields_.push_back({edit, &value, unit, decimals});
    return edit;
}

TFormTransformera::Pair TFormTransformera::pair(QGridLayout& grid, const QString& name, int number) {
    const QString start = QStringLiteral("Edit%1%2").arg(name).arg(number);
    PointD &from = wanted_.points.source[std::size_t(number - 1)], &to = wanted_.points.target[std::size_t(number - 1)];
    Pair made{
        {field(start + QStringLiteral("FranVO"), from.x, km, 3), field(start + QStringLiteral("FranSN"), from.y, km, 3),
         field(start + QStringLiteral("TillVO"), to.x, km, 3), field(start + QStringLiteral("TillSN"), to.y, km, 3)},
        new QPushButton(QStringLiteral("Peka")),
        label(QString::number(number))};
    made.point->setObjectName(QStringLiteral("Button%1%2Peka").arg(name).arg(number));
    made.point->setAutoDefault(false);
    connect(made.point, &QPushButton::clicked, this, [this, number] {
        point_ = number;
        accept();
    });
    grid.addWidget(made.number, number, 0);
    for (int i = 0; i < 4; ++i)
        grid.addWidget(made.edits[std::size_t(i)], number, i + 1);
    grid.addWidget(made.point, number, 5);
    return made;
}

QWidget* TFormTransformera::movePage() {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->addWidget(choices(
        QStringLiteral("RadioGroupFlyttVrid"), {},
        {QStringLiteral("&Både flytta och vrida"), QStringLiteral("Endast f&lytta"), QStringLiteral("Endast &vrida")},
        moves_));
    auto* grid = new QGridLayout;
    heads(*grid);
    for (int i = 1; i <= 2; ++i)
        movePairs_.push_back(pair(*grid, QStringLiteral("Flytt"), i));
    column->addLayout(grid);
    column->addStretch();
    return page;
}

QWidget* TFormTransformera::pointsPage() {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->addWidget(choices(
        QStringLiteral("RadioGroupAffin"), {},
        {QStringLiteral("Hel&mert"), QStringLiteral("&Affin"), QStringLiteral("Affin - &överbestämning")}, fits_));
    auto* grid = new QGridLayout;
    heads(*grid);
    grid->addWidget(label(QStringLiteral("Fel")), 0, 6, 1, 2);
    for (int i = 1; i <= 4; ++i) {
        Pair made = pair(*grid, QStringLiteral("Affin"), i);
        made.errorEast = label({});
        made.errorNorth = label({});
        made.errorEast->setObjectName(QStringLiteral("LabelFel%1VO").arg(i));
        made.errorNorth->setObjectName(QStringLiteral("LabelFel%1SN").arg(i));
        grid->addWidget(made.errorEast, i, 6);
        grid->addWidget(made.errorNorth, i, 7);
        pairs_.push_back(made);
    }
    column->addLayout(grid);
    auto* results = new QHBoxLayout;
    LabelSkalaVO = label({}, "LabelSkalaVO");
    LabelSkalaSN = label({}, "LabelSkalaSN");
    LabelMedelfel = label({}, "LabelMedelfel");
    results->addWidget(label(QStringLiteral("Skala:")));
    results->addWidget(LabelSkalaVO);
    results->addWidget(LabelSkalaSN);
    results->addStretch();
    results->addWidget(label(QStringLiteral("Medelfel:")));
    results->addWidget(LabelMedelfel);
    column->addLayout(results);
    column->addStretch();
    return page;
}

QWidget* TFormTransformera::numbersPage() {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    auto* grid = new QGridLayout;
    const QStringList captions{QStringLiteral("VästÖst ="), QStringLiteral("SydNorr =")},
        between{QStringLiteral("+"), QStringLiteral("* VästÖst    +"), QStringLiteral("* SydNorr")};
    for (int row = 0; row < 2; ++row) {
        grid->addWidget(label(captions[row]), row, 0);
        for (int i = 0; i < 3; ++i) {
            grid->addWidget(field(QStringLiteral("Edit%1%2").arg(QChar(u"AB"[row])).arg(i),
                                  wanted_.affinity.p[std::size_t(row * 3 + i)], 1, i == 0 ? 1 : 3),
                            row, 2 * i + 1);
            grid->addWidget(label(between[i]), row, 2 * i + 2);
        }
    }
    column->addLayout(grid);
    column->addStretch();
    return page;
}

bool TFormTransformera::wholeSheet() const {
    return extents_->checkedId() == 1;
}

void TFormTransformera::setWholeSheet(bool whole) {
    extents_->button(whole)->setChecked(true);
}

// Two pages show the same places.
void TFormTransformera::showValues() {
    loading_ = true;
    for (Field& field : fields_) {
        field.shown = Numbers::formatFixedSv(*field.value / field.unit, field.decimals);
        field.edit->setText(field.shown);
    }
    loading_ = false;
    UpdateParameters();
}

void TFormTransformera::UpdateParameters() {
    if (loading_)
        return;
    wanted_.type = Transformation::Type(types_->checkedId());
    wanted_.mode = wanted_.type == Transformation::MovedByPoints    ? moves_->checkedId()
                   : wanted_.type == Transformation::FittedToPoints ? fits_->checkedId()
                                                                    : 0;
    PageControl1->setCurrentIndex(wanted_.type);
    const auto show = [this](const Pair& pair, bool from, bool to) {
        for (std::size_t i = 0; i < 4; ++i)
            pair.edits[i]->setVisible(i < 2 ? from : to);
        pair.number->setVisible(from);
        pair.point->setVisible(from && ofMap_);
    };
    show(movePairs_[0], true, moves_->checkedId() != TurnOnly);
    show(movePairs_[1], moves_->checkedId() != MoveOnly, moves_->checkedId() != MoveOnly);
    for (int i = 0; i < 4; ++i) {
        const bool used = i < 2 || i < fits_->checkedId() + 2;
        show(pairs_[std::size_t(i)], used, used);
    }

    faults_.clear();
    const QWidget* page = PageControl1->currentWidget();
    for (const Field& field : fields_) {
        if (!page->isAncestorOf(field.edit) || field.edit->isHidden())
            continue;
        double read = 0;
        if (faults_.number(*field.edit, -any, any, read) && field.edit->text() != field.shown)
            *field.value = read * field.unit;
    }
    if (wanted_.type == Transformation::MovedByPoints && wanted_.mode == TurnOnly)
        wanted_.points.target[0] = wanted_.points.source[0];
    prepared_.reset();
    if (!faults_.first())
        prepared_ = BlockLib::PrepareTransformation(wanted_, std::as_const(RivData::map()));
    showFit();
    BitBtnOk->setEnabled(prepared_.has_value());
}

void TFormTransformera::showFit() {
    const bool fitted = prepared_ && wanted_.type == Transformation::FittedToPoints,
               over = fitted && wanted_.mode == AffineOverFour;
    const auto scale = [](double value) { return QStringLiteral("1:") + Numbers::formatFixed(value, 0); };
    LabelSkalaVO->setText(fitted ? scale(prepared_->scaleX) : QString());
    LabelSkalaSN->setText(fitted && wanted_.mode != Helmert ? scale(prepared_->scaleY) : QString());
    for (std::size_t i = 0; i < pairs_.size(); ++i) {
        const PointD off = over ? prepared_->residuals.each[i] : PointD();
        pairs_[i].errorEast->setText(over ? error(off.x, u'V', u'O') : QString());
        pairs_[i].errorNorth->setText(over ? error(off.y, u'N', u'S') : QString());
    }
    LabelMedelfel->setText(over ? Numbers::formatFixedSv(prepared_->residuals.mean, 4) : QString());
}

bool FrmTrans::EditAffinity(TTransformPara& affinity) {
    Transformation wanted;
    wanted.type = Transformation::Affine;
    wanted.affinity = affinity;
    TFormTransformera form(wanted, false);
    if (!UbeUtils::ExecForm(form))
        return false;
    affinity = form.prepared()->affinity;
    return true;
}

bool FrmTrans::ChooseTransformation(Choice& choice) {
    TFormTransformera form(choice.wanted, true);
    form.setWholeSheet(choice.wholeSheet);
    if (!UbeUtils::ExecForm(form))
        return false;
    choice.wanted = form.wanted();
    choice.wholeSheet = form.wholeSheet();
    choice.point = form.point();
    choice.points = choice.point == 0 ? 0 : choice.wanted.type == Transformation::MovedByPoints ? 2 : 4;
    return true;
}
