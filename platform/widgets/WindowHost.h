// The window host of the house's messages and long runs: message boxes and choosers with Swedish buttons, the progress
// window, and the event pump that lets a long run breathe while it takes no input but Escape and "Avbryt".
#pragma once

#include <QString>
#include <QWidget>
#include <functional>

class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;

// Makes messages() speak in windows. `status` gets the passing lines of messages().status(), "" takes one away.
void installWindowHost(std::function<void(const QString&)> status = {});

// Small window with a text, a bar and "Avbryt". LongRun shows it; nobody else needs to.
class TfrmProgress : public QWidget {
    Q_OBJECT
public:
    explicit TfrmProgress(QWidget* owner, const QString& caption);
    void show(const QString& text, qint64 done, qint64 maximum); // maximum 0: no end is known
    bool cancelled() const { return cancelled_; }
    void cancel();
    void goOn();

    QLabel* lbl;
    QProgressBar* bar;
    QPushButton* btnAvbryt;

protected:
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    bool cancelled_ = false;
};

// Puts a button into a field of paths that lets the user choose one: a folder or a file.
void offerPath(QLineEdit* field, bool folder);

// Prints a window fitted to the page, in landscape when it is wider than tall. Asks for the printer first.
void PrintForm(QWidget* form);
