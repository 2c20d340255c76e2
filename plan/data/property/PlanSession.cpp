#include "plan/data/property/PlanSession.h"
#include "plan/data/property/UntilQuit.h"

#include <QPointer>
#include <vector>

namespace {

struct Sessions {
    struct Entry {
        std::unique_ptr<PlanSession> session;
        bool taken = false;
    };
    std::vector<Entry> all;
    PlanSession* current = nullptr;
};

Sessions& sessions() {
    return untilQuit<Sessions>();
}

// Who follows the current session; a listener ends with its context.
struct Listener {
    QPointer<QObject> context;
    std::function<void()> call;
};
std::vector<Listener>& listeners() {
    static std::vector<Listener> all;
    return all;
}

void makeCurrent(PlanSession* session) {
    if (std::exchange(sessions().current, session) == session)
        return;
    std::erase_if(listeners(), [](const Listener& listener) { return !listener.context; });
    const std::vector<Listener> calls = listeners(); // one may add another
    for (const Listener& listener : calls)
        if (listener.context)
            listener.call();
}

} // namespace

PlanSession& PlanApp::current() {
    if (!sessions().current)
        giveBack(take());
    return *sessions().current;
}

PlanSession& PlanApp::take() {
    auto& all = sessions().all;
    auto free = std::find_if(all.begin(), all.end(), [](const Sessions::Entry& entry) {
        return !entry.taken && !entry.session->data.isOpen();
    });
    if (free == all.end())
        free = all.insert(all.end(), {std::make_unique<PlanSession>()});
    free->taken = true;
    free->session->project = activeProject();
    makeCurrent(free->session.get());
    return *free->session;
}

void PlanApp::giveBack(PlanSession& session) {
    session.data.StangAllaReg();
    for (Sessions::Entry& entry : sessions().all)
        if (entry.session.get() == &session)
            entry.taken = false;
}

void PlanApp::activate(PlanSession& session) {
    activeProject() = session.project;
    if (session.data.isOpen() && sessions().current != &session)
        session.data.publish();
    makeCurrent(&session);
}

void PlanApp::onChange(QObject* context, std::function<void()> listener) {
    listeners().push_back({context, std::move(listener)});
}
