#include "plan/mapwindow/print/FrmPrint.h"

#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "ui_FrmPrint.h"

#include <QButtonGroup>
#include <QDesktopServices>
#include <QDoubleSpinBox>
#include <QFormLayout>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinterInfo>
#include <QPushButton>
#include <QUrl>

static const QString pdfFile = QStringLiteral("PDF-fil");

// What was chosen last, while the program runs.
struct Chosen {
    QString printer;
    std::optional<QPageLayout> paper;
    void take(const QPrinter& from) {
        printer = from.outputFormat() == QPrinter::PdfFormat ? pdfFile : from.printerName();
        paper = from.pageLayout();
    }
    void give(QPrinter& to) const {
        if (printer == pdfFile)
            to.setOutputFormat(QPrinter::PdfFormat);
        else if (!printer.isEmpty())
            to.setPrinterName(printer);
        if (paper)
            to.setPageLayout(*paper);
    }
};
static Chosen& chosen() {
    static Chosen last;
    return last;
}

static QList<QPageSize> paperSizes(const QPrinter& printer) {
    const QList<QPageSize> known = QPrinterInfo(printer).supportedPageSizes();
    if (!known.isEmpty())
        return known;
    QList<QPageSize> all; // of a PDF
    for (const auto id : {QPageSize::A5, QPageSize::A4, QPageSize::A3, QPageSize::A2, QPageSize::A1, QPageSize::A0})
        all.push_back(QPageSize(id));
    return all;
}

// Of its own, since the toolkit's knows real printers only.
void FrmPrint::showSetup(QWidget* owner) {
    QPrinter printer(QPrinter::HighResolution);
    chosen().give(printer);
    QPageLayout paper = printer.pageLayout();
    const QList<QPageSize> sizes = paperSizes(printer);

    QDialog dialog(owner);
    dialog.setObjectName(QStringLiteral("FormUtskriftsformat"));
    dialog.setWindowTitle(QStringLiteral("Skriv ut - Inställningar"));
    auto* rows = new QFormLayout(&dialog);
    auto* size = new QComboBox;
    size->setObjectName(QStringLiteral("ComboBoxPapper"));
    for (const QPageSize& each : sizes)
        size->addItem(each.name());
    size->setCurrentIndex(std::max(0, int(sizes.indexOf(paper.pageSize()))));
    rows->addRow(QStringLiteral("&Papper:"), size);
    auto* orientation = new QComboBox;
    orientation->setObjectName(QStringLiteral("ComboBoxOrientering"));
    orientation->addItems({QStringLiteral("Stående"), QStringLiteral("Liggande")}); // as QPageLayout counts them
    orientation->setCurrentIndex(paper.orientation());
    rows->addRow(QStringLiteral("&Orientering:"), orientation);
    const QMarginsF now = paper.margins(QPageLayout::Millimeter);
    std::array<QDoubleSpinBox*, 4> margins{};
    const std::pair<const char*, double> sides[]{
        {"&Vänster:", now.left()}, {"&Uppe:", now.top()}, {"&Höger:", now.right()}, {"&Nere:", now.bottom()}};
    for (size_t i = 0; i < margins.size(); ++i) {
        margins[i] = new QDoubleSpinBox;
        margins[i]->setRange(0, 100);
        margins[i]->setDecimals(1);
        margins[i]->setSuffix(QStringLiteral(" mm"));
        margins[i]->setValue(sides[i].second);
        rows->addRow(QString::fromUtf8(sides[i].first), margins[i]);
    }
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    rows->addRow(buttons);
    if (dialog.exec() != QDialog::Accepted)
        return;
    paper.setUnits(QPageLayout::Millimeter);
    paper.setPageSize(sizes[size->currentIndex()], paper.minimumMargins());
    paper.setOrientation(QPageLayout::Orientation(orientation->currentIndex()));
    const QMarginsF wanted(margins[0]->value(), margins[1]->value(), margins[2]->value(), margins[3]->value()),
        least = paper.minimumMargins();
    paper.setMargins({std::max(wanted.left(), least.left()), std::max(wanted.top(), least.top()),
                      std::max(wanted.right(), least.right()), std::max(wanted.bottom(), least.bottom())});
    printer.setPageLayout(paper);
    chosen().take(printer);
}

TFormPrinta::TFormPrinta(const std::array<QRectF, 3>& sections, QWidget* owner)
    : QDialog(owner), ui_(std::make_unique<Ui::FrmPrint>()), sections_(sections) {
    ui_->setupUi(this);
    plan_.unitMm = RivData::UnitMm();
    plan_.mapScale = RivData::MapScale();
    busy_ = true;
    ui_->ComboBoxSkrivare->addItems(QPrinterInfo::availablePrinterNames());
    ui_->ComboBoxSkrivare->addItem(pdfFile);
    chosen().give(printer_);
    const bool pdf = printer_.outputFormat() == QPrinter::PdfFormat;
    ui_->ComboBoxSkrivare->setCurrentIndex(
        std::max(0, ui_->ComboBoxSkrivare->findText(pdf ? pdfFile : printer_.printerName())));
    ui_->RadioSkarmdump->setChecked(true);
    ui_->EditOverlapp->setText(QStringLiteral("10"));
    setScale(RivData::MapScale());
    busy_ = false;

    connect(ui_->ComboBoxSkrivare, &QComboBox::currentIndexChanged, this, [this] { ComboBoxSkrivareChange(); });
    connect(ui_->ButtonInst, &QPushButton::clicked, this, [this] { ButtonInstClick(); });
    for (QRadioButton* choice : {ui_->RadioSkarmdump, ui_->RadioHelaKartan, ui_->RadioAngivet})
        connect(choice, &QRadioButton::clicked, this, [this, choice] {
            if (choice == ui_->RadioAngivet && sections_[2].width() < 1) {
                ShowInfo(QStringLiteral("Utsnitt är ej angivit."));
                ui_->RadioSkarmdump->setChecked(true);
            }
            Recalculate();
        });
    for (QRadioButton* choice : {ui_->RadioLiggande, ui_->RadioStaende})
        connect(choice, &QRadioButton::clicked, this, [this] {
            printer_.setPageOrientation(ui_->RadioLiggande->isChecked() ? QPageLayout::Landscape
                                                                        : QPageLayout::Portrait);
            Recalculate();
        });
    for (QLineEdit* field : {ui_->EditSkala, ui_->EditOverlapp})
        connect(field, &QLineEdit::textChanged, this, [this] { Recalculate(); });
    connect(ui_->CheckBoxFleraSidor, &QCheckBox::clicked, this, [this] {
        pagesChosen_ = true;
        Recalculate();
    });
    connect(ui_->ButtonSattDefaultSkala, &QPushButton::clicked, this, [this] { setScale(RivData::MapScale()); });
    for (QPushButton* fit : {ui_->ButtonFyllUtPappret, ui_->ButtonAlltPaEtt})
        connect(fit, &QPushButton::clicked, this, [this] { setScale(std::ceil(plan_.fitScale)); });
    connect(ui_->Knappar, &QDialogButtonBox::accepted, this, [this] { accept(); });
    connect(ui_->Knappar, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(ui_->Knappar, &QDialogButtonBox::helpRequested, this, [] {
        const QString page =
            Paths::join(Paths::programFolder(), QStringLiteral("Rivy"), QStringLiteral("Skriv_ut.html"));
        if (Paths::fileExists(page))
            QDesktopServices::openUrl(QUrl::fromLocalFile(Paths::resolve(page)));
    });
    ComboBoxSkrivareChange();
}

TFormPrinta::~TFormPrinta() = default;

void TFormPrinta::setScale(double scale) {
    ui_->EditSkala->setText(QString::number(scale, 'f', 0));
}

void TFormPrinta::ComboBoxSkrivareChange() {
    const QString name = ui_->ComboBoxSkrivare->currentText();
    if (name == pdfFile)
        printer_.setOutputFormat(QPrinter::PdfFormat);
    else
        printer_.setPrinterName(name);
    Recalculate();
}

void TFormPrinta::ButtonInstClick() {
    QPrintDialog dialog(&printer_, this);
    if (dialog.exec() != QDialog::Accepted)
        return reject();
    const int line = ui_->ComboBoxSkrivare->findText(printer_.printerName());
    if (printer_.outputFormat() == QPrinter::NativeFormat && line >= 0)
        ui_->ComboBoxSkrivare->setCurrentIndex(line);
    Recalculate();
}

void TFormPrinta::Recalculate() {
    if (busy_)
        return;
    const bool landscape = printer_.pageLayout().orientation() == QPageLayout::Landscape;
    (landscape ? ui_->RadioLiggande : ui_->RadioStaende)->setChecked(true);
    plan_.dpi = printer_.resolution();
    plan_.page = printer_.pageLayout().paintRectPixels(printer_.resolution()).size();
    const auto inMillimetres = [this](QSizeF size) {
        return QStringLiteral("%1 * %2 mm")
            .arg(std::lround(plan_.millimetres(size.width())))
            .arg(std::lround(plan_.millimetres(size.height())));
    };
    ui_->LabelPapper->setText(inMillimetres(plan_.page));
    plan_.section = sections_[ui_->RadioHelaKartan->isChecked() ? 1 : ui_->RadioAngivet->isChecked() ? 2 : 0];
    const auto number = [](const QLineEdit* field, double most) {
        const auto value = Numbers::parse(field->text());
        return value && *value >= 0 && *value <= most ? *value : -1;
    };
    plan_.scale = number(ui_->EditSkala, 999999999.9);
    plan_.overlapMm = number(ui_->EditOverlapp, 999.9);
    plan_.severalPages = ui_->CheckBoxFleraSidor->isChecked();
    plan_.plan();
    const bool larger = plan_.scale > 0 && plan_.largerThanPage();
    if (!pagesChosen_ && larger != plan_.severalPages) { // nothing is cut off unless the user wants it so
        ui_->CheckBoxFleraSidor->setChecked(larger);
        plan_.severalPages = larger;
        plan_.plan();
    }
    ui_->LabelUtsnitt->setText(plan_.scale > 0 ? inMillimetres(plan_.size) : QString());
    ui_->ButtonFyllUtPappret->setEnabled(plan_.scale > 0 && plan_.smallerThanPage());
    ui_->ButtonAlltPaEtt->setEnabled(larger);
    ui_->CheckBoxFleraSidor->setVisible(larger);
    ui_->LabelOverlapp->setVisible(larger && plan_.severalPages);
    ui_->EditOverlapp->setVisible(larger && plan_.severalPages);
    ui_->Knappar->button(QDialogButtonBox::Ok)->setEnabled(plan_.possible);
    showPreview();
}

void TFormPrinta::showPreview() {
    ui_->Image1->clear();
    if (!plan_.possible)
        return;
    const QSizeF paper = plan_.paper(), whole = paper.expandedTo(plan_.size);
    const double shrink = std::max(whole.width(), whole.height()) / 160, ratio = devicePixelRatioF();
    QPixmap image((whole / shrink * ratio).toSize() + QSize(2, 2));
    image.setDevicePixelRatio(ratio);
    image.fill(palette().color(QPalette::Window));
    QPainter painter(&image);
    const QRectF all(QPointF(), paper / shrink), section(plan_.margin() / shrink, plan_.size / shrink);
    const bool cut = !plan_.severalPages && plan_.largerThanPage();
    if (cut)
        painter.fillRect(section, QBrush(QColor(0xd0, 0x20, 0x20), Qt::BDiagPattern));
    ui_->Image1->setToolTip(cut ? QStringLiteral("Det rödstreckade får inte plats på pappret.") : QString());
    painter.fillRect(all, Qt::white);
    painter.setPen(Qt::black);
    painter.drawRect(all);
    painter.fillRect(section & all, QColor(0x70, 0x90, 0xd8));
    painter.setPen(Qt::red);
    const double overlap = plan_.overlap();
    for (int column = 1; column < plan_.columns; ++column)
        for (const double back : {0.0, overlap}) {
            const double x = (plan_.page.width() + (column - 1) * (plan_.page.width() - overlap) - back) / shrink;
            painter.drawLine(QPointF(x, 0), QPointF(x, all.height()));
        }
    for (int row = 1; row < plan_.rows; ++row)
        for (const double back : {0.0, overlap}) {
            const double y = (plan_.page.height() + (row - 1) * (plan_.page.height() - overlap) - back) / shrink;
            painter.drawLine(QPointF(0, y), QPointF(all.width(), y));
        }
    ui_->Image1->setPixmap(image);
}

void TFormPrinta::accept() {
    if (!plan_.possible)
        return;
    if (printer_.outputFormat() == QPrinter::PdfFormat) {
        const QString file =
            messages().saveFile(windowTitle(), QStringLiteral("Karta.pdf"), QStringLiteral("PDF (*.pdf)"));
        if (file.isEmpty())
            return;
        printer_.setOutputFileName(Paths::withExtension(file, QStringLiteral(".pdf")));
    }
    chosen().take(printer_);
    QDialog::accept();
}
