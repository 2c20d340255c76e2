#include "plan/stands/runs/Omnumrering.h"

#include "common/records/Avd.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/runs/OtherWindows.h"
#include "plan/stands/runs/Renumbering.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Lock.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/TableGrid.h"
#include "ui_FormOmnr.h"

#include <QDialog>
#include <QHeaderView>

namespace {

const QStringList oldColumns{"SKIFTE1", "AVDNR1", "AVDEL1", "AVDSKIKT1"},
    newColumns{"SKIFTE2", "AVDNR2", "AVDDEL2", "AVDSKIKT2"};

class TFormOmnr : public QDialog {
public:
    TFormOmnr(TDataModule1& plan, Numbering method);
    ~TFormOmnr() override { ui_.DBGridOmnr->setTable(nullptr); }

private:
    Numbering method() const { return Numbering(ui_.cbOmnr->currentIndex()); }
    bool inStrips() const { return method() == Numbering::FromNorthWest || method() == Numbering::FromNorthEast; }
    void updateControls();
    void build();
    void tellUnplaced() const;
    void carryOut();
    void compare(const QStringList& lines, const QString& caption);
    void moveLayers(const StandKey& stand, const StandKey& before, const StandKey& after);
    void done(int result) override;

    TDataModule1& plan_;
    Ui::FormOmnr ui_;
    Table table_{Omnumrering::definition()};
    Numbering built_ = Numbering::ByHand; // what the table was made with
    Files::Lock alone_;                   // the table is the property's, and one renumbers at a time
};

TFormOmnr::TFormOmnr(TDataModule1& plan, Numbering method) : plan_(plan) {
    ui_.setupUi(this);
    const bool map = standMap().hasMap();
    QStringList methods{QStringLiteral("Enstaka ändring av skifte/beståndsnummer"),
                        QStringLiteral("Fältnummer -> slutgiltigt beståndsnummer"),
                        QStringLiteral("Beståndsnummer + / -"),
                        QStringLiteral("Skiftesnummer + / -"),
                        QStringLiteral("Beståndsnummer till koordinater, 10m"),
                        QStringLiteral("Beståndsnummer till koordinater, 100m"),
                        QStringLiteral("Från Löpnummer till Skifte/Koordinat (100m)")};
    if (map) {
        for (int coordinates : {4, 5})
            methods[coordinates] += QStringLiteral(" upplösning");
        methods << QStringLiteral("Nordväst -> Sydost med hjälp av koordinater")
                << QStringLiteral("Nordost -> Sydväst med hjälp av koordinater");
    }
    ui_.cbOmnr->addItems(methods);
    ui_.cbOmnr->setCurrentIndex(int(method));
    ui_.cbAndraKartan->setChecked(map);
    ui_.cbAndraKartan->setEnabled(map);
    const bool filtered = plan.TableAVD.isFiltered();
    ui_.RadioGroupBestand->setEnabled(filtered);
    (filtered ? ui_.rbUrval : ui_.rbAlla)->setChecked(true);

    table_.field(u"NOTERING").setDisplayWidth(24);
    // What is typed is stored as every key is.
    table_.onBeforePost = [this] {
        const StandKey typed = completeKey(StandKey::ofRecord(table_.record().sliced(StandKey::length)));
        typed.store(table_.editRecord().data() + StandKey::length);
        const QByteArray& stored = table_.cursor().record();
        if (const StandKey stand = StandKey::ofRecord(stored); stand.layer() == 0)
            moveLayers(stand, StandKey::ofRecord(stored.sliced(StandKey::length)), typed);
    };
    TableGrid* grid = ui_.DBGridOmnr;
    grid->setColumns(oldColumns + newColumns + QStringList{"NOTERING"});
    grid->setTable(&table_);
    grid->setEditable(true);
    grid->canEdit = [](const Field& field, QByteArrayView) { return !oldColumns.contains(field.name()); };
    grid->cellColor = [colour = palette().color(QPalette::Button)](const Field& field, QByteArrayView) {
        return oldColumns.contains(field.name()) ? colour : QColor();
    };
    const auto alignHeadings = [this] {
        int width = 0;
        for (int column = 0; column < oldColumns.size(); ++column)
            width += ui_.DBGridOmnr->columnWidth(column);
        ui_.LabelUrsprunglig->setFixedWidth(width);
    };
    connect(grid->horizontalHeader(), &QHeaderView::sectionResized, this, alignHeadings);
    alignHeadings();
    connect(grid->selectionModel(), &QItemSelectionModel::currentChanged, this, [this](const QModelIndex& cell) {
        const bool old = cell.isValid() && cell.column() < oldColumns.size();
        ui_.LabelUrsprunglig->setStyleSheet(old ? QStringLiteral("color: red") : QString());
    });

    connect(ui_.cbOmnr, &QComboBox::currentIndexChanged, this, [this] { updateControls(); });
    connect(ui_.cbAndraKartan, &QCheckBox::toggled, this, [this] { updateControls(); });
    connect(ui_.btnSkapa, &QPushButton::clicked, this, [this] { build(); });
    connect(ui_.btnTabell, &QPushButton::clicked, this,
            [this] { compare(TabellMotKarta(plan_), QStringLiteral("Följande bestånd fanns inte i kartan")); });
    connect(ui_.btnKarta, &QPushButton::clicked, this, [this] {
        compare(KartbestandUtanRegister(false, plan_),
                QStringLiteral("Följande kartbestånd fanns inte i beståndsregistret"));
    });
    connect(ui_.btnVerkstall, &QPushButton::clicked, this, [this] { carryOut(); });
    connect(ui_.btnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    updateControls();
    resize(820, 520);
    RestoreFormPos(this);
}

// Layers go with their stand when it gets another number by hand, but for those that got one of their own.
void TFormOmnr::moveLayers(const StandKey& stand, const StandKey& before, const StandKey& after) {
    if (before.sameStand(after))
        return;
    Register rows;
    CheckRegister(rows, rows.open(table_.path(), table_.definition()));
    RegisterTransaction all(rows);
    CheckRegister(rows, all.status());
    for (const qint64 position : rows.positions()) {
        CheckRegister(rows, rows.goTo(position));
        const StandKey layer = StandKey::ofRecord(rows.record());
        StandKey to = StandKey::ofRecord(rows.record().sliced(StandKey::length));
        if (layer.layer() == 0 || !layer.sameStand(stand) || !to.sameStand(before))
            continue;
        for (int part = 0; part < StandKey::AVDSKIKT; ++part)
            to.set(StandKey::Part(part), after.part(StandKey::Part(part)));
        QByteArray record = rows.record();
        to.store(record.data() + StandKey::length);
        CheckRegister(rows, rows.update(record));
    }
    CheckRegister(rows, all.commit());
}

void TFormOmnr::updateControls() {
    const bool plus = method() == Numbering::StandPlus || method() == Numbering::ParcelPlus;
    for (QWidget* control : {static_cast<QWidget*>(ui_.LabelTal), static_cast<QWidget*>(ui_.EditTal)})
        control->setVisible(plus);
    for (QWidget* control : {static_cast<QWidget*>(ui_.LabelRutStl), static_cast<QWidget*>(ui_.edRutStl),
                             static_cast<QWidget*>(ui_.LabelAvdNrStart), static_cast<QWidget*>(ui_.edAvdNrStart)})
        control->setVisible(inStrips());
    for (QPushButton* comparison : {ui_.btnTabell, ui_.btnKarta})
        comparison->setVisible(ui_.cbAndraKartan->isChecked());
    ui_.btnVerkstall->setEnabled(table_.isOpen() && !table_.isEmpty());
}

void TFormOmnr::build() {
    if (inStrips() && ui_.edRutStl->value() <= 0) {
        ShowError(QStringLiteral("För liten stråkbredd!"));
        return;
    }
    const QString lock = Paths::withExtension(NummerFil(plan_), QStringLiteral(".LCK"));
    if (!alone_.held() && alone_.take(lock, Files::Lock::fromAnybody) == Files::Lock::State::HeldByOther) {
        ShowError(QStringLiteral("%1 håller på att numrera om fastigheten.").arg(Files::Lock::whoHas(lock)));
        return;
    }
    const WaitCursor hourglass;
    try {
        if (table_.isEditing())
            table_.cancel();
        table_.close();
        SkapaNummer(plan_,
                    {.method = method(),
                     .plus = ui_.EditTal->value(),
                     .stripWidth = ui_.edRutStl->value(),
                     .first = ui_.edAvdNrStart->value()},
                    ui_.rbUrval->isChecked() && plan_.TableAVD.isFiltered());
        built_ = method();
        table_.open(NummerFil(plan_));
        if (method() >= Numbering::Coordinate10)
            tellUnplaced();
    } catch (const RegisterError& error) {
        ShowError(error.text());
    }
    updateControls();
}

// Stands without coordinates get numbers that say nothing of where they lie.
void TFormOmnr::tellUnplaced() const {
    int all = 0, unplaced = 0;
    for (RegisterWalk walk(plan_.TableAVD, ui_.rbUrval->isChecked() ? RegisterWalk::Shown : RegisterWalk::All);
         walk.next();)
        if (const Avd& stand = walk.row<Avd>(); StandKey::of(stand).layer() == 0) {
            ++all;
            unplaced += stand.KOORDX1 == 0 && stand.KOORDY1 == 0;
        }
    if (unplaced > 0)
        ShowWarning((unplaced == all ? QStringLiteral("Inget bestånd har koordinater")
                                     : QStringLiteral("%1 av %2 bestånd saknar koordinater").arg(unplaced).arg(all)) +
                    QStringLiteral(", och de nya numren följer inte läget.\n\nKommandot \"Koordinatsätt bestånd\" i "
                                   "kartfönstrets meny Arkiv hämtar koordinaterna från kartan."));
}

void TFormOmnr::compare(const QStringList& lines, const QString& caption) {
    if (lines.isEmpty())
        ShowInfo(QStringLiteral("Kartan och beståndsregistret stämmer överens."));
    else
        messages().chooseFromList(windowTitle(), caption, lines);
}

void TFormOmnr::carryOut() {
    if (OppenIAnnatFonster(plan_, plan_.project().year))
        return;
    const bool changeMap = ui_.cbAndraKartan->isChecked();
    try {
        if (table_.isEditing())
            table_.post();
    } catch (const RegisterError& error) {
        ShowError(error.text());
        return;
    }
    if (changeMap) {
        messages().status(QStringLiteral("Testar kartan mot beståndsregistret"));
        QStringList faults = KartbestandUtanRegister(false, plan_);
        messages().status(QStringLiteral("Testar beståndsregistret mot kartan"));
        faults += TabellMotKarta(plan_);
        messages().status({});
        if (!faults.isEmpty()) {
            messages().chooseFromList(QStringLiteral("Omnummrering"),
                                      QStringLiteral("Följande fel upptäcktes vid kontroll"), faults);
            if (messages().ask(QStringLiteral("Gå vidare i alla fall?")) != Answer::Yes)
                return;
        }
    }
    if (changeMap && !standMap().close()) {
        raise();
        return;
    }
    const WaitCursor hourglass;
    const int avtTyp = built_ == Numbering::Coordinate10 ? 2 : built_ == Numbering::Coordinate100 ? 1 : 0;
    if (!Omnumrera(plan_, avtTyp, changeMap))
        return;
    if (TFormMdiFplAvd* window = AktuelltAvdFonster()) {
        window->propertyChanged();
        window->SetNyAvd();
        window->VisaStatusrad();
        ByggAvdNrListaAktivt();
    }
    accept();
}

void TFormOmnr::done(int result) {
    if (table_.isEditing())
        table_.cancel();
    SaveFormPos(this);
    QDialog::done(result);
}

} // namespace

void VisaOmnumrering() {
    TFormOmnr(DataModule1(), Numbering::ByHand).exec();
}

void VisaOmnumreringMedMetod(int avtTyp) {
    TFormOmnr(DataModule1(), avtTyp == 1   ? Numbering::Coordinate100
                             : avtTyp == 2 ? Numbering::Coordinate10
                                           : Numbering::ByHand)
        .exec();
}
