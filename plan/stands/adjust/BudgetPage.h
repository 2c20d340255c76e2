// The filter window's page for budgets: which measures the selected stands get when the selection is applied.
#pragma once

#include "plan/data/property/Stands.h"

#include <QWidget>
#include <memory>

namespace Ui {
class BudgetPage;
}

class BudgetPage : public QWidget {
    Q_OBJECT
public:
    explicit BudgetPage(QWidget* parent = nullptr);
    ~BudgetPage() override;

    bool isActive() const; // "Budget" is ticked
    void entered(); // lists are read when the page is first looked at
    void propertyChanged();

    // Writes to all stands that the register shows. False after a message, with nothing written.
    bool SkrivBudget();

Q_SIGNALS:
    void changed();

private:
    void UppdateraBudgetKontroller();
    void readTrakter();
    const std::unique_ptr<Ui::BudgetPage> ui_;
};
