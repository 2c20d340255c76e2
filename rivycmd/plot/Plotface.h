// The layer between what the map draws and the output formats: from millimetres on the paper to device coordinates,
// cut at the plot's window, with a pen that tells its driver only what has changed.
//
// Three y axes meet here: the map's and the paper's grow south, the devices' grow north.
#pragma once

#include "rivycmd/plot/AnvParaType.h"
#include "rivycmd/plot/TPlotDriver.h"

#include <optional>

namespace Plotface {

// One property of the pen, and whether the device knows it.
template <class T> struct PenValue {
    T value;
    std::optional<T> told = {};

    bool changed() { // then the driver tells its device now
        if (told == value)
            return false;
        told = value;
        return true;
    }
};

struct Screen {
    int frequency = 90, angle = 45, spot = 0;
    friend bool operator==(const Screen&, const Screen&) = default;
};

struct Pen {
    PenValue<double> width{0.13}; // mm
    PenValue<int> cap{1}, join{1}, number{0};
    PenValue<int> grey{100};             // percent, where there are no colours
    PenValue<Cmyk> cmyk{{0, 0, 0, 100}}; // negative: not set
    PenValue<bool> overprint{false};
    PenValue<Screen> screen{{}};
};

struct State {
    AnvParaType para; // what the run is to make
    int angle = 45;   // of the film being plotted

    // PostScript counts at the map's scale and scales its page; everything else is scaled here.
    double scaleFactor = 1, postScriptRatio = 1;
    double mmPerUnit = 0.03; // paper millimetres a map unit
    MapRect window;          // what is plotted, map units
    MapRect paper;           // with its margins, millimetres
    bool upright = true;
    PlotSheet sheet;
    QByteArrayList fonts;          // PostScript names of those that the texts need; Illustrator only
    double shiftX = 0, shiftY = 0; // the device's origin

    bool clipping = true;
    PointD clipLeast, clipGreatest;
    std::optional<PointD> at;    // where the pen was sent last
    std::optional<PointD> drawn; // where it has drawn to
    PointD device;               // the device's pen, in its own coordinates
    Pen pen;
    bool filling = false;          // the path is to be filled and must stay whole
    TPlotDriver* driver = nullptr; // of the file being written
};
State& state();
inline const AnvParaType& para() {
    return state().para;
}
inline Pen& pen() {
    return state().pen;
}

// The paper's rectangle and offsets of state(), turned or not.
void SetPlotTransform(bool upright, double offsetX, double offsetY);
PointD TransformPoint(PointD p); // HP-GL counts 40 units a millimetre
void SetClipWindow(PointD least, PointD greatest);
bool InClipWindow(PointD p);

void OpenPlot(const QString& name, TPlotDriver& driver);
void ClosePlot();

// Points in millimetres on the paper.
void PenTo(TPlotDriver::Step step, PointD p);
inline void MoveTo(PointD p) {
    PenTo(TPlotDriver::Move, p);
}
inline void LineTo(PointD p) {
    PenTo(TPlotDriver::Draw, p);
}
void ArcTo(PointD end, PointD centre);
void PlotText(::PlotText text, bool wide);
void FillPath();

void SetLineWidth(double mm);
void SetLineCap(int cap);
void SetLineJoin(int join);
void SetPenNumber(int number);
void SetGrey(int percent);
void SetCmyk(const Cmyk& cmyk);
void SetOverprint(bool overprint);
constexpr int ownScreen = 9999; // the run's frequency, angle or spot
void SetScreen(Screen screen);
inline void RestoreScreen() {
    SetScreen({ownScreen, ownScreen, ownScreen});
}

} // namespace Plotface
