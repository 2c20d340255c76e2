// The run of letter B: a list of commands on one map. It loads, makes and saves sheets and starts other runs:
//
//     BASKAT: Ekbacken  FILVAL: '0101'  AVBRYT_VID_FEL: J
//     #COMMANDS
//     LOADMAP:
//     KONTROLL: 'R RAKNA'
//     SAVEMAP:
//     STARTDIREKT:
#pragma once

#include "rivycmd/cmd/Run.h"

namespace BatchFrm {
void RunBatch(const QString& spec, const QStringList& arguments);
}

class BatchRun : public Run {
public:
    BatchRun(const QString& spec, const QStringList& arguments);
    ~BatchRun() override; // closes the map that it has opened

    QString caption() const override { return QStringLiteral("Batch"); }
    QString defaultLog() const override { return QStringLiteral("BATCH.LOG"); }
    QStringList description() const override { return commands_; }
    bool setDescription(const QStringList& lines) override;

    Key startKey(const QString& key) override;
    Value value(const QString& key, const QString& value, int number) override;
    std::optional<QString> macro(const QString&) override { return {}; }
    void command(const QString& line) override { commands_ += line; }
    void start(bool, bool) override {} // only the end of the command list starts a batch

protected:
    void settingsRead() override { startOnce(); }
    void writeHead() override;
    void work() override;

private:
    enum class Outcome { GoOn, Stop, Unknown };
    Outcome executeLine(const QString& line);
    std::optional<Outcome> ownCommand(const QString& name, const QString& first); // nothing: it is none of the batch's
    Outcome newMap();
    Outcome loadMap();
    Outcome saveMap();
    bool open(const QString& file); // locks the sheet, in place of what was open
    void startShell();

    QStringList commands_, shellLines_;
};
