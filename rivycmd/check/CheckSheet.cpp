#include "rivycmd/check/CheckSheet.h"

#include "maplib/state/Meny.h"

CodeOrders::CodeOrders() {
    for (auto& type : codes)
        for (int code = 0; code < int(type.size()); ++code)
            type[std::size_t(code)] = {code, code, true};
}

void CheckSheet::watch(const char16_t* what, int code) {
    if (what != what_ || code != code_) {
        what_ = what;
        code_ = code;
        run_.setText(title + QStringLiteral(": ") + QString::fromUtf16(what) + u' ' + QString::number(code));
    }
    if (!run_.step() && Meny::AbortRequested())
        throw CheckStopped();
}
