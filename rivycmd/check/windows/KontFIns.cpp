#include "rivycmd/check/windows/KontFIns.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/settings/FrameLista.h"
#include "maplib/dialogs/settings/KontFSel.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "rivycmd/check/FunctionTable.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/cmd/SectionLines.h"
#include "rivycmd/cmd/window/CmdGrund.h"
#include "rivycmd/cmd/window/TFormKartLaggTill.h"
#include "ui_KontFIns.h"
#include "ui_KontFunk.h"

namespace {

const QString rowSeparator = QStringLiteral(": ; "); // between a function and its parameters

// Reads a section's lines key by key; a key takes its values with `next`.
void readKeys(const QStringList& lines,
              const std::function<void(const QString& key, std::function<QString()> next)>& read) {
    for (const QString& line : lines) {
        qsizetype at = 0;
        while (const auto key = CmdPUtil::NextKey(at, line))
            read(*key, [&] { return CmdPUtil::NextToken(at, line).value_or(QString()); });
    }
}

QStringList withoutHeading(const SectionLines& lines) {
    return lines.lines().sliced(1);
}

void choose(QComboBox* combo, const QString& spec) {
    const QString found = KommTolk::SpecInTree(spec);
    if (combo->findText(found, Qt::MatchFixedString) < 0 && found.size() > 2)
        combo->addItem(found); // a file that is missing here is not forgotten
    combo->setCurrentIndex(combo->findText(found, Qt::MatchFixedString));
}

} // namespace

bool KontFIns::EditCheckSettings(QString& spec) {
    TfmCmdGrund editor('K', QStringLiteral("KONTROLL inställningar"), QStringLiteral("Kontroll_inst_llningsfil"));
    editor.setObjectName(QStringLiteral("TFormKontrollIns"));
    editor.addPage('k', QStringLiteral("Karta"), QStringLiteral("Karta"), QStringLiteral("#KARTA"), new CheckMapPage);
    editor.addPage('f', QStringLiteral("Funktioner"), QStringLiteral("Funktioner"), QStringLiteral("#FUNKTIONER"),
                   new CheckFunctionsPage);
    editor.keepsText = true;
    editor.resize(820, 620);
    return editor.EditFile(spec);
}

// ---- #KARTA ----

CheckMapPage::CheckMapPage(QWidget* parent) : SettingsPage(parent), ui_(std::make_unique<Ui::KontFIns>()) {
    ui_->setupUi(this);
    TFrameLista* list = ui_->FrameLstSkapaDelblad;
    list->headings = {QStringLiteral("Namn"), QStringLiteral("Parametrar")};
    list->newRow = QStringLiteral("0101;1351;1352;6201;6202");
    list->SetColumnFormats(QStringLiteral("-14s,-40s"));
    list->SetEditColumns({0, 1});
    list->OnValidateText = [](int, int, QString& text) { return !text.contains(u'\''); };
    list->OnChanged = [this] { tell(); };
    FrmSelek::FillChoices(*ui_->ComboBoxEnkelSelekt);
    ui_->ComboBoxAvanceradSelekt->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("Sa"), 0, true));

    for (QAbstractButton* button : std::initializer_list<QAbstractButton*>{
             ui_->CheckBoxSkapaKarta, ui_->RadioKarta0, ui_->RadioKarta1, ui_->RadioKarta2,
             ui_->CheckBoxAvanceradSelekt, ui_->CheckBoxLogfilLagraAuto})
        connect(button, &QAbstractButton::toggled, this, [this] { tell(); });
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textEdited, this, [this] { tell(); });
    for (QComboBox* combo : {ui_->ComboBoxEnkelSelekt, ui_->ComboBoxAvanceradSelekt})
        connect(combo, &QComboBox::activated, this, [this] { tell(); });
    connect(ui_->ComboBoxDelblad, &QComboBox::activated, this, [this](int item) {
        sheets_.kind = TDelbladUrval::Kind(item + 1);
        tell();
    });
    connect(ui_->ButtonDelbladSkikt, &QToolButton::clicked, this, [this] {
        if (FrmBlaUr::EditDelbladUrval(true, false, ui_->ComboBoxDelblad, sheets_))
            tell();
    });
    connect(ui_->ButtonSelektering, &QToolButton::clicked, this, [this] {
        if (ui_->CheckBoxAvanceradSelekt->isChecked())
            KontFSel::FillSettingsCombo(QStringLiteral("Sa"), ui_->ComboBoxAvanceradSelekt);
        else
            FrmSelek::EditChoice(*ui_->ComboBoxEnkelSelekt);
        tell();
    });
    connect(ui_->ButtonSkapKartPara, &QToolButton::clicked, this, [this] {
        QString text = ui_->EditSkapKartPara->text();
        if (!FrmKarLa::EditSkapaKartaPara(text))
            return;
        ui_->EditSkapKartPara->setText(text);
        tell();
    });
    reset();
    UpdateControls();
}

CheckMapPage::~CheckMapPage() = default;

void CheckMapPage::reset() {
    ui_->CheckBoxSkapaKarta->setChecked(false);
    ui_->RadioKarta0->setChecked(true);
    ui_->EditKartNamn->clear();
    sheets_ = RivUrval::ParseSelection(QStringLiteral("%ACT"));
    ui_->CheckBoxAvanceradSelekt->setChecked(false);
    ui_->ComboBoxEnkelSelekt->setCurrentIndex(1);
    ui_->EditRikeVOOffset->setText(QStringLiteral("0.0"));
    ui_->EditRikeSNOffset->setText(QStringLiteral("0.0"));
    ui_->EditSkapKartPara->setText(
        QStringLiteral("Namn;15000 ; 10000 ; 0.03 ; 1350 ; 1353 ; 6200 ; 6203 ; 1 ; 1 ; 1 ; 1"));
    ui_->FrameLstSkapaDelblad->rows.clear();
    ui_->EditMallKarta->clear();
    ui_->CheckBoxLogfilLagraAuto->setChecked(false);
    ui_->EditLogFilnamn->setText(QStringLiteral("%BASKAT%\\KONTROLL.LOG"));
}

void CheckMapPage::setLines(const QStringList& lines) {
    loading_ = true;
    reset();
    readKeys(lines, [this](const QString& key, const std::function<QString()>& next) { readKey(key, next); });
    ui_->FrameLstSkapaDelblad->RefreshRows();
    FrmBlaUr::EditDelbladUrval(false, false, ui_->ComboBoxDelblad, sheets_);
    loading_ = false;
    UpdateControls();
}

void CheckMapPage::readKey(const QString& key, const std::function<QString()>& next) {
    if (key == QLatin1String("RIKEOFFSET")) {
        ui_->CheckBoxSkapaKarta->setChecked(true);
        ui_->EditRikeVOOffset->setText(next());
        ui_->EditRikeSNOffset->setText(next());
    } else if (key == QLatin1String("SKAPAKARTA")) {
        ui_->CheckBoxSkapaKarta->setChecked(true);
        const QString name = next();
        ui_->EditSkapKartPara->setText(name + QStringLiteral(" ; ") + next());
    } else if (key == QLatin1String("SKAPADELBLAD")) {
        ui_->FrameLstSkapaDelblad->rows += next();
    } else if (key == QLatin1String("HAMTAMALLKARTA")) {
        ui_->EditMallKarta->setText(next());
    } else if (key == QLatin1String("BASKAT")) {
        ui_->CheckBoxSkapaKarta->setChecked(false);
        const QString map = next();
        const bool parameter = map.size() > 1 && map[0] == u'%' && map[1] >= u'1' && map[1] <= u'9';
        (parameter ? ui_->RadioKarta2 : map.startsWith(u'%') ? ui_->RadioKarta0 : ui_->RadioKarta1)->setChecked(true);
        if (!map.startsWith(u'%'))
            ui_->EditKartNamn->setText(map);
    } else if (key == QLatin1String("FILVAL")) {
        sheets_ = RivUrval::ParseSelection(next());
    } else if (key == QLatin1String("SELEKT")) {
        const bool advanced = next().startsWith(u'A');
        readSelection(advanced, next());
    } else if (key == QLatin1String("LOGFIL")) {
        const QString file = next();
        ui_->CheckBoxLogfilLagraAuto->setChecked(!file.startsWith(u'-'));
        if (!file.startsWith(u'-'))
            ui_->EditLogFilnamn->setText(file);
    }
}

void CheckMapPage::readSelection(bool advanced, const QString& value) {
    ui_->CheckBoxAvanceradSelekt->setChecked(advanced);
    if (advanced)
        choose(ui_->ComboBoxAvanceradSelekt, value);
    else if (value.size() == 1)
        ui_->ComboBoxEnkelSelekt->setCurrentIndex(value == QLatin1String("-") ? 0 : 1);
    else
        choose(ui_->ComboBoxEnkelSelekt, value);
}

QStringList CheckMapPage::lines() const {
    SectionLines lines{{}};
    if (ui_->CheckBoxSkapaKarta->isChecked()) {
        const auto [name, parameters] = UbeUtils::SplitValueComment(ui_->EditSkapKartPara->text());
        lines.addAlone(QStringLiteral("RIKEOFFSET: %1 %2")
                           .arg(ui_->EditRikeVOOffset->text().trimmed(), ui_->EditRikeSNOffset->text().trimmed()));
        lines.addAlone(
            QStringLiteral("SKAPAKARTA: %1 '%2'")
                .arg(name.trimmed().isEmpty() ? QStringLiteral("?") : u'\'' + name.trimmed() + u'\'', parameters));
        for (const QString& row : std::as_const(ui_->FrameLstSkapaDelblad->rows))
            lines.addAlone(QStringLiteral("SKAPADELBLAD: '%1'").arg(row));
        if (const QString from = ui_->EditMallKarta->text().trimmed(); !from.isEmpty())
            lines.addAlone(QStringLiteral("HAMTAMALLKARTA: '%1'").arg(from));
    } else {
        lines.add(QStringLiteral("BASKAT: ") + (ui_->RadioKarta0->isChecked() ? QStringLiteral("%ACTBASKAT%")
                                                : ui_->RadioKarta2->isChecked()
                                                    ? QStringLiteral("%1%")
                                                    : u'\'' + ui_->EditKartNamn->text().trimmed() + u'\''));
        lines.add(RivUrval::SelectionText(sheets_));
        const int simple = ui_->ComboBoxEnkelSelekt->currentIndex();
        lines.add(QStringLiteral("SELEKT: ") +
                  (ui_->CheckBoxAvanceradSelekt->isChecked()
                       ? QStringLiteral("A ") + CmdUtils::QuoteValue(ui_->ComboBoxAvanceradSelekt->currentText())
                   : simple == 0 ? QStringLiteral("E -")
                   : simple == 1
                       ? QStringLiteral("E R")
                       : QStringLiteral("E ") + CmdUtils::QuoteValue(ui_->ComboBoxEnkelSelekt->currentText())));
    }
    const QString log = ui_->CheckBoxLogfilLagraAuto->isChecked() ? ui_->EditLogFilnamn->text().trimmed() : QString();
    lines.add(QStringLiteral("LOGFIL: ") + (log.isEmpty() ? QStringLiteral("-") : u'\'' + log + u'\''));
    return withoutHeading(lines);
}

void CheckMapPage::check(Faults& faults) {
    const auto plain = [&](QLineEdit* edit, bool needed) {
        const QString reason = Faults::unquotable(edit->text().trimmed(), needed);
        faults.require(*edit, reason.isEmpty(), reason);
    };
    if (ui_->CheckBoxSkapaKarta->isChecked()) {
        faults.numberOrMacro(*ui_->EditRikeVOOffset, -99999999, 99999999);
        faults.numberOrMacro(*ui_->EditRikeSNOffset, -99999999, 99999999);
        plain(ui_->EditSkapKartPara, true);
        plain(ui_->EditMallKarta, false);
    } else {
        if (ui_->RadioKarta1->isChecked()) {
            const QString reason = Faults::notAMap(ui_->EditKartNamn->text().trimmed());
            faults.require(*ui_->EditKartNamn, reason.isEmpty(), reason);
        }
        if (ui_->CheckBoxAvanceradSelekt->isChecked())
            faults.require(*ui_->ComboBoxAvanceradSelekt, ui_->ComboBoxAvanceradSelekt->currentIndex() >= 0,
                           QStringLiteral("Välj en selekteringsfil"));
    }
    if (ui_->CheckBoxLogfilLagraAuto->isChecked())
        plain(ui_->EditLogFilnamn, true);
}

void CheckMapPage::UpdateControls() {
    const bool create = ui_->CheckBoxSkapaKarta->isChecked(), advanced = ui_->CheckBoxAvanceradSelekt->isChecked();
    ui_->PageControlKarta->setCurrentWidget(create ? ui_->TabSheetSkapa : ui_->TabSheetAnge);
    ui_->EditKartNamn->setVisible(ui_->RadioKarta1->isChecked());
    ui_->ComboBoxAvanceradSelekt->setVisible(advanced);
    ui_->ComboBoxEnkelSelekt->setVisible(!advanced);
    ui_->EditLogFilnamn->setVisible(ui_->CheckBoxLogfilLagraAuto->isChecked());
}

void CheckMapPage::tell() {
    if (loading_)
        return;
    UpdateControls();
    if (changed)
        changed();
}

// ---- #FUNKTIONER ----

CheckFunctionsPage::CheckFunctionsPage(QWidget* parent) : SettingsPage(parent), ui_(std::make_unique<Ui::KontFunk>()) {
    ui_->setupUi(this);
    TFrameLista* list = ui_->FrameLstFunk;
    list->headings = {QStringLiteral("Funktioner"), QStringLiteral("Parametrar")};
    list->SetColumnFormats(QStringLiteral("-20s,-50s"));
    list->OnGetDisplayText = [](int column, int, const QString& text) {
        return column == 0 && text.endsWith(u':') ? text.chopped(1) : text;
    };
    list->OnChanged = [this] { tell(); };
    list->OnEdit = [this] { EditFunction(); };
    for (const CheckFunction& function : KontHant::Functions())
        ui_->ComboBoxFunktion->addItem(function.title() + QStringLiteral(" - ") + function.text(), function.title());
    const auto chosen = [this, list] {
        const QString name = ui_->ComboBoxFunktion->currentData().toString();
        list->newRow = name + rowSeparator + KontKomm::DefaultParameters(name);
    };
    chosen();
    connect(ui_->ComboBoxFunktion, &QComboBox::currentIndexChanged, this, chosen);
    for (QRadioButton* start : {ui_->RadioStart0, ui_->RadioStart1, ui_->RadioStart2})
        connect(start, &QRadioButton::clicked, this, [this] { tell(); });
}

CheckFunctionsPage::~CheckFunctionsPage() = default;

void CheckFunctionsPage::setLines(const QStringList& lines) {
    loading_ = true;
    ui_->FrameLstFunk->rows.clear();
    (lines.isEmpty() ? ui_->RadioStart2 : ui_->RadioStart0)->setChecked(true);
    readKeys(lines, [this](const QString& key, const std::function<QString()>& next) {
        if (key == QLatin1String("INTERAKTIVT") || key == QLatin1String("STARTMENY"))
            ui_->RadioStart2->setChecked(true);
        else if (key == QLatin1String("STARTDIREKT"))
            (ui_->RadioStart2->isChecked() ? ui_->RadioStart1 : ui_->RadioStart0)->setChecked(true);
        else
            ui_->FrameLstFunk->rows += key + rowSeparator + next();
    });
    ui_->FrameLstFunk->RefreshRows();
    loading_ = false;
}

QStringList CheckFunctionsPage::lines() const {
    SectionLines lines{{}};
    for (const QString& row : std::as_const(ui_->FrameLstFunk->rows)) {
        const auto [name, parameters] = UbeUtils::SplitValueComment(row);
        lines.addAlone(name + QStringLiteral(" '") + parameters + u'\'');
    }
    lines.addAlone(ui_->RadioStart0->isChecked()              ? QStringLiteral("STARTDIREKT: ")
                   : ui_->RadioStart1->isChecked() || several ? QStringLiteral("INTERAKTIVT: STARTDIREKT: ")
                                                              : QStringLiteral("STARTMENY: "));
    return withoutHeading(lines) + QStringList{{}};
}

void CheckFunctionsPage::tell() {
    if (!loading_ && changed)
        changed();
}

void CheckFunctionsPage::EditFunction() {
    const auto row = ui_->FrameLstFunk->GetCurrentRow();
    if (!row)
        return;
    auto [name, parameters] = UbeUtils::SplitValueComment(*row);
    const CheckFunction* function = KontHant::FindFunction(name.chopped(name.endsWith(u':')));
    if (function && KontFPara::EditParameters(*function, parameters))
        ui_->FrameLstFunk->SetCurrentRow(name + QStringLiteral(" ; ") + parameters);
}
