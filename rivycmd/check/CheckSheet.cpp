#include "rivycmd/check/CheckSheet.h"

#include "maplib/state/Meny.h"

CodeOrders::CodeOrders() {
    for (auto& type : codes)
        for (int code = 0; code < int(type.size()); ++code)
            type[std::size_t(code)] = {code, code, true};
}

void CheckSheet::watch(const char16_t* what, int code, double done) {
    const bool next = what != what_ && (!what_ || std::u16string_view(what) != what_);
    part_ += next;
    if (next || code != code_) {
        what_ = what;
        code_ = code;
        run_.setText(title + QStringLiteral(": ") + QString::fromUtf16(what) + u' ' + QString::number(code));
    }
    qint64 steps = 1;
    if (done >= 0) {
        constexpr int whole = 1000;
        run_.setMaximum(whole);
        const qint64 now = qint64(whole * (part_ + done) / parts);
        steps = now - std::exchange(shown_, now);
    }
    if (!run_.step(steps) && Meny::AbortRequested())
        throw CheckStopped();
}
