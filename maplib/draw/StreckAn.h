// A dashed line, or one with symbols along it, looks finished only when its pattern ends whole. This fits the pattern
// of the current line to its ends: the line is traced through the dash generator, and marker nodes that shift the
// pattern are put into it. The style must have been chosen with RitaLinj::SelectLineCode.
#pragma once

#include "maplib/geom/Node.h"

#include <optional>

namespace StreckAn {

void FitDashLine();
inline void FitDashLineEntry() {
    FitDashLine();
}

// Where a dash or symbol group begins, and the index of the line's node that follows.
struct Record {
    Node at;
    int node = 0;
};
struct Recording {
    int count = 0;  // dashes or groups after the first one
    Record chosen;  // the one before the last, or the one nearest to the target
    Record current; // the last one
    Node position;  // nearest to the target
};
Recording RecordDashes(std::optional<Node> target, bool symbolMode);
void AdjustLineEnd(const Record& record, bool symbolMode, double length);
void InsertDashMarker(qint32 kind, double position, double value);

// The dash of the current line that ends nearest to `picked`, or its symbol there, comes to end at the foot of `to`,
// and the rest of the pattern is fitted anew. Before the dash's beginning: the whole pattern is, as FitDashLine does
// it.
void MoveDashEnd(Node picked, Node to);

} // namespace StreckAn
