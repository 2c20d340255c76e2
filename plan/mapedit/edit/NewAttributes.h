// What new objects get as their attributes. The attribute window shows it and installs itself here; tools that give
// areas their keys ask it and step it on.
#pragma once

#include <QByteArray>
#include <QString>

class NewAttributes {
public:
    virtual ~NewAttributes() = default;
    virtual bool prepare() = 0; // the next object gets what is shown, or what it begins with; false: it has no fields
    virtual void step(bool up) = 0;
    // Before an area gets a number that another one on the map has: the user may have the next free one instead. False:
    // he would rather make no area.
    virtual bool numberAgreed() = 0;
    virtual void mapWentBack() = 0; // or on again: a number goes with its area
    virtual QByteArray data() const = 0;
    virtual QString counter() const = 0; // the value that step() changes; empty when there is none
};

inline NewAttributes* newAttributes = nullptr; // not owned; null while there is no such window
