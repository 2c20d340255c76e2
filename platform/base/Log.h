// Logs. Two of them, with one writer: the trace log of a program, and the support library's log beside the host
// program. A folder that cannot be written silences a log; it never stops the program. UTF-8, for developers' eyes.
#pragma once

#include <QStringList>
#include <functional>
#include <memory>

class LogFile {
public:
    LogFile();
    ~LogFile();
    // Truncates the file. Ini section "development" of <host>.ini: "logging" (default on), "auto flush" (default on
    // without a buffer), "display thread id", "logging buffer" in KB.
    void open(const QString& path, const QString& iniPath = {});
    void close();
    bool active() const;
    void writeLine(const QString& text);
    void flush();
    // Lines go to `sink` in place of a file of their own, also those kept until now.
    void forward(std::function<void(const QString&)> sink);
    // Without a file the last thousand lines are kept here; taking them empties the list.
    QStringList takeLines();

private:
    struct Data;
    std::unique_ptr<Data> d_;
};

// The program's trace log. Without a file (tests) nothing is written; takeLines() lets a test see the lines.
LogFile& traceLog();
void Log(const QString& text);

// ">>name" at entry, "<<name. ticks seconds" at exit; a tick is a nanosecond.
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
