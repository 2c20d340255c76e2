// The run of letter E: a map's sheets to files of other programs. Its settings file says what goes out, and how:
//
//     #FORMAT ;
//     UTFORMAT: SHAPE  F_PARA: 5 '87'
//     #UTKORNING ;
//     EXPORT: ';Y A0,0;Ytor'
//     UTKAT: '%ACTPROJKAT%\EXPOFILE\%ACTBASKAT%'
//     STARTDIREKT:
#pragma once

#include "rivycmd/cmd/Run.h"
#include "rivycmd/exchange/export/ExportJob.h"

namespace ExpoFrm {
void RunExport(const QString& spec, const QStringList& arguments);
}

class ExportRun : public Run {
public:
    ExportRun(const QString& spec, const QStringList& arguments);

    ExportJob& job() { return job_; }
    bool prepare(); // finds the map; false after a report

    QString caption() const override { return QStringLiteral("Export"); }
    QString defaultLog() const override { return QStringLiteral("EXPORT.LOG"); }
    QStringList description() const override;

    Value value(const QString& key, const QString& value, int number) override;
    void start(bool startNow, bool showWindow) override;

protected:
    void work() override;

private:
    bool needsOtherSheets() const;
    void exportSheets();
    void exportSheet(const QString& file, bool alone);

    ExportJob job_;
};
