#include "plan/mapedit/edit/EditSession.h"

#include "platform/base/Messages.h"
#include "platform/widgets/Application.h"

#include <utility>

bool EditSession::run(const std::function<void()>& tool) {
    if (running_) {
        waiting_ = {};
        ShowError(QStringLiteral("Can't start edit"));
        return false;
    }
    waiting_ = {};
    running_ = live_ = true;
    guarded(QStringLiteral("Edit"), tool);
    running_ = live_ = false;
    if (const auto command = std::exchange(waiting_, {}))
        guarded(QStringLiteral("Edit"), command);
    return true;
}

bool EditSession::defer(std::function<void()> command) {
    if (!running_)
        return false;
    live_ = false;
    if (std::exchange(waiting_, std::move(command)))
        ShowError(QStringLiteral("Editeringen ej rätt avslutad."));
    return true;
}

EditSession& editSession() {
    static EditSession only;
    return only;
}
