// What every export does around its work: the library is there, its call is logged, and no exception leaves it.
#pragma once

#include "kvstod2/kvstod2.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Format.h"

#include <QScopedValueRollback>

// The library with its own message port: what the shared layers say, and how far they have come, goes to the host.
Library& library();
void setProgressHandler(KvProgressHandler handler);

// The window whose call is running; messages are its own for as long.
class Speaking {
public:
    explicit Speaking(void* owner) : before_(speaker, owner) {}
    static void* speaker;

private:
    QScopedValueRollback<void*> before_;
};

inline QString text(const char* utf8) {
    return QString::fromUtf8(utf8);
}

// Runs an export's work. What is thrown ends here.
template <class Work, class Result> Result guarded(const char* name, Result failure, Work work) noexcept {
    try {
        try {
            return work();
        } catch (const std::exception& e) {
            library().log().writeLine(FormatText(QStringLiteral("{0} Exception {1}"), {name, e.what()}));
        } catch (...) {
            library().log().writeLine(FormatText(QStringLiteral("{0} Exception {1}"), {name, "?"}));
        }
    } catch (...) { // not even the log works
    }
    return failure;
}

// The same with a line at entry and exit; for what does not run once a stand.
template <class Work, class Result> Result scoped(const QString& name, Result failure, Work work) noexcept {
    return guarded(qPrintable(name), failure, [&] {
        const LogScope scope(library().log(), name);
        return work();
    });
}
