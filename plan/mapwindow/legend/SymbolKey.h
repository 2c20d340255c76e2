// Places the symbols of a key in the map: a row of at most twelve or so hangs at the pointer until a click, then the
// next one.
#pragma once

#include <set>

class ToolIo;

namespace SymbolKey {

void PlaceNumberList(ToolIo& io, const std::set<int>& numbers, int code);
void begin(const std::set<int>& numbers); // in the map window, with a small window that tells what the buttons mean

} // namespace SymbolKey
