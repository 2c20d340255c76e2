#include "rivycmd/plot/windows/PlotPage.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/extents/FrmUtbre.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/WindowHost.h"
#include "rivycmd/plot/PlotKomm.h"
#include "rivycmd/plot/PlotUt.h"
#include "rivycmd/plot/windows/PlotFIns.h"
#include "ui_PlotFrm.h"

#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

using P = AnvParaType;

namespace {

void choose(QComboBox* combo, const QString& text) {
    if (combo->findText(text, Qt::MatchFixedString) < 0 && !text.isEmpty())
        combo->addItem(text);
    combo->setCurrentIndex(combo->findText(text, Qt::MatchFixedString));
}

} // namespace

PlotPage::PlotPage(PlotRun& run) : ui_(std::make_unique<Ui::PlotFrm>()), run_(run), para_(run.settings()) {
    ui_->setupUi(this);
    if (para_.sheets.kind == TDelbladUrval::None)
        para_.sheets.kind = TDelbladUrval::Current;
    ui_->ComboBoxManer->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("M_"), 0, true));
    ui_->ComboBoxSkrivare->addItems(PlotUt::printers());
    lists_ = std::make_unique<SectionLists>(
        SectionLists::Run{'P', [this](char section) { return PlotKomm::DescribePlotSettings(para_, section); },
                          [this](char section) { return PlotKomm::WritePlotSection(para_, section); },
                          [this](const QStringList& lines) { return run_.read(para_, lines); }, PlotFIns::EditSections},
        std::vector<SectionLists::List>{{'f', ui_->ComboBoxFormat, ui_->ButtonFormat},
                                        {'l', ui_->ComboBoxLayout, ui_->ButtonLayout},
                                        {'o', ui_->ComboBoxFonter, ui_->ButtonFonter}},
        run.links());
    lists_->changed = [this] { UpdateControls(); };
    ShowSettings();

    connect(ui_->ComboBoxDelblad, &QComboBox::activated, this, [this](int item) {
        para_.sheets.kind = TDelbladUrval::Kind(item + 1);
        FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, para_.sheets);
        UpdateControls();
    });
    connect(ui_->ButtonDelbladSkikt, &QToolButton::clicked, this, [this] {
        FrmBlaUr::EditDelbladUrval(true, true, ui_->ComboBoxDelblad, para_.sheets);
        UpdateControls();
    });
    connect(ui_->ComboBoxUtbredning, &QComboBox::activated, this, [this](int item) {
        para_.extent.kind = FrmUtbre::KindOfItem(item, 'P');
        const bool more = QByteArrayView("EIK").contains(para_.extent.kind);
        FrmUtbre::EditUtbredning(more, ui_->ComboBoxUtbredning, para_.extent);
        UpdateControls();
    });
    connect(ui_->ButtonUtbredning, &QToolButton::clicked, this, [this] {
        FrmUtbre::EditUtbredning(true, ui_->ComboBoxUtbredning, para_.extent);
        UpdateControls();
    });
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
    offerPath(ui_->EditUtKat, true);
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textEdited, this, &PlotPage::UpdateControls);
    UpdateControls();
}

PlotPage::~PlotPage() = default;

void PlotPage::ShowSettings() {
    filling_ = true;
    P& p = para_;
    FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, p.sheets);
    FrmUtbre::EditUtbredning(false, ui_->ComboBoxUtbredning, p.extent);
    choose(ui_->ComboBoxManer, p.maner.isEmpty() ? DefFiler::ManerPath(false) : p.maner);
    ui_->CheckBoxViaPlotlog->setChecked(p.viaPlotLog);
    FillPlotLogList();
    ui_->CheckBoxTillFil->setChecked(p.toFile);
    const bool port = p.folder.startsWith(u"LPT", Qt::CaseInsensitive);
    ui_->EditUtKat->setText(port ? p.folder : PlotUt::placeOf(p.folder));
    if (p.printer.isEmpty() || p.printer == QLatin1String("-"))
        ui_->ComboBoxSkrivare->setCurrentText(QPrinterInfo::defaultPrinterName());
    else
        choose(ui_->ComboBoxSkrivare, p.printer);
    ui_->EditFilRubrikNamn->setText(p.name.isEmpty() ? ProjUtil::ActiveProject().mapName : p.name);
    ui_->EditKartSkala->setText(Numbers::formatFixed(p.scale, 0));
    QLineEdit* const scales[]{ui_->EditSkalaPkt, ui_->EditSkalaLinBre, ui_->EditSkalaYta};
    for (std::size_t i = 0; i < 3; ++i)
        scales[i]->setText(Numbers::formatFixedSv(p.symbolScales[i], 2));
    ui_->EditSkalaLin->setText(Numbers::formatFixedSv(RivData::SymbolFactors()[1], 2));
    ui_->CheckBoxVridnaWindowsTexter->setChecked(p.rotatedTexts);
    filling_ = false;
}

void PlotPage::FillPlotLogList() {
    static const std::array<QString, 4> colours{QStringLiteral("Svart-Vit"), QStringLiteral("Färg"),
                                                QStringLiteral("4 färgsfilmer"), QStringLiteral("Fler färgsfilmer")};
    const QString kind = PlotKomm::PlotLogKind(para_);
    if (plotLogKind_ == kind)
        return;
    const bool first = plotLogKind_.isEmpty();
    plotLogKind_ = kind;
    ui_->LabelPlotlogTyp->setText(colours[std::size_t(para_.colours)]);
    ui_->ComboBoxPlotlog->clear();
    ui_->ComboBoxPlotlog->addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
    if (!first) // the other kind's
        para_.plotLog.clear();
    choose(ui_->ComboBoxPlotlog, PlotKomm::PlotLog(para_));
}

// ---- what is chosen ----

void PlotPage::UpdateControls() {
    if (filling_)
        return;
    P& p = para_;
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
        const QString reason = Faults::unquotable(edit->text().trimmed(), needed);
        faults_.require(*edit, reason.isEmpty(), reason);
    };
    if (p.toFile)
        plain(ui_->EditUtKat, true);
    plain(ui_->EditFilRubrikNamn, false);
    faults_.require(*ui_->EditFilRubrikNamn, name.isEmpty() || Paths::isPlainName(name),
                    QStringLiteral("Så kan ingen fil heta"));
    faults_.number(*ui_->EditKartSkala, 1, 999999999, p.scale);
    faults_.number(*ui_->EditSkalaPkt, 0.01, 999, p.symbolScales[0]);
    faults_.number(*ui_->EditSkalaLinBre, 0.01, 999, p.symbolScales[1]);
    faults_.number(*ui_->EditSkalaYta, 0.01, 999, p.symbolScales[2]);
    missing_ = PlotRun::missing(p);
    if (!p.toFile && p.printer.isEmpty())
        missing_ += QStringLiteral(" Skrivare");
    if (!missing_.isEmpty() && missing_[0] != u' ')
        missing_.prepend(u' ');
    missing_ += showSizes();
    if (!p.toFile && p.format != P::PostScript && p.format != P::HpGl)
        ui_->LabelFel->setText(QStringLiteral("Till en skrivare går bara PostScript och HP-GL."));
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
        const MapRect window = run_.plotWindow(para_);
        if (!(window.x0 + 2 < window.x1 && window.y0 < window.y1))
            return QStringLiteral(" utbredning");
        const auto [map, output] = PlotRun::sizes(para_, window);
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
    if (!para_.films() || para_.viaPlotLog)
        return messages().confirm(QStringLiteral("Starta utkörningen"), caption);
    const Answer all = messages().ask(QStringLiteral("Ska alla filmer köras ut?"), Answer::Cancel, true, caption);
    run_.allFilms = all == Answer::Yes;
    return all != Answer::Cancel;
}

void PlotPage::take() {
    run_.settings() = para_;
}

QStringList PlotPage::settings() const {
    return lists_->sections() + PlotKomm::WritePlotSection(para_, 'k') + PlotKomm::WritePlotSection(para_, 'u');
}
