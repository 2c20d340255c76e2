// The areas of the open map by the stand they belong to: which stand an area is of, and what theme maps and selections
// do with a stand's areas. An area is a stand's when its 64 attribute bytes are a whole key; lakes and houses carry
// names or nothing. Keys are those of StandKey.h. Nothing is drawn.
#pragma once

#include "common/StandKey.h"
#include "maplib/store/MapObjects.h"

#include <functional>
#include <optional>

namespace StandAreaWalk {

std::optional<StandKey> keyOf(const AttributeRecords& attributes);
// The stand whose area lies there: the first one that is seen, area codes upward.
std::optional<StandKey> at(Node place);
StandKey mainKey(const StandKey& key); // of the stand itself, whatever the layer
// Where the stand's number stands, or the middle of its area; nothing for a stand that the map lacks.
std::optional<Node> numberPlace(const StandKey& key);
// Every stand area of the codes 1 to 199; `change` may change the record and says whether it has.
void eachRecord(const std::function<bool(TAttriRec& record, int code)>& change);

// Each gives whether the map has areas with the key.
bool RecolourStandAreas(const StandKey& key, int code); // moves them to an area code
// Up to four letters beside the stand's number; a blank first one takes them away.
bool SetStandAreaLabel(const StandKey& key, const QString& letters, int last);
// A copy of each under another key, whose number isn't shown.
bool CopyStandAreasToCode(const StandKey& key, const StandKey& newKey, int code);
void ResetThemeAreas(); // takes such copies away: areas whose key has a layer other than '0'
void takeThemeAway();   // those, and every stand's colour

int StandardYtkod(); // of stands without a theme colour

} // namespace StandAreaWalk
