// What tools and their windows ask of the window that shows the map. It installs itself here; they know no more of it.
#pragma once

#include "maplib/geom/Node.h"

#include <QString>
#include <memory>
#include <optional>

class QImage;
class Sketch;
class TFormGrundKnappMeny;
class ToolIo;

enum class PointerMode { Pan, ZoomIn, ZoomOut, Draw, Rectangle, Measure, Digitise, MoveRectangle, Stands };

class MapView {
public:
    virtual ~MapView() = default;
    virtual Box visible() const = 0; // map units
    virtual double unitsPerPixel() const = 0;
    virtual Box drawingArea() const { return visible(); } // what the user has chosen to work in; all else is "utanför"
    virtual void centre(Node at, double unitsPerPixel = 0) = 0; // 0: as it is
    virtual void redraw() = 0;                                  // the whole map
    virtual void refresh(const Box& changed) = 0;               // what lies there, as wide as it is drawn
    virtual void setPointerMode(PointerMode mode) = 0;
    // Who gets the clicks of a mode; not owned.
    virtual void setTool(PointerMode /*mode*/, TFormGrundKnappMeny* /*window*/) {}
    virtual bool run(const QString& word, int code = -1) = 0; // "#RITALLT" and the number with it; false: no such one
    virtual void setStatus(int /*panel*/, const QString& /*text*/) {} // 0: what the pointer does, 1: what is going on
    virtual void showRectangle(const Box& /*rectangle*/) {}           // it becomes the drawing area
    virtual void showFrame(const Box& /*frame*/) {} // over the map, with handles; an empty one takes it away
    // Round the text that the user may change now; an empty box takes it away.
    virtual void showText(const Box& /*around*/) {}
    // A picture that lies over a part of the map until the whole map is drawn anew.
    virtual void paintOver(const QImage& /*picture*/, const Box& /*part*/) {}
    virtual void showMarks(const Sketch& /*marks*/) {} // over the map until others come; an empty one takes them away
    // Between edits: a line from the pointer to a place of which the user has been told; nothing takes it away.
    virtual void pointTo(std::optional<Node> /*at*/) {}
    // The right to change the open sheet. ReadAnew: it is ours, but another program had written it; no object is as it
    // was, and no reference holds.
    enum class Right { Refused, Ours, ReadAnew };
    virtual Right takeSheet() { return rightByLock(); }
    static Right rightByLock(); // where no window has opened the sheet
    // Reads the open sheet anew when another program has written it; asks before changes made here are lost.
    virtual void followFile() {}
    // The user at the map, for one edit; the window shows what the buttons mean. Its first input is the one that began
    // the edit.
    virtual std::unique_ptr<ToolIo> toolIo(TFormGrundKnappMeny& window);
};

MapView* mapView(); // null while no map is open
void installMapView(MapView* view);
