// The page "Ekonomi": incomes and costs of the four measures. Looking at it never edits the stand.
#pragma once

#include "plan/data/property/CodeTexts.h"
#include "plan/stands/standwindow/StandPart.h"

class EconomyPage : public StandPart {
public:
    explicit EconomyPage(TFormMdiFplAvd& window);
    void propertyChanged() override;
    void refresh() override;

private:
    void VisaInKo();
    MeasureInfo measureIn(const Avd& stand, int slot) const;
    std::vector<MeasureInfo> measures_;
};
