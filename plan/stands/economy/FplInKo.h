// "Intäkter och kostnader": the outcome of the stand's first measure, which the user can set himself and calculate
// anew.
#pragma once

#include "plan/stands/economy/Outcome.h"

#include <QDialog>
#include <memory>

class FormBinder;
class QTableWidget;
class QTableWidgetItem;
class TFormMdiFplAvd;
namespace Ui {
class FormInKo;
}

class TFormInKo : public QDialog {
    Q_OBJECT
public:
    explicit TFormInKo(TFormMdiFplAvd& window);
    ~TFormInKo() override;

private:
    void fillIncomes();
    void fillCosts();
    void sumIncomes(); // shares and the last row, after an edit too
    void UpdateControls();
    void Berakna();
    void setFlag(const char16_t* field, bool on);
    void incomeEdited(QTableWidgetItem* cell);
    void done(int result) override;

    TFormMdiFplAvd& window_;
    const std::unique_ptr<Ui::FormInKo> ui_;
    FormBinder* binder_;
    Choices assortments_;
    std::vector<AssortmentRow> incomes_;
    std::vector<ResourceRow> costs_;
    qint64 volumeAtOpening_ = 0, volume_ = 0; // m3fub
    bool typed_ = false;                      // in a cell, and not yet in the stand
};
