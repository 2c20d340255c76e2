// The whole map, in the order that its symbology gives: first every entry of the draw list (one pen of one code), then
// the codes that hold objects but stand in no entry. The user can stop it between any two steps.
#pragma once

#include "maplib/symbology/Maner.h"

#include <functional>

namespace Uppritni {

void RedrawMap(bool drawAreas);
// The same without a word, on any thread: several may draw strips of one picture while nobody changes the map. Asked
// after every step whether to go on; gives false when it did not.
bool DrawObjects(bool drawAreas, const std::function<bool()>& goOn);
// The definition an entry is drawn with; null when it is not drawn.
const TManerDef* ResolveDrawEntry(const TManerListor& set, const TManerOrderEntry& entry);
// All objects of one code with one pen of its definition.
void DrawCode(ObjectType type, const TManerDef& definition, int code, int pen);
void ClearStatus();
// Codes drawn without standing in the draw list, since whoever asks has last set it to 0.
int& UnlistedCodes();

} // namespace Uppritni
