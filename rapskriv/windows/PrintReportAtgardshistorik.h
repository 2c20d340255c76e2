// Which measures of the history to print: from when to when, and of which classes.
#pragma once

#include "rapskriv/run/HistorySettings.h"
#include "ui_PrintReportAtgardshistorik.h"

#include <QDialog>

class TPrintReportFrmAtgardshistorik : public QDialog {
    Q_OBJECT
public:
    TPrintReportFrmAtgardshistorik(const HistoryChoice& choice, QWidget* owner);
    HistoryChoice choice() const;

private:
    void setAll(bool chosen);
    void left(QLineEdit* field); // the earlier date follows the later one, and the other way round
    void PickDate(QLineEdit* field);
    Ui::PrintReportFrmAtgardshistorik ui_;
};

bool EditAtgardshistorik(HistoryChoice& choice, QWidget* owner); // false: cancelled
bool ChooseDate(QDate& date, QWidget* owner);
