// Two lists of the open property in the same small window: its values outside the forest, and its budget items.
#pragma once

namespace ValueTypes {
void VisaVardeslag();
void VisaBudgetposter();
} // namespace ValueTypes
