// The project's field catalogue at work in a stand window, and the window in which it is edited.
#pragma once

#include "plan/stands/standwindow/StandPart.h"

#include <QPointer>
#include <vector>

class QWidget;

// Names and columns of the stand table, and which fields the form shows.
class ActiveFields : public StandPart {
public:
    using StandPart::StandPart;
    void propertyChanged() override; // TillampaAktivaFalt
    void refresh() override;

private:
    std::vector<QPointer<QWidget>> hidden_;
};

// "Aktiva fält". After "Ok" the catalogue is stored and the stand windows follow it.
void VisaAktivaFalt(TFormMdiFplAvd& window);
