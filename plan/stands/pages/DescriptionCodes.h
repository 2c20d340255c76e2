// Description codes 1 to 5. The first stands over the pages; the others on "Besk/Not", and beside the first one while
// it is written in, when the user has chosen so.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

#include <array>

class QComboBox;

class DescriptionCodes : public StandPart {
public:
    explicit DescriptionCodes(TFormMdiFplAvd& window);
    void propertyChanged() override;
    void refresh() override;

private:
    void left(int code, bool changed);
    void showAlternatives();
    std::array<QComboBox*, 5> inPanel_; // the first code, and the alternatives to the others
};
