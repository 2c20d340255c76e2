#include "plan/stands/economy/FplInKo.h"

#include "common/CodeLists.h"
#include "common/StandAreas.h"
#include "common/records/Fast.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/stands/economy/StandEconomy.h"
#include "plan/stands/standwindow/FieldWidths.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/TableGrid.h"
#include "ui_FplInKo.h"

#include <QSignalBlocker>
#include <cmath>

namespace {

enum IncomeColumn { Assortment, Code, SolidVolume, Share, TradeVolume, TradeUnit, Price, Sum };
enum CostColumn { Resource, Performance, Pace, Days, Quantity, QuantityUnit, UnitCost, CostSum };

QString whole(double value) {
    return Numbers::formatMask(QStringLiteral(",0"), value);
}

void prepare(QTableWidget& grid, const QStringList& titles, const QList<int>& widths) {
    grid.setColumnCount(int(titles.size()));
    grid.setHorizontalHeaderLabels(titles);
    for (int column = 0; column < widths.size(); ++column)
        grid.setColumnWidth(column, grid.fontMetrics().horizontalAdvance(u'0') * widths[column] + 12);
    grid.horizontalHeader()->setHighlightSections(false);
    grid.horizontalHeader()->setStretchLastSection(true);
    grid.verticalHeader()->hide();
    grid.verticalHeader()->setDefaultSectionSize(grid.fontMetrics().height() + 8);
    grid.setEditTriggers(QAbstractItemView::AllEditTriggers);
}

// Texts to the left, figures to the right; only what the user sets himself can be written in, and is white.
void put(QTableWidget& grid, int row, int column, const QString& text, bool figure, bool editable = false) {
    QTableWidgetItem* cell = grid.item(row, column);
    if (!cell)
        grid.setItem(row, column, cell = new QTableWidgetItem);
    cell->setText(text);
    cell->setTextAlignment((figure ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    cell->setFlags(editable ? Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable : Qt::ItemIsEnabled);
}

// The last row is in the colours of its meaning: a heading and sums.
void paint(QTableWidget& grid, const QList<int>& editable, bool byHand, int sumColumn) {
    const QPalette colours = grid.palette();
    const int last = grid.rowCount() - 1;
    for (int row = 0; row <= last; ++row)
        for (int column = 0; column < grid.columnCount(); ++column) {
            const bool open = byHand && row < last && editable.contains(column);
            QTableWidgetItem* cell = grid.item(row, column);
            cell->setBackground(row == last && column == 0           ? colours.button()
                                : row == last && column == sumColumn ? colours.toolTipBase()
                                : open                               ? colours.base()
                                                                     : colours.window());
            cell->setFlags(open ? Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable : Qt::ItemIsEnabled);
            QFont font = grid.font();
            font.setBold(row == last);
            cell->setFont(font);
        }
}

} // namespace

TFormInKo::TFormInKo(TFormMdiFplAvd& window)
    : QDialog(&window), window_(window), ui_(std::make_unique<Ui::FormInKo>()) {
    ui_->setupUi(this);
    setFieldWidths(this);
    const TDataModule1& plan = window.plan();
    binder_ = new FormBinder(this);
    binder_->setTable(QStringLiteral("AVD"), &window.stands());
    for (QComboBox* combo : {ui_->DBYTF, ui_->DBLUTN})
        if (const Choices* choices = plan.choicesOf(*binder_->fieldOf(combo)))
            binder_->setChoices(combo, *choices);

    assortments_ = SortimentLista(window.plan());
    std::erase_if(assortments_, [](const Choice& choice) { return choice.text.isEmpty(); });
    QStringList texts;
    for (const Choice& choice : assortments_)
        texts << choice.text;
    prepare(*ui_->Intaktgrid,
            {QStringLiteral("Sortiment"), QStringLiteral("VMF-kod"), QStringLiteral("Volym (m3fub)"),
             QStringLiteral("Proc."), QStringLiteral("Volym (h-mått)"), QStringLiteral("Handelsmått"),
             QStringLiteral("á pris"), QStringLiteral("Summa (kr)")},
            {24, 9, 13, 7, 14, 12, 8, 12});
    ui_->Intaktgrid->setItemDelegateForColumn(Assortment, new ChoiceDelegate(texts, ui_->Intaktgrid));
    prepare(*ui_->Kostnadsgrid,
            {QStringLiteral("Resurs"), QStringLiteral("Prestation"), QStringLiteral("Volym/tid"),
             QStringLiteral("Dagsverken"), QStringLiteral("Volym"), QStringLiteral("Enhet"), QStringLiteral("á pris"),
             QStringLiteral("Summa")},
            {24, 11, 13, 11, 10, 8, 8, 12});

    if (const Table& property = plan.TableFAST; !property.record().isEmpty())
        ui_->CaptionDiameter->setText(
            QStringLiteral("Medeldiameter (%1)").arg(diameterKind(property.row<Fast>().DIAMTYP)));
    fillIncomes();
    fillCosts();
    volumeAtOpening_ = volume_;
    UpdateControls();

    connect(ui_->Intaktgrid, &QTableWidget::itemChanged, this, [this](QTableWidgetItem* cell) { incomeEdited(cell); });
    for (QTableWidget* grid : {ui_->Intaktgrid, ui_->Kostnadsgrid})
        connect(grid, &QTableWidget::itemChanged, this, [this] { typed_ = true; });
    connect(ui_->Utbflagga, &QCheckBox::clicked, this, [this](bool on) { setFlag(u"UTBFLAGGA", on); });
    connect(ui_->Kostflagga, &QCheckBox::clicked, this, [this](bool on) { setFlag(u"KOSTFLAGGA", on); });
    connect(ui_->btnBerakna, &QPushButton::clicked, this, [this] { Berakna(); });
    connect(ui_->btnStang, &QPushButton::clicked, this, &QDialog::reject);
    // Each grid in the share of its rows, so that both sums are in sight.
    auto* column = static_cast<QVBoxLayout*>(layout());
    constexpr int frame = 4; // rows' worth of title, headings and what stands below
    column->setStretchFactor(ui_->GroupBoxIntakter, ui_->Intaktgrid->rowCount() + frame);
    column->setStretchFactor(ui_->GroupBoxKostnader, ui_->Kostnadsgrid->rowCount() + frame);
    resize(880, 740);
    RestoreFormPos(this);
}

TFormInKo::~TFormInKo() = default;

void TFormInKo::fillIncomes() {
    QTableWidget& grid = *ui_->Intaktgrid;
    const QSignalBlocker quiet(&grid);
    incomes_ = assortmentsOf(window_.stand(), window_.plan());
    grid.setRowCount(int(incomes_.size()) + 1);
    int row = 0;
    for (const AssortmentRow& line : incomes_) {
        put(grid, row, Assortment, line.name, false);
        put(grid, row, Code, line.code, false);
        put(grid, row, SolidVolume, QString::number(line.solid), true);
        put(grid, row, Share, {}, true);
        put(grid, row, TradeVolume, whole(double(line.trade)), true);
        put(grid, row, TradeUnit, line.unit, false);
        put(grid, row, Price, whole(double(line.price)), true);
        put(grid, row++, Sum, whole(double(line.sum())), true);
    }
    for (int column = 0; column < grid.columnCount(); ++column)
        put(grid, row, column, column == Assortment ? QStringLiteral("Summa") : QString(), column != Assortment);
    sumIncomes();
}

void TFormInKo::sumIncomes() {
    QTableWidget& grid = *ui_->Intaktgrid;
    const QSignalBlocker quiet(&grid);
    const int last = grid.rowCount() - 1;
    const auto solid = [&grid](int row) { return Numbers::parseIntOr(grid.item(row, SolidVolume)->text(), 0); };
    volume_ = 0;
    qint64 money = 0;
    for (int row = 0; row < last; ++row) {
        volume_ += solid(row);
        money += incomes_[size_t(row)].sum();
    }
    for (int row = 0; row < last; ++row)
        grid.item(row, Share)->setText(Numbers::formatFixedSv(volume_ ? solid(row) * 100.0 / double(volume_) : 0, 1));
    grid.item(last, SolidVolume)->setText(whole(double(volume_)));
    grid.item(last, Sum)->setText(whole(double(money)));
}

void TFormInKo::fillCosts() {
    QTableWidget& grid = *ui_->Kostnadsgrid;
    const QSignalBlocker quiet(&grid);
    costs_ = resourcesOf(window_.stand(), window_.plan());
    grid.setRowCount(int(costs_.size()) + 1);
    double money = 0;
    int row = 0;
    for (const ResourceRow& line : costs_) {
        put(grid, row, Resource, line.name, false);
        put(grid, row, Performance, Numbers::formatFixedSv(line.performance, 1), true);
        put(grid, row, Pace, line.pace, false);
        put(grid, row, Days, Numbers::formatFixedSv(line.days, 1), true);
        put(grid, row, Quantity, whole(line.quantity), true);
        put(grid, row, QuantityUnit, line.unit, false);
        put(grid, row, UnitCost, whole(line.price), true);
        put(grid, row++, CostSum, whole(line.sum()), true);
        money += Numbers::roundHalfAway(line.sum());
    }
    for (int column = 0; column < grid.columnCount(); ++column)
        put(grid, row, column,
            column == Resource  ? QStringLiteral("Summa")
            : column == CostSum ? whole(money)
                                : QString(),
            column != Resource);
}

// A choice that no list has is not taken; a volume that is none counts as 0.
void TFormInKo::incomeEdited(QTableWidgetItem* cell) {
    QTableWidget& grid = *ui_->Intaktgrid;
    const int row = cell->row();
    if (row >= int(incomes_.size()))
        return;
    if (cell->column() == Assortment) {
        const QSignalBlocker quiet(&grid);
        const auto chosen = std::find_if(assortments_.begin(), assortments_.end(), [cell](const Choice& choice) {
            return Text::sameText(choice.text, cell->text());
        });
        const Table& register_ = window_.plan().TableSORTI;
        const QVariant unit = chosen == assortments_.end() ? QVariant()
                                                           : register_.lookup(QStringLiteral("SORTID"), chosen->code,
                                                                              QStringLiteral("SORTENHET"));
        if (!unit.isValid()) {
            cell->setText(incomes_[size_t(row)].name);
            return;
        }
        incomes_[size_t(row)].name = chosen->text;
        grid.item(row, TradeUnit)->setText(CodeLists::KodText(unit.toInt(), CodeLists::assortmentUnits()));
    } else if (const auto volume = Numbers::parse(cell->text()); volume && *volume != std::trunc(*volume)) {
        const QSignalBlocker quiet(&grid);
        ShowError(QStringLiteral("Volymen \"%1\" är inget helt antal m3fub.").arg(cell->text()));
        cell->setText(QString::number(incomes_[size_t(row)].solid));
    }
    sumIncomes();
    UpdateControls();
}

void TFormInKo::UpdateControls() {
    const Avd& stand = window_.stand();
    const QSignalBlocker quiet(ui_->Intaktgrid), quietCosts(ui_->Kostnadsgrid);
    ui_->Utbflagga->setChecked(stand.UTBFLAGGA);
    ui_->Kostflagga->setChecked(stand.KOSTFLAGGA);
    paint(*ui_->Intaktgrid, {Assortment, SolidVolume}, stand.UTBFLAGGA, SolidVolume);
    paint(*ui_->Kostnadsgrid, {Performance}, stand.KOSTFLAGGA, Performance);

    const double area = StandAreas::productive(stand);
    ui_->lblUttag->setText(area > 0 ? Numbers::formatFixedSv(stand.UTGV[0] / area, 0) : QString());
    ui_->lblMedelstam->setText(Numbers::formatFixedSv(stand.MEDELSTAM, 3));
    ui_->lblDiameter->setText(Numbers::formatFixedSv(stand.DIAM / 10.0, 1));
    ui_->ListBoxTradslag->clear();
    for (int row = 0; row < 6; ++row)
        if (stand.TSL[row] > 0)
            ui_->ListBoxTradslag->addItem(QStringLiteral("%1 %2").arg(
                window_.stands().field(QStringLiteral("TSLKOD%1").arg(row + 1)).displayText(),
                whole(stand.TSL[row] * stand.UTGV[0] / 100.0)));

    ui_->lblVolym->setText(whole(double(volumeAtOpening_)));
    const qint64 difference = volume_ - volumeAtOpening_;
    ui_->lblNuvarande->setText((difference > 0 ? QStringLiteral("+") : QString()) + whole(double(difference)));
    ui_->lblNuvarande->setVisible(difference != 0);
    ui_->CaptionNuvarande->setVisible(difference != 0);
}

void TFormInKo::setFlag(const char16_t* field, bool on) {
    window_.stands().edit();
    window_.stands().field(field).setInteger(on);
    window_.stands().post();
    UpdateControls();
}

void TFormInKo::Berakna() {
    Table& stands = window_.stands();
    // Ends an edit in a cell.
    ui_->btnBerakna->setFocus();
    typed_ = false;
    stands.edit();
    Avd& stand = stands.editRow<Avd>();
    if (stand.UTBFLAGGA)
        for (size_t row = 0; row < incomes_.size(); ++row) {
            const AssortmentRow& line = incomes_[row];
            for (const Choice& choice : assortments_)
                if (choice.text == line.name)
                    stand.SORTIMENT[line.species][line.place] = qint16(choice.code.toInt());
            stand.VOLUTBF[line.species][line.place] =
                Numbers::parseIntOr(ui_->Intaktgrid->item(int(row), SolidVolume)->text(), 0);
        }
    if (stand.KOSTFLAGGA)
        for (size_t row = 0; row < costs_.size(); ++row)
            stand.PRESTATION[costs_[row].place] =
                float(SafeStrToFloat(ui_->Kostnadsgrid->item(int(row), Performance)->text()));
    stands.recordTouched();
    window_.RaknaOmAvd();
    fillIncomes();
    fillCosts();
    UpdateControls();
}

void TFormInKo::done(int result) {
    if (QWidget* field = FocusWatch::of(this)->current(); field && !binder_->tryStore(field))
        return;
    ui_->btnStang->setFocus(); // ends an edit in a cell
    typed_ ? Berakna() : window_.RaknaOmAvd();
    SaveFormPos(this);
    QDialog::done(result);
}
