// What concerns the open map as a whole: whether it has changed, objects that readers and imports have ready, and its
// areas by their key. Who reads walks the ranges of MapStore.h, who changes it makes a MapEdit.
#pragma once

#include "maplib/store/MapStore.h"

namespace Lagra {

// 0: new objects go to the second set. 1: the map again, with the second set merged ahead of it.
void SetObjectSet(int set);
void SetChanged(bool changed);
bool IsChanged();
void ClearAll(); // objects, and what "Bufferten" has; the map counts as changed

// A whole object at once, to the head of its code.
Ref<Line> PutLine(int code, Line line);
Ref<Area> PutArea(int code, Area area);
Ref<PointObject> PutPoint(int code, PointObject point);
Ref<TextGroup> PutText(ObjectType type, int code, TextGroup group); // or symbol string

// The areas of the map whose 64 attribute bytes are these (a stand's key), in walk order. Quick after the first call,
// also when areas have changed their colour.
struct KeyedArea {
    int code = 0;
    Ref<Area> area;
};
std::vector<KeyedArea> AreasWithKey(QByteArrayView key);
// For changes that leave every area its key: the next search is quick all the same.
class SameKeysScope {
public:
    SameKeysScope();
    ~SameKeysScope();
    SameKeysScope(const SameKeysScope&) = delete;
    SameKeysScope& operator=(const SameKeysScope&) = delete;

private:
    bool known_;
};
// The area keeps its references, and has an attribute record.
void MoveKeyedArea(const KeyedArea& area, int code);
void SetKeyedStyle(const KeyedArea& area, const std::array<quint8, 7>& style);

} // namespace Lagra
