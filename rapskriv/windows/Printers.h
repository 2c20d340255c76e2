// Where reports go when they leave the screen.
#pragma once

#include <memory>

class PrintJob;
class QPrinter;

// The machine's standard printer; null when it has none.
std::unique_ptr<QPrinter> currentPrinter();

// Prints the printer's page range and copies; without a printer a PDF file is asked for. False after a message, or when
// the user has cancelled.
bool printReport(const PrintJob& job, QPrinter* printer);

// As a PDF or text file that is asked for.
bool exportReport(const PrintJob& job);
// As a PDF in a new letter of the machine's mail program.
bool mailReport(const PrintJob& job);
