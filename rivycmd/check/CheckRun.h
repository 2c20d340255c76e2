// The run of letter K: check and cleaning functions over the sheets of a map, or the making of maps. Its settings file
// names map, sheets and codes and lists the functions:
//
//     #KARTA ;
//     BASKAT: %ACTBASKAT%  FILVAL: '*'  SELEKT: E -
//     #FUNKTIONER ;
//     KOLLAOBJEKT: 'Ja'
//     STARTDIREKT:
#pragma once

#include "maplib/state/RivData.h"
#include "rivycmd/check/CheckSheet.h"
#include "rivycmd/check/FunctionTable.h"
#include "rivycmd/cmd/MapKeys.h"
#include "rivycmd/cmd/Run.h"

namespace KontFrm {
void RunCheck(const QString& spec, const QStringList& arguments);
}

// What a settings file has set (KAnvParaType).
struct CheckSettings {
    TDelbladUrval sheets;
    bool simpleSelection = true; // one selection of codes for all functions; else the file says it for each
    enum Codes { All = 0, AsLeft = 1, File = 2 } codes = All; // of the simple one
    QString selectionFile;                                    // level spec of an "S_" or "Sa" file
    QString functionList;                                     // spec of the linked "Kf" file
    QStringList functions;                                    // "DELA ; 2.000 ; 1.000 ; Nej"
};

class CheckRun : public Run {
public:
    CheckRun(const QString& spec, const QStringList& arguments);
    ~CheckRun() override;

    CheckSettings& settings() { return settings_; }

    // Finds the map and its definitions; false after a report.
    bool prepare();

    QString caption() const override { return QStringLiteral("Kontroll"); }
    QString defaultLog() const override { return QStringLiteral("KONTROLL.LOG"); }
    QStringList description() const override;
    static bool changesMap(const CheckFunction& function, const CheckParameters& para);
    QStringList settingsLines() const; // what is set now, as a settings file that leaves the start to a person

    void section(char letter, const QString& link) override;
    Value value(const QString& key, const QString& value, int number) override;
    void start(bool startNow, bool showWindow) override;

protected:
    void writeHead() override;
    void work() override;

private:
    // A function line, its parameters read into para_. Null when the line is wrong.
    const CheckFunction* functionOf(const QString& line);
    Value selection(const QString& value, int number);
    QString selectionText() const;
    bool prepareSelection();

    void runMap(const CheckFunction& function);
    void runSheets(const CheckFunction* only);
    void runSheet(const QString& file, const CheckFunction* only);
    bool runList(ActionFile& actions); // true: something may have changed
    // False when its codes cannot be read; true does not say that it went well.
    bool runFunction(const CheckFunction& function, ActionFile& actions, bool& save);
    QString refusal(const CheckFunction& function) const; // why the settings do not let it run; "" when they do
    bool willChange(const CheckFunction* only);           // any of the functions that are to run
    void writeFunction(const CheckFunction& function);    // name and parameters
    void writeReport(const CheckFunction& function);      // and begins counting anew

    CheckSettings settings_;
    MapKeys mapKeys_{settings_.sheets};
    CheckParameters para_;
    CheckCounters counters_{};
    QString functionError_;
    QMap<QString, int> remarks_;
    bool ran_ = false;           // on one sheet at least
    bool actionsStored_ = false; // the function has written into the action file
    QString lastFunction_;       // line of the function that a start without any repeats
};
