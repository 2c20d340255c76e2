// The window over a code register: one for all nine, to look at, to edit and to choose from. It
// follows the open property: nobody has to tell it of another county or code system.
#pragma once

#include "plan/data/property/DataModule2.h"

#include <QDialog>

void VisaKodregister(CodeRegister number);

// Choose a site index, measure or description, starting from the given one. False, value unchanged: cancelled.
bool ValjBonitet(QString& h100);
bool ValjAtgard(int& code); // codes of the property's code system
bool ValjBeskrivning(int& code);
