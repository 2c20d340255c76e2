// Which run a settings file starts: its first letter says it. Each part of the program adds its own, and its commands
// for batches, in a file Runs.cpp with a function add_FOLDER_runs(), which the program calls at its start.
#pragma once

#include <QString>
#include <QStringList>

struct RunEntry {
    char letter;     // K for K_RAKNA.INS
    QString command; // what a batch calls it: "KONTROLL"; empty: a batch cannot start it
    // `spec` names the settings file ("P RAKNA"); the run reports through KommTolk.
    void (*run)(const QString& spec, const QStringList& arguments);
};

// A line of a batch that starts no run: "RIT_FRAN_FIL: 'Rutor.txt' 1".
struct BatchCommand {
    QString name;
    // Works on the sheet that the batch has loaded. `arguments` are the line's words, nine at most. What goes wrong is
    // reported through KommTolk, or thrown. False: the batch stops, whatever AVBRYT_VID_FEL says.
    bool (*execute)(const QStringList& arguments);
};

namespace Runs {
void add(const RunEntry& entry);
const RunEntry* ofLetter(QChar letter); // either case; null: there is no such run
const RunEntry* ofCommand(const QString& command);

void add(const BatchCommand& command);
const BatchCommand* batchCommand(const QString& name); // null: there is none
} // namespace Runs
