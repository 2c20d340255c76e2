// The run of letter O: files of other programs into the sheets of a map, or into a new one:
//
//     #FORMAT ;
//     INFORMAT: SHAPE
//     #INKORNING ;
//     RENSA_BASFIL: N  IMPORT: '; L ; %1%'
//     STARTDIREKT:
#pragma once

#include "rivycmd/cmd/MapKeys.h"
#include "rivycmd/cmd/OpenSheet.h"
#include "rivycmd/cmd/Run.h"
#include "rivycmd/exchange/import/ImpoHant.h"

namespace ImpoFrm {
void RunImport(const QString& spec, const QStringList& arguments);
}

class ImportRun : public Run {
public:
    ImportRun(const QString& spec, const QStringList& arguments);
    ~ImportRun() override;

    ImportJob& job() { return job_; }
    bool prepare();                               // finds the map; false after a report
    void setChecking(bool on) { checking_ = on; } // the files are read, and nothing is stored

    QString caption() const override { return QStringLiteral("Import"); }
    QString defaultLog() const override { return QStringLiteral("IMPORT.LOG"); }
    QStringList description() const override;

    Value value(const QString& key, const QString& value, int number) override;
    void start(bool startNow, bool showWindow) override;

protected:
    void writeHead() override;
    void work() override;

private:
    void prepareImport();
    void refuseMissingFiles();
    void say(const QString& line);
    void fail(const QString& error);
    void tellHeld();
    void readInputs(bool store, bool withReport);
    void readInput(bool store, bool withReport);
    bool openTarget(const QString& sheet); // false after a report
    void closeTarget();
    bool setRectangle();
    void reportInput(const QString& sheetFile);
    QStringList extentLines(const QString& sheetFile) const;
    bool createMapAndSheet();
    bool mayReplaceSheet();
    QString newMap() const;
    qint64 equalObjects() const;
    std::array<bool, Codes::types> kindsInto(const QString& sheet) const;

    ImportJob job_;
    CodeTable table_;
    std::optional<ImpoHant> sink_;
    bool checking_ = false;
    bool allRead_ = true, allWhole_ = true; // every file so far

    // What may turn out to be said twice waits until that is known.
    struct Said {
        QString text;
        bool error = false;
    };
    std::vector<Said> held_;
    bool holding_ = false;

    // The sheet that is being read into.
    struct Target {
        QString sheet, file;
        std::unique_ptr<OpenSheet> open;
        bool cleared = false, gained = false, spoilt = false; // spoilt: a file was not read to its end
        int removed = 0;                                      // objects that made room
    };
    std::optional<Target> target_;
};
