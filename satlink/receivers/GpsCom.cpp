#include "satlink/receivers/GpsCom.h"

TGpsCom::Operation::Operation(TGpsCom& com, const GpsProgress& progress) : com_(com), outer_(com.progress_) {
    com_.progress_ = progress;
    if (com_.running_++ == 0)
        com_.aborted_ = com_.begun_ = com_.ended_ = false;
}

TGpsCom::Operation::~Operation() {
    com_.progress_ = outer_;
    --com_.running_;
}

void TGpsCom::Abort() {
    aborted_ = true;
}

bool TGpsCom::await(const bool& done, int ms) {
    deadline_ = std::max(link_.now(), link_.sentAt()) + ms;
    while (!done && !aborted_ && link_.now() < deadline_)
        link_.wait(deadline_);
    return done && !aborted_;
}

void TGpsCom::pause(int ms) {
    const qint64 until = std::max(link_.now(), link_.sentAt()) + ms;
    while (!aborted_ && link_.now() < until)
        link_.wait(until);
}

void TGpsCom::pace() {
    constexpr int lead = 50; // ms; Escape has to wait for it
    while (!aborted_ && link_.sentAt() > link_.now() + lead)
        link_.wait(link_.sentAt() - lead);
}

void TGpsCom::heard() {
    deadline_ = std::max(deadline_, link_.now() + silence);
}

void TGpsCom::expect(int steps) const {
    if (progress_.start)
        progress_.start(steps);
}

void TGpsCom::step() const {
    if (progress_.step)
        progress_.step();
}

void TGpsCom::announceFix() const {
    const auto handler = OnNewFix; // it may be taken away meanwhile
    if (handler)
        handler(fix);
}
