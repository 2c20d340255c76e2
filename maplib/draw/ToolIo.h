// How a map tool meets its user. A tool is a plain function that runs from its first click to its last: it says what
// each button means now, asks for the next input and goes on. Only next() waits, and only its host knows how: on the
// map window's event loop, or on a script (ToolScript.h). ToolIo itself has no user: every wait is over at once.
//
//     io.labels({"Sätt nästa punkt", "Återställ", "Punkt på linje"});
//     const ToolInput to = io.pick(from);
//     if (to.is(ToolInput::Red)) return;
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Node.h"

#include <QString>

class Sketch;

struct ToolInput {
    enum Kind { Moved, Pressed, Pulse, Ended }; // Ended: Escape, a command chosen meanwhile, or nobody to ask
    enum Button { White = 1, Red = 2, Green = 3, Blue = 4 };

    Kind kind = Ended;
    Node at; // map units, within the view
    Button button = Red;
    bool yellow = false, deleteKey = false;

    bool is(Button other) const {
        return (kind == Pressed || kind == Ended) && button == other;
    } // the end counts as red
};

// What the buttons mean in the current step.
struct ButtonLabels {
    static inline const QString none = QStringLiteral("-"); // nothing in this step

    QString white, red, green = {}, blue = {}; // empty: the same as the button before
    QString yellow = {};                       // empty: there is no yellow button
    friend bool operator==(const ButtonLabels&, const ButtonLabels&) = default;
};

// What follows the pointer while a tool waits. The window paints it over the map; the map's picture is never touched.
struct RubberBand {
    enum Kind { None, Line, Rectangle, Figure } kind = None;
    Node anchor;
    Nodes figure = {}; // around (0, 0), moved with the pointer
};

class ToolIo {
public:
    virtual ~ToolIo() = default;
    // With `pulse` also after a moment without input, for marks that blink.
    virtual ToolInput next(bool /*pulse*/ = false) { return {}; }
    virtual void labels(const ButtonLabels&) {}
    virtual void rubberBand(const RubberBand&) {}
    virtual void show(const Sketch&) {}                  // over the map, in place of the one before
    virtual void codeChosen(ObjectType, int /*code*/) {} // the list of codes follows
    virtual void objectMade(ObjectType) {}               // the attribute window gives the current object what it shows

    ToolInput pick(Node anchor); // until a button, with a line from the anchor to the pointer
};
