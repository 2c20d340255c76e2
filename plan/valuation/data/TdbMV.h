// The valuation's registers as its windows use them: the management template that is open, the results and the
// parameters of the last run. Lives while the valuation window is open.
#pragma once

#include "common/Provenance.h"
#include "plan/data/property/PlanSession.h"
#include "platform/registers/Table.h"

#include <map>

class TdbMV : public QObject {
    Q_OBJECT
public:
    explicit TdbMV(TDataModule1& plan);
    ~TdbMV() override;

    Table tblSkotselmall; // codes are shown as texts; costs are stored negative
    Table tblResultat;    // with calculated fields for people: what a row tells of, and what is left
    Table tblParams;

    // The current template (MVData::filer()); made when the file is missing. False after a message.
    bool OppnaMall();
    void StangMall() { tblSkotselmall.close(); }
    void OppnaResultat(); // both registers; throws RegisterError
    void LasResultat();   // anew, after a run
    void StangResultat();
    const Provenance& provenance() const { return provenance_; } // of the results

    const Choices& measures() const { return measures_; } // by text
    const Choices& species() const { return species_; }
    QString AtgardText(int code) const;
    int AtgardKod(const QString& text) const; // of the list, else the number typed, else 0

    // Volume per hectare (m3sk) and mean diameter (mm) of a normal stand, for template rows that have none.
    struct Mallvarden {
        int diameter = 0;
        double volume = 0;
    };
    Mallvarden BeraknaMallvarden(const QString& site, int age) const;

private:
    void defineTemplate();
    void defineResults();
    void beforePost();

    TDataModule1& plan_;
    Provenance provenance_;
    Choices measures_, species_;
    std::map<int, int> classes_; // measure class by code
    mutable std::map<std::pair<QString, int>, Mallvarden> normal_;
};
