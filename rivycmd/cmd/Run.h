// What all runs do alike: read the settings file, start when it says so, head the page, save it to the log, hand the
// messages on. A kind of run derives from this and adds its keys (the hooks of KommTolk.h) and its work.
//
//     void RunCheck(spec, arguments) { CheckRun run(spec, arguments); run.execute(); }
#pragma once

#include "maplib/definitions/SheetSelection.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "rivycmd/cmd/KommTolk.h"

#include <map>

class Run : public SettingsHooks {
public:
    Run(char letter, const QString& spec, const QStringList& arguments);
    ~Run() override; // nothing that it has loaded stays in the store
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

    // Reads the settings file and does what it says. Where it leaves the start to a person, the run's window is shown
    // if there is one; a job that nobody watches says that it did not start.
    void execute();
    // One start: clears the page, writes its head, works, saves the page if LOGFIL was given, hands on the messages.
    void startOnce();

    RunReport& report() { return report_; }
    char letter() const { return letter_; }
    const QString& spec() const { return spec_; }
    const QStringList& arguments() const { return arguments_; }

    virtual QString caption() const = 0;         // "Kontroll"
    virtual QString defaultLog() const = 0;      // "KONTROLL.LOG", in the map's folder
    virtual QStringList description() const = 0; // what a start would do, as the window shows it
    // Changes the work to the lines that a person has edited in the window. False: they cannot be edited.
    virtual bool setDescription(const QStringList& lines);

    QString logFile() const; // given by LOGFIL, or the default
    // The files that sections of the settings take their lines from, by the sections' letters.
    const std::map<char, QString>& links() const { return links_; }

    // FILVAL: a selection of sheets; the current sheet's own number is the current one. False when it is neither.
    static bool readSheets(const QString& value, TDelbladUrval& sheets);

    void section(char letter, const QString& link) override { links_[letter] = link; }
    std::optional<QString> macro(const QString& name) override; // %LOGFIL%, which stays as it is
    void start(bool startNow, bool showWindow) override;

protected:
    // The active map's current sheet becomes the one that settings files speak of, and the selection. Unless the map is
    // open in this program its definitions are loaded too: see KommTolk::LoadBaseMap. False after a report.
    bool findMap(TDelbladUrval& sheets);
    virtual void settingsRead() {}                               // to the end, without STARTMENY
    static QString sheetsText(const TDelbladUrval& sheets);      // for people: "0101", "*"
    virtual void writeHead();                                    // "=====Körning: 1  2024-05-31 12:00:00====="
    static QString HeadLine(QChar filling, const QString& text); // text, date and time, 55 characters in all
    // Whether a batch holds this sheet in the store. Else the one that it holds, if any, is closed: that is said when
    // changes go with it, as a warning where they may still have been wanted.
    bool keepOpen(const QString& wanted, bool warn = true);
    virtual void work() = 0; // writes on report(); what it throws is reported

private:
    void showWindow(bool mayStart);

    char letter_;
    QString spec_;
    QStringList arguments_;
    RunReport report_;
    const CodeSelectionScope codesBefore_;
    std::map<char, QString> links_;
};

// Shows the run's window and waits until it is closed; with `mayStart` a person can start the run there. Set only where
// a person is present: a job that a script or another program has started never waits.
void SetRunWindow(std::function<void(Run& run, bool mayStart)> show);
