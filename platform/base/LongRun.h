// A long run: shows progress, lets events through about ten times a second, lets no input in but Escape and "Avbryt",
// and can be asked whether the user has stopped. Runs nest; the outermost shows.
#pragma once

#include <QString>
#include <functional>
#include <memory>

// What a run shows itself on; a window in plan, nothing in a test or an unattended run.
class Progress {
public:
    virtual ~Progress() = default;
    virtual void show(const QString& text, qint64 done, qint64 maximum) = 0;
    virtual bool cancelled() = 0;
    virtual void goOn() {}                       // the user was asked and does not want to stop after all
    virtual int interval() const { return 100; } // ms between two showings; 0: at every step
};

class LongRun {
public:
    explicit LongRun(const QString& caption, qint64 maximum = 0);
    ~LongRun();
    LongRun(const LongRun&) = delete;
    LongRun& operator=(const LongRun&) = delete;

    void setText(const QString& text);
    void setMaximum(qint64 maximum);
    bool step(qint64 count = 1); // false when the user has stopped; cheap enough for inner loops
    void moveTo(qint64 done);
    bool cancelled(); // asks now, letting events through when a tenth of a second has passed

    static bool active();
    // For library code that does not know the run it works in: has the user asked to stop it, and never mind.
    static bool stopAsked();
    static void goOn();

private:
    bool tick(int interval);
    void pump();
    std::unique_ptr<Progress> progress_;
    QString text_;
    qint64 done_ = 0, maximum_ = 0, lastPump_ = 0; // lastPump_ in ms, of the outermost run
    int interval_ = 100;
    bool cancelled_ = false;
};

// Set by the window host: lets events through but holds back all input except what ends a run.
void setEventPump(std::function<void()> pump);
