// The window over a code register: one for all nine, to look at, to edit and to choose from. It
// follows the open property's county and code system by itself: there is no SetAktuelltLan or SetKodsystemTyp to call.
#pragma once

#include "plan/data/property/DataModule2.h"

#include <QDialog>

void VisaKodregister(CodeRegister number);

// Choose a site index, measure or description, starting from the given one. False, value unchanged: cancelled.
bool ValjBonitet(QString& h100);
bool ValjAtgard(int& code); // codes of the property's code system
bool ValjBeskrivning(int& code);
