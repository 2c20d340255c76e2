#include "platform/base/LongRun.h"

#include "platform/base/Messages.h"

#include <QCoreApplication>
#include <QThread>
#include <chrono>

namespace {

std::function<void()> eventPump;

// The outermost run of this thread. A run in a worker thread shows nothing and lets no events through.
thread_local LongRun* outermost = nullptr;
thread_local bool pumping = false;

qint64 now() {
    return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::milliseconds(1);
}

bool onMainThread() {
    return !qApp || QThread::currentThread() == qApp->thread();
}

} // namespace

void setEventPump(std::function<void()> pump) {
    eventPump = std::move(pump);
}

LongRun::LongRun(const QString& caption, qint64 maximum) : text_(caption), maximum_(maximum), lastPump_(now()) {
    if (outermost)
        return;
    outermost = this;
    if (onMainThread())
        progress_ = messages().progress(caption, maximum);
    if (progress_)
        interval_ = progress_->interval();
}

LongRun::~LongRun() {
    if (outermost == this)
        outermost = nullptr;
}

void LongRun::setText(const QString& text) {
    if (text == text_)
        return;
    text_ = text;
    tick(std::min(20, interval_)); // soon, since what comes next may be long
}

void LongRun::setMaximum(qint64 maximum) {
    maximum_ = maximum;
}

bool LongRun::step(qint64 count) {
    done_ += count;
    return tick(interval_);
}

void LongRun::moveTo(qint64 done) {
    done_ = done;
    tick(interval_);
}

bool LongRun::cancelled() {
    return !tick(interval_);
}

bool LongRun::active() {
    return outermost != nullptr;
}

bool LongRun::stopAsked() {
    return outermost && outermost->cancelled();
}

void LongRun::goOn() {
    if (!outermost)
        return;
    outermost->cancelled_ = false;
    if (outermost->progress_)
        outermost->progress_->goOn();
}

bool LongRun::tick(int interval) {
    LongRun& shown = outermost ? *outermost : *this;
    interval = std::min(interval, shown.interval_);
    if (!shown.cancelled_ && (interval == 0 || now() - shown.lastPump_ >= interval))
        shown.pump();
    cancelled_ = shown.cancelled_;
    return !cancelled_;
}

void LongRun::pump() {
    if (pumping || !onMainThread())
        return;
    pumping = true;
    if (progress_)
        progress_->show(text_, done_, maximum_);
    if (eventPump)
        eventPump();
    if (progress_ && progress_->cancelled())
        cancelled_ = true;
    lastPump_ = now();
    pumping = false;
}
