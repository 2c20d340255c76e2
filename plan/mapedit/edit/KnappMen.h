// The button menu: five coloured fields that say what each input means in the current step. The windows of tools derive
// from it and put its panel among their own controls; the map window calls the four functions below by its pointer mode
// and knows nothing else of them.
#pragma once

#include "maplib/draw/ToolIo.h"

#include <QWidget>
#include <array>

class QLabel;

class TFormGrundKnappMeny : public QWidget {
public:
    explicit TFormGrundKnappMeny(QWidget* parent = nullptr);
    void SetButtonLabels(const ButtonLabels& labels);
    void setInputNames(const std::array<QString, 5>& names); // in the fields: "V" for the left mouse button

    virtual void pointerModeSet() = 0;    // the pointer and the status text are this tool's now
    virtual void finish() = 0;            // takes away marks and rubber bands
    virtual void mapClicked(Node at) = 0; // begins an edit there
    virtual void inputWithoutClick() = 0; // the same, from the keys 1 to 5 or a tablet's buttons

protected:
    QWidget* buttonPanel() const { return panel_; }

private:
    QWidget* panel_;
    std::array<QLabel*, 5> fields_{}, meanings_{}; // white, red, green, blue, yellow
};
