// Which run a settings file starts: its first letter says it. Each part of the program adds its own in a file Runs.cpp
// with a function add_FOLDER_runs(), which the program calls at its start.
#pragma once

#include <QString>
#include <QStringList>

struct RunEntry {
    char letter;     // K for K_RAKNA.INS
    QString command; // what a batch calls it: "KONTROLL"; empty: a batch cannot start it
    // `spec` names the settings file ("P RAKNA"); the run reports through KommTolk.
    void (*run)(const QString& spec, const QStringList& arguments);
};

namespace Runs {
void add(const RunEntry& entry);
const RunEntry* ofLetter(QChar letter); // either case; null: there is no such run
const RunEntry* ofCommand(const QString& command);
} // namespace Runs
