// Where the formats that are streams of bytes go: files in the run's folder, which take their names when the plot is
// whole, or a print job. Errors are PlotErrors; an object that dies before CloseOutput() leaves nothing behind.
#pragma once

#include <QByteArrayView>
#include <QString>
#include <QStringList>
#include <memory>
#include <vector>

class QProcess;
namespace Files {
class AtomicWriter;
}

class PlotUt {
public:
    explicit PlotUt(QString extension); // ".EPS"
    ~PlotUt();

    void OpenOutput(const QString& name); // of the plot; begins with the start init file
    void WriteText(QByteArrayView bytes);
    void CopyInitFile(const QString& path); // line by line, ended by CR LF; "" copies nothing
    // For formats that may be split: once the file is larger than the run wants, what follows goes to the next part.
    void SplitHere();
    void CloseOutput(); // ends with the end init file

    static QStringList printers(); // that were installed when first asked for
    // A run's output folder as a path. One that is only a name lies in the program folder.
    static QString placeOf(const QString& folder);

private:
    void openPart();

    QString extension_, name_;
    std::vector<std::unique_ptr<Files::AtomicWriter>> parts_;
    std::vector<QString> paths_;
    std::unique_ptr<QProcess> printer_;
    qint64 written_ = 0; // to the current part
};
