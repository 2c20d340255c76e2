// The filter window: a condition is written and tried, stands are marked one by one, and "Verkställ" filters the stand
// register to what was chosen, colours it in the map and, when asked, writes its budget or deletes it. What is written
// here counts only from then on. One window for the whole run; it follows the property in front.
#pragma once

#include "plan/stands/selection/ApplySelection.h"

#include <QMainWindow>
#include <array>
#include <memory>

class BudgetPage;
struct ConditionText;

namespace Ui {
class FormFilter;
}

class TFormFilter : public QMainWindow {
    Q_OBJECT
public:
    explicit TFormFilter(QWidget* parent = nullptr);
    ~TFormFilter() override;

    void visa();                    // for the open property
    void visaTaBort();              // to delete the stands chosen; until the window closes
    void ButtonMarkLaggTillClick(); // the current stand to the marked ones: the button, and a click in the map
    void MenuVerkstallClick();
    void oppna(const QString& path);  // a selection file
    QStringList markedStands() const; // keys of 64 characters

    const std::unique_ptr<Ui::FormFilter> ui;

Q_SIGNALS:
    void marked(); // other stands than before

private:
    void EditVillkorChange();
    void InfogaText(const QString& text, bool joined = false, int back = 0); // the cursor then goes `back`
    void insertField(const QString& name);
    void insertSign(const QString& sign);
    void insertValue(const QString& value);
    void showValues(const QString& field);
    const SelectionField* fieldOf(const QString& name) const;
    void setCondition(const QString& text);
    QString condition() const;
    QString faultText(const SelectionFault& fault) const; // with what helps against it
    void markFault(const SelectionFault& fault);

    void follow();
    void propertyChanged();
    void keysChanged(const QHash<StandKey, StandKey>& newKeys);
    void listStored();
    void fillColours();
    void marksChanged();
    void showMarked();
    void SkapaLista();

    bool FragaSpara(); // false: stay, nothing was given up
    void MenuNyClick();
    void MenuOppnaClick();
    bool MenuSparaSomClick();
    void setFile(const QString& path);
    void setChanged(bool changed = true);
    void UppdateraKnappar();

    void apply();
    void colour(const SelectedStands& chosen);
    void RaderaUrval(const std::vector<StandKey>& chosen);
    void endDeleteMode();
    void showCurrentStand();

    void closeEvent(QCloseEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

    BudgetPage* budget_;
    std::vector<SelectionField> fields_;
    std::array<QMetaObject::Connection, 3> following_; // the property that the window speaks of
    TDataModule1* followed_ = nullptr;                 // its, which lives as long as the program
    QString file_;
    QString hint_; // what the condition means without saying it, as a line below the count
    bool changed_ = false, valid_ = false, deleting_ = false, busy_ = false;
};

TFormFilter& FormFilter(); // made at first use, inside the main window
