// What tools do with the pointer beside picking places: rectangles that follow it, a question before something far from
// it goes, and small objects enlarged while they are worked on.
#pragma once

#include "maplib/draw/ToolIo.h"

struct DraggedRectangle {
    ToolInput end; // the button that ended it
    Box box;
    bool inView = false;
};
DraggedRectangle pullRectangle(ToolIo& io, Node from); // from there to the pointer
// Moves with the pointer, which holds its upper left corner.
DraggedRectangle moveRectangle(ToolIo& io, Node at, qint32 width, qint32 height);

// Asked before an object that a search has found is deleted, when it lies out of sight or away from the pointer.
bool confirmFarObject(Node object, Node pointer);

// Brings a small object close while a step works on it, and the map back to what it was at the end of the scope.
class EnlargedScope {
public:
    explicit EnlargedScope(const Box& object);
    ~EnlargedScope();
    EnlargedScope(const EnlargedScope&) = delete;
    EnlargedScope& operator=(const EnlargedScope&) = delete;

private:
    Node centre_;
    double before_ = 0; // map units a pixel; 0: nothing was changed
};
