// One export of the open plan into pcSKOG: what its seven steps share. Rows gather in the tables in memory; pcSKOG's
// files change when all steps are done, all of them or none.
#pragma once

#include "kvstod2/exchange/pcskog/CodeTables.h"
#include "kvstod2/exchange/pcskog/PcSkogTables.h"
#include "platform/base/Format.h"
#include "platform/base/Ini.h"
#include "platform/base/LongRun.h"

#include <QDateTime>

struct Avd;

// The property that the last export made in pcSKOG; the map is linked to it afterwards.
struct PcSkogRun {
    qint32 fastid = 0;
    qint64 fastidext = 0;
    QString name;
};
PcSkogRun& pcSkogRun();

class PcSkogExporter {
public:
    explicit PcSkogExporter(const QString& templateName);
    ~PcSkogExporter(); // writes the error list, or removes the last run's
    PcSkogExporter(const PcSkogExporter&) = delete;
    PcSkogExporter& operator=(const PcSkogExporter&) = delete;

    const QString templateName;
    PcSkogTables tables;
    CodeTables codes;
    const QDateTime time;
    const CIni settings;      // pcskogexport.ini
    int coordinateUnit = 100; // the plan's metres in one of pcSKOG's map squares; 0: no coordinates
    int standCounter = 0, measureCounter = 0;
    LongRun run{QStringLiteral("Exporterar beståndsdata till pcSkog")};

    // One of pcSKOG's plan tables; when it is there but cannot be read, the error list says why.
    px::Table& plan(const char* file);

    void AddExportError(const QString& text);
    void AddExportError(const QString& format, std::initializer_list<FormatArg> arguments);
    // Errors that follow are about this stand; it is named once before the first of them.
    void setStand(const Avd* stand);
    void ReportStandHeader();

    // Starts a row with the property's identity, and ends one: false, with a line in the error list, when pcSKOG has a
    // row with the same key.
    void beginRow(px::Table& table) const;
    bool endRow(px::Table& table);
    void stampRow(px::Table& table) const; // date and time of the export

private:
    QStringList errors_;
    QString stand_; // its heading, empty when it has been given
};

// False after a failure or when the user has stopped; pcSKOG's tables are then as they were.
bool RunPcSkogExport(PcSkogExporter& exporter);

// Texts of the plan as pcSKOG gets them.
template <class Text> QString PlanFieldText(const Text& field) {
    return field.text().trimmed();
}
