#include "rivycmd/check/windows/CheckPage.h"

#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/settings/KontFSel.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Messages.h"
#include "rivycmd/check/windows/KontFIns.h"
#include "ui_KontFrm.h"

namespace {

const QString separator = QStringLiteral(" ; ");

// The function lines of a "Kf" file, as a settings file that links to it has them.
QStringList functionsOfList(const QString& spec) {
    QStringList functions;
    for (const QString& line : CmdPUtil::ReadSettings(ProjUtil::SettingsFilePath(QStringLiteral("Kf"), spec)).lines) {
        qsizetype at = 0;
        while (const auto key = CmdPUtil::NextKey(at, line))
            if (KontHant::IsFunctionName(*key))
                functions += *key + separator + CmdPUtil::NextToken(at, line).value_or(QString());
    }
    return functions;
}

} // namespace

CheckPage::CheckPage(CheckRun& run) : ui_(std::make_unique<Ui::KontFrm>()), run_(run) {
    ui_->setupUi(this);
    FrmSelek::FillChoices(*ui_->ComboBoxEnkelSelekt);
    ui_->ComboBoxAvanceradSelekt->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("Sa"), 0, true));
    ui_->ComboBoxEgnaFunk->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("Kf"), 0, true));
    for (const CheckFunction& function : KontHant::Functions())
        ui_->ComboBoxFunktion->addItem(function.title());
    LoadControls(run.settings());

    for (QCheckBox* box : {ui_->CheckBoxAvanceradSelekt, ui_->CheckBoxEgenDefinierade})
        connect(box, &QCheckBox::toggled, this, &CheckPage::UpdateControls);
    for (QComboBox* combo :
         {ui_->ComboBoxEnkelSelekt, ui_->ComboBoxAvanceradSelekt, ui_->ComboBoxFunktion, ui_->ComboBoxEgnaFunk})
        connect(combo, &QComboBox::currentIndexChanged, this, &CheckPage::UpdateControls);
    connect(ui_->ComboBoxDelblad, &QComboBox::activated, this, [this](int item) {
        sheets_.kind = TDelbladUrval::Kind(item + 1);
        FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, sheets_);
        UpdateControls();
    });
    connect(ui_->ButtonDelbladSkikt, &QToolButton::clicked, this, [this] {
        FrmBlaUr::EditDelbladUrval(true, true, ui_->ComboBoxDelblad, sheets_);
        UpdateControls();
    });
    connect(ui_->ButtonSelekt, &QToolButton::clicked, this, [this] {
        if (ui_->CheckBoxAvanceradSelekt->isChecked())
            KontFSel::FillSettingsCombo(QStringLiteral("Sa"), ui_->ComboBoxAvanceradSelekt);
        else
            FrmSelek::EditForRun(*ui_->ComboBoxEnkelSelekt);
        UpdateControls();
    });
    connect(ui_->ButtonFunktion, &QToolButton::clicked, this, &CheckPage::ButtonFunktionClick);
    UpdateControls();
}

CheckPage::~CheckPage() = default;

void CheckPage::LoadControls(const CheckSettings& settings) {
    sheets_ = settings.sheets;
    if (sheets_.kind == TDelbladUrval::None)
        sheets_.kind = TDelbladUrval::Current;
    FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, sheets_);
    ui_->CheckBoxAvanceradSelekt->setChecked(!settings.simpleSelection);
    QComboBox* codes = settings.simpleSelection ? ui_->ComboBoxEnkelSelekt : ui_->ComboBoxAvanceradSelekt;
    codes->setCurrentIndex(settings.codes == CheckSettings::File
                               ? codes->findText(settings.selectionFile, Qt::MatchFixedString)
                               : int(settings.codes));
    ui_->CheckBoxEgenDefinierade->setChecked(!settings.functionList.isEmpty());
    ui_->ComboBoxEgnaFunk->setCurrentIndex(std::max(0, ui_->ComboBoxEgnaFunk->findText(settings.functionList)));
    if (settings.functionList.isEmpty() && settings.functions.size() > 1) {
        given_ = settings.functions;
    } else if (settings.functions.size() == 1) {
        const auto [name, parameters] = UbeUtils::SplitValueComment(settings.functions.first());
        parameters_[name] = parameters;
        ui_->ComboBoxFunktion->setCurrentIndex(std::max(0, ui_->ComboBoxFunktion->findText(name)));
    }
}

QString CheckPage::function() const {
    return ui_->ComboBoxFunktion->currentText();
}

CheckSettings CheckPage::chosen() const {
    CheckSettings settings;
    settings.sheets = sheets_;
    settings.simpleSelection = !ui_->CheckBoxAvanceradSelekt->isChecked();
    const QComboBox* codes = settings.simpleSelection ? ui_->ComboBoxEnkelSelekt : ui_->ComboBoxAvanceradSelekt;
    const bool file = !settings.simpleSelection || codes->currentIndex() > 1;
    settings.codes = file ? CheckSettings::File : CheckSettings::Codes(std::max(0, codes->currentIndex()));
    settings.selectionFile = file ? codes->currentText() : QString();
    if (!given_.isEmpty()) {
        settings.functions = given_;
    } else if (ui_->CheckBoxEgenDefinierade->isChecked()) {
        settings.functionList = ui_->ComboBoxEgnaFunk->currentText();
        settings.functions = functionsOfList(settings.functionList);
    } else {
        settings.functions = {function() + separator +
                              parameters_.value(function(), KontKomm::DefaultParameters(function()))};
    }
    return settings;
}

QString CheckPage::missing() const {
    const CheckSettings settings = chosen();
    if (settings.codes == CheckSettings::File && settings.selectionFile.isEmpty())
        return QStringLiteral(" Selektering");
    if (settings.functions.isEmpty())
        return QStringLiteral(" Funktion");
    const CheckFunction* only = settings.functions.size() == 1 ? KontHant::FindFunction(function()) : nullptr;
    if (settings.simpleSelection && only && only->codesFromFile)
        return QStringLiteral(" Funktionen kräver avancerad selektering");
    return {};
}

bool CheckPage::confirmStart(const QString& caption) {
    const QStringList functions = chosen().functions;
    const bool changes = std::any_of(functions.begin(), functions.end(), [](const QString& line) {
        const CheckFunction* function = KontHant::FindFunction(UbeUtils::SplitValueComment(line).value);
        CheckParameters para;
        return function && KontKomm::ParseParameters(*function, UbeUtils::SplitValueComment(line).comment, para) &&
               CheckRun::changesMap(*function, para);
    });
    return messages().confirm(changes ? QStringLiteral("Starta kontrollen? Den ändrar kartans filer.")
                                      : QStringLiteral("Starta kontrollen"),
                              caption);
}

void CheckPage::take() {
    run_.settings() = chosen();
}

QStringList CheckPage::settings() const {
    const CheckSettings before = run_.settings();
    run_.settings() = chosen();
    const QStringList lines = run_.settingsLines();
    run_.settings() = before;
    return lines;
}

void CheckPage::UpdateControls() {
    const bool advanced = ui_->CheckBoxAvanceradSelekt->isChecked(), list = ui_->CheckBoxEgenDefinierade->isChecked(),
               given = !given_.isEmpty();
    ui_->ComboBoxAvanceradSelekt->setVisible(advanced);
    ui_->ComboBoxEnkelSelekt->setVisible(!advanced);
    ui_->CheckBoxEgenDefinierade->setVisible(!given);
    ui_->ComboBoxFunktion->setVisible(!list && !given);
    ui_->ComboBoxEgnaFunk->setVisible(list && !given);
    const CheckFunction* only = given || list ? nullptr : KontHant::FindFunction(function());
    QString help = given ? QStringLiteral("Enligt lista") : only ? only->text() : QString();
    ui_->LabelHelpText->setText(help);
    const bool wholeMap = only && only->runMap;
    if (wholeMap && sheets_.kind != TDelbladUrval::All) {
        sheetsBefore_ = std::exchange(sheets_, {});
        sheets_.kind = TDelbladUrval::All;
        FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, sheets_);
    } else if (!wholeMap && sheetsBefore_) {
        sheets_ = *std::exchange(sheetsBefore_, std::nullopt);
        FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, sheets_);
    }
    if (changed)
        changed();
}

void CheckPage::ButtonFunktionClick() {
    const CheckSettings settings = chosen();
    if (!given_.isEmpty() || !settings.functionList.isEmpty()) {
        const QString name = settings.functionList.isEmpty() ? QString() : settings.functionList + u'\n';
        messages().info(name + QStringLiteral("Innehåller följande funktioner:\n\n") + settings.functions.join(u'\n'));
        return;
    }
    if (settings.functions.isEmpty()) // no list is chosen yet
        return;
    QString parameters = UbeUtils::SplitValueComment(settings.functions.first()).comment;
    if (KontFPara::EditParameters(*KontHant::FindFunction(function()), parameters))
        parameters_[function()] = parameters;
}
