// The digitizer tablet, in place of the mouse: a paper map lies on it, and the puck's places become places of the map
// by a fit. Its buttons are those of the button menu, keys, or command words, and the menu printed on its edge gives
// commands. Which tablet there is stands in the definitions (maplib/state/TabletSettings.h). One for the program.
#pragma once

#include "maplib/geom/RivMath.h"
#include "plan/mapedit/devices/TabletMenu.h"
#include "plan/mapedit/devices/TabletPackets.h"
#include "platform/devices/SerialLine.h"

struct TabletInput {
    enum Kind {
        Moved,
        Button, // of the button menu
        Key,    // as if it were typed
        Option, // the letter of a drawing option
        Word,   // a command
        Escape
    } kind = Moved;
    Node at;        // in the map
    int button = 0; // 1 white, 2 red, 3 green, 4 blue, 5 yellow
    int key = 0;    // a letter
    QString word;
    int code = -1; // that goes with the word; below -1: the user is asked, and it is the first choice
};

class DigBord {
public:
    enum class Opened { Yes, NoTablet, NoPort, NotSent, Silent };
    Opened open(); // waits until the tablet has sent something, unless `checksContact` is off
    void close();
    bool isOpen() const { return bool(line_); }
    bool checksContact = true; // "Kolla kommunikationen"

    enum class Contact { None, OutOfStep, Good };
    Contact test(); // waits a moment for what it sends

    std::function<void(const TabletInput& input)> input; // what the user does with it
    std::function<void()> lost;                          // the cable was pulled; the tablet is closed then
    bool mouseToo = false;                               // in the map window
    bool fitting = false;                                // the printed menu gives places, too
    const TabletReading& last() const { return last_; }
    const TabletReading& pressed() const { return pressed_; } // the last one with a button

    // What a reading means now; nothing on the menu's free places.
    std::optional<TabletInput> meaning(const TabletReading& reading) const;
    // The keys that a button has in windows that know no map: a letter, or the code of a key without one.
    struct Typed {
        char character = 0;
        int code = 0;
    };
    static Typed typed(const TabletReading& reading);

private:
    void take(QByteArrayView bytes);
    bool hears(int packets, int ms);

    std::unique_ptr<SerialLine> line_;
    TabletPackets packets_;
    TabletReading last_, pressed_;
    int heard_ = 0, decoded_ = 0; // bytes and packets since the last look
};

DigBord& digBord();

// Places of the tablet in the map: two fits, of which the option "Alt inpassning" chooses one, and one for a menu that
// lies elsewhere (mm from its corner).
namespace TabletFit {

enum Which { Map = 0, Screen = 1, Menu = 2 };
Which active();
TTransformPara& of(Which which);
// The whole sheet on the tablet, its lower right corner in the tablet's, no larger than at the input scale.
TTransformPara whole();
double unitsPerCount(double inputScale); // of a paper map of that scale
TabletMenu menu();

} // namespace TabletFit
