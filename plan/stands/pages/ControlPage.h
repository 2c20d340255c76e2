// The page "Kontroll": what the support library has calculated, and the stand's colours on the map.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

class ControlPage : public StandPart {
public:
    explicit ControlPage(TFormMdiFplAvd& window);
    void refresh() override;
    void pageShown() override;
};
