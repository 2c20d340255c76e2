// The user at the map, for one tool: the window's pointer and keys come here while an edit runs, and what the tool
// shows lies over the map until the edit is over.
#pragma once

#include "maplib/draw/ToolIo.h"
#include "maplib/geom/Node.h"

#include <QPointF>
#include <deque>

class TFormGrundKnappMeny;
class TVIEWFORM;

class WindowIo : public ToolIo {
public:
    // `first` began the edit; the tool's first next() gives it.
    WindowIo(TVIEWFORM& window, TFormGrundKnappMeny& tool, std::optional<ToolInput> first);
    ~WindowIo() override;
    void post(const ToolInput& input); // from the window
    Node last() const { return last_.at; }

    ToolInput next(bool pulse) override;
    void labels(const ButtonLabels& labels) override;
    void rubberBand(const RubberBand& band) override;
    void show(const Sketch& sketch) override;
    void codeChosen(ObjectType type, int code) override;
    void objectMade(ObjectType type) override;

private:
    void showBand();

    TVIEWFORM& window_;
    TFormGrundKnappMeny& tool_;
    std::deque<ToolInput> inputs_;
    ToolInput last_;
    RubberBand band_;
};
