// Diameter, height, basal area and stems as they were given beside what follows from the other ones and from the growth
// functions. Seen while one of the four is being written, when the user wants it.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

#include <array>

class QFrame;
class QLabel;
class QLineEdit;

class DgsBox : public StandPart {
public:
    enum Part { Diameter, Hojd, Grundyta, Stammar, Oppna };
    explicit DgsBox(TFormMdiFplAvd& window);
    void standChanged() override;
    void refresh() override;
    void update(Part part);

    // From basal area in m² per hectare, stems per hectare and diameter in cm; 0 when one of the two needed is not
    // above 0.
    static double diameter(double basalArea, double stems);
    static double basalArea(double stems, double diameter);
    static double stems(double basalArea, double diameter);

private:
    void open();
    void applyVisibility();
    void place();
    double given(Part part) const;
    void calculate(Part part);
    enum Column { Given, Beraknad, Funktion };
    QFrame* boxDGS_;
    std::array<std::array<QLabel*, 3>, 4> cells_{};
    std::array<QLineEdit*, 4> edits_;
};
