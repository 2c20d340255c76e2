// Where reports go when they leave the screen.
#pragma once

#include "platform/report/ReportOutput.h"

#include <memory>

class PrintJob;
class QPrinter;

// The machine's standard printer; null when it has none.
std::unique_ptr<QPrinter> currentPrinter();

// As many copies as the printer is set to; without a printer a PDF file is asked for. False after a message, or when
// the user has cancelled.
bool printReport(const PrintJob& job, QPrinter* printer, const PageRange& pages = {});

// As a PDF or text file that is asked for.
bool exportReport(const PrintJob& job);
// As a PDF in a new letter of the machine's mail program.
bool mailReport(const PrintJob& job);
