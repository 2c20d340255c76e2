// The window "Rapporter": what to print, for whom and where. What is chosen lies in the window until it prints; the
// property's register is only read before that.
#pragma once

#include "rapskriv/run/PrintRun.h"
#include "ui_printset.h"

#include <QMainWindow>
#include <QPrinter>

class QLabel;
class TFormSortering;
class TFormValue;
class TUtskrift;

class TForm1 : public QMainWindow, private ReportQuestions {
    Q_OBJECT
public:
    TForm1();
    ~TForm1() override;

    void ReadActFast(); // the property that is open in plan now
    PrintChoices choices() const;
    PrintJob* job() const { return job_.get(); } // of the last run, until its preview is closed

    void ButtonSkrivUtClick();
    void ButtonInstallningClick();

private:
    void LoadIniSettings();
    void SaveIniSettings();
    void LasRapporter(const QString& folder);
    void FixaPrintListor();
    void UpdateOptionControls();
    void speciesOptions(bool clicked);
    void showFlags();
    void chooseReport(int item);
    void quickChoice(int last);
    void add();
    void take();
    QString currentReport() const; // file name; the main report's when none is chosen
    void status(const QString& first, const QString& second = {});
    void closeEvent(QCloseEvent* event) override;

    bool valuation(ValuationParts& parts) override;
    bool history(HistoryChoice& choice) override;
    bool sorting(const QStringList& fields, int& field, Qt::SortOrder& order) override;

    Ui::Form1 ui_;
    PlanWords words_;
    bool open_ = false;
    PrintFlags flags_;
    QString folder_; // of the reports
    std::unique_ptr<PrintJob> job_;
    std::unique_ptr<QPrinter> printer_;
    std::unique_ptr<TUtskrift> preview_;
    std::unique_ptr<TFormValue> value_;
    std::unique_ptr<TFormSortering> sorting_;
    QLabel *panel1_, *panel2_;
};
