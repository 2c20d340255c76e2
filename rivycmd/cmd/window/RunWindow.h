// The window of any run, where a person may start it, follow its page and save that to the log. It computes nothing:
// the run is a core of its own (Run.h).
#pragma once

#include <QDialog>

class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;
class QTabWidget;
class Run;
class RunPage;
struct RunWindows;

class RunWindow : public QDialog {
    Q_OBJECT
public:
    // Without `mayStart` a person may look and change; the settings file goes on when the window closes.
    RunWindow(Run& run, bool mayStart);
    ~RunWindow() override;

private:
    void ButtonStartaClick();
    void start();
    void ButtonNyKorningClick();
    void ButtonLagraLogfilClick();
    void ButtonAngraKorningClick();          // the map's files as they were before its last run
    void MenuSparaSomInstallningsfilClick(); // the page as a file, in its editor
    bool save(QString& spec);                // the page as a file; false: given up, or after a message
    void reject() override;
    void update();

    Run& run_;
    bool mayStart_, touched_ = false; // by a person, since the last start or saving
    QLabel *labelKarta_, *labelDelblad_, *missing_;
    QTabWidget* pages_;
    const RunWindows* windows_ = nullptr; // of the run's letter
    RunPage* page_ = nullptr;             // in place of the commands, where the run has one
    QPlainTextEdit *commands_, *result_;
    QLineEdit* logName_;
    QPushButton *log_, *start_, *again_, *save_, *back_, *close_;
};

// The window of a start that could not run: it stays until a person closes it.
class TFormMainCmd : public QDialog {
    Q_OBJECT
public:
    TFormMainCmd(const QString& problem, const QString& state);
};
