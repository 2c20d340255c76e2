// The frame of every program with windows: Swedish numbers, dates and standard buttons whatever the machine's language,
// the shipped typeface, and one place that catches what an event handler throws, logs it, shows it and goes on.
#pragma once

#include "platform/base/Lock.h"

#include <QApplication>
#include <QObject>
#include <QString>
#include <functional>
#include <memory>

class QLocalServer;

class Application : public QApplication {
public:
    // The product's name, as windows and logs show it. A program that will show none does without typefaces.
    Application(int& argc, char** argv, const QString& name, bool windows = true);
    bool notify(QObject* receiver, QEvent* event) override;
};

// What Application does at its start, for a host that has its QApplication already.
void useHouseStyle();
void useSwedishTexts();
void useShippedTypeface();

// Logs and shows the exception being handled; call it in a catch block only.
void reportException(const QString& where);

// Runs a handler and reports what it throws. For handlers that Qt calls through code which must not see an exception,
// such as a change of focus.
template <class Work> void guarded(const QString& where, Work&& work) {
    try {
        work();
    } catch (...) {
        reportException(where);
    }
}

// One running program of a name for each user and program folder. The second start wakes the first and ends.
class SingleInstance : public QObject {
    Q_OBJECT
public:
    explicit SingleInstance(const QString& name, QObject* owner = nullptr);
    ~SingleInstance() override;
    bool first() const; // false: the running one has been asked to come to the front

Q_SIGNALS:
    void raised(); // another start asks for this program's window

private:
    Files::Lock lock_;
    QLocalServer* server_ = nullptr;
};

// Shows a window that may be minimised or covered, in front of the others.
void bringToFront(QWidget* window);

// The hourglass for a scope; scopes nest.
class WaitCursor {
public:
    WaitCursor();
    ~WaitCursor();
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
};
