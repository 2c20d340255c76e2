// What tools do with the pointer beside picking places: a question before something far from it goes, and small objects
// enlarged while they are worked on.
#pragma once

#include "maplib/draw/ToolIo.h"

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
