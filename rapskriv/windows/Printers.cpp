#include "rapskriv/windows/Printers.h"

#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/devices/Email.h"
#include "platform/report/PrintJob.h"
#include "platform/widgets/Application.h"

#include <QDir>
#include <QPrinter>
#include <QPrinterInfo>
#include <QTemporaryDir>

namespace {

QString fileNameOf(const PrintJob& job) {
    return Paths::plainName(job.title(), QStringLiteral("Rapport"));
}

bool save(const PrintJob& job, const QString& path, const PageRange& pages = {}) {
    const WaitCursor hourglass;
    QString error;
    const bool text = Paths::extensionOf(path).compare(QLatin1String(".txt"), Qt::CaseInsensitive) == 0;
    if (text ? ReportOutput::saveText(job, path, &error, pages) : ReportOutput::savePdf(job, path, &error, pages))
        return true;
    if (!error.isEmpty()) // the user has not stopped it himself
        ShowError(QStringLiteral("%1 kan inte skrivas.\n%2").arg(path, error));
    return false;
}

bool saveAs(const PrintJob& job, const QString& filter, const PageRange& pages = {}) {
    QString path =
        messages().saveFile(QStringLiteral("Export"), QDir::home().filePath(fileNameOf(job) + ".pdf"), filter);
    if (path.isEmpty())
        return false;
    if (Paths::extensionOf(path).isEmpty())
        path += QStringLiteral(".pdf");
    return save(job, path, pages);
}

} // namespace

std::unique_ptr<QPrinter> currentPrinter() {
    QPrinterInfo info = QPrinterInfo::defaultPrinter();
    if (info.isNull() && !QPrinterInfo::availablePrinters().isEmpty())
        info = QPrinterInfo::availablePrinters().constFirst();
    Log(QStringLiteral("Tillgängliga skrivare från datorn: ") + QPrinterInfo::availablePrinterNames().join(u','));
    return info.isNull() ? nullptr : std::make_unique<QPrinter>(info, QPrinter::HighResolution);
}

bool printReport(const PrintJob& job, QPrinter* printer, const PageRange& pages) {
    if (!printer)
        return saveAs(job, QStringLiteral("PDF (*.pdf)"), pages);
    if (printer->outputFormat() == QPrinter::NativeFormat &&
        QPrinterInfo::printerInfo(printer->printerName()).isNull()) {
        ShowError(QStringLiteral("Skrivaren %1 finns inte längre. Välj en annan med \"Skrivarinställning\".")
                      .arg(printer->printerName()));
        return false;
    }
    printer->setFromTo(pages.last > 0 ? pages.first : 0, pages.last);
    const WaitCursor hourglass;
    QString error;
    if (ReportOutput::print(job, *printer, &error))
        return true;
    if (!error.isEmpty())
        ShowError(QStringLiteral("Rapporten kunde inte skrivas ut: ") + error);
    return false;
}

bool exportReport(const PrintJob& job) {
    return saveAs(job, QStringLiteral("PDF (*.pdf);;Text (*.txt)"));
}

bool mailReport(const PrintJob& job) {
    // The mail program reads the file when it likes, so it stays until the system cleans up.
    QTemporaryDir folder;
    folder.setAutoRemove(false);
    const QString path = folder.filePath(fileNameOf(job) + QStringLiteral(".pdf"));
    QString error;
    if (!save(job, path))
        return false;
    TEmail letter;
    letter.Subject = job.title();
    letter.Attachment = {path};
    letter.TruncAttFN = false;
    if (openLetter(letter, &error))
        return true;
    ShowError(QStringLiteral("Inget brev är skickat: %1.\n\nRapporten ligger i %2").arg(error, path));
    return false;
}
