#include "rivycmd/plot/windows/PlotPage.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/extents/FrmUtbre.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "rivycmd/plot/PlotKomm.h"
#include "rivycmd/plot/PlotUt.h"
#include "rivycmd/plot/windows/PlotFIns.h"
#include "ui_PlotFrm.h"

#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

using P = AnvParaType;

namespace {

constexpr const char* sections = "flo"; // that other files may have

QString headingOf(char letter) {
    return letter == 'f'   ? QStringLiteral("#FORMAT")
           : letter == 'l' ? QStringLiteral("#LAYOUT")
                           : QStringLiteral("#FONTER");
}

void choose(QComboBox* combo, const QString& text) {
    if (combo->findText(text, Qt::MatchFixedString) < 0 && !text.isEmpty())
        combo->addItem(text);
    combo->setCurrentIndex(combo->findText(text, Qt::MatchFixedString));
}

} // namespace

PlotPage::PlotPage(PlotRun& run) : ui_(std::make_unique<Ui::PlotFrm>()), run_(run), settings_(run.settings()) {
    ui_->setupUi(this);
    if (settings_.para.sheets.kind == TDelbladUrval::None)
        settings_.para.sheets.kind = TDelbladUrval::Current;
    ui_->ComboBoxManer->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("M_"), 0, true));
    ui_->ComboBoxSkrivare->addItems(PlotUt::printers());
    ShowSettings();

    connect(ui_->ComboBoxDelblad, &QComboBox::activated, this, [this](int item) {
        settings_.para.sheets.kind = TDelbladUrval::Kind(item + 1);
        FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, settings_.para.sheets);
        UpdateControls();
    });
    connect(ui_->ButtonDelbladSkikt, &QToolButton::clicked, this, [this] {
        FrmBlaUr::EditDelbladUrval(true, true, ui_->ComboBoxDelblad, settings_.para.sheets);
        UpdateControls();
    });
    connect(ui_->ComboBoxUtbredning, &QComboBox::activated, this, [this](int item) {
        settings_.para.extent.kind = FrmUtbre::KindOfItem(item, 'P');
        const bool more = QByteArrayView("EIK").contains(settings_.para.extent.kind);
        FrmUtbre::EditUtbredning(more, ui_->ComboBoxUtbredning, settings_.para.extent);
        UpdateControls();
    });
    connect(ui_->ButtonUtbredning, &QToolButton::clicked, this, [this] {
        FrmUtbre::EditUtbredning(true, ui_->ComboBoxUtbredning, settings_.para.extent);
        UpdateControls();
    });
    const std::pair<char, QToolButton*> buttons[]{
        {'f', ui_->ButtonFormat}, {'l', ui_->ButtonLayout}, {'o', ui_->ButtonFonter}};
    for (const auto& [letter, button] : buttons) {
        connect(combo(letter), &QComboBox::activated, this,
                [this, c = letter](int i) { ComboBoxSettingsChange(c, i); });
        connect(button, &QToolButton::clicked, this, [this, c = letter] { ButtonInstallningarClick(c); });
    }
    connect(ui_->ButtonSkrivareInstallning, &QToolButton::clicked, this, [this] {
        QPrinter printer(QPrinterInfo::printerInfo(ui_->ComboBoxSkrivare->currentText()));
        if (QPrintDialog(&printer, this).exec() == QDialog::Accepted && !printer.printerName().isEmpty())
            choose(ui_->ComboBoxSkrivare, printer.printerName());
        UpdateControls();
    });
    for (QComboBox* box : {ui_->ComboBoxManer, ui_->ComboBoxPlotlog, ui_->ComboBoxSkrivare})
        connect(box, &QComboBox::activated, this, &PlotPage::UpdateControls);
    for (QCheckBox* box : {ui_->CheckBoxViaPlotlog, ui_->CheckBoxTillFil, ui_->CheckBoxVridnaWindowsTexter})
        connect(box, &QCheckBox::toggled, this, &PlotPage::UpdateControls);
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textEdited, this, &PlotPage::UpdateControls);
    UpdateControls();
}

PlotPage::~PlotPage() = default;

QComboBox* PlotPage::combo(char letter) const {
    return letter == 'f' ? ui_->ComboBoxFormat : letter == 'l' ? ui_->ComboBoxLayout : ui_->ComboBoxFonter;
}

void PlotPage::ShowSettings() {
    filling_ = true;
    P& p = settings_.para;
    FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, p.sheets);
    FrmUtbre::EditUtbredning(false, ui_->ComboBoxUtbredning, p.extent);
    for (const char* letter = sections; *letter; ++letter)
        FillSettingsList(*letter);
    choose(ui_->ComboBoxManer, p.maner.isEmpty() ? DefFiler::ManerPath(false) : p.maner);
    ui_->CheckBoxViaPlotlog->setChecked(p.viaPlotLog);
    FillPlotLogList();
    ui_->CheckBoxTillFil->setChecked(p.toFile);
    const bool port = p.folder.startsWith(u"LPT", Qt::CaseInsensitive);
    ui_->EditUtKat->setText(port || p.folder.isEmpty() || !Paths::folderOf(p.folder).isEmpty()
                                ? p.folder
                                : Paths::join(Paths::programFolder(), p.folder));
    if (p.printer.isEmpty())
        ui_->ComboBoxSkrivare->setCurrentText(QPrinterInfo::defaultPrinterName());
    else
        choose(ui_->ComboBoxSkrivare, p.printer);
    ui_->EditFilRubrikNamn->setText(p.name.isEmpty() ? ProjUtil::ActiveProject().mapName : p.name);
    ui_->EditKartSkala->setText(Numbers::formatFixed(p.scale, 0));
    QLineEdit* const scales[]{ui_->EditSkalaPkt, ui_->EditSkalaLinBre, ui_->EditSkalaYta};
    for (std::size_t i = 0; i < 3; ++i)
        scales[i]->setText(Numbers::formatFixed(p.symbolScales[i], 2));
    ui_->EditSkalaLin->setText(Numbers::formatFixed(RivData::SymbolFactors()[1], 2));
    ui_->CheckBoxVridnaWindowsTexter->setChecked(p.rotatedTexts);
    filling_ = false;
}

// ---- format, layout and fonts ----

void PlotPage::FillSettingsList(char letter) {
    QComboBox* box = combo(letter);
    const QString& link = settings_.links[letter];
    box->clear();
    box->addItem(link.isEmpty() ? PlotKomm::DescribePlotSettings(settings_.para, letter) : u'(' + link + u')');
    box->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("P") + QLatin1Char(letter), 0, true));
    box->setCurrentIndex(0);
}

QStringList PlotPage::section(char letter) const {
    const auto link = settings_.links.find(letter);
    if (link != settings_.links.end() && !link->second.isEmpty())
        return {headingOf(letter) + QStringLiteral(" ;#") + link->second, {}};
    return PlotKomm::WritePlotSection(settings_.para, letter);
}

void PlotPage::ComboBoxSettingsChange(char letter, int item) {
    if (item > 0 && !run_.read(settings_, {headingOf(letter) + QStringLiteral(" ;#") + combo(letter)->currentText()}))
        messages().error(combo(letter)->currentText() + QStringLiteral(" kunde ej läsas."));
    FillSettingsList(letter);
    UpdateControls();
}

void PlotPage::ButtonInstallningarClick(char letter) {
    QStringList lines;
    for (const char* each = sections; *each; ++each)
        lines += section(*each);
    if (!PlotFIns::EditSections(letter, lines) || !run_.read(settings_, lines))
        return;
    for (const char* each = sections; *each; ++each)
        FillSettingsList(*each);
    UpdateControls();
}

void PlotPage::FillPlotLogList() {
    static const std::array<QString, 4> colours{QStringLiteral("Svart-Vit"), QStringLiteral("Färg"),
                                                QStringLiteral("4 färgsfilmer"), QStringLiteral("Fler färgsfilmer")};
    const QString kind = PlotKomm::PlotLogKind(settings_.para);
    if (plotLogKind_ == kind)
        return;
    const bool first = plotLogKind_.isEmpty();
    plotLogKind_ = kind;
    ui_->LabelPlotlogTyp->setText(colours[std::size_t(settings_.para.colours)]);
    ui_->ComboBoxPlotlog->clear();
    ui_->ComboBoxPlotlog->addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
    if (!first) // the other kind's
        settings_.para.plotLog.clear();
    choose(ui_->ComboBoxPlotlog, PlotKomm::PlotLog(settings_.para));
}

// ---- what is chosen ----

void PlotPage::UpdateControls() {
    if (filling_)
        return;
    P& p = settings_.para;
    FillPlotLogList();
    p.viaPlotLog = ui_->CheckBoxViaPlotlog->isChecked();
    p.plotLog = ui_->ComboBoxPlotlog->currentText();
    p.toFile = ui_->CheckBoxTillFil->isChecked();
    p.folder = ui_->EditUtKat->text().trimmed();
    p.printer = ui_->ComboBoxSkrivare->currentText();
    p.maner = ui_->ComboBoxManer->currentText();
    const QString name = ui_->EditFilRubrikNamn->text().trimmed();
    p.name = name == ProjUtil::ActiveProject().mapName ? QString() : name;
    p.rotatedTexts = ui_->CheckBoxVridnaWindowsTexter->isChecked();
    for (QWidget* widget : std::initializer_list<QWidget*>{ui_->ComboBoxPlotlog, ui_->LabelPlotlogTyp})
        widget->setVisible(p.viaPlotLog);
    for (QWidget* widget : std::initializer_list<QWidget*>{ui_->LabelUtKat, ui_->EditUtKat})
        widget->setVisible(p.toFile);
    for (QWidget* widget :
         std::initializer_list<QWidget*>{ui_->LabelSkrivare, ui_->ComboBoxSkrivare, ui_->ButtonSkrivareInstallning})
        widget->setVisible(!p.toFile);
    ui_->CheckBoxVridnaWindowsTexter->setVisible(p.format == P::Raster);

    faults_.clear();
    const auto plain = [&](QLineEdit* edit, bool needed) {
        const QString text = edit->text().trimmed();
        faults_.require(*edit, !text.contains(u'\'') && !(needed && text.isEmpty()),
                        text.isEmpty() ? QStringLiteral("Ska fyllas i") : QStringLiteral("Får inte innehålla '"));
    };
    if (p.toFile)
        plain(ui_->EditUtKat, true);
    plain(ui_->EditFilRubrikNamn, false);
    faults_.number(*ui_->EditKartSkala, 1, 999999999, p.scale);
    faults_.number(*ui_->EditSkalaPkt, 0.01, 999, p.symbolScales[0]);
    faults_.number(*ui_->EditSkalaLinBre, 0.01, 999, p.symbolScales[1]);
    faults_.number(*ui_->EditSkalaYta, 0.01, 999, p.symbolScales[2]);
    missing_ = PlotRun::missing(p);
    if (!p.toFile && p.printer.isEmpty())
        missing_ += QStringLiteral(" Skrivare");
    missing_ += showSizes();
    if (missing_.isEmpty() && faults_.first())
        missing_ = QStringLiteral(" Parametrar");
    ui_->LabelSkala->setText(QStringLiteral("1:") + ui_->EditKartSkala->text());
    if (changed)
        changed();
}

QString PlotPage::showSizes() {
    ui_->LabelKartStorlek->setText(QStringLiteral("??"));
    ui_->LabelUtStorlek->setText(QStringLiteral("??"));
    ui_->LabelFel->clear();
    if (faults_.first())
        return {};
    try {
        const WaitCursor wait;
        const MapRect window = run_.plotWindow(settings_.para);
        if (!(window.x0 + 2 < window.x1 && window.y0 < window.y1))
            return QStringLiteral(" utbredning");
        const auto [map, output] = PlotRun::sizes(settings_.para, window);
        ui_->LabelKartStorlek->setText(map);
        ui_->LabelUtStorlek->setText(output);
        return {};
    } catch (const std::exception& error) {
        ui_->LabelFel->setText(QString::fromUtf8(error.what()).trimmed());
        return QStringLiteral(" utbredning");
    }
}

bool PlotPage::confirmStart(const QString& caption) {
    run_.allFilms = true;
    if (!settings_.para.films() || settings_.para.viaPlotLog)
        return messages().confirm(QStringLiteral("Starta utkörningen"), caption);
    const Answer all = messages().ask(QStringLiteral("Ska alla filmer köras ut?"), Answer::Cancel, true, caption);
    run_.allFilms = all == Answer::Yes;
    return all != Answer::Cancel;
}

void PlotPage::take() {
    run_.settings() = settings_;
}

QStringList PlotPage::settings() const {
    QStringList lines;
    for (const char* letter = sections; *letter; ++letter)
        lines += section(*letter);
    return lines + PlotKomm::WritePlotSection(settings_.para, 'k') + PlotKomm::WritePlotSection(settings_.para, 'u');
}
