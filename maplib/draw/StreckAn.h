// A dashed line, or one with symbols along it, looks finished only when its pattern ends whole. This fits the pattern
// of a line to its ends: the line is traced through the dash generator, and marker nodes that shift the pattern are put
// into it. The style must have been chosen with RitaLinj::SelectLineCode.
#pragma once

#include "maplib/store/MapObjects.h"

namespace StreckAn {

void Fit(Line& line); // anew: markers of an earlier time go

// The dash that ends nearest to `picked`, or the symbol there, comes to end at the foot of `to`, and the rest of the
// pattern is fitted anew. Before the dash's beginning: the whole pattern is.
void MoveDashEnd(Line& line, Node picked, Node to);

} // namespace StreckAn
