// The property whose reports are printed: its registers, codes and words for the report files, its map and logo.
//
// Words in formulas, beside those of platform/report/Formulas.h:
//     BESTÅND              the stand's number as windows show it (AVD, HISTORIK, OMNUMRERING); "1:6" in RESVARDE
//     TRÄDSLAG             "Gran 65, Tall 25, Björk 10"
//     BESKRIVNING          the stand's descriptions: "Frisk mark, stenigt"
//     NATURVÄRDEN          its nature class, key habitat and Natura 2000
//     TID(AVD.PRI1)        "Omg.", "Inom 5 år", or the year
//     TID(AVD.PRI1; AVD.CUT1)  the same; empty when that is no measure
//     ÅTGÄRDSKLASS(HISTORIK.HISKOD)  the measure's class
//     INTÄKT(1)  KOSTNAD(1)  what the stand's first planned measure brings and costs, kronor
//     VALD(2)              a summary or option is chosen: the position in the print flags (PrintFlags.h)
//     FLAGGA(34)           the flag itself, a number
//     FASTIGHET  ÅR        "Ekbacken 1:4", the plan year
//     BERÄKNAD             the calculated results belong to this year and the stands as they are
// Pictures: "karta" and "logo".
#pragma once

#include "common/records/Fast.h"
#include "plan/data/property/DataModule1.h"
#include "platform/report/PrintJob.h"
#include "rapskriv/run/LogoTable.h"
#include "rapskriv/run/PrintFlags.h"

class PlanWords : public ReportHost {
public:
    PlanWords();

    // False with the reason: no property is open, or its registers can't be read. Also after it was changed by `plan`.
    bool open(const TActProjPara& project, QString* error);
    const TActProjPara& project() const { return project_; }
    int year() const { return project_.year.toInt(); }
    QString caption() const; // "Ekbacken 1:4, 2024"
    // The register's row of the plan year, read anew; null when there is none.
    std::optional<QByteArray> propertyRow() const;
    PrintFlags lastFlags() const; // of the register's last row
    // Into the row of the plan year and nowhere else. False with the reason; everything prints all the same.
    bool storeFlags(const PrintFlags& flags, QString* error) const;

    PrintFlags flags; // of the report being printed
    LogoTable logos;

    const RecordDefinition* definition(const QString& table) const override;
    void prepare(Table& table) override;
    Expression word(const QString& name, TParameterList* parameters, const RecordOf& record) override;
    QImage picture(const QString& name, const QSizeF& millimetres) override;
    QString registerFile(const QString& table) const override;
    std::optional<std::vector<QByteArray>> records(const QString& file) const override;

private:
    Fast property() const; // blank without a row
    QImage map(const QSizeF& millimetres);
    TActProjPara project_;
    QByteArray row_; // of the plan year, when the property was opened
    QImage map_;
    QString mapOf_;
};
