// "Justera värden": one field of all stands, or of the selected ones, gets the value of a formula over each stand's own
// fields.
#pragma once

#include "plan/stands/adjust/StandFormula.h"

#include <QDialog>
#include <memory>

namespace Ui {
class frmJusteraVarden;
}

class TfrmJusteraVarden : public QDialog {
    Q_OBJECT
public:
    explicit TfrmJusteraVarden(QWidget* parent = nullptr);
    ~TfrmJusteraVarden() override;

private:
    void backToFormula();
    void insert(const QString& text, int back = 0); // the cursor then goes `back`
    void clear();
    void targetChosen();
    void VisaVarden(const QString& name);
    void showStand();
    void Kontrollera();
    void Justera();
    void showFault(const EExpression& error);
    bool eventFilter(QObject* object, QEvent* event) override;

    const std::unique_ptr<Ui::frmJusteraVarden> ui_;
    const StandFormula formulas_{DataModule1()};
    std::pair<int, int> selected_; // in the formula when it was left: where, and how much
    bool justRun_ = false;         // "Verkställ" was the last command and still has the focus
};

void VisaJusteraVarden();
