// Selection files "Sa": which codes each check function works on, and what becomes of them.
//
//     DELA|TABORTOBJEKT            heads: for these functions ...
//     L12 VÄG                      ... line code 12, which is then called VÄG
//     BYTAOBJEKT
//     L12 14                       lines of code 12 become code 14; "-" removes them
#pragma once

#include "rivycmd/check/CheckSheet.h"

namespace KontHant {
// Selects the function's codes in the current map. False when the file is missing or wrong; everything is selected
// then.
bool ReadAdvancedSelection(const QString& spec, const QString& function, CodeOrders& orders);
} // namespace KontHant
