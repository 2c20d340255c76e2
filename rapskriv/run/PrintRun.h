// One printing, from the choices in the window to a report that is ready to be laid out. Knows no widget: what it must
// ask on the way goes through ReportQuestions.
#pragma once

#include "platform/report/PrintJob.h"
#include "rapskriv/run/PlanWords.h"

#include <QDate>

struct PrintChoices {
    QString report; // file name of an external report; empty: the main report
    std::vector<int> summaries;
    QString heading = QStringLiteral("Skogsbruksplan");
    bool pageNumbers = false, date = false, logo = false;
    bool keepFormat = true; // of free texts
    // For lists. What can't be chosen for the report is off.
    bool currentSelection = false, natureOnly = false, sorting = false, history = false, noNatureClass = false;
    int noteLines = 0; // 1: one, 2: three
    struct Measures {
        bool diam = false, hojd = false, gyta = false, stam = false;
    } stand{true, true, true, true}, species;
    bool bySpecies = false;

    PrintFlags flags() const;
};

struct ValuationParts { // "Sammanställning värden" always prints
    bool comments = true, species = true, period = true, periodSpecies = true, periodSpeciesChart = true,
         cuttings = true, cuttingsChart = true, assortments = true, assortmentsChart = true, resources = true,
         resourcesChart = true, stands = false;
};

struct HistoryChoice {
    QDate from, to;
    quint32 classes = 0; // bit n: measure class n
};

// False: the user has cancelled, and nothing prints.
class ReportQuestions {
public:
    virtual ~ReportQuestions() = default;
    virtual bool valuation(ValuationParts& parts) = 0;
    virtual bool history(HistoryChoice& choice) = 0;
    virtual bool sorting(const QStringList& fields, int& field, Qt::SortOrder& order) = 0;
};

bool isStandList(const QString& report);

class PrintRun {
public:
    PrintRun(PlanWords& words, const QString& reportFolder, const PrintChoices& choices, ReportQuestions& questions);

    // Writes the choices to the property, opens the report and points it at the property's registers. Null when nothing
    // is to be printed; why has been said.
    std::unique_ptr<PrintJob> prepare(const std::function<void(const QString&)>& status);

    // What the reports are set up with; see Locations.h.
    const PrintChoices choices;
    ReportQuestions& questions;
    PrintJob* job = nullptr;
    bool cancelled = false;

    void SetTableLocation(PrintJob* job, int n, const QString& path);
    void SetPropertyTableLocation(PrintJob* job, int n, const QString& file);
    void SetFastLocation(PrintJob* job, int n) { SetPropertyTableLocation(job, n, FastFilnamn()); }
    void SetAvdLocation(PrintJob* job, int n) { SetPropertyTableLocation(job, n, AvdFilnamn(words_.project().year)); }
    QString HelpregPath(CodeRegister number) const;
    bool SetSelectionFormula(PrintJob* job, const QString& text);
    bool AddSelectionFormula(PrintJob* job, const QString& condition);
    bool AddYearSelection(PrintJob* job);
    bool SetFormula(PrintJob* job, const QString& name, const QVariant& value);
    bool SetYearFormula(PrintJob* job) { return SetFormula(job, QStringLiteral("FASTYEAR"), words_.year()); }
    PrintJob* OpenSubreport(PrintJob* job, int section, int i);
    PrintJob* OpenSectionSubreport(PrintJob* job, int section) { return OpenSubreport(job, section, 0); }
    void SetJobTitle(const QString& text) { job->setTitle(text); }

    const Fast& property() const { return property_; }
    const TActProjPara& project() const { return words_.project(); }
    PlanWords& words() { return words_; }

private:
    std::unique_ptr<PrintJob> OpenReport(const QString& name);
    bool sort();
    PlanWords& words_;
    QString folder_;
    Fast property_;
};
