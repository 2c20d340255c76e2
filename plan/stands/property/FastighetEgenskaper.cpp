#include "plan/stands/property/FastighetEgenskaper.h"

#include "common/CodeLists.h"
#include "common/Provenance.h"
#include "common/records/Fast.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/notes/RichEdit.h"
#include "plan/stands/property/BerekFlagg.h"
#include "plan/stands/property/PlaceLists.h"
#include "plan/stands/runs/Omnumrering.h"
#include "plan/stands/runs/PriorityChange.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "ui_FormFastighetEgenskaper.h"

#include <QDialog>
#include <QMouseEvent>

namespace {

// All edits are kept in the register's edit state until "Spara"; "Spara EJ" takes them back.
class TFormFastighetEgenskaper : public QDialog {
public:
    explicit TFormFastighetEgenskaper(TDataModule1& plan);
    bool codeRegistersChanged() const { return codesChanged_; }

private:
    void fillChoices();
    void showSettings();
    void showFiles();
    void showLineDeductions();

    void countyChosen();
    void fillMunicipalities();
    void fillParishes();
    void fillPlaces(QComboBox* box, const PlaceLists::Places& places, const char* codeField, const char* nameField);
    void placeChosen(const QComboBox* box, const char* codeField, const char* nameField);

    PropertySettings::AgeClasses ageClasses() const; // as the calculation would take the boxes
    void showAgeClasses();
    int speciesColours() const;
    void showColourChoices();

    void save();
    void set(const char* field, const QVariant& value);
    bool eventFilter(QObject* object, QEvent* event) override;
    void done(int result) override;
    // Escape and the window's cross. "Spara EJ" says itself what it does.
    void reject() override {
        if (entries() == before_ ||
            messages().ask(QStringLiteral("Egenskaperna är ändrade.\n\nVill du stänga fönstret och förlora "
                                          "ändringarna?")) == Answer::Yes)
            QDialog::reject();
    }

    QHash<QString, QString> entries() const;

    const Fast& property() const { return plan_.TableFAST.row<Fast>(); }
    TDataModule1& plan_;
    Ui::FormFastighetEgenskaper ui_;
    FormBinder* binder_;
    PlaceLists places_;
    const bool byYearBefore_;
    int county_; // whose places and latitude are shown
    bool codesChanged_ = false;
    QHash<QString, QString> before_; // entries() of a window that nobody has written in
};

const struct {
    const char* combo;
    const char* field;
} colourBoxes[] = {{"cbFargOF", "COLOROF"},
                   {"cbFargUB", "COLORUB"},
                   {"cbFargKalmark", "COLORKALM"},
                   {"cbFargAdellov", "COLOR_ADELLOV"},
                   {"cbFargLovdominans", "Color_LovDominans"}};

const struct {
    const char* box;
    int type; // of the free text
} textBoxes[] = {{"RichEdit24", 24}, {"RichEdit25", 25}, {"RichEdit26", 26}};

const struct {
    const char* box;
    CodeRegister number;
} codeBoxes[] = {{"cbBeskrivningskoder", CodeRegister::BESKRIV}, {"cbAtgardskoder", CodeRegister::KVCUT}};

TFormFastighetEgenskaper::TFormFastighetEgenskaper(TDataModule1& plan)
    : plan_(plan), places_(Paths::join(Paths::programFolder(), QStringLiteral("lkf.ini"))),
      byYearBefore_(property().PRIORITET), county_(property().LANKOD) {
    ui_.setupUi(this);
    setWindowTitle(QStringLiteral("Egenskaper för fastigheten ") +
                   Paths::join(plan.project().projectFolder, plan.project().property));
    binder_ = new FormBinder(this);
    fillChoices();
    binder_->setTable(QStringLiteral("FAST"), &plan.TableFAST);
    showSettings();
    showFiles();
    fillMunicipalities();

    for (const auto& [name, type] : textBoxes) {
        auto* box = findChild<QTextEdit*>(QString::fromLatin1(name));
        showRichText(*box, LasFritext(type, plan));
        box->installEventFilter(this);
        box->viewport()->installEventFilter(this);
        box->viewport()->setCursor(Qt::PointingHandCursor);
        box->setToolTip(QStringLiteral("Klicka för att skriva"));
    }
    connect(ui_.DBLookupComboBoxLan, &QComboBox::activated, this, [this] { countyChosen(); });
    connect(ui_.cbKommunNamn, &QComboBox::activated, this, [this] {
        placeChosen(ui_.cbKommunNamn, "KOMMUNKOD", "KOMMUNNAMN");
        set("SOCKENKOD", 0);
        fillParishes();
    });
    connect(ui_.cbSockennamn, &QComboBox::activated, this,
            [this] { placeChosen(ui_.cbSockennamn, "SOCKENKOD", "SOCKENNAMN"); });
    connect(ui_.DBComboBoxTILLVAXTTYP, &QComboBox::activated, this, [] {
        messages().info(QStringLiteral("Om tillväxtfuntion ändras måste fastigheten beräknas med kontroll"));
    });
    connect(ui_.ListBoxNycklar, &QListWidget::itemClicked, this, [this](const QListWidgetItem* line) {
        const QStringList parts = Text::splitCommaText(line->text());
        set("REGION", parts.value(0));
        set("FASTID", parts.value(1));
        set("UPPDRAG", parts.value(2));
    });
    for (QComboBox* step : {ui_.cbUngSteg, ui_.cbGammalSteg})
        connect(step, &QComboBox::activated, this, [this] { showAgeClasses(); });
    for (QSpinBox* age : {ui_.edBrytpunkt, ui_.edMaxAlder})
        connect(age, &QSpinBox::editingFinished, this, [this] { showAgeClasses(); });
    for (QRadioButton* colours : {ui_.rbFarger0, ui_.rbFarger1, ui_.rbFarger2, ui_.rbFarger3})
        connect(colours, &QRadioButton::toggled, this, [this] { showColourChoices(); });
    connect(ui_.btnSpara, &QPushButton::clicked, this,
            [this] { guarded(QStringLiteral("btnSparaClick"), [&] { save(); }); });
    ui_.btnSparaEJ->setFocusPolicy(Qt::TabFocus); // a click leaves no field: what is thrown away need not be right
    connect(ui_.btnSparaEJ, &QPushButton::clicked, this, [this] { done(Rejected); });
    resize(820, 520);
    RestoreFormPos(this);
    before_ = entries();
}

// The row as it is written now, and what the fields hold that are put into it by "Spara". What has no name is the
// toolkit's own and may come when a page is shown.
QHash<QString, QString> TFormFastighetEgenskaper::entries() const {
    QHash<QString, QString> held{{QString(), QString::fromLatin1(plan_.TableFAST.record())}};
    for (const QWidget* field : findChildren<QWidget*>()) {
        const QString name = field->objectName();
        if (name.isEmpty() || name.startsWith(QStringLiteral("qt_")))
            continue;
        if (binder_->holdsTyped(field))
            held.insert(name, QStringLiteral("typed"));
        else if (const auto* list = qobject_cast<const QComboBox*>(field); list && !binder_->fieldOf(list))
            held.insert(name, list->currentText());
        else if (const auto* number = qobject_cast<const QAbstractSpinBox*>(field))
            held.insert(name, number->text());
        else if (const auto* choice = qobject_cast<const QAbstractButton*>(field))
            held.insert(name, QString::number(choice->isChecked()));
    }
    return held;
}

void TFormFastighetEgenskaper::fillChoices() {
    const auto list = [](const char* name) { return CodeLists::list(QString::fromLatin1(name)); };
    binder_->setChoices(ui_.DBComboBoxPRIORITET, {{"1-3", false, {}}, {"1-10", true, {}}});
    binder_->setChoices(ui_.DBComboBoxANDELAR, {{"1/10", false, {}}, {"1/100", true, {}}});
    binder_->setChoices(ui_.DBComboBoxTILLVAXTTYP, choicesByPosition(list("CSV_TILLVAXTSTYPER")));
    binder_->setChoices(ui_.DBComboBoxKODSYSTEM, choicesByPosition(list("CSV_SYSTEMKODSTYPER")));
    binder_->setChoices(ui_.DBComboBoxDIAMTYP, choicesByPosition(list("CSV_DIAMETERTYPER")));
    binder_->setChoices(ui_.DBComboBoxHOJDTYP, choicesByPosition(list("CSV_HOJDTYPER")));
    for (QComboBox* size : {ui_.DBComboBoxLEGSIZEAGO, ui_.DBComboBoxLEGSIZEATG})
        binder_->setChoices(size, choicesByPosition(list("CSV_LEGENDSTORLEKAR")));
    ui_.cbLegendTema->addItems(list("CSV_LEGENDSTORLEKAR"));
    ui_.cbAvtTyp->addItems(list("CSV_BESTANDSNUMMERTYPER"));
    if (plan_.TableCOUNTY.isOpen())
        binder_->setLookup(ui_.DBLookupComboBoxLan, &plan_.TableCOUNTY, QStringLiteral("COUNTYKOD"),
                           QStringLiteral("COUNTY"));
    for (QComboBox* step : {ui_.cbUngSteg, ui_.cbGammalSteg})
        for (const int years : {2, 5, 10, 20})
            step->addItem(QStringLiteral("%1 år").arg(years), years);
}

void TFormFastighetEgenskaper::showSettings() {
    ui_.cbAvtTyp->setCurrentIndex(property().AVTTYP & 0x7f);
    // Stored codes would mean something else in another system.
    ui_.DBComboBoxKODSYSTEM->setEnabled(plan_.AvdAntal() <= 1);
    ui_.edBreddgrad->setValue(property().BREDDGRAD / 10.0);

    const QStringList zones = LasNaturvarden();
    for (QWidget* zone : {static_cast<QWidget*>(ui_.lblVegetationszon), static_cast<QWidget*>(ui_.cbVegetationszon)})
        zone->setVisible(zones.size() > 1);
    ui_.cbVegetationszon->addItems(zones);
    ui_.cbVegetationszon->setCurrentText(VegetationZone());

    const PropertySettings::AgeClasses ages = PropertySettings::ageClasses(property());
    ui_.cbUngSteg->setCurrentIndex(ui_.cbUngSteg->findData(ages.youngStep));
    ui_.cbGammalSteg->setCurrentIndex(ui_.cbGammalSteg->findData(ages.oldStep));
    ui_.edBrytpunkt->setValue(ages.breakAge);
    ui_.edMaxAlder->setValue(ages.highest);
    showAgeClasses();

    for (const auto& [name, field] : colourBoxes)
        showAreaCodes(*findChild<QComboBox*>(QString::fromLatin1(name)),
                      plan_.TableFAST.field(QString::fromLatin1(field)).asInteger());
    QRadioButton* colours[] = {ui_.rbFarger0, ui_.rbFarger1, ui_.rbFarger2, ui_.rbFarger3};
    colours[PropertySettings::speciesColours(property())]->setChecked(true);
    showColourChoices();
    ui_.cbLegendTema->setCurrentIndex(TemaLegendStorlek(plan_));
    ui_.lblBeraknas->setVisible(!property().CALCOK);
    if (const Provenance calculation = Provenance::ofCalculation(FastighetsFil({}, plan_.project()));
        calculation.planYear == property().YEAR) {
        QStringList text{QStringLiteral("Beräknad"), calculation.coverage()};
        if (!calculation.changed.isEmpty())
            text << QStringLiteral("%1 har ändrats sedan dess").arg(calculation.changed.toLower());
        text.removeAll(QString());
        ui_.DBCheckBoxCALCOK->setText(text.join(QStringLiteral(", ")));
    }
}

void TFormFastighetEgenskaper::showFiles() {
    for (const auto& [name, number] : codeBoxes)
        findChild<QCheckBox*>(QString::fromLatin1(name))->setChecked(HarEgetKodregister(number, plan_));

    ui_.GroupBoxAltNycklar->hide();
    if (property().MULTIPLAN > 1) {
        const Text::Lines keys = Text::readLines(FastighetsFil(QStringLiteral("FASTID.LST"), plan_.project()));
        if (!keys.ok)
            ShowWarning(QStringLiteral("Fastigheten anger att det skall finnas flera nycklar.\r\nMotsvarande datafil "
                                       "saknas. Den återskapas vid en beräkning."));
        ui_.ListBoxNycklar->addItems(keys.lines);
        ui_.GroupBoxAltNycklar->setVisible(keys.lines.size() > 1);
        const QStringList now{property().REGION.text().trimmed(), property().FASTID.text().trimmed(),
                              property().UPPDRAG.text().trimmed()};
        for (int row = 0; row < keys.lines.size(); ++row)
            if (Text::splitCommaText(keys.lines[row]) == now)
                ui_.ListBoxNycklar->setCurrentRow(row);
    }
    showLineDeductions();
}

void TFormFastighetEgenskaper::showLineDeductions() {
    const QStringList lines = Text::readLines(FastighetsFil(QStringLiteral("linj0101.are"), plan_.project())).lines;
    ui_.PageControl1->setTabVisible(ui_.PageControl1->indexOf(ui_.TabSheetLinjeavdrag), lines.size() >= 2);
    if (lines.size() < 2)
        return;
    QTableWidget* grid = ui_.StringGridLinjer;
    grid->setColumnCount(int(Text::split(lines.first(), u',').size()));
    grid->setRowCount(int(lines.size()));
    grid->horizontalHeader()->hide();
    grid->verticalHeader()->hide();
    for (int row = 0; row < grid->rowCount(); ++row) {
        const QStringList cells = Text::split(lines[row], u',');
        for (int column = 0; column < grid->columnCount(); ++column) {
            QString cell = cells.value(column).trimmed();
            bool number = false;
            cell.toDouble(&number);
            grid->setItem(row, column,
                          new QTableWidgetItem(number ? cell.replace(u'.', u',') : cell.remove(u'"').trimmed()));
        }
    }
    grid->setColumnWidth(2, 128);
}

// ---- where the property lies ---------------------------------------------------------------------------------------

void TFormFastighetEgenskaper::countyChosen() {
    const int county = PlaceLists::currentCounty(property().LANKOD);
    if (std::exchange(county_, county) == county)
        return;
    set("LANKOD", county);
    const auto valueOf = [&](const char* field) {
        return plan_.TableCOUNTY.lookup(QStringLiteral("COUNTYKOD"), county, QString::fromLatin1(field));
    };
    if (const QVariant latitude = valueOf("BREDDGRAD"); latitude.isValid()) {
        messages().info(QStringLiteral("Breddgrader och höjd överhavet ändras"));
        ui_.edBreddgrad->setValue(latitude.toDouble());
        set("HOJDHAV", valueOf("HOJDOHAVET"));
    }
    // The same codes name other places there.
    set("KOMMUNKOD", 0);
    set("SOCKENKOD", 0);
    fillMunicipalities();
}

void TFormFastighetEgenskaper::fillMunicipalities() {
    const bool lists = places_.available();
    for (QWidget* box : {static_cast<QWidget*>(ui_.cbKommunNamn), static_cast<QWidget*>(ui_.cbSockennamn)})
        box->setVisible(lists);
    for (QWidget* edit : {ui_.DBEditKOMMUNNAMN, ui_.DBEditSOCKENKOD, ui_.DBEditSOCKENNAMN})
        edit->setVisible(!lists);
    if (!lists)
        return;
    fillPlaces(ui_.cbKommunNamn, places_.municipalities(property().LANKOD), "KOMMUNKOD", "KOMMUNNAMN");
    fillParishes();
}

void TFormFastighetEgenskaper::fillParishes() {
    fillPlaces(ui_.cbSockennamn, places_.parishes(property().LANKOD, ui_.cbKommunNamn->currentData().toInt()),
               "SOCKENKOD", "SOCKENNAMN");
}

// Selects the property's place by its code, or by its name where it has no code. A place that is not in the list is no
// reason to write another one.
void TFormFastighetEgenskaper::fillPlaces(QComboBox* box, const PlaceLists::Places& places, const char* codeField,
                                          const char* nameField) {
    box->clear();
    for (const PlaceLists::Place& place : places)
        box->addItem(place.name, place.code);
    box->setEnabled(!places.empty());
    int code = plan_.TableFAST.field(QString::fromLatin1(codeField)).asInteger();
    if (code == 0) {
        code = PlaceLists::codeOf(places, plan_.TableFAST.field(QString::fromLatin1(nameField)).asText());
        if (code)
            set(codeField, code);
    }
    box->setCurrentIndex(code ? box->findData(code) : -1);
}

void TFormFastighetEgenskaper::placeChosen(const QComboBox* box, const char* codeField, const char* nameField) {
    set(codeField, box->currentData());
    set(nameField, box->currentText());
}

// ---- packed settings -----------------------------------------------------------------------------------------------

PropertySettings::AgeClasses TFormFastighetEgenskaper::ageClasses() const {
    // A step that is none of the usual ones stays.
    PropertySettings::AgeClasses ages = PropertySettings::ageClasses(property());
    if (ui_.cbUngSteg->currentIndex() >= 0)
        ages.youngStep = ui_.cbUngSteg->currentData().toInt();
    if (ui_.cbGammalSteg->currentIndex() >= 0)
        ages.oldStep = ui_.cbGammalSteg->currentData().toInt();
    ages.breakAge = ui_.edBrytpunkt->value();
    ages.highest = ui_.edMaxAlder->value();
    Fast tried = property();
    tried.BEREKFLAGG.set(BerekFlagg::withAgeClasses(tried.BEREKFLAGG.text(), ages));
    return PropertySettings::ageClasses(tried);
}

void TFormFastighetEgenskaper::showAgeClasses() {
    const PropertySettings::AgeClasses ages = ageClasses();
    ui_.edBrytpunkt->setValue(ages.breakAge);
    ui_.edMaxAlder->setValue(ages.highest);
    ui_.lblMaxAge->setText(QStringLiteral("%1...").arg(ages.highest));
}

int TFormFastighetEgenskaper::speciesColours() const {
    return ui_.rbFarger3->isChecked() ? 3 : ui_.rbFarger2->isChecked() ? 2 : ui_.rbFarger1->isChecked() ? 1 : 0;
}

void TFormFastighetEgenskaper::showColourChoices() {
    for (QWidget* first : {static_cast<QWidget*>(ui_.lblIntervall1), static_cast<QWidget*>(ui_.DBEditLEGINTERVALL1)})
        first->setEnabled(speciesColours() >= 2);
    for (QWidget* second : {static_cast<QWidget*>(ui_.lblIntervall2), static_cast<QWidget*>(ui_.DBEditLEGINTERVALL2)})
        second->setEnabled(speciesColours() >= 3);
}

// ---- texts ---------------------------------------------------------------------------------------------------------

// Texts are written in the editor: it opens at a click, or at Enter for who has no mouse.
bool TFormFastighetEgenskaper::eventFilter(QObject* object, QEvent* event) {
    const bool entered =
        event->type() == QEvent::MouseButtonRelease
            ? static_cast<QMouseEvent*>(event)->button() == Qt::LeftButton
            : event->type() == QEvent::KeyPress && (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Return ||
                                                    static_cast<QKeyEvent*>(event)->key() == Qt::Key_Enter);
    if (!entered)
        return QDialog::eventFilter(object, event);
    for (const auto& [name, type] : textBoxes)
        if (auto* box = findChild<QTextEdit*>(QString::fromLatin1(name)); box == object || box->viewport() == object)
            guarded(QString::fromLatin1(name), [&, type = type] {
                editFreeText(type, plan_);
                showRichText(*box, LasFritext(type, plan_));
            });
    return event->type() == QEvent::KeyPress || QDialog::eventFilter(object, event);
}

// ---- saving --------------------------------------------------------------------------------------------------------

void TFormFastighetEgenskaper::set(const char* field, const QVariant& value) {
    Field& target = plan_.TableFAST.field(QString::fromLatin1(field));
    if (target.value() == value)
        return;
    plan_.TableFAST.edit();
    target.setValue(value);
}

void TFormFastighetEgenskaper::save() {
    binder_->store();
    if (const int type = ui_.cbAvtTyp->currentIndex(); type != (property().AVTTYP & 0x7f))
        VisaOmnumreringMedMetod(type);

    // Who has left a municipality or a parish without choosing another one has none.
    for (const auto& [code, name] : {std::pair("KOMMUNKOD", "KOMMUNNAMN"), {"SOCKENKOD", "SOCKENNAMN"}})
        if (const Field& now = plan_.TableFAST.field(QString::fromLatin1(code));
            places_.available() && now.asInteger() == 0 && now.value(plan_.TableFAST.cursor().record()).toInt() != 0)
            set(name, QString());
    set("BREDDGRAD", qRound(ui_.edBreddgrad->value() * 10));
    QString flags = BerekFlagg::withAgeClasses(property().BEREKFLAGG.text(), ageClasses());
    flags = BerekFlagg::complete(flags, speciesColours());
    set("BEREKFLAGG", BerekFlagg::with(flags, BerekFlagg::ThemeLegend, ui_.cbLegendTema->currentIndex()));
    for (const auto& [name, field] : colourBoxes)
        set(field, findChild<QComboBox*>(QString::fromLatin1(name))->currentData());
    if (property().PRIORITET != byYearBefore_ && plan_.AvdAntal() > 1 && !VisaBytePrioritet(byYearBefore_))
        set("PRIORITET", byYearBefore_);
    if (plan_.TableFAST.isEditing())
        plan_.TableFAST.post();

    if (ui_.cbVegetationszon->isVisibleTo(this->ui_.TabSheetInstallningar) &&
        ui_.cbVegetationszon->currentText() != VegetationZone())
        SetVegetationZone(ui_.cbVegetationszon->currentText());
    for (const auto& [name, number] : codeBoxes)
        if (const bool own = findChild<QCheckBox*>(QString::fromLatin1(name))->isChecked();
            own != HarEgetKodregister(number, plan_))
            codesChanged_ = EgetKodregister(number, own, plan_) || codesChanged_;
    UppdateraFastigLst(plan_);
    accept();
}

void TFormFastighetEgenskaper::done(int result) {
    if (plan_.TableFAST.isEditing())
        plan_.TableFAST.cancel();
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

bool VisaFastighetsEgenskaper() {
    TDataModule1& plan = DataModule1();
    const Fast before = plan.TableFAST.row<Fast>();
    TFormFastighetEgenskaper window(plan);
    if (window.exec() != QDialog::Accepted)
        return false;
    plan.SattKodsystem();
    // Stands carry the property's key, and reports join the two by it.
    const Fast& now = plan.TableFAST.row<Fast>();
    const bool otherKey = now.REGION.text() != before.REGION.text() || now.FASTID.text() != before.FASTID.text();
    if (otherKey && now.MULTIPLAN <= 1 && plan.AvdAntal() > 0 &&
        messages().ask(
            QStringLiteral("Bestånden har kvar fastighetens gamla nyckel och kommer inte med i rapporterna.\n"
                           "Vill du öppna omnumreringen, som ger dem den nya?")) == Answer::Yes)
        VisaOmnumrering();
    return window.codeRegistersChanged();
}
