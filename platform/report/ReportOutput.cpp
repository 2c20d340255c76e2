#include "platform/report/ReportOutput.h"

#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/WholeFile.h"
#include "platform/report/PrintJob.h"

#include <QPageLayout>
#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>
#include <algorithm>

namespace {

// Of pages that the report has, counted from 0; `last` is the one behind.
std::pair<int, int> within(const PrintJob& job, const PageRange& pages) {
    const int last = pages.last > 0 ? std::min(pages.last, job.pages()) : job.pages();
    return {std::clamp(pages.first, 1, last) - 1, last};
}

} // namespace

void ReportOutput::preparePages(QPagedPaintDevice& device, const PrintJob& job) {
    device.setPageLayout(QPageLayout(QPageSize(QPageSize::A4),
                                     job.isLandscape() ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF()));
}

void ReportOutput::paintPage(QPainter& painter, const PrintJob& job, int page) {
    painter.save();
    painter.scale(painter.device()->logicalDpiX() / 2540.0, painter.device()->logicalDpiY() / 2540.0);
    job.paint(painter, page);
    painter.restore();
}

bool ReportOutput::savePdf(const PrintJob& job, const QString& path, QString* error, const PageRange& pages) {
    error->clear();
    const auto [first, last] = within(job, pages);
    LongRun run(QStringLiteral("Skriver Rapport"), last - first);
    WholeFile output(path);
    {
        QPdfWriter pdf(&output);
        pdf.setTitle(job.title());
        preparePages(pdf, job);
        QPainter painter(&pdf);
        for (int page = first; page < last; ++page) {
            if (!run.step())
                return false;
            if (page > first)
                pdf.newPage();
            paintPage(painter, job, page);
        }
    }
    const bool saved = output.commit();
    if (!saved)
        *error = output.error();
    return saved;
}

bool ReportOutput::saveText(const PrintJob& job, const QString& path, QString* error, const PageRange& pages) {
    QStringList texts;
    for (auto [page, last] = within(job, pages); page < last; ++page)
        texts << job.text(page);
    return Files::writeAll(path, texts.join(u'\f').toUtf8(), error);
}

bool ReportOutput::print(const PrintJob& job, QPrinter& printer, QString* error) {
    error->clear();
    printer.setFullPage(true);
    preparePages(printer, job);
    printer.setDocName(job.title());
    const auto [first, last] = within(job, {printer.fromPage(), printer.toPage()});
    const int copies = printer.supportsMultipleCopies() ? 1 : std::max(printer.copyCount(), 1);
    QPainter painter;
    if (!painter.begin(&printer)) {
        *error = QStringLiteral("skrivaren %1 svarar inte").arg(printer.printerName());
        return false;
    }
    const int count = last - first;
    LongRun run(QStringLiteral("Skriver Rapport"), qint64(count) * copies);
    bool good = true;
    for (int i = 0; i < count * copies && good; ++i) {
        if (!run.step()) {
            printer.abort();
            return false;
        }
        good = i == 0 || printer.newPage();
        if (good)
            paintPage(painter, job, first + i % count);
    }
    if (!painter.end() || !good || printer.printerState() == QPrinter::Error) {
        *error = QStringLiteral("utskriften till %1 avbröts").arg(printer.printerName());
        return false;
    }
    return true;
}
