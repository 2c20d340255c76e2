// The button menu: five coloured fields that say what each input means in the current step. The windows of tools derive
// from it and put its panel among their own controls; the map window calls the four functions below by its pointer mode
// and knows nothing else of them.
#pragma once

#include "maplib/draw/ToolIo.h"

#include <QWidget>
#include <array>
#include <functional>
#include <optional>

class QLabel;
class QToolButton;

class TFormGrundKnappMeny : public QWidget {
public:
    explicit TFormGrundKnappMeny(QWidget* parent = nullptr);
    void SetButtonLabels(const ButtonLabels& labels);
    void showInputNames(); // in the fields: "V" for the left mouse button

    virtual void pointerModeSet() = 0;    // the pointer and the status text are this tool's now
    virtual void finish() = 0;            // ends the step at work; takes away marks and rubber bands
    virtual void mapClicked(Node at) = 0; // begins an edit there
    virtual void inputWithoutClick() = 0; // the same, from the keys 1 to 5 or a tablet's buttons

    // What a tool reports while it works for this window.
    virtual void codeChosen(ObjectType /*type*/, int /*code*/) {}
    virtual void objectMade(ObjectType /*type*/) {}
    virtual void told(const QString& /*text*/) {} // what the status line says of the step

    void comeBack(); // to its own place, when the user has moved it out of the way

protected:
    QWidget* buttonPanel() const { return panel_; }
    // One edit from here on, with the user at the map; false when another one runs. With nobody there `idle` lets the
    // tool say what the buttons mean.
    bool edit(const std::function<void(ToolIo&)>& tool);
    void idle(const std::function<void(ToolIo&)>& tool);

    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override; // ends the step at work
    // What isn't typed into a field goes to the map window: 1 to 5, Esc, Delete and the keys of commands.
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void moveAway();

    QWidget* panel_;
    std::array<QLabel*, 5> fields_{}, meanings_{}; // white, red, green, blue, yellow
    QToolButton* away_;
    std::optional<QPoint> place_; // its own, while it is moved away
};
