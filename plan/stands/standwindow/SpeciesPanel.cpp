#include "plan/stands/standwindow/SpeciesPanel.h"

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "ui_FplAvd.h"
#include "ui_SpeciesPage.h"

#include <QApplication>
#include <QKeyEvent>
#include <QSet>
#include <cmath>

namespace {

qint16 whole(double value) {
    return qint16(std::clamp(Numbers::roundHalfEven(value), -32768.0, 32767.0));
}

int sumOfShares(const Avd& stand) {
    int sum = 0;
    for (const qint16 share : stand.TSL)
        sum += share;
    return sum;
}

} // namespace

template <class Work> void SpeciesPanel::edit(Work change) {
    Table& stands = window().stands();
    stands.edit();
    change(stands.editRow<Avd>());
    window().setCalculationDue();
    stands.recordTouched();
}

SpeciesPanel::SpeciesPanel(TFormMdiFplAvd& window) : StandPart(window) {
    auto& ui = *window.ui;
    Ui::SpeciesPage().setupUi(window.page(StandPage::Tradslag));
    names_ = {ui.LabelTsl1, ui.LabelTsl2, ui.LabelTsl3, ui.LabelTsl4, ui.LabelTsl5, ui.LabelTsl6};
    FocusWatch& focus = window.focus();
    const auto whenChanged = [&focus](QWidget* field, std::function<void()> handler) {
        focus.onExit(field, [handler](const FieldExit& exit) {
            if (exit.changed)
                handler();
        });
    };

    for (QLineEdit* share : {ui.DBEditTsl1, ui.DBEditTsl2, ui.DBEditTsl3, ui.DBEditTsl4, ui.DBEditTsl5, ui.DBEditTsl6})
        whenChanged(share, [this] { shareLeft(); });
    focus.onExit(ui.PanelTradslag, [&window, &ui](const FieldExit&) {
        if (window.hasFault(TFormMdiFplAvd::FelSumma)) {
            window.leaveTable();
            ui.DBEditTsl1->setFocus();
        }
    });
    for (QLineEdit* mean : {ui.DBEditDiam, ui.DBEditHojd}) {
        mean->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        mean->installEventFilter(this);
        connect(mean, &QLineEdit::textEdited, this, [this] {
            if (this->window().hasStand())
                this->window().stands().edit();
        });
    }
    whenChanged(ui.DBEditDiam, [this, &ui] { meanLeft(ui.DBEditDiam, &Avd::DIAM, &Avd::DIAMTSL); });
    whenChanged(ui.DBEditHojd, [this, &ui] { meanLeft(ui.DBEditHojd, &Avd::HOJD, &Avd::HTSL); });
    whenChanged(ui.DBEditGyta, [this] { distribute(); });
    whenChanged(ui.DBEditStam, [this] { distribute(); });
    const char* const columns[] = {"DBEditTsl%1Diam", "DBEditHOJD%1", "DBEditTsl%1Gyta", "DBEditTsl%1Stam"};
    for (int row = 0; row < 6; ++row)
        for (int column = 0; column < 4; ++column)
            whenChanged(window.control(QString::fromLatin1(columns[column]).arg(row + 1)),
                        [this, row, column] { rowLeft(row, column); });
    for (int row = 1; row <= 6; ++row)
        whenChanged(window.control(QStringLiteral("DBLookupComboBoxTsl%1Namn").arg(row)), [this] { SetTSLNamn(); });

    whenChanged(ui.EditALDER, [this] { ageChanged_ = true; });
    for (QWidget* field : std::initializer_list<QWidget*>{ui.EditALDER, ui.DBEditVOLHA, ui.DBEditVOLTOT,
                                                          ui.DBComboBoxHKL, ui.DBComboBoxAgoslag})
        whenChanged(field, [&window] { window.RaknaOmAvd(); });
    focus.onExit(ui.DBLookupComboBoxH100, [this](const FieldExit& exit) {
        siteIndexLeft(exit.changed || ageChanged_, exit.next != exit.field);
        ageChanged_ = false;
    });
    whenChanged(ui.edAreal, [&window] { window.UppdateraArealer(); });
    connect(ui.DBCheckBoxM3SKTYP, &QCheckBox::clicked, this, [this] { volumeControls(); });
    whenChanged(ui.DBCheckBoxSamAreal, [&window] { window.RaknaOmAvd(); });
    connect(ui.DBComboBoxMalKlass, &QComboBox::activated, this, [this] { refresh(); });
    whenChanged(ui.DBComboBoxMalKlass, [this] { aimLeft(); });
    ui.LabelFelSumma->hide();
}

void SpeciesPanel::propertyChanged() {
    codes_.fill(-1);
    SetTSLNamn();
    // The site-index list shows the yields of the county's group.
    TDataModule1& plan = window().plan();
    window().binder().setLookup(window().ui->DBLookupComboBoxH100, &plan.TableBONITET, QStringLiteral("H100"),
                                QStringLiteral("H100"), QStringLiteral("BONITET%1").arg(yieldGroup(plan)));
}

void SpeciesPanel::standChanged() {
    auto& ui = *window().ui;
    ageChanged_ = false;
    const int layer = window().hasStand() ? StandKey::of(window().stand()).layer() : 0;
    ui.DBCheckBoxSamAreal->setVisible(layer == 1 || layer == 2);
    SetTSLNamn();
    const int sum = window().hasStand() ? sumOfShares(window().stand()) : 0;
    ui.LabelFelSumma->setVisible(sum != 0 && sum != 100);
    window().setFault(TFormMdiFplAvd::FelSumma, false); // an old register's sums lock nobody in
    forgetTyped();
}

void SpeciesPanel::refresh() {
    auto& ui = *window().ui;
    ui.LabelAdellov->setVisible(window().hasStand() && window().stand().ArAdellov);
    const bool combined = ui.DBComboBoxMalKlass->currentIndex() == 2;
    ui.DBEditProcKomb->setVisible(combined);
    ui.LabelPROCKOMB->setVisible(combined);
    for (const auto& [field, label, text] :
         {std::tuple(u"BONITET", ui.LabelBONITET, ui.DBTextBONITET), {u"TILLV", ui.LabelTILLV, ui.DBTextTILLV}}) {
        const bool shown = window().stands().field(field).isVisible();
        label->setVisible(shown);
        text->setVisible(shown);
    }
    volumeControls();
    VisaDiamHojd();
}

void SpeciesPanel::VisaDiamHojd() {
    const auto show = [this](QLineEdit* edit, int tenths) {
        if (edit->isModified() && edit->hasFocus())
            return; // being typed
        const QString text = window().hasStand() ? Numbers::formatFixedSv(tenths / 10.0, 1) : QString();
        if (edit->text() != text)
            edit->setText(text);
    };
    auto& ui = *window().ui;
    show(ui.DBEditDiam, window().hasStand() ? window().stand().DIAM : 0);
    show(ui.DBEditHojd, window().hasStand() ? window().stand().HOJD : 0);
    for (QLineEdit* mean : {ui.DBEditDiam, ui.DBEditHojd})
        mean->setReadOnly(!window().hasStand() || window().stands().isReadOnly());
}

void SpeciesPanel::forgetTyped() {
    auto& ui = *window().ui;
    for (QLineEdit* mean : {ui.DBEditDiam, ui.DBEditHojd})
        mean->setModified(false);
    VisaDiamHojd();
}

// The two means are no fields of the record; Escape works in them as in all others.
bool SpeciesPanel::eventFilter(QObject* object, QEvent* event) {
    auto* mean = qobject_cast<QLineEdit*>(object);
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape ||
        !mean->isModified())
        return false;
    forgetTyped();
    mean->selectAll();
    if (!window().stands().isModified())
        window().stands().cancel();
    return true;
}

// ---- shares and species --------------------------------------------------------------------------------------------

void SpeciesPanel::shareLeft() {
    auto& ui = *window().ui;
    const int sum = sumOfShares(window().stand());
    const bool wrong = sum != 0 && sum != 100;
    ui.LabelFelSumma->setVisible(wrong);
    window().setFault(TFormMdiFplAvd::FelSumma, wrong);
    if (wrong)
        return;
    if (window().stands().isEditing())
        edit([this](Avd& stand) {
            for (size_t row = 0; row < 6; ++row)
                if (stand.TSL[row] > 0 && stand.TSLKOD[row] <= 0)
                    stand.TSLKOD[row] = qint16(std::max(codes_[row], 0));
            giveSpeciesTheirPart(stand);
        });
    // The shares are complete: on to the means.
    const QWidget* now = QApplication::focusWidget();
    if (sum == 100 && ui.DBEditDiam->isVisible() &&
        (now == ui.DBEditTsl2 || now == ui.DBEditTsl3 || now == ui.DBEditTsl4 || now == ui.DBEditTsl5 ||
         now == ui.DBEditTsl6))
        ui.DBEditDiam->setFocus(Qt::TabFocusReason);
}

// A row without a species offers the next usual one that no other row has; a share written there makes it that species.
void SpeciesPanel::SetTSLNamn() {
    static const char* const usual[] = {"Tall", "Gran", "Björk", "Ek", "Bok", "Asp"};
    const Choices* species = window().plan().choicesOf(window().stands().field(u"TSLKOD1"));
    if (!species || !window().hasStand())
        return;
    const Avd& stand = window().stand();
    QSet<int> taken(std::begin(stand.TSLKOD), std::end(stand.TSLKOD));
    for (size_t row = 0; row < 6; ++row) {
        int code = stand.TSLKOD[row];
        for (size_t i = 0; i < std::size(usual) && code <= 0; ++i)
            for (const Choice& choice : *species)
                if (choice.text == QString::fromUtf8(usual[i]))
                    if (!taken.contains(choice.code.toInt()))
                        code = choice.code.toInt();
        taken.insert(code);
        if (codes_[row] == code)
            continue;
        codes_[row] = code;
        const auto found = std::find_if(species->begin(), species->end(),
                                        [code](const Choice& choice) { return choice.code.toInt() == code; });
        names_[row]->setText(code > 0 && found != species->end() ? found->text : QString());
    }
}

// ---- means and rows ------------------------------------------------------------------------------------------------

void SpeciesPanel::meanLeft(QLineEdit* field, qint16 Avd::*mean, qint16 (Avd::*rows)[6]) {
    const std::optional<double> typed = field->text().trimmed().isEmpty() ? 0 : Numbers::parse(field->text());
    constexpr double most = 999; // cm and m: no tree is larger
    if (!typed || *typed < 0 || *typed > most) {
        ShowError(QStringLiteral("\"%1\" är inget giltigt medelvärde").arg(field->text().trimmed()));
        field->setText(Numbers::formatFixedSv(window().stand().*mean / 10.0, 1));
        return;
    }
    const qint16 value = whole(*typed * 10);
    edit([&](Avd& stand) {
        stand.*mean = value;
        for (int row = 0; row < 6; ++row)
            (stand.*rows)[row] = stand.TSL[row] >= 1 ? value : qint16(0);
    });
    field->setText(Numbers::formatFixedSv(value / 10.0, 1));
}

void SpeciesPanel::distribute() {
    edit([](Avd& stand) {
        for (int row = 0; row < 6; ++row) {
            stand.GYTSL[row] = float(stand.GYTA * 0.01 * stand.TSL[row]);
            stand.STAMTSL[row] = whole(stand.STAM * 0.01 * stand.TSL[row]);
        }
    });
}

// The rows make the stand's means. A species that has no figure of its own yet counts with the stand's.
void SpeciesPanel::rowLeft(int changedRow, int changedColumn) {
    edit([=](Avd& stand) {
        double diameter = 0, height = 0, area = 0, stems = 0;
        for (int row = 0; row < 6; ++row) {
            const int share = stand.TSL[row];
            const auto missing = [&](int column, double value) {
                return share > 0 && value == 0 && (row != changedRow || column != changedColumn);
            };
            if (missing(0, stand.DIAMTSL[row]))
                stand.DIAMTSL[row] = stand.DIAM;
            if (missing(1, stand.HTSL[row]))
                stand.HTSL[row] = stand.HOJD;
            if (missing(2, stand.GYTSL[row]))
                stand.GYTSL[row] = float(stand.GYTA * 0.01 * share);
            if (missing(3, stand.STAMTSL[row]))
                stand.STAMTSL[row] = whole(stand.STAM * 0.01 * share);
            diameter += share * stand.DIAMTSL[row] * 0.01;
            height += share * stand.HTSL[row] * 0.01;
            area += stand.GYTSL[row];
            stems += stand.STAMTSL[row];
        }
        stand.DIAM = whole(diameter);
        stand.HOJD = whole(height);
        stand.GYTA = float(area);
        stand.STAM = whole(stems);
    });
    VisaDiamHojd();
}

// ---- age, site index, volume ---------------------------------------------------------------------------------------

// Bare land has no trees: a site index given to a stand of age 0 clears them.
void SpeciesPanel::siteIndexLeft(bool changed, bool leaving) {
    if (!changed || !window().hasStand())
        return;
    if (window().stand().ALDER == 0) {
        edit([](Avd& stand) {
            stand.VOLHA = stand.DIAM = stand.STAM = stand.HOJD = 0;
            stand.VOLTOT = stand.GYTA = 0;
            for (int row = 0; row < 6; ++row) {
                stand.TSL[row] = stand.DIAMTSL[row] = stand.HTSL[row] = stand.STAMTSL[row] = 0;
                stand.GYTSL[row] = 0;
            }
        });
        if (leaving)
            window().ui->cbBKod1->setFocus(Qt::TabFocusReason);
    }
    window().RaknaOmAvd();
}

// Only the combined aim has a share.
void SpeciesPanel::aimLeft() {
    if (window().stand().MALKLASS != 2 && window().stand().PROCKOMB)
        edit([](Avd& stand) { stand.PROCKOMB = 0; });
    refresh();
}

void SpeciesPanel::volumeControls() {
    auto& ui = *window().ui;
    const bool total = ui.DBCheckBoxM3SKTYP->isChecked();
    ui.DBEditVOLTOT->setVisible(total);
    ui.DBTextVOLHA->setVisible(total);
    ui.DBEditVOLHA->setVisible(!total);
    ui.DBTextVOLTOT->setVisible(!total);
}
