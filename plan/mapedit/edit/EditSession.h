// The one edit that may run in the program, and the command that waits for its end.
//
// A tool runs inside an edit from its first click to its last. Its waits let events through, so a menu command can be
// chosen in the middle: such a command begins with `if (editSession().defer([=] { ...the same again... })) return;`.
#pragma once

#include <functional>

class EditSession {
public:
    bool running() const { return running_; }
    bool live() const { return live_; } // false: the tool's next wait has ended
    void stop() { live_ = false; }

    // Runs a tool from its first click to its last, then the command that waits. What the tool throws is shown, and the
    // edit is over all the same. False after a message when another edit runs.
    bool run(const std::function<void()>& tool);
    // While an edit runs: ends it, keeps the command for afterwards and gives true. The caller returns.
    bool defer(std::function<void()> command);

private:
    bool running_ = false, live_ = false;
    std::function<void()> waiting_;
};

EditSession& editSession();
