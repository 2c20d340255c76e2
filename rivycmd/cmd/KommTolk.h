// Reads the settings files that drive every run of the map program:
//
//     #KARTA ;#R STANDARD              a section whose lines are in another file: EkSTANDARD.INS of the base folder
//     BASKAT: %1%  FILVAL: '0101'      keys with values; 'as written', OTHERWISE IN UPPER CASE
//     STARTDIREKT:                     run now; the lines after it apply to the next start
//
// A run brings its own keys, sections and macros as SettingsHooks. It says how it went on its page and through the
// functions below, never in another way.
#pragma once

#include "maplib/definitions/Extent.h"
#include "rivycmd/cmd/RunState.h"

#include <optional>

class SettingsHooks {
public:
    virtual ~SettingsHooks() = default;

    // A heading: its letter (see CmdPUtil::SectionLetter), and the spec of the file that it takes its lines from, or
    // "".
    virtual void section(char letter, const QString& link);
    enum class Key { TakesValues, Complete, Wrong };
    virtual Key startKey(const QString& key); // without its colon; Complete: it has no values
    // Value `number` (from 1) of a key that is not common to all runs; also of BASKAT, once that has taken effect.
    using Value = FrmUtbre::ValueResult;
    virtual Value value(const QString& key, const QString& value, int number);
    virtual std::optional<QString> macro(const QString& name); // of %NAME%; nothing: there is no such macro
    virtual void command(const QString& line);                 // of the command section, batch files only
    // STARTDIREKT: startNow, and the window is shown meanwhile if `showWindow`. INTERAKTIVT: the window is shown for a
    // look, and reading goes on when it closes.
    virtual void start(bool startNow, bool showWindow);
};

namespace KommTolk {

enum class End {
    Done,   // read to its end; STARTDIREKT has run what there was to run
    Menu,   // STARTMENY: the run's window is to be shown, where a person may start it
    Failed, // reported
};
// `run` is the letter of the run: B, E, K, O, P. `arguments` are the values of %1% to %9%. With `lines` the file only
// gives its name to messages.
End InterpretCommandFile(char run, const QString& file, const QStringList& arguments, SettingsHooks& hooks,
                         const QStringList* lines = nullptr);

// %n% of the arguments. Words between single quotes, split by a shell, are one: 'a and b' is "a and b".
std::optional<QString> Parameter(const QStringList& arguments, int n);

void ResetMessages(RunReport* page); // a run begins
void Say(const QString& line);       // on the run's page
void ReportError(const QString& text);
void AddError(const QString& text); // also sets errorFlag; never a box
// Hands new lines of the page to the batch around the run, and takes the first error and warning from them.
void TransferMessages();
// Appends a line (unless it is empty) and a page (unless null) to a file. A failure is shown, never thrown.
void AppendLog(const QStringList* lines, const QString& file, const QString& text = {});

// The active map's sheet index, symbology and attribute definitions, unless the map session has them. Whoever is about
// to use or store the index calls this: a job before may have worked on another map. False after a report.
bool LoadBaseMap(bool again = false);

// A level spec out of a settings file. Files written where there are more projects name levels that are not here.
QString SpecInTree(const QString& spec);

// A folder as a settings file should name it: where the file is used, the project may lie elsewhere.
// "%ACTPROJKAT%\\EXPOFILE"
QString PortableFolder(const QString& folder);

} // namespace KommTolk
