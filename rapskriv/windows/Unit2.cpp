#include "rapskriv/windows/Unit2.h"

#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/report/PrintJob.h"
#include "platform/report/ReportOutput.h"
#include "platform/widgets/Icons.h"
#include "rapskriv/windows/Printers.h"
#include "rapskriv/windows/Prntopt.h"

#include <QCloseEvent>
#include <QGraphicsView>
#include <QPainter>
#include <QPrintPreviewWidget>
#include <QWheelEvent>
#include <algorithm>

TUtskrift::TUtskrift(const PrintJob& job, std::unique_ptr<QPrinter>& printer)
    : job_(job), printer_(printer), pages_(QPrinter::HighResolution) {
    setObjectName(QStringLiteral("Utskrift"));
    pages_.setOutputFormat(QPrinter::PdfFormat); // never written
    pages_.setFullPage(true);
    ReportOutput::preparePages(pages_, job);
    ui_.setupUi(this);
    view_ = new QPrintPreviewWidget(&pages_, this);
    ui_.column->addWidget(view_, 1);
    const std::pair<QPushButton*, const char*> pictures[] = {{ui_.FirstPAgeButton, "first"},
                                                             {ui_.PrevPageButton, "prior"},
                                                             {ui_.NextPageButton, "next"},
                                                             {ui_.LastPageButton, "last"},
                                                             {ui_.ZoomButton, "search"}};
    for (const auto& [button, name] : pictures)
        button->setIcon(icon(QString::fromLatin1(name)));

    connect(view_, &QPrintPreviewWidget::paintRequested, this, [this](QPrinter* device) {
        QPainter painter(device);
        for (int page = 0; page < job_.pages(); ++page) {
            if (page > 0)
                device->newPage();
            ReportOutput::paintPage(painter, job_, page);
        }
    });
    connect(view_, &QPrintPreviewWidget::previewChanged, this, &TUtskrift::ShowPageNumber);
    connect(ui_.FirstPAgeButton, &QPushButton::clicked, this, [this] { turn(1); });
    connect(ui_.PrevPageButton, &QPushButton::clicked, this, [this] { turn(view_->currentPage() - 1); });
    connect(ui_.NextPageButton, &QPushButton::clicked, this, [this] { turn(view_->currentPage() + 1); });
    connect(ui_.LastPageButton, &QPushButton::clicked, this, [this] { turn(job_.pages()); });
    connect(ui_.PageCountButton, &QPushButton::clicked, this,
            [this] { ShowInfo(QStringLiteral("Antal sidor att skriva ut %1").arg(job_.pages())); });
    connect(ui_.ZoomButton, &QPushButton::clicked, this, &TUtskrift::nextMagnification);
    connect(ui_.ZoomMagButton, &QPushButton::clicked, this, &TUtskrift::ZoomMagButtonClick);
    connect(ui_.PrintButton, &QPushButton::clicked, this, &TUtskrift::PrintButtonClick);
    connect(ui_.ExportButton, &QPushButton::clicked, this, [this] { exportReport(job_); });
    connect(ui_.MailButton, &QPushButton::clicked, this, [this] { mailReport(job_); });
    connect(ui_.CloseWindowButton, &QPushButton::clicked, this, &QWidget::close);
    if (auto* pages = view_->findChild<QGraphicsView*>()) {
        pages->installEventFilter(this);
        pages->viewport()->installEventFilter(this);
        pages->setFocus();
    }
    ShowPageNumber();
}

void TUtskrift::ShowPageNumber() {
    ui_.LabelSida->setText(QStringLiteral("Sida %1").arg(std::max(view_->currentPage(), 1)));
}

void TUtskrift::turn(int page) {
    view_->setCurrentPage(std::clamp(page, 1, job_.pages()));
    ShowPageNumber();
}

// The whole page, its width, its real size, and so on.
void TUtskrift::nextMagnification() {
    if (view_->zoomMode() == QPrintPreviewWidget::FitInView)
        view_->fitToWidth();
    else if (view_->zoomMode() == QPrintPreviewWidget::FitToWidth)
        view_->setZoomFactor(1);
    else
        view_->fitInView();
}

void TUtskrift::ZoomMagButtonClick() {
    const auto typed = messages().inputText(QStringLiteral("Zoom Faktor"),
                                            QStringLiteral("Skriv ett tal mellan. (25 - 400)"), QStringLiteral("125"));
    if (!typed)
        return;
    const auto factor = Numbers::parseInt(*typed);
    if (!factor || *factor < 25 || *factor > 400)
        ShowError(QStringLiteral("Fel Zoom Faktor angiven"));
    else
        view_->setZoomFactor(double(*factor) / 100);
}

void TUtskrift::PrintButtonClick() {
    TFrmPrintOptions options(job_.pages(), this);
    if (options.exec() != QDialog::Accepted)
        return;
    if (!printer_)
        printer_ = currentPrinter();
    if (printer_)
        printer_->setCopyCount(options.copies());
    printReport(job_, printer_.get(), {options.first(), options.last()});
}

bool TUtskrift::takesKey(int key) {
    const int page = view_->currentPage();
    switch (key) {
    case Qt::Key_PageUp:
        turn(page - 1);
        return true;
    case Qt::Key_PageDown:
        turn(page + 1);
        return true;
    case Qt::Key_Home:
        turn(1);
        return true;
    case Qt::Key_End:
        turn(job_.pages());
        return true;
    case Qt::Key_Escape:
        close();
        return true;
    default:
        return false;
    }
}

// From the buttons, which have no use for these keys.
void TUtskrift::keyPressEvent(QKeyEvent* event) {
    if (!takesKey(event->key()))
        QWidget::keyPressEvent(event);
}

bool TUtskrift::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::KeyPress && takesKey(static_cast<QKeyEvent*>(event)->key()))
        return true;
    if (event->type() == QEvent::Wheel) {
        const auto* wheel = static_cast<QWheelEvent*>(event);
        if (wheel->modifiers() & Qt::ControlModifier) {
            view_->setZoomFactor(
                std::clamp(view_->zoomFactor() * (wheel->angleDelta().y() > 0 ? 1.15 : 1 / 1.15), 0.25, 4.0));
            return true;
        }
    }
    return QWidget::eventFilter(object, event);
}

void TUtskrift::closeEvent(QCloseEvent* event) {
    event->accept();
    Q_EMIT closed();
}
