#include "plan/stands/standwindow/KeyPanel.h"

#include "common/StandNumberText.h"
#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/stands/standwindow/FieldWidths.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/rtf/Rtf.h"
#include "platform/widgets/FocusRules.h"
#include "ui_FplAvd.h"

#include <algorithm>

static QString howToMake() {
    return QStringLiteral("Ctrl+N gör ett nytt bestånd.");
}

static bool isNumber(const QString& text) {
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

KeyPanel::KeyPanel(TFormMdiFplAvd& window) : StandPart(window) {
    auto& ui = *window.ui;
    six_ = {ui.edKartaY, ui.edKartaX, ui.edAvdNrY, ui.edAvdNrX, ui.edHiddenY, ui.edHiddenX};
    ui.LabelNyttBestand->hide();
    emphasise(ui.LabelNyttBestand, false, QColor(0x1f, 0x6f, 0xa8));
    FocusWatch& focus = window.focus();
    focus.onExit(ui.EditAvdNr, [&ui](const FieldExit& exit) {
        if (exit.changed)
            ui.EditAvdNr->setText(ui.EditAvdNr->text().replace(u',', u'.'));
    });
    focus.onExit(ui.EditSkifte, [this](const FieldExit&) { leaveParcel(); });
    focus.onExit(ui.PanelNycklar, [this](const FieldExit&) { leavePanel(); });
}

int KeyPanel::mode() const {
    return FastAvtTyp(window().plan());
}

void KeyPanel::propertyChanged() {
    auto& ui = *window().ui;
    const bool coded = mode() == 1 || mode() == 2;
    for (QWidget* control : {static_cast<QWidget*>(ui.LabelAvdNr), static_cast<QWidget*>(ui.EditAvdNr)})
        control->setVisible(!coded);
    for (QWidget* control : std::initializer_list<QWidget*>{ui.LabelKarta, ui.LabelNS, ui.LabelVO, ui.edKartaY,
                                                            ui.edKartaX, ui.edAvdNrY, ui.edAvdNrX})
        control->setVisible(coded);
    ui.edHiddenY->hide();
    ui.edHiddenX->hide();
    if (const Choices* layers = window().plan().choicesOf(window().stands().field(u"AVDSKIKT"))) {
        const int layer = ui.ComboBoxAvdSkikt->currentIndex();
        ui.ComboBoxAvdSkikt->clear();
        for (const Choice& choice : *layers)
            ui.ComboBoxAvdSkikt->addItem(choice.text);
        ui.ComboBoxAvdSkikt->setCurrentIndex(layer);
    }
}

void KeyPanel::standChanged() {
    auto& ui = *window().ui;
    markNewStand(false);
    shownAt_ = window().stands().position();
    ui.EditSkifte->clear();
    VisaAvdNr({});
    if (window().hasStand()) {
        const StandKey key = shown_ = StandKey::of(window().stand());
        ui.EditSkifte->setText(key.part(StandKey::SKIFTE));
        VisaAvdNr(AvdNrText(key, mode()));
        ui.ComboBoxAvdSkikt->setCurrentIndex(key.layer());
    }
    shownAs_ = written();
    showParcelName();
}

QString KeyPanel::written() const {
    return window().ui->EditSkifte->text() + u'/' + LasAvdNr();
}

void KeyPanel::keepTyping(const std::function<void()>& show) {
    auto& ui = *window().ui;
    const QString parcel = ui.EditSkifte->text(), number = LasAvdNr();
    const int layer = ui.ComboBoxAvdSkikt->currentIndex();
    const bool making = newStand_, typing = making || written() != shownAs_;
    const qint64 stand = shownAt_;
    show();
    if (!typing || !stand || shownAt_ != stand)
        return;
    ui.EditSkifte->setText(parcel);
    VisaAvdNr(number);
    ui.ComboBoxAvdSkikt->setCurrentIndex(layer);
    markNewStand(making);
}

void KeyPanel::followKey() {
    if (!newStand_ && window().hasStand() && StandKey::of(window().stand()) != shown_)
        standChanged();
}

void KeyPanel::refresh() {
    auto& ui = *window().ui;
    const Table& property = window().plan().TableFAST;
    const bool several = !property.record().isEmpty() && property.row<Fast>().MULTIPLAN > 1;
    const std::tuple<const char16_t*, QWidget*, QWidget*> texts[] = {{u"REGION", ui.LabelREGION, ui.DBTextRegion},
                                                                     {u"FASTID", ui.LabelFASTID, ui.DBTextFastid},
                                                                     {u"UPPDRAG", ui.LabelUPPDRAG, ui.DBTextUppdrag}};
    for (const auto& [field, label, text] : texts) {
        const bool shown = several && window().stands().field(field).isVisible();
        label->setVisible(shown);
        text->setVisible(shown);
    }
}

void KeyPanel::showParcelName() {
    const QString text = window().hasStand() ? LasFritext(1, window().plan()) : QString();
    window().ui->LabelSkifteNamn->setText(Rtf::toPlainText(text).trimmed());
}

// ---- the number ----------------------------------------------------------------------------------------------------

void KeyPanel::VisaAvdNr(const QString& text) {
    if (mode() != 1 && mode() != 2) {
        window().ui->EditAvdNr->setText(text);
        return;
    }
    const QStringList parts = text.split(u'-');
    for (size_t i = 0; i < six_.size(); ++i)
        six_[i]->setText(parts.value(int(i)));
}

QString KeyPanel::LasAvdNr() const {
    if (mode() != 1 && mode() != 2)
        return mode() == 0 ? window().ui->EditAvdNr->text() : QString();
    QStringList parts;
    for (const QLineEdit* edit : six_)
        parts << edit->text();
    return codedNumber(parts, mode());
}

std::optional<StandNumber> KeyPanel::LasNycklar() const {
    const QString parcel = window().ui->EditSkifte->text().trimmed();
    const TypedNumber typed = splitNumber(LasAvdNr());
    if (!isNumber(parcel) || typed.number.isEmpty())
        return {};
    return StandNumber{parcel, typed.number, typed.part, QString::number(layer())};
}

// The list may lack the layer of a stand that comes from another program.
int KeyPanel::layer() const {
    const int chosen = window().ui->ComboBoxAvdSkikt->currentIndex();
    return chosen >= 0 || newStand_ || !window().hasStand() ? std::max(0, chosen)
                                                            : StandKey::of(window().stand()).layer();
}

void KeyPanel::focusNumber() {
    QLineEdit* edit = mode() == 1 || mode() == 2 ? window().ui->edAvdNrY : window().ui->EditAvdNr;
    edit->setFocus();
    edit->selectAll();
}

bool KeyPanel::parcelIsCurrent() const {
    return newStand_ || !window().hasStand() ||
           window().ui->EditSkifte->text().trimmed() == window().stand().SKIFTE.text().trimmed();
}

// ---- leaving -------------------------------------------------------------------------------------------------------

void KeyPanel::leaveParcel() {
    if (newStand_ || !window().hasStand() || parcelIsCurrent())
        return;
    const QString parcel = window().ui->EditSkifte->text().trimmed();
    if (!isNumber(parcel)) {
        window().SetNyAvd();
        return;
    }
    if (!window().stands().isModified() && isFirstUntouched(window().plan()))
        return; // it gets the parcel with its number, when the panel is left
    const StandKey key = StandKey::of(window().stand());
    RegisterWalk walk(window().stands());
    if (!walk.find({key.part(StandKey::IDTYP), key.part(StandKey::REGION), key.part(StandKey::FASTID),
                    key.part(StandKey::UPPDRAG), parcel}))
        messages().info(QStringLiteral("Nytt Skifte\n") + howToMake());
}

bool KeyPanel::goToTyped() {
    const QString typed = written();
    leavePanel();
    return written() == typed;
}

void KeyPanel::leavePanel() {
    auto& ui = *window().ui;
    const std::optional<StandNumber> typed = LasNycklar();
    if (newStand_ || !window().hasStand()) {
        if (!typed) {
            messages().info(QStringLiteral("Skifte och beståndsnummer måste vara satta."));
            window().leaveTable();
            if (ui.EditSkifte->text().trimmed().isEmpty())
                ui.EditSkifte->setFocus();
            else
                focusNumber();
            return;
        }
        const bool making = newStand_;
        const QString parcel = ui.EditSkifte->text(), number = LasAvdNr();
        if (mayTakeNumber(*typed, window().plan()) && InfogaAvd(*typed, window().plan())) {
            window().SetNyAvd();
            window().VisaStatusrad();
            return;
        }
        if (making) { // it has said why, and waits for another number
            ui.EditSkifte->setText(parcel);
            VisaAvdNr(number);
            markNewStand(true);
        }
        focusNumber();
        return;
    }
    const StandKey current = StandKey::of(window().stand());
    const bool sameNumber =
        mode() == 0 ? LasAvdNr() == AvdNrText(current, 0) : mode() > 2 || LasAvdNr() == current.part(StandKey::AVDNR);
    if (parcelIsCurrent() && sameNumber && layer() == current.layer())
        return;
    if (typed && !window().stands().isModified() && isFirstUntouched(window().plan())) {
        BytNycklar({{current, keyOf(*typed, window().plan())}}, window().plan());
        window().SetNyAvd();
        window().VisaStatusrad();
        return;
    }
    if (!window().mayLeaveStand())
        return standChanged(); // its own number again
    bool found = false;
    try {
        found = !typed || LocateAvd(*typed, window().plan());
    } catch (const std::exception&) {
        standChanged(); // what was written in it cannot be stored: it is still the one that is shown
        throw;
    }
    if (!found && current.layer() > 0 && ui.ComboBoxAvdSkikt->currentIndex() == current.layer()) {
        StandNumber main = *typed; // the layer was left from the last stand, not chosen for this one
        main.layer = QStringLiteral("0");
        found = LocateAvd(main, window().plan());
    }
    window().SetNyAvd();
    window().VisaStatusrad();
    if (!found) {
        window().leaveTable();
        focusNumber();
        messages().status(howToMake());
    }
}

// ---- a new stand ---------------------------------------------------------------------------------------------------

// The panel keeps the parcel and offers the number after its greatest one, unless another plan year has that; leaving
// the panel makes the stand.
void KeyPanel::beginNewStand() {
    auto& ui = *window().ui;
    window().leaveTable();
    if (window().hasStand()) {
        StandKey current = StandKey::of(window().stand());
        if (const QString typed = ui.EditSkifte->text().trimmed(); isNumber(typed))
            current.set(StandKey::SKIFTE, typed);
        int greatest = 0;
        RegisterWalk walk(window().stands());
        const QVariantList parcel{current.part(StandKey::IDTYP), current.part(StandKey::REGION),
                                  current.part(StandKey::FASTID), current.part(StandKey::UPPDRAG),
                                  current.part(StandKey::SKIFTE)};
        for (bool more = walk.find(parcel); more; more = walk.next()) {
            const StandKey other = StandKey::of(walk.row<Avd>());
            if (other.part(StandKey::SKIFTE) != current.part(StandKey::SKIFTE) ||
                other.propertyHead() != current.propertyHead())
                break;
            greatest = std::max(greatest, other.number(StandKey::AVDNR));
        }
        StandKey next = current.with(StandKey::AVDDEL, u"0").with(StandKey::AVDSKIKT, u"0");
        do
            next.set(StandKey::AVDNR, QString::number(++greatest));
        while (isInOtherYear(next, window().plan()));
        VisaAvdNr(mode() == 0 ? next.part(StandKey::AVDNR) : QString());
    }
    ui.ComboBoxAvdSkikt->setCurrentIndex(0);
    markNewStand(true);
    focusNumber();
}

// Until the new stand has its number the window still shows the last one's figures: in grey.
void KeyPanel::markNewStand(bool on) {
    auto& ui = *window().ui;
    newStand_ = on;
    ui.LabelNyttBestand->setVisible(on);
    QPalette figures; // an empty one takes the window's colours again
    if (on)
        for (QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
            figures.setColor(role, window().palette().color(QPalette::Disabled, role));
    for (QWidget* panel : std::initializer_list<QWidget*>{ui.PanelVolym, ui.PanelTradslag, ui.PageControl1})
        panel->setPalette(figures);
}
