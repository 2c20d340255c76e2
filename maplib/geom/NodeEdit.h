// Editing of one line's nodes. Marker nodes (see Node::isMarker) follow the real node they belong to; gap markers
// switch the pen up and down along the line. Plain functions on a list of nodes: the store calls them with the
// positions that point into the line (the current node, marks), which then move along.
#pragma once

#include "maplib/geom/Node.h"

#include <vector>

class NodeList {
public:
    explicit NodeList(Nodes& nodes, std::vector<int*> positions = {})
        : nodes_(nodes), positions_(std::move(positions)) {}

    int size() const { return int(nodes_.size()); }
    const Node& operator[](int i) const { return nodes_[size_t(i)]; }
    const Nodes& nodes() const { return nodes_; }
    void set(int i, Node node) { nodes_[size_t(i)] = node; }
    void insert(int before, Node node);
    void erase(int from, int count = 1);      // a position on an erased node goes to the one before them
    void keep(const std::vector<bool>& kept); // erases the others at once
    void assign(Nodes nodes);                 // positions become -1

    int nextReal(int i) const; // as below
    int previousReal(int i) const;

private:
    Nodes& nodes_;
    std::vector<int*> positions_;
};

namespace NodeEdit {

int gapMarkers(const Nodes& nodes, int before);         // how many stand before the index
bool closed(const Nodes& nodes);                        // the first and the last node lie at one place
int nextReal(const Nodes& nodes, int i);                // -1 at the end
int previousReal(const Nodes& nodes, int i);            // -1 at the start
double lengthTo(const Nodes& nodes, int node, Node at); // from the start to a place on the segment that `node` starts
void removeRepeats(Nodes& nodes);

void insertMarker(NodeList& list, int current, Node at, qint32 value, qint32 kind);
// A real node that was put there for the marker goes too; `keep` are block marks.
void removeMarkers(NodeList& list, int from, qint32 kind, const std::vector<int>& keep = {});
void stripMarkers(NodeList& list, const std::vector<int>& keep = {}); // those of dashes and symbols; gaps stay
bool removeGap(NodeList& list, int n);
void removeRepeats(NodeList& list);
void reverse(NodeList& list);
void rotateStart(NodeList& list, int count);
void setStart(NodeList& list, Node at);
void moveClosedStart(NodeList& list, double distance);

struct Chord {
    int first = -1, second = -1;
};
Chord longestChord(const Nodes& nodes); // the first of equal ones

// A section of a line between two places on it: `node` starts the segment that the place lies on.
struct Section {
    int node1 = -1;
    Node p1;
    int node2 = -1; // -1: to the line's end
    Node p2;
};
Nodes before(const Nodes& nodes, const Section& section);  // from the start to p1
Nodes between(const Nodes& nodes, const Section& section); // from p1 to p2
Nodes after(const Nodes& nodes, const Section& section);   // from p2 to the end
// The path replaces the section; with `outside` everything else, and the line closes on itself. Where the section
// reaches an end of the line, the path may end elsewhere.
Nodes replace(const Nodes& nodes, const Section& section, const Nodes& path, bool outside);

// One line of several that meet end to end. Each begins with the pen as `up` says.
class Joiner {
public:
    void add(const Nodes& piece, bool up = false);
    Nodes take();

private:
    Nodes nodes_;
    bool up_ = false;
};

} // namespace NodeEdit
