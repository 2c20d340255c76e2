// The stand window: a property's stands, one at a time as a form or all of them as a table. It owns a plan session, so
// that several properties can be open side by side; the window in front makes its session the current one.
//
// The controls bound to a field follow the register by themselves (FormBinder). What must be computed or looked up lies
// in the window's parts (StandPart.h).
#pragma once

#include "plan/data/property/PlanSession.h"
#include "plan/stands/standwindow/NumberSteps.h"
#include "plan/stands/standwindow/StandBefore.h"
#include "plan/stands/standwindow/StandPart.h"

#include <QWidget>
#include <memory>
#include <vector>

class FocusWatch;
class FormBinder;
class QMenu;
struct Avd;

namespace Ui {
class FormMdiFplAvd;
}

class TFormMdiFplAvd : public QWidget {
    Q_OBJECT
public:
    // For activeProject(); null after a message when its registers cannot be opened. Shown by the main window, or by
    // the caller.
    static TFormMdiFplAvd* open();
    ~TFormMdiFplAvd() override;

    // ---- for the window's parts ----
    PlanSession& session() const { return session_; }
    TDataModule1& plan() const { return session_.data; }
    Table& stands() const { return plan().TableAVD; }
    bool hasStand() const; // the register has a current record; not one that has no number yet
    const Avd& stand() const;
    FormBinder& binder() const { return *binder_; }
    FocusWatch& focus() const { return *focus_; }
    const std::unique_ptr<Ui::FormMdiFplAvd> ui; // the controls outside the pages
    // Any control by its name, pages included; null when there is none.
    template <class Control = QWidget> Control* control(const QString& name) const { return findChild<Control*>(name); }
    QWidget* page(StandPage page) const;
    bool isInFront(StandPage page) const;
    void markPage(StandPage page, bool holdsData); // "*" before the tab's caption
    QMenu* PopupMenuSok = nullptr;                 // "Välj", "Uppdatera bestånd", ...

    // ---- the current stand ----
    void SetNyAvd();          // shows it in all controls
    void UppdateraBeroende(); // what follows from its figures
    void VisaSida();          // the page in front
    // After a field that others follow from: the record is normalised, calculated and stored, when it is being edited.
    void RaknaOmAvd();
    void setCalculationDue() { calculationDue_ = true; } // the figures are to be calculated before they are stored
    void UppdateraArealer();                             // deductions and areas, then RaknaOmAvd()
    bool MenuSparaClick(); // "Uppdatera bestånd"; false after a message when the stand could not be stored
    void undo();           // the stand as it was when it was shown

    // Why the stand may not be left now; the navigator is hidden as long as there is a reason.
    enum Fault { FelSumma = 1, ForStortAvdrag = 2 };
    void setFault(Fault fault, bool on);
    bool hasFault(Fault fault) const { return faults_ & fault; }
    bool mayLeaveStand() const; // asks when it has a fault
    bool followOthers() const;  // TMainForm's
    bool mendFirst();           // says what the fault is and goes there; false: there is none

    // ---- the register ----
    void MenuListaFormularClick(); // the table opens below the form or, without room, in its place; or it closes
    void leaveTable();             // the form is in sight
    void VisaStatusrad();          // the main window's
    void propertyChanged();        // after a change of the property's row, a code register or the settings
    void beginNewStand();          // "+": the key panel asks for the new stand's number
    // A number that is still being typed above, as when it is left. False: it is no stand's.
    bool showTyped();
    // Stand numbers for PgUp and PgDn while "Stega via beståndsnummer" is on; false: not in use.
    bool ByggAvdNrLista();
    bool stepByNumber(int direction); // false when that is not in use

    void FormActivate(); // this window is in front now

private:
    explicit TFormMdiFplAvd(PlanSession& session);
    void FormCreate();
    void buildMenu();
    void showPopup(QWidget* field, const QPoint& at);
    void fillPickLists();
    void showNavigator();
    void showUndo();
    QString faultText() const;
    void fitText(); // the text's size to the window's, when the user wants it
    void readAgain();
    void calculate(); // into the record, without storing it
    void beforePost();
    void rowsChanged();
    void closeEvent(QCloseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

    PlanSession& session_;
    FormBinder* binder_ = nullptr;
    FocusWatch* focus_ = nullptr;
    class KeyPanel* keys_ = nullptr;
    std::vector<StandPart*> parts_;
    int faults_ = 0, lastPage_ = 0;
    qint64 counted_ = -1; // stands in the register when the status bar was written
    bool busy_ = false;   // the window itself stores or shows
    bool calculationDue_ = false, several_ = false;
    NumberSteps steps_;
    StandBefore before_;
    struct Resize;
    std::unique_ptr<Resize> resize_;
};

TFormMdiFplAvd* AktuelltAvdFonster(); // the one activated last; null when there is none
bool mayLeaveCurrentStand();          // asks when it has a fault; true without a window
void UppdateraAktivtAvdFonster();     // after a program has moved its register
bool ByggAvdNrListaAktivt();
