#include "platform/report/ReportOutput.h"

#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/report/PrintJob.h"

#include <QIODevice>
#include <QPageLayout>
#include <QPainter>
#include <QPdfWriter>
#include <QPrinter>
#include <algorithm>

namespace {

// What a PDF writer writes to; the file gets its name at the end.
class Output : public QIODevice {
public:
    explicit Output(const QString& path) : writer(path) { open(WriteOnly); }
    bool isSequential() const override { return true; }
    Files::AtomicWriter writer;

private:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* data, qint64 size) override {
        return writer.write({data, qsizetype(size)}) ? size : -1;
    }
};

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

bool ReportOutput::savePdf(const PrintJob& job, const QString& path, QString* error) {
    error->clear();
    LongRun run(QStringLiteral("Skriver Rapport"), job.pages());
    Output output(path);
    {
        QPdfWriter pdf(&output);
        pdf.setTitle(job.title());
        preparePages(pdf, job);
        QPainter painter(&pdf);
        for (int page = 0; page < job.pages(); ++page) {
            if (!run.step())
                return false;
            if (page > 0)
                pdf.newPage();
            paintPage(painter, job, page);
        }
    }
    const bool saved = output.writer.commit();
    if (!saved)
        *error = output.writer.error();
    return saved;
}

bool ReportOutput::saveText(const PrintJob& job, const QString& path, QString* error) {
    QStringList pages;
    for (int page = 0; page < job.pages(); ++page)
        pages << job.text(page);
    return Files::writeAll(path, pages.join(u'\f').toUtf8(), error);
}

bool ReportOutput::print(const PrintJob& job, QPrinter& printer, QString* error) {
    error->clear();
    printer.setFullPage(true);
    preparePages(printer, job);
    printer.setDocName(job.title());
    const int last = printer.toPage() > 0 ? std::min(printer.toPage(), job.pages()) : job.pages();
    const int first = std::clamp(printer.fromPage(), 1, last);
    const int copies = printer.supportsMultipleCopies() ? 1 : std::max(printer.copyCount(), 1);
    QPainter painter;
    if (!painter.begin(&printer)) {
        *error = QStringLiteral("skrivaren %1 svarar inte").arg(printer.printerName());
        return false;
    }
    const int count = last - first + 1;
    LongRun run(QStringLiteral("Skriver Rapport"), qint64(count) * copies);
    bool good = true;
    for (int i = 0; i < count * copies && good; ++i) {
        if (!run.step()) {
            printer.abort();
            return false;
        }
        good = i == 0 || printer.newPage();
        if (good)
            paintPage(painter, job, first - 1 + i % count);
    }
    if (!painter.end() || !good || printer.printerState() == QPrinter::Error) {
        *error = QStringLiteral("utskriften till %1 avbröts").arg(printer.printerName());
        return false;
    }
    return true;
}
