#include "maplib/geom/NodeEdit.h"
#include "maplib/store/Filtrera.h"

#include <gtest/gtest.h>
#include <set>

void PrintTo(const Node& node, std::ostream* out) {
    *out << node.x << ',' << node.y;
}

namespace {

constexpr Node up{0, Node::gapMarker}; // the pen goes up, or down again
constexpr Node dash{7, -32767};

// The stretches that are drawn, whichever way the line runs.
std::multiset<std::pair<int, int>> drawn(const Nodes& nodes) {
    std::multiset<std::pair<int, int>> result;
    bool pen = true;
    for (size_t i = 0, from = 0; i < nodes.size(); ++i) {
        if (nodes[i] == up)
            pen = !pen;
        if (nodes[i].isMarker())
            continue;
        if (i > 0 && pen)
            result.emplace(std::minmax(nodes[from].x, nodes[i].x));
        from = i;
    }
    return result;
}

struct Case {
    const char* what;
    void (*edit)(NodeList&);
    Nodes before, after;
};

TEST(NodeEdit, ChangesNodesAndMarkers) {
    const Node a{0, 0}, b{10, 0}, c{20, 0}, d{20, 20}, m{5, 0};
    const std::vector<Case> cases = {
        {"a marker brings its node",
         [](NodeList& n) {
             NodeEdit::insertMarker(n, 1, {5, 0}, 7, -32767);
         },
         {a, b},
         {a, m, dash, b}},
        {"and changes its value the second time",
         [](NodeList& n) {
             NodeEdit::insertMarker(n, 3, {5, 0}, 7, -32767);
         },
         {a, m, {3, -32767}, b},
         {a, m, dash, b}},
        {"and takes it away again", [](NodeList& n) { NodeEdit::stripMarkers(n); }, {a, m, dash, b}, {a, b}},
        {"but not a corner of the line", [](NodeList& n) { NodeEdit::stripMarkers(n); }, {a, c, dash, d}, {a, c, d}},
        {"nor a gap", [](NodeList& n) { NodeEdit::stripMarkers(n); }, {a, m, up, b, up, c}, {a, m, up, b, up, c}},
        {"the second gap",
         [](NodeList& n) { NodeEdit::removeGap(n, 3); },
         {a, m, up, b, up, c, up, d, up, a},
         {a, m, up, b, up, c, d, a}},
        {"repeats", [](NodeList& n) { NodeEdit::removeRepeats(n); }, {a, a, b, b, b, c}, {a, b, c}},
        {"a line of two nodes stays", [](NodeList& n) { NodeEdit::removeRepeats(n); }, {a, a}, {a, a}},
        {"the start of a ring", [](NodeList& n) { NodeEdit::rotateStart(n, 2); }, {a, b, c, d, a}, {c, d, a, b, c}},
        {"onto its first segment",
         [](NodeList& n) {
             NodeEdit::setStart(n, {5, 0});
         },
         {a, b, d, a},
         {m, b, d, a, m}},
        {"to the longest chord and on",
         [](NodeList& n) { NodeEdit::moveClosedStart(n, 5); },
         {b, d, a, b},
         {{16, 16}, a, b, d, {16, 16}}},
    };
    for (const Case& c : cases) {
        Nodes nodes = c.before;
        NodeList list(nodes);
        c.edit(list);
        EXPECT_EQ(nodes, c.after) << c.what;
    }
}

TEST(NodeEdit, GapsStayWhereTheyAreHoweverTheLineIsTurned) {
    const Nodes line{{0, 0}, {1, 0}, up, {2, 0}, {3, 0}, up, {4, 0}, {5, 0}, up, {6, 0}};
    Nodes reversed = line;
    NodeList list(reversed);
    NodeEdit::reverse(list);
    EXPECT_EQ(drawn(reversed), drawn(line));

    Nodes ring = line;
    ring.back() = {0, 0};
    for (int count = 1; count < 9; ++count) {
        Nodes turned = ring;
        NodeList turn(turned);
        NodeEdit::rotateStart(turn, count);
        EXPECT_EQ(drawn(turned), drawn(ring)) << count;
    }
}

TEST(NodeEdit, PositionsFollowTheirNodes) {
    Nodes nodes{{0, 0}, {0, 0}, {1, 1}, {1, 1}, {2, 2}};
    int first = 1, last = 4, repeated = 3;
    NodeList list(nodes, {&first, &last, &repeated});
    NodeEdit::removeRepeats(list);
    EXPECT_EQ(nodes[size_t(first)], (Node{0, 0}));
    EXPECT_EQ(nodes[size_t(repeated)], (Node{1, 1}));
    EXPECT_EQ(nodes[size_t(last)], (Node{2, 2}));
}

TEST(Filter, TakesAwayWhatTheLineDoesNotNeed) {
    TFilterPara offsets, jenks{TFilterPara::Jenks, 5, 8, 1, true}, douglas{TFilterPara::Douglas, 4, 0, 0, true};
    struct {
        const char* what;
        TFilterPara para;
        Nodes before, after;
    } const cases[] = {
        {"on the straight way", offsets, {{0, 0}, {50, 0}, {100, 0}, {100, 90}}, {{0, 0}, {100, 0}, {100, 90}}},
        {"a spike", offsets, {{0, 0}, {50, 0}, {51, 80}, {52, 0}, {100, 30}}, {{0, 0}, {52, 0}, {100, 30}}},
        {"not beside a gap",
         offsets,
         {{0, 0}, {50, 0}, up, {70, 0}, up, {100, 0}},
         {{0, 0}, {50, 0}, up, {70, 0}, up, {100, 0}}},
        {"where a ring closes",
         offsets,
         {{50, 0}, {100, 0}, {100, 100}, {0, 0}, {50, 0}},
         {{100, 0}, {100, 100}, {0, 0}, {100, 0}}},
        {"too close", jenks, {{0, 0}, {3, 0}, {30, 30}, {60, 0}}, {{0, 0}, {30, 30}, {60, 0}}},
        {"inside the corridor",
         douglas,
         {{0, 0}, {50, 1}, {100, 0}, {101, 50}, {100, 100}},
         {{0, 0}, {100, 0}, {100, 100}}},
        {"gaps stay",
         douglas,
         {{0, 0}, {50, 1}, {100, 0}, up, {150, 1}, {200, 0}, up, {250, 0}},
         {{0, 0}, {100, 0}, up, {200, 0}, up, {250, 0}}},
    };
    for (const auto& c : cases) {
        Nodes nodes = c.before;
        if (c.para.method == TFilterPara::Douglas) {
            nodes = Filtrera::douglasPeucker(nodes, c.para);
        } else {
            NodeList list(nodes);
            Filtrera::filterPass(list, c.para);
        }
        EXPECT_EQ(nodes, c.after) << c.what;
    }
}

} // namespace
