// Logs. Two of them, with one writer: the trace log of a program, and the support library's log beside the host
// program. A folder that cannot be written silences a log; it never stops the program.
#pragma once

#include <QString>
#include <memory>

class LogFile {
public:
    LogFile();
    ~LogFile();
    // Truncates the file. Ini section "development" of <host>.ini: "logging" (default on), "auto flush",
    // "display thread id", "logging buffer" in KB.
    void open(const QString& path, const QString& iniPath = {});
    void close();
    bool active() const;
    void writeLine(const QString& text);
    void flush();

private:
    struct Data;
    std::unique_ptr<Data> d_;
};

// The program's trace log. Without a file (tests) lines go nowhere; takeLines() lets a test see them.
LogFile& traceLog();
void Log(const QString& text);
// Placeholders of the support library: {0}, {1:02d}, {2:.6f}; see Format.h.

// ">>name" at entry, "<<name ticks seconds" at exit.
class LogScope {
public:
    LogScope(LogFile& log, const QString& name);
    ~LogScope();
    LogScope(const LogScope&) = delete;
    LogScope& operator=(const LogScope&) = delete;

private:
    LogFile& log_;
    QString name_;
    qint64 start_;
};
