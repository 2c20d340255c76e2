// The areas of the open map by the stand they belong to: which stand an area is of, and what theme maps and selections
// do with a stand's areas. An area is a stand's when its 64 attribute bytes are a whole key; lakes and houses carry
// names or nothing. Keys are those of StandKey.h. Nothing is drawn.
#pragma once

#include "common/StandKey.h"
#include "maplib/store/MapEdit.h"

#include <functional>
#include <map>
#include <optional>

namespace StandAreaWalk {

std::optional<StandKey> keyOf(const AttributeRecords& attributes);
// The stand whose area lies there: the first one that is seen, area codes upward.
std::optional<StandKey> at(Node place);
// Where the stand's number stands, or the middle of its area; nothing for a stand that the map lacks.
std::optional<Node> numberPlace(const StandKey& key);
// Every stand area of the codes 1 to 199; `change` may change the record and says whether it has.
void eachRecord(const std::function<bool(TAttriRec& record, int code)>& change);

bool isThemes(const TAttriRec& record); // of a pattern that a theme map has laid over a stand
void ResetThemeAreas();                 // takes the patterns away
void takeThemeAway();                   // those, and every stand's colour

int StandardYtkod(); // of stands without a theme colour

} // namespace StandAreaWalk

// Stands of the open map get colours, labels and patterns. The map changes once, at commit().
class StandColours {
public:
    void colour(const StandKey& key, int code);              // its areas get an area code
    void label(const StandKey& key, const QString& letters); // beside its number; a blank first one takes them away
    // A pattern: a copy of each of its areas under another key, whose number isn't shown.
    void copy(const StandKey& key, const StandKey& newKey, int code);
    void commit() { edit_.commit(); }

private:
    std::vector<KeyedArea>& areasOf(const StandKey& key);

    MapEdit edit_;
    std::map<StandKey, std::vector<KeyedArea>> areas_; // in walk order
};
