// Which part of the sheet the map window is to hold, and how fine. The finer, the smaller the part: its picture keeps
// to the megapixels of the map's settings.
#pragma once

#include "plan/mapedit/view/Graf.h"

class ZoomOverview {
public:
    ZoomOverview(const Graf& view, const Box& sheet); // begins with what the window shows

    int divisor() const { return divisor_; } // map units a pixel
    void setDivisor(int divisor);
    bool isPart() const { return divisor_ < whole_; } // else the whole sheet is held
    const Box& rectangle() const { return view_.rectangle(); }
    const Box& sheet() const { return sheet_; }

    void showWhole();                                 // as fine as the whole sheet can be
    void showWholeInWindow();                         // as fine as the window shows all of it
    void moveTo(Node corner);                         // the upper left one
    void step(int columns, int rows, double overlap); // by its own size less the overlap, in map units
    void setWidth(qint32 units);                      // the height follows
    // From a corner towards the pointer: as large as usual, or as long as it takes to reach it.
    void spanTo(Node corner, Node pointer);
    int inWindow() const { return inWindow_; } // the divisor at which the window shows the whole sheet

private:
    void place(Node corner);

    Graf view_;
    const Box sheet_;
    double pixels_;        // that a part has at most, never fewer than the window
    int whole_, inWindow_; // divisors
    int divisor_;
    double columns_, rows_; // of the part's picture
    double usual_;          // its columns at first
};
