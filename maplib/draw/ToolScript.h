// A tool's user on paper, for tests and for maps that are drawn from a file. An input is a word and a place in map
// units:
//
//     ToolScript user("grön 7,7; vit 10,20; pek 10,40; röd 1,1");
//
// The buttons are vit, röd, grön, blå and gul, the Delete key is radera; pek only moves the pointer. When the script
// runs dry every wait has ended, and a tool that goes on asking all the same gets an exception.
#pragma once

#include "maplib/draw/Sketch.h"
#include "maplib/draw/ToolIo.h"

#include <QStringList>
#include <deque>

class ToolScript : public ToolIo {
public:
    explicit ToolScript(const QString& script = {}); // parted by ";" or lines; throws std::invalid_argument
    void add(const QString& input);

    ToolInput next(bool pulse = false) override;
    void labels(const ButtonLabels& labels) override { steps.push_back(labels); }
    void rubberBand(const RubberBand& rubberBand) override { band = rubberBand; }
    void show(const Sketch& sketch) override { shown = sketch; }
    void codeChosen(ObjectType type, int code) override;
    void objectMade(ObjectType type) override { made.push_back(type); }

    std::deque<ToolInput> inputs;
    // What the tool has said.
    std::vector<ButtonLabels> steps;
    QStringList meanings() const; // of the white button, step by step
    RubberBand band;
    Sketch shown;
    std::vector<std::pair<ObjectType, int>> codes;
    std::vector<ObjectType> made;

private:
    int asked_ = 0; // after the end
};
