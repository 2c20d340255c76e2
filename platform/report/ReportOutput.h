// A report that is laid out, on paper and in files. All pages are painted alike.
#pragma once

#include <QString>

class PrintJob;
class QPagedPaintDevice;
class QPainter;
class QPrinter;

struct PageRange {
    int first = 1, last = 0; // 0: the report's last
};

namespace ReportOutput {

// Gives the device A4 in the report's orientation without margins of its own, so that its corner is the page's.
void preparePages(QPagedPaintDevice& device, const PrintJob& job);
// `painter` stands on a device that preparePages() has prepared.
void paintPage(QPainter& painter, const PrintJob& job, int page);

// With progress when it takes long. False with the reason, or without one when the user has stopped it. A file that
// could not be written whole does not get its name.
bool savePdf(const PrintJob& job, const QString& path, QString* error, const PageRange& pages = {});
// UTF-8, pages parted by form feeds.
bool saveText(const PrintJob& job, const QString& path, QString* error, const PageRange& pages = {});

// The printer's own page range and copies; the same otherwise.
bool print(const PrintJob& job, QPrinter& printer, QString* error);

} // namespace ReportOutput
