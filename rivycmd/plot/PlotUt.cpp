#include "rivycmd/plot/PlotUt.h"

#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/cmd/RunState.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/Plotface.h"

#include <QPrinterInfo>
#include <QProcess>

namespace {

QString printerName() { // "Kontor on LPT1:" is the printer "Kontor"
    return Plotface::para().printer.section(QStringLiteral(" on "), 0, 0).trimmed();
}

PlotError notPrinted() {
    return PlotError(QStringLiteral("Kunde ej skicka till skrivaren: ") + printerName());
}

constexpr int printBlock = 2048, patience = 60000; // bytes, ms

} // namespace

PlotUt::PlotUt(QString extension) : extension_(std::move(extension)) {}

PlotUt::~PlotUt() {
    if (printer_) {
        printer_->kill();
        printer_->waitForFinished();
    }
}

QStringList PlotUt::printers() {
    static const QStringList names = QPrinterInfo::availablePrinterNames(); // a form asks at every key
    return names;
}

void PlotUt::OpenOutput(const QString& name) {
    name_ = name;
    parts_.clear();
    paths_.clear();
    if (Plotface::para().toFile) {
        openPart();
    } else {
        const QString printer = printerName();
        printer_ = std::make_unique<QProcess>();
        QStringList arguments{QStringLiteral("-t"), name};
        if (!printer.isEmpty() && printer != QLatin1String("-")) // else the one in use
            arguments = QStringList{QStringLiteral("-d"), printer} + arguments;
        if (Plotface::para().format == AnvParaType::HpGl) // PostScript is translated for printers that lack it
            arguments << QStringLiteral("-o") << QStringLiteral("raw");
        printer_->start(QStringLiteral("lp"), arguments << QStringLiteral("--") << QStringLiteral("-"));
        if (!printer_->waitForStarted())
            throw notPrinted();
    }
    CopyInitFile(Plotface::para().startInitFile);
}

QString PlotUt::placeOf(const QString& folder) {
    if (folder.isEmpty())
        return folder;
    return Paths::resolve(Paths::folderOf(folder).isEmpty() ? Paths::join(Paths::programFolder(), folder) : folder);
}

void PlotUt::openPart() {
    QString file = name_;
    if (!name_.contains(u'.'))
        file += Plotface::para().splitMegabytes > 0
                    ? QStringLiteral(".0%1").arg(parts_.size() + 1, 2, 10, QLatin1Char('0'))
                    : extension_;
    const QString path = Paths::join(Plotface::para().folder, file);
    if (!Paths::isPlainName(file))
        throw PlotError::storing(file);
    parts_.push_back(std::make_unique<Files::AtomicWriter>(path));
    paths_.push_back(path);
    written_ = 0;
    if (!parts_.back()->write({}))
        throw PlotError::storing(file);
}

void PlotUt::WriteText(QByteArrayView bytes) {
    written_ += bytes.size();
    if (!printer_) {
        if (!parts_.back()->write(bytes))
            throw PlotError::storing(paths_.back());
        return;
    }
    printer_->write(bytes.data(), bytes.size());
    while (printer_->bytesToWrite() > printBlock)
        if (!printer_->waitForBytesWritten(patience))
            throw notPrinted();
}

void PlotUt::CopyInitFile(const QString& path) {
    if (path.isEmpty())
        return;
    const Text::Lines file = Text::readLines(path);
    if (!file.ok)
        throw PlotError(QStringLiteral("Kan ej läsa initialiserings filen ") + path);
    for (const QString& line : file.lines)
        WriteText(Text::encode(line) + "\r\n");
}

void PlotUt::SplitHere() {
    const double most = Plotface::para().splitMegabytes * 1e6;
    if (!printer_ && most > 0 && double(written_) > most)
        openPart();
}

void PlotUt::CloseOutput() {
    CopyInitFile(Plotface::para().endInitFile);
    if (printer_) {
        printer_->closeWriteChannel();
        const bool done = printer_->waitForFinished(patience) && printer_->exitStatus() == QProcess::NormalExit &&
                          printer_->exitCode() == 0;
        printer_.reset();
        if (!done)
            throw notPrinted();
        return;
    }
    for (size_t i = 0; i < parts_.size(); ++i) {
        if (!parts_[i]->commit()) {
            while (i-- > 0)
                Files::remove(paths_[i]); // a plot without its end is no plot
            throw PlotError::storing(paths_.back());
        }
    }
    for (const QString& path : paths_) {
        const QString file = Paths::resolve(path);
        if (runState().written.contains(file)) // a settings file with several plots: a name counts until the next one
            KommTolk::Say(QStringLiteral("OBS!! %1 ersätter en plott som nyss skrevs. Ge varje plott ett eget namn.")
                              .arg(Paths::nameOf(file)));
        runState().noteWritten(file);
    }
}
