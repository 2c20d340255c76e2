#include "plan/stands/runs/Berek.h"

#include "common/Analyses.h"
#include "common/Provenance.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/Calculation.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/Chart.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/TableGrid.h"
#include "ui_FormBerek.h"

#include <QHeaderView>

#include <map>

namespace {

class TFormBerek : public QDialog {
public:
    explicit TFormBerek(TDataModule1& plan);
    ~TFormBerek() override;

private:
    void run();
    void showResult();
    void showCharts(const Analysis& analysis);
    void showChecks(const std::vector<CheckedStand>& stands);
    void showWater();
    void updateControls();
    void done(int result) override;

    TDataModule1& plan_;
    Ui::FormBerek ui_;
    FormBinder* binder_;
    Table result_{Resultat::definition()}, messages_{Omnumrering::definition()};
    bool calculated_ = false; // by this window
};

TFormBerek::TFormBerek(TDataModule1& plan) : plan_(plan) {
    ui_.setupUi(this);
    binder_ = new FormBinder(this);
    binder_->setTable(QStringLiteral("FAST"), &plan.TableFAST);

    const bool filtered = plan.TableAVD.isFiltered();
    ui_.RadioGroupIntervall->setEnabled(filtered);
    (filtered ? ui_.rbUrval : ui_.rbAlla)->setChecked(true);
    for (const Analysis& analysis : analyses())
        ui_.ComboBox2->addItem(QString::fromUtf8(analysis.name), analysis.type);
    ui_.ComboBox2->setCurrentIndex(1);

    result_.addCalculatedField(QStringLiteral("Label1o2"), FieldType::String, QStringLiteral("Benämning"), 0,
                               [](QByteArrayView record) { return labelOf(rowOf<Resultat>(record)); });
    result_.addCalculatedField(QStringLiteral("Grupp"), FieldType::String, QStringLiteral("Trädslag"), 0,
                               [species = TradslagLista(plan)](QByteArrayView record) -> QVariant {
                                   const Resultat& row = rowOf<Resultat>(record);
                                   if (!isGrouped(row.TYPE))
                                       return {};
                                   return row.GROUP == 0    ? QStringLiteral("Alla")
                                          : row.GROUP == 50 ? QStringLiteral("Skikt")
                                                            : KodTextFranObjekt(row.GROUP, species);
                               });
    result_.addCalculatedField(QStringLiteral("Analys"), FieldType::String, QStringLiteral("Analys"), 0,
                               [](QByteArrayView record) -> QVariant {
                                   const int type = rowOf<Resultat>(record).TYPE;
                                   const Analysis* analysis = analysisOf(type);
                                   return analysis ? QString::fromUtf8(analysis->name) : QString::number(type);
                               });
    static const QStringList whole{QStringLiteral("NUMBEROFSTAND"), QStringLiteral("VOLUMEM3"),
                                   QStringLiteral("VOLUMEHA"),      QStringLiteral("CUTM3"),
                                   QStringLiteral("THINM3"),        QStringLiteral("CLEARCUTM3"),
                                   QStringLiteral("REGENM3"),       QStringLiteral("LAYERM3"),
                                   QStringLiteral("NETTOT"),        QStringLiteral("STEM")};
    for (const auto& field : result_.fields())
        if (field->type() == FieldType::Float)
            field->setDisplayFormat(whole.contains(field->name()) ? QStringLiteral(",0") : QStringLiteral(",0.0"));
    result_.field(u"Label1o2").setDisplayWidth(26);
    result_.field(u"LABEL2").setDisplayLabel(QStringLiteral("Åldersklass"));
    ui_.DBGridResultat->setTable(&result_);
    const struct {
        const char *column, *title;
    } titles[] = {
        {"SKIFTE1", "SKIFTE"}, {"AVDNR1", "AVDNR"}, {"AVDEL1", "AVDDEL"}, {"AVDSKIKT1", "AVDSKIKT"}, {"KOD1", "KOD"}};
    QStringList columns;
    for (const auto& [column, title] : titles) {
        columns << QString::fromLatin1(column);
        messages_.field(columns.last()).setDisplayLabel(plan.TableAVD.field(QString::fromLatin1(title)).displayLabel());
    }
    messages_.field(u"NOTERING").setDisplayLabel(QStringLiteral("Meddelande"));
    ui_.DBGridFellog->setColumns(columns << QStringLiteral("NOTERING"));
    ui_.DBGridFellog->setTable(&messages_);
    ui_.DBGridFellog->horizontalHeader()->setStretchLastSection(true);

    for (QWidget* guest : std::initializer_list<QWidget*>{ui_.LabelResultaturval, ui_.ComboBox2}) {
        QSizePolicy policy = guest->sizePolicy();
        policy.setRetainSizeWhenHidden(true); // the tabs below it stay where they are
        guest->setSizePolicy(policy);
    }
    for (int page = 1; page < ui_.PageControl1->count(); ++page) // the first tells of the last calculation
        ui_.PageControl1->setTabEnabled(page, false);
    connect(ui_.ButtonBerakna, &QPushButton::clicked, this, [this] { run(); });
    connect(ui_.ButtonOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_.ButtonAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui_.ComboBox2, &QComboBox::currentIndexChanged, this, [this] { showResult(); });
    connect(ui_.PageControl1, &QTabWidget::currentChanged, this, [this] { updateControls(); });
    updateControls();
    resize(860, 560);
    RestoreFormPos(this);
}

TFormBerek::~TFormBerek() {
    ui_.DBGridResultat->setTable(nullptr);
    ui_.DBGridFellog->setTable(nullptr);
}

void TFormBerek::updateControls() {
    const QWidget* page = ui_.PageControl1->currentWidget();
    const bool results = page == ui_.TabSheetResultat || page == ui_.TabSheetArealer;
    ui_.LabelResultaturval->setVisible(results);
    ui_.ComboBox2->setVisible(results);
    const bool ok = calculated_ && plan_.TableFAST.row<Fast>().CALCOK;
    ui_.ButtonOk->setEnabled(ok);
    ui_.ButtonBerakna->setEnabled(!ok);
    (ok ? ui_.ButtonOk : ui_.ButtonBerakna)->setDefault(true);
}

void TFormBerek::run() {
    const bool selection = ui_.rbUrval->isChecked() && plan_.TableAVD.isFiltered();
    if (selection && selectionHasEmptied(plan_))
        return;
    CalculationOutcome outcome;
    result_.close();
    messages_.close();
    try {
        binder_->store();
        if (!selection && plan_.TableAVD.isFiltered())
            plan_.TableAVD.setFiltered(false);
        const WaitCursor hourglass;
        LongRun progress(QStringLiteral("Beräkning"));
        outcome = BeraknaFastighet(plan_, selection, progress);
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Fastigheten kunde inte beräknas. Registren är som förut.\n") + error.text());
        return;
    }
    if (TFormMdiFplAvd* window = AktuelltAvdFonster()) {
        window->SetNyAvd();
        window->VisaStatusrad();
    }
    if (TMainForm* main = MainForm())
        main->UppdateraFilterKnapp();
    if (!outcome.complete) {
        reject();
        return;
    }
    calculated_ = true;
    ui_.GroupBoxVal->setEnabled(false);
    ui_.RadioGroupIntervall->setEnabled(false);
    for (int page = 1; page < ui_.PageControl1->count(); ++page)
        ui_.PageControl1->setTabEnabled(page, true);
    result_.open(FastighetsFil(QStringLiteral("RESULTAT.btr"), plan_.project()), RegisterMode::ReadOnly);
    messages_.open(FastighetsFil(QStringLiteral("FELLOG.btr"), plan_.project()), RegisterMode::ReadOnly);
    ui_.LabelUrsprung->setText(Provenance::ofCalculation(FastighetsFil({}, plan_.project())).text());
    showResult();
    showWater();
    showChecks(outcome.stands);
    updateControls();
}

void TFormBerek::showWater() {
    constexpr int landUse = 0, water = 4;
    RegisterWalk walk(result_);
    ui_.LabelVattenareal->setText(walk.find({landUse, water}) ? Numbers::formatFixedSv(walk.row<Resultat>().AREALHA, 1)
                                                              : QString());
}

void TFormBerek::showResult() {
    if (!result_.isOpen())
        return;
    const Analysis& analysis = analyses()[size_t(ui_.ComboBox2->currentIndex())];
    // Classes without a stand, of which there are many by species, say nothing.
    result_.setFilter([type = analysis.type](QByteArrayView record) {
        const Resultat& row = rowOf<Resultat>(record);
        return (type < 0 || row.TYPE == type) && (row.AREALHA > 0 || row.VOLUMEM3 > 0 || row.NUMBEROFSTAND > 0);
    });
    result_.setFiltered(true);
    ui_.DBGridResultat->setColumns(analysis.columns);
    showCharts(analysis);
}

void TFormBerek::showCharts(const Analysis& analysis) {
    ChartData areas, volumes;
    const bool ages = analysis.type == 1; // stand side by side, as everybody draws them
    const auto kind = ages ? ChartSeries::Kind::Bars : ChartSeries::Kind::HorizontalBars;
    ChartSeries hectares{.title = QStringLiteral("ha"), .kind = kind, .color = QColor(0x6a, 0x9a, 0x4f)},
        cubicMetres{.title = QStringLiteral("m3sk"), .kind = kind, .color = QColor(0x8a, 0x6b, 0x45)};
    if (ages)
        areas.bottomTitle = volumes.bottomTitle = QStringLiteral("Ålder upp till");
    for (RegisterWalk walk(result_, RegisterWalk::Shown); walk.next();) {
        const Resultat& row = walk.row<Resultat>();
        if (analysis.type < 0 ? row.TYPE != 0 : isGrouped(row.TYPE) && row.GROUP != 0)
            continue;
        areas.categories << labelOf(row);
        hectares.values.push_back(std::round(row.AREALHA * 10) / 10);
        cubicMetres.values.push_back(std::round(row.VOLUMEM3));
    }
    volumes.categories = areas.categories;
    const QString title = analysis.type < 0 ? QStringLiteral("Ägoslag") : QString::fromUtf8(analysis.name);
    areas.title = title + QStringLiteral(", ha");
    volumes.title = title + QStringLiteral(", m3sk");
    volumes.decimals = 0;
    areas.legend = volumes.legend = false;
    areas.valueLabels = volumes.valueLabels = true;
    const bool anyVolume =
        std::any_of(cubicMetres.values.begin(), cubicMetres.values.end(), [](double v) { return v > 0; });
    areas.series = {hectares};
    volumes.series = {cubicMetres};
    ui_.DBChartArealer->setData(areas);
    ui_.DBChartVolymer->setData(volumes);
    ui_.DBChartVolymer->setVisible(anyVolume);
}

// A point for each stand, coloured by its species, with what the site index gives as grey points behind.
void TFormBerek::showChecks(const std::vector<CheckedStand>& stands) {
    const Choices species = TradslagLista(plan_);
    static const QColor colours[] = {"#2e7d32", "#c0392b", "#e6a817", "#2471a3", "#8e44ad", "#795548", "#16a085"};
    std::map<int, QColor> colourOf; // the same in all charts
    for (const CheckedStand& stand : stands)
        colourOf.try_emplace(stand.species, colours[colourOf.size() % std::size(colours)]);
    const auto chart = [&](const QString& title, const QString& unit, auto given, auto normal) {
        ChartData data{.title = title, .bottomTitle = QStringLiteral("Ålder"), .leftTitle = unit, .decimals = 0};
        ChartSeries expected{
            .title = QStringLiteral("Beräknat"), .kind = ChartSeries::Kind::Points, .color = QColor(0xb0, 0xb0, 0xb0)};
        std::map<int, ChartSeries> bySpecies;
        for (const CheckedStand& stand : stands) {
            if (const double value = normal(stand); value > 0) {
                expected.x.push_back(stand.age);
                expected.values.push_back(value);
            }
            if (const double value = given(stand); value > 0) {
                ChartSeries& series = bySpecies[stand.species];
                series.x.push_back(stand.age);
                series.values.push_back(value);
            }
        }
        if (!expected.values.empty())
            data.series.push_back(expected);
        for (auto& [code, series] : bySpecies) {
            series.title = code ? KodTextFranObjekt(code, species) : QStringLiteral("Utan trädslag");
            series.kind = ChartSeries::Kind::Points;
            series.color = colourOf[code];
            data.series.push_back(series);
        }
        return data;
    };
    using Stand = const CheckedStand&;
    ui_.GraphVolym->setData(chart(
        QStringLiteral("Volymkontroll"), QStringLiteral("m3sk/ha"), [](Stand s) { return s.volume; },
        [](Stand s) { return s.normalVolume; }));
    ui_.GraphDiameter->setData(chart(
        QStringLiteral("Diameterkontroll"), QStringLiteral("cm"), [](Stand s) { return s.diameter; },
        [](Stand s) { return s.normalDiameter; }));
    ui_.GraphGallring->setData(chart(
        QStringLiteral("Gallringsbehov"), QStringLiteral("m3sk"), [](Stand s) { return s.thinning; },
        [](Stand) { return 0.0; }));

    const int tolerance = plan_.TableFAST.row<Fast>().SETVOLGRENS;
    int outside = 0;
    double volume = 0;
    for (Stand stand : stands)
        if (stand.volume > 0 && std::abs(stand.volume - stand.normalVolume) > stand.normalVolume * tolerance / 100) {
            ++outside;
            volume += stand.wholeVolume;
        }
    ui_.LabelVolymTolerans->setText(
        tolerance > 0 ? QStringLiteral("%1 av %2 bestånd, med %3 m3sk, avviker mer än %4 % från den beräknade volymen.")
                            .arg(outside)
                            .arg(stands.size())
                            .arg(Numbers::formatMask(QStringLiteral(",0"), volume))
                            .arg(tolerance)
                      : QString());
}

void TFormBerek::done(int result) {
    if (plan_.TableFAST.isEditing())
        plan_.TableFAST.cancel(); // choices for a run that never came
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

void VisaBerakning() {
    TFormBerek(DataModule1()).exec();
}
