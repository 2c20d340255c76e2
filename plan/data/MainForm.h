// The main window: menus and toolbar from MainCommands, the navigator, the status bar of five panels, and the windows
// of the program inside it. It knows no other window of the program: the rooms give it what it needs through
// mainHooks().
#pragma once

#include "common/Project.h"

#include <QMainWindow>
#include <array>
#include <functional>

class CommandMenus;
class MdiWindows;
class QFrame;
class QLabel;
class QMdiArea;
class QToolButton;
class TableNavigator;

// What the rooms below do for the main window. They set it together with their commands, before the window is made.
struct MainHooks {
    std::function<bool()> chooseProperty;            // the open-property dialog; sets activeProject(), false: cancelled
    std::function<QWidget*()> createStandWindow;     // for activeProject(); null when its registers cannot be opened
    std::function<void()> insertStand;               // the navigator's "+"
    std::function<bool(bool quiet)> deleteStand;     // asks unless quiet; true when the stand is gone
    std::function<void()> undoStand;                 // as it was when it was shown
    std::function<bool()> mendFirst;                 // says why the stand may not be left; false: it may
    std::function<bool(int direction)> stepByNumber; // to the next (1) or previous (-1) stand number; false: not in use
    std::function<void()> beforePrint;               // writes the print filter
};
MainHooks& mainHooks();

class TMainForm : public QMainWindow {
    Q_OBJECT
public:
    TMainForm();
    ~TMainForm() override;

    MdiWindows& windows() { return *windows_; }

    // Bound to the active stand window's table; hidden while the stand must not be left.
    TableNavigator* DBNavigator;
    QToolButton* SpeedButtonAngra;      // takes the stand's edit back; the stand window enables it
    QToolButton* SpeedButtonFormTabell; // "Formulär / Tabell", stays down for the table

    void setStatus(int panel, const QString& text); // 0 to 4
    void VisaStatus(const QString& text);           // in panel 0 for a time, painted at once; "" brings back what was

    bool StangaAlla();                               // closes all windows inside; false when one refused
    void MenuOppnaClick();                           // closes all, asks for a property and opens it
    void openProperty(const TActProjPara& property); // in a further stand window
    void UppdateraFilterKnapp();                     // asks all commands for their state
    // Shows what others have stored, unless something is being written here. Before anything is done to a stand by its
    // number: they may have given it another one. False when it is no longer shown.
    bool followOthers();
    bool TaBortAktuelltBestand(bool quiet);
    void step(int direction);     // 1 next, -1 previous stand, by number when that is in use
    bool mayMove();               // the navigator is in use; else says what must be mended first
    void printReports();          // the report printer; a second time brings it to the front
    void showAnalysis();          // the analysis viewer
    bool canPrintReports() const; // is the program there?
    bool canAnalyse() const;

Q_SIGNALS:
    void navigated(); // the navigator, a stepping command or undo has moved or restored the stand register

private:
    void FormCreate();
    void buildMenus();
    void refreshCommands();
    void showStartPanel();
    void openAtStart();
    void storeStand();
    void startSideProgram(const QString& name);
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

    QMdiArea* area_;
    MdiWindows* windows_;
    CommandMenus* menus_ = nullptr;
    QFrame* startPanel_ = nullptr; // what is seen while no window is open
    std::array<QLabel*, 5> panels_;
    QString lasting_; // text of panel 0
};

TMainForm* MainForm(); // null in programs and tests without one
