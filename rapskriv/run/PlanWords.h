// The property whose reports are printed: its registers, codes and words for the report files, its map and logo.
// Which words formulas may use, and what they mean, is the table at the end of Words.cpp. Pictures: "karta" and "logo".
#pragma once

#include "common/Provenance.h"
#include "common/records/Fast.h"
#include "plan/data/property/DataModule1.h"
#include "platform/report/PrintJob.h"
#include "rapskriv/run/CoverMap.h"
#include "rapskriv/run/LogoTable.h"
#include "rapskriv/run/PrintFlags.h"

#include <QTemporaryDir>
#include <map>
#include <memory>

class PlanWords : public ReportHost {
public:
    PlanWords();

    // False with the reason: no property is open, or its registers can't be read. Also after it was changed by `plan`.
    bool open(const TActProjPara& project, QString* error);
    // The stands that `plan` has just chosen for printing. The file is the property's: a colleague's next print
    // replaces it.
    void takeSelection();
    // The same, when the user has chosen others there since. False: a colleague's are in their place already.
    bool followSelection();
    const TActProjPara& project() const { return project_; }
    int year() const { return project_.year.toInt(); }
    QString caption() const; // "Ekbacken 1:4, 2024"
    Fast property() const;   // as it was when it was opened; blank without a row
    // The register's row of the plan year, read anew; null when there is none.
    std::optional<QByteArray> propertyRow() const;
    // What the figures of the last calculation and valuation are made of, when the property was opened.
    const Provenance& calculation() const { return calculation_; }
    const Provenance& valuation() const { return valuation_; }
    int measureClass(int code) const; // 0: nothing to do, or unknown
    QString selection() const;        // "5 av 40 bestånd", where the report prints the current selection only
    PrintFlags lastFlags() const;     // of the register's last row
    // Into the row of the plan year and nowhere else. False with the reason; everything prints all the same.
    bool storeFlags(const PrintFlags& flags, QString* error) const;

    PrintFlags flags; // of the report being printed
    LogoTable logos;

    const RecordDefinition* definition(const QString& table) const override;
    void prepare(Table& table) override;
    void asPrinted(const QString& table, QByteArray& record) const override;
    Expression word(const QString& name, TParameterList* parameters, const RecordOf& record) override;
    QImage picture(const QString& name, const QSizeF& millimetres) override;
    QString registerFile(const QString& table) const override;
    std::optional<std::vector<QByteArray>> records(const QString& file) const override;

private:
    TActProjPara project_;
    QByteArray row_; // of the plan year, when the property was opened
    Provenance calculation_, valuation_;
    std::map<int, int> measureClasses_;
    CoverMap map_;
    std::unique_ptr<QTemporaryDir> selection_; // holds them
    QString chosen_;                           // PublishedSelection() of them
};
