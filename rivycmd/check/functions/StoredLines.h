// Lines of a code that a check has worked on outside the store, on their way back into it.
#pragma once

#include "maplib/geometry/LineNet.h"

namespace StoredLines {

// They take the place of the code's lines, in their order. Those with `refit` get their patterns fitted to their ends.
void replace(int code, std::vector<CheckedLine> lines);
// The lines join the code's others, ahead of them.
void add(int code, std::vector<CheckedLine> lines);

} // namespace StoredLines
