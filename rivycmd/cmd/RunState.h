// How the map program's current run stands: what its settings file has set for every kind of run, its result page, and
// the two texts that decide the exit code. One object for the process; a batch lends it to the runs it starts.
#pragma once

#include <QString>
#include <QStringList>
#include <functional>

// The result page of a run, line by line. "FEL: " begins an error line, "OBS!!" a warning.
class RunReport {
public:
    std::function<void(const QString& line)> added; // whoever shows the page while it grows

    void add(const QString& line);
    void clear();
    const QStringList& lines() const { return lines_; }
    // The lines since the last call; each is given once.
    QStringList takeNew();

private:
    QStringList lines_;
    qsizetype taken_ = 0;
};

struct TKommTolkPara {
    bool interactive = true;       // errors are shown at once instead of being written on the page
    RunReport* copyTo = nullptr;   // the batch's page, for a run inside a batch
    bool baskatChanged = false;    // BASKAT named a map other than the active one
    int runCounter = 0;            // runs started in this process: "Körning: 2"
    bool logFileGiven = false;     // by LOGFIL
    QString logFileName;           // full name
    RunReport* messages = nullptr; // the run's page
    bool errorFlag = false;        // KommTolk::AddError was called in this run
    bool abortOnError = true;      // AVBRYT_VID_FEL
};

struct RunState {
    TKommTolkPara para;
    QString errorText, warningText;                  // the first of the process: exit code 1, 2
    std::function<void(const QString& line)> output; // gets the outermost run's page as it grows
    QStringList written;                             // files that runs have written, in order
    bool mapCreated = false;                         // the project's list of maps must be made anew
    QString openSheet; // the file of the sheet that a batch holds in the store; empty: none

    void noteWritten(const QString& path);
    bool holds(const QString& sheetFile) const;
};
RunState& runState();

// For a run inside another: the settings are its own until the scope ends, the counter goes on. It never asks a person.
class NestedRun {
public:
    explicit NestedRun(RunReport* page);
    ~NestedRun();
    NestedRun(const NestedRun&) = delete;
    NestedRun& operator=(const NestedRun&) = delete;

private:
    TKommTolkPara before_;
};
