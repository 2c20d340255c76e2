#include "davazazu/Analys.h"

#include "common/Dictionary.h"
#include "common/Project.h"
#include "davazazu/AnalysInst.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"
#include "platform/widgets/WindowHost.h"

#include <QCloseEvent>
#include <QColorDialog>
#include <QMouseEvent>
#include <QRegularExpression>
#include <QShortcut>
#include <numeric>

namespace {

struct Shown {
    const char *field, *label, *format;
};
// Fields without a line here show their names.
constexpr Shown labels[] = {{"ID", "Id", ""},
                            {"YEAR", "År", ""},
                            {"TYPE", "Typ", ""},
                            {"GROUP", "Grupp", ""},
                            {"NR", "Nummer", ""},
                            {"OPTION", "Option", ""},
                            {"LABEL1", "Etikett", ""},
                            {"LABEL2", "Etikett 2", ""},
                            {"AREALHA", "Areal Ha", ",0"},
                            {"AREALPROC", "Areal %", ",0"},
                            {"BONITET", "Bonitet", ",0.0"},
                            {"INCREMENTM3", "Tillväxt", ",0.0"},
                            {"VOLUMEHA", "Volym / Ha", ",0"},
                            {"VOLUMEM3", "Volym", ",0"},
                            {"DIAMETER", "Diameter", ",0.0"},
                            {"HIGHT", "Höjd", ",0.0"},
                            {"BASALAREA", "Grundyta", ",0.0"},
                            {"STEM", "Stammar", ",0"},
                            {"CUTTINGM3HA", "Avverkning m3sk/ha", ""},
                            {"CUTM3", "Avverkning m3sk", ""},
                            {"NETM3HA", "Netto m3/ha", ""},
                            {"NETTOT", "Nettot", ""},
                            {"THINM3", "Gallring m3sk", ""},
                            {"THINHA", "Gallring Ha", ""},
                            {"REGENM3", "Föryngring m3sk", ""},
                            {"REGENHA", "Föryngring Ha", ""},
                            {"CLEARCUTM3", "Slutavverkning m3sk", ""},
                            {"CLEARCUTHA", "Slutavverkning Ha", ""},
                            {"LAYERM3", "Skikt m3sk", ""},
                            {"TOTALT", "Totalt", ""},
                            {"INCREMENTPROC", "Tillväxt %", ""},
                            {"INCREMENTM3HA", "Tillväxt m3sk/ha", ""},
                            {"NUMBEROFSTAND", "Antal bestånd", ""},
                            {"COLOR", "Färg", ""},
                            {"STEMHA", "Stammat/ha", ",0"},
                            {"MEDELAGE", "Medelålder", ",0"},
                            {"OMLOPPSTID", "Omloppstid", ",0"}};

const QStringList columns{"TYPE",     "GROUP",    "LABEL1",     "AREALHA",  "AREALPROC",    "VOLUMEHA",
                          "VOLUMEM3", "Medelbon", "Tillvaxt",   "DIAMETER", "HIGHT",        "BASALAREA",
                          "STEM",     "MEDELAGE", "OMLOPPSTID", "LABEL2",   "NUMBEROFSTAND"};

constexpr int ageClasses = 1; // place in analysisTypes()

// Bars so narrow that their names need several lines; the chart turns the names of still more bars.
bool isCrowded(const QStringList& labels) {
    return labels.size() > 6 && labels.size() <= 12;
}

// A word a line, long compounds in two: "Föryngrings-", "avverkning,", "Inom 5 år".
QString folded(const QString& label) {
    static const QRegularExpression compound(QStringLiteral("(\\w+ings)(\\w{4,})"),
                                             QRegularExpression::UseUnicodePropertiesOption);
    const qsizetype comma = label.indexOf(QStringLiteral(", "));
    const QString name = comma < 0 ? label : label.left(comma + 1), rest = comma < 0 ? QString() : label.mid(comma + 2);
    QString lines = name;
    lines.replace(u' ', u'\n').replace(compound, QStringLiteral("\\1-\n\\2"));
    return rest.isEmpty() ? lines : lines + u'\n' + rest;
}

QString resultsOfPlan() {
    return dictionaryFor(PlanDir()).file(QStringLiteral("RESULTAT"));
}

} // namespace

TForm1::TForm1() : results_(Resultat::definition()) {
    ui_.setupUi(this);
    defineFields();
    ui_.tsDBGrid1->setTable(&results_);
    ui_.tsDBGrid1->setColumns(columns);
    ui_.tsDBGrid1->cellColor = [](const Field& field, QByteArrayView) {
        return field.name() == QLatin1String("TYPE") || field.name() == QLatin1String("GROUP")
                   ? QColor(0xcc, 0xff, 0x99)
                   : QColor();
    };
    ui_.tsDBGrid1->hide();
    ui_.splitter->setStretchFactor(1, 1);
    ui_.ButtonVisa->hide();
    const bool testing = Paths::fileExists(Paths::join(Paths::startFolder(), QStringLiteral("test.gsy")));
    ui_.CheckBoxFilter->setVisible(testing);
    ui_.Panel1->installEventFilter(this);
    for (const auto& field : results_.fields())
        for (QComboBox* list : {ui_.ComboBoxSerie1, ui_.ComboBoxSerie2})
            list->addItem(field->displayLabel(), field->name());
    for (const TAnalysTyp& type : analysisTypes())
        ui_.ComboBoxType->addItem(QString::fromUtf8(type.title));
    ui_.ComboBoxType->setCurrentIndex(ageClasses);

    connect(ui_.ComboBoxType, &QComboBox::activated, this, &TForm1::ComboBoxTypeChange);
    for (QComboBox* list : {ui_.ComboBoxGroup, ui_.ComboBoxSerie1, ui_.ComboBoxSerie2})
        connect(list, &QComboBox::activated, this, &TForm1::ButtonVisaClick);
    for (QCheckBox* box : {ui_.CheckBoxSerie1, ui_.CheckBoxSerie2, ui_.CheckBoxMedel, ui_.CheckBoxFilter})
        connect(box, &QCheckBox::clicked, this, &TForm1::ButtonVisaClick);
    connect(ui_.ButtonVisa, &QPushButton::clicked, this, &TForm1::ButtonVisaClick);
    connect(ui_.EditOmlopp, &QSpinBox::editingFinished, this, &TForm1::ButtonVisaClick);
    connect(ui_.TrackBar3d, &QSlider::valueChanged, this, [this](int value) {
        ui_.DBChart1->setDepth(value);
        ui_.Label3d->setText(QString::number(value));
    });
    ui_.TrackBar3d->installEventFilter(this);
    ui_.DBChart1->setDepth(ui_.TrackBar3d->value());
    connect(ui_.CheckBoxTabell, &QCheckBox::toggled, ui_.tsDBGrid1, &QWidget::setVisible);
    ui_.CheckBoxTabell->setChecked(testing);
    connect(ui_.ButtonSpara, &QPushButton::clicked, this, &TForm1::Button1Click);
    connect(ui_.ButtonAvsluta, &QPushButton::clicked, this, &QWidget::close);
    new QShortcut(Qt::Key_Escape, this, [this] { close(); });
    connect(ui_.DBChart1, &Chart::seriesClicked, this, &TForm1::chooseColour);
    // Whoever comes back from plan sees the property that he has opened there.
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive && results_.path() != resultsOfPlan())
            readProperty();
    });
    resize(1000, 640);
    RestoreFormPos(this);
    readProperty();
}

void TForm1::closeEvent(QCloseEvent* event) {
    SaveFormPos(this);
    event->accept();
}

void TForm1::defineFields() {
    const auto perHectare = [](float Resultat::*sum) {
        return [sum](QByteArrayView record) -> QVariant {
            const Resultat& row = rowOf<Resultat>(record);
            const float area = row.AREALHA, value = row.*sum;
            return area > 0 ? QVariant(double(value) / area) : QVariant();
        };
    };
    for (const auto& field : results_.fields())
        field->setDisplayLabel(field->name());
    for (const Shown& shown : labels) {
        Field& field = results_.field(QString::fromLatin1(shown.field));
        field.setDisplayLabel(QString::fromUtf8(shown.label));
        field.setDisplayFormat(QString::fromLatin1(shown.format));
    }
    const QString one = QStringLiteral(",0.0");
    results_.addCalculatedField("Medelbon", FieldType::Float, "Medelbon", 1, perHectare(&Resultat::BONITET))
        .setDisplayFormat(one);
    results_.addCalculatedField("Tillvaxt", FieldType::Float, "Tillvaxt", 1, perHectare(&Resultat::INCREMENTM3))
        .setDisplayFormat(one);
}

void TForm1::readProperty() {
    results_.close();
    results_.setPath(resultsOfPlan());
    rotations_ = Rotations::read(results_.path());
    provenance_ = Provenance::ofCalculation(Paths::folderOf(results_.path()));
    ComboBoxTypeChange();
}

// ---- choices -------------------------------------------------------------------------------------------------------

QString TForm1::fieldOf(const QComboBox* list) const {
    return list->currentData().toString();
}

void TForm1::chooseField(QComboBox* list, const char* field) {
    list->setCurrentIndex(list->findData(QString::fromLatin1(field)));
}

void TForm1::ComboBoxTypeChange() {
    const TAnalysTyp& type = analysisTypes()[size_t(std::max(ui_.ComboBoxType->currentIndex(), 0))];
    const QStringList groups = groupNames(type.groups, rotations_);
    ui_.ComboBoxGroup->clear();
    ui_.ComboBoxGroup->addItems(groups);
    ui_.ComboBoxGroup->setCurrentIndex(type.group);
    ui_.ComboBoxGroup->setEnabled(!groups.isEmpty());
    proposedFor_ = -1;
    ui_.CheckBoxSerie2->setChecked(type.series2On);
    chooseField(ui_.ComboBoxSerie1, type.series1);
    chooseField(ui_.ComboBoxSerie2, type.series2);
    ButtonVisaClick();
}

void TForm1::ButtonVisaClick() {
    const int chosen = std::max(ui_.ComboBoxType->currentIndex(), 0);
    const TAnalysTyp& type = analysisTypes()[size_t(chosen)];
    const int group = ui_.ComboBoxGroup->currentIndex();
    const bool ages = chosen == ageClasses;
    ui_.LabelOmlopp->setVisible(ages), ui_.EditOmlopp->setVisible(ages);
    if (ages && group >= 0 && std::exchange(proposedFor_, group) != group)
        ui_.EditOmlopp->setValue(rotations_.years[size_t(group)]);

    // The register has the value of land other than forest in that field.
    Field& diameter = results_.field(QStringLiteral("DIAMETER"));
    diameter.setDisplayLabel(type.groups == TAnalysTyp::LandUse ? QStringLiteral("Markvärde kr")
                                                                : QStringLiteral("Diameter"));
    for (QComboBox* list : {ui_.ComboBoxSerie1, ui_.ComboBoxSerie2})
        list->setItemText(list->findData(diameter.name()), diameter.displayLabel());

    results_.close();
    results_.setFilter([&type, group, rotations = rotations_](QByteArrayView record) {
        return belongsTo(type, group, rotations, rowOf<Resultat>(record));
    });
    results_.setFiltered(ui_.CheckBoxFilter->isChecked());
    try {
        if (Paths::fileExists(results_.path()) && *type.title)
            results_.open(RegisterMode::ReadOnly);
    } catch (const RegisterError& error) {
        ShowError(error.text());
    }

    QStringList names, firstNames, secondNames;
    std::vector<double> first, second;
    const Field* name = results_.findField(QString::fromLatin1(type.labels));
    const Field *one = results_.findField(fieldOf(ui_.ComboBoxSerie1)),
                *two = results_.findField(fieldOf(ui_.ComboBoxSerie2));
    if (results_.isOpen() && name && one && two)
        for (RegisterWalk walk(results_, RegisterWalk::Shown); walk.next();) {
            const QByteArray record = walk.record().toByteArray();
            names << name->displayText(record).trimmed();
            firstNames << walk.row<Resultat>().LABEL1.text().trimmed();
            secondNames << walk.row<Resultat>().LABEL2.text().trimmed();
            first.push_back(one->value(record).toDouble());
            second.push_back(two->value(record).toDouble());
        }
    showChart(distinctLabels(names, firstNames, secondNames), first, second, firstNames);
}

void TForm1::showChart(const QStringList& labels, const std::vector<double>& first, const std::vector<double>& second,
                       const QStringList& upperAges) {
    ChartData data;
    data.title = ui_.ComboBoxType->currentText();
    if (ui_.ComboBoxGroup->isEnabled())
        data.title += u'\n' + ui_.ComboBoxGroup->currentText();
    for (const QString& label : labels)
        data.categories << (isCrowded(labels) ? folded(label) : label);
    const QString one = ui_.ComboBoxSerie1->currentText(), two = ui_.ComboBoxSerie2->currentText();
    data.leftTitle = one;
    data.bottomTitle = provenance_.text(); // there also in a saved picture
    shown_.clear();
    const auto add = [&](int number, ChartSeries series) {
        series.color = colours_[size_t(number)];
        data.series.push_back(std::move(series));
        shown_.push_back(number);
    };
    if (ui_.CheckBoxSerie1->isChecked())
        add(0, {.title = one, .values = first});
    if (ui_.CheckBoxSerie2->isChecked()) {
        data.rightTitle = two;
        add(2, {.title = two, .values = second, .rightAxis = true, .width = 0.3});
    }
    if (ui_.CheckBoxMedel->isChecked() && !first.empty()) {
        const double mean = std::accumulate(first.begin(), first.end(), 0.0) / double(first.size());
        add(1, {.title = QStringLiteral("Medel / ") + one,
                .kind = ChartSeries::Kind::Line,
                .values = std::vector<double>(first.size(), mean)});
    }
    if (ui_.ComboBoxType->currentIndex() == ageClasses && fieldOf(ui_.ComboBoxSerie1) == QLatin1String("AREALPROC")) {
        std::vector<double> even = evenDistribution(upperAges, ui_.EditOmlopp->value());
        even.resize(std::min(even.size(), first.size()));
        if (!even.empty())
            add(3, {.title = QStringLiteral("Normalfördelning"), .kind = ChartSeries::Kind::Stairs, .values = even});
    }
    ui_.DBChart1->setData(data);
}

// ---- the chart -----------------------------------------------------------------------------------------------------

void TForm1::chooseColour(int series) {
    if (series < 0 || size_t(series) >= shown_.size())
        return;
    QColor& colour = colours_[size_t(shown_[size_t(series)])];
    if (const QColor chosen = QColorDialog::getColor(colour, this); chosen.isValid()) {
        colour = chosen;
        ButtonVisaClick();
    }
}

void TForm1::Button1Click() {
    const QString group =
        ui_.ComboBoxGroup->isEnabled() ? ui_.ComboBoxGroup->currentText() : ui_.ComboBoxType->currentText();
    QString name = pictureName(group);
    if (!AskString(QStringLiteral("Spara som bitmappfil"), QStringLiteral("Filnamn"), name) || name.trimmed().isEmpty())
        return;
    if (Paths::extensionOf(name).isEmpty())
        name += QStringLiteral(".BMP");
    const QString path = Paths::resolve(name);
    if (ui_.DBChart1->savePicture(path))
        ShowInfo(QStringLiteral("Diagrammet är sparat: ") + path);
    else
        ShowError(QStringLiteral("Diagrammet kan inte sparas: ") + path);
}

bool TForm1::eventFilter(QObject* object, QEvent* event) {
    if (object == ui_.Panel1 && event->type() == QEvent::MouseButtonDblClick) {
        ChooseColumns(*ui_.tsDBGrid1, results_, this);
        return true;
    }
    if (object == ui_.TrackBar3d && event->type() == QEvent::FocusOut)
        ui_.Label3d->setText(QStringLiteral("3D"));
    return QWidget::eventFilter(object, event);
}

int RunAnalys(int argc, char** argv) {
    const QString name = QStringLiteral("GSY Analys");
    Application app(argc, argv, name);
    app.setWindowIcon(icon(QStringLiteral("chart")));
    SingleInstance instance(name);
    if (!instance.first())
        return 0;
    installWindowHost();
    TForm1 form;
    QObject::connect(&instance, &SingleInstance::raised, &form, [&form] {
        form.readProperty();
        bringToFront(&form);
    });
    form.show();
    return app.exec();
}
