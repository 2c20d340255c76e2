// The small window beside the map for what is pointed out there step by step: it says what the buttons mean now. One
// for all such commands; it closes when the command is over.
//
//     FrmDigKn::window().start(QStringLiteral("Zooma - Rektangel"), [](ToolIo& io) { ... });
#pragma once

#include "plan/mapedit/edit/KnappMen.h"

class TFormDigKnappar : public TFormGrundKnappMeny {
public:
    using Command = std::function<void(ToolIo&)>; // with nobody to answer it only says what its first step is
    explicit TFormDigKnappar(QWidget* parent = nullptr);
    void start(const QString& caption, Command command);
    // The same, for commands that begin without a place. `then` comes when the window has closed.
    void run(const QString& caption, Command command, const std::function<void()>& then = {});

    void pointerModeSet() override;
    void finish() override;
    void mapClicked(Node at) override;
    void inputWithoutClick() override;
    void told(const QString& text) override;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void open(const QString& caption, Command command);

    Command command_;
    int opened_ = 0; // how often, so far
    QLabel* info_;
};

namespace FrmDigKn {

TFormDigKnappar& window(); // the one there is

} // namespace FrmDigKn
