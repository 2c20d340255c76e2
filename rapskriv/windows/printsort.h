// By which field a stand list is sorted. Keeps the order as long as the program runs.
#pragma once

#include "ui_printsort.h"

#include <QDialog>

class TFormSortering : public QDialog {
    Q_OBJECT
public:
    explicit TFormSortering(QWidget* owner);
    bool edit(const QStringList& fields, int& field, Qt::SortOrder& order); // false: cancelled

private:
    Ui::FormSortering ui_;
};
