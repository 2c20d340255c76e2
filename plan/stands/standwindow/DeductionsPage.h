// The page "Småavdrag": roads, rocks and the like that take area from the stand, in hectares or percent.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

class DeductionsPage : public StandPart {
public:
    explicit DeductionsPage(TFormMdiFplAvd& window);
    void standChanged() override;
    void refresh() override;

private:
    void deductionLeft(int n);
    void showLandUse();
};
