// The analysis viewer: the results of the property last opened in plan as bars and as a table. Only reads.
#pragma once

#include "common/Provenance.h"
#include "common/records/PlanRecords.h"
#include "davazazu/AnalysisTypes.h"
#include "platform/registers/Table.h"
#include "ui_Analys.h"

#include <QWidget>
#include <array>

int RunAnalys(int argc, char** argv);

class TForm1 : public QWidget {
    Q_OBJECT
public:
    TForm1();
    void readProperty(); // the one that is open in plan now

    void ComboBoxTypeChange();
    void ButtonVisaClick();
    void Button1Click();

private:
    void defineFields();
    QString fieldOf(const QComboBox* list) const;
    void chooseField(QComboBox* list, const char* field);
    void chooseColour(int series);
    void showChart(const QStringList& labels, const std::vector<double>& first, const std::vector<double>& second,
                   const QStringList& upperAges);
    bool eventFilter(QObject* object, QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

    Table results_; // RESULTAT, with two calculated fields
    Rotations rotations_;
    Provenance provenance_; // of the results
    std::array<QColor, 4> colours_{Qt::red, Qt::yellow, Qt::green, Qt::blue};
    int proposedFor_ = -1;   // the group whose rotation "Omloppstid" began with; what is typed then stays
    std::vector<int> shown_; // which of the four series the chart's first, second ... is
    Ui::Form1 ui_;
};
