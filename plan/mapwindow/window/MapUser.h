// The user at the map window, for one edit: pointer and keys become a tool's inputs, and what the tool shows lies over
// the map. The only place of the program where a tool waits; events go on meanwhile, so the map can be moved and
// enlarged in the middle of a line.
#pragma once

#include "maplib/draw/Sketch.h"
#include "maplib/draw/ToolIo.h"

#include <deque>
#include <memory>
#include <optional>

class Graf;
class QPainter;
class TFormGrundKnappMeny;
class TVIEWFORM;

class MapUser : public ToolIo {
public:
    // `first` began the edit: the tool's first wait gets it.
    MapUser(TVIEWFORM& window, TFormGrundKnappMeny& menu, std::optional<ToolInput> first);
    ~MapUser() override;
    static quint32 stepBefore(); // the map's last step when the latest tool began
    void give(ToolInput input);
    void deletePressed(Node at); // "Ta bort" where the step offers it, otherwise the end of the step

    ToolInput next(bool pulse = false) override;
    void labels(const ButtonLabels& labels) override;
    void rubberBand(const RubberBand& band) override;
    void show(const Sketch& sketch) override;
    void codeChosen(ObjectType type, int code) override;
    void objectMade(ObjectType type) override;

private:
    TVIEWFORM& window_;
    TFormGrundKnappMeny& menu_;
    std::deque<ToolInput> inputs_, afterEnd_;
    ButtonLabels labels_;
    RubberBand band_;
};

// Over the map, as the map itself is drawn.
void paintSketch(QPainter& painter, const Sketch& sketch, const Graf& graf);
void paintBand(QPainter& painter, const RubberBand& band, Node pointer, const Graf& graf);
