// The map as a picture. It is drawn behind the caller's back, in strips, on all cores, from a copy of the map: whoever
// asks goes on at once, and may change the map meanwhile. A further drawing ends the one that nobody waits for any
// more.
#pragma once

#include "maplib/MapSession.h"
#include "maplib/geom/Projection.h"

#include <QImage>
#include <QTimer>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class QPainter;

// A sheet as it was when the drawing was asked for.
struct MapLayer {
    std::shared_ptr<MapSession> map; // nobody changes it any more
    bool areas = true;
    // Draws the layer with Grafikli on the thread that calls, and asks after every step whether to go on. None: the
    // whole map in its symbology's order.
    std::function<void(const std::function<bool()>& goOn)> draw = {};

    static MapLayer current(bool areas = true); // a copy of the current map
    // Where Grafikli draws now. False when `goOn` has said no.
    bool paint(const std::function<bool()>& goOn) const;
};

class MapPicture {
public:
    struct View {
        QSize pixels;
        double unitsPerPixel = 1;
        Node origin{0, 0};  // the map point in the upper left corner
        bool exact = false; // for paper or a file, not for the window
        friend bool operator==(const View&, const View&) = default;
    };
    using Paint = std::function<void(QPainter&, const View&)>; // on a thread of its own
    // Of a picture that is there only these pixels are drawn anew.
    struct Part {
        QImage picture;
        QRect place;
    };

    MapPicture();
    ~MapPicture(); // ends the drawing
    MapPicture(const MapPicture&) = delete;
    MapPicture& operator=(const MapPicture&) = delete;

    void draw(std::vector<MapLayer> layers, const View& view, const Paint& under = {}, const Part& part = {});
    void stop();
    bool drawing() const;
    QImage wait(); // the picture asked for last, which `ready` has got then; null when it was stopped
    // On the program's first thread, in its event loop. A drawing that takes long comes in parts (`whole` false), each
    // with what is ready; the rest of such a picture is transparent.
    std::function<void(const QImage& picture, const View& view, bool whole)> ready;
    std::function<void(const QStringList& missing)> drawn; // after the whole one: what it had to do without

    // "Färger och ytor" of the current map's drawing options, for this thread's drawing.
    static void UseColourMode();

    // A map that need not be open, drawn at once. Null with the reason when there is no such map or it can't be read.
    struct Request {
        QString projectFolder, map;
        QSize size;                                            // pixels; the picture is as large as fits in it
        std::optional<std::pair<PointD, PointD>> corners = {}; // metres of the grid; otherwise the whole map
        bool smooth = true;
        // With the map loaded and current: may hide codes, and tells what to draw; an empty box: as above.
        std::function<Box()> part = {};
    };
    static QImage draw(const Request& request, QString* error);

private:
    struct Job;
    void deliver();
    std::shared_ptr<Job> job_;
    QTimer parts_;
};
