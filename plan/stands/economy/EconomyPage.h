// The page "Ekonomi": incomes and costs of the four measures. Looking at it never edits the stand.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

class EconomyPage : public StandPart {
public:
    explicit EconomyPage(TFormMdiFplAvd& window);
    void propertyChanged() override;
    void refresh() override;

private:
    void VisaInKo();
};
