// The page "Åtgärder": four planned measures, each a line. Leaving a field calculates what follows from it.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

#include <array>

class QComboBox;
class QLabel;
class QLineEdit;

class MeasuresPage : public StandPart {
public:
    explicit MeasuresPage(TFormMdiFplAvd& window);
    void propertyChanged() override;
    void standChanged() override;
    void refresh() override;

private:
    void codeLeft(int slot, QWidget* next, bool changed);
    struct Line {
        QComboBox* code;
        QLineEdit* priority;
        QLabel *number, *timing, *area;
    };
    std::array<Line, 4> lines_;
};
