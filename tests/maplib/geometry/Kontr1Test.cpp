#include "maplib/geometry/SegmentProjection.h"
#include "tests/maplib/geometry/PlainWalk.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

namespace {

std::vector<Nodes> nodesOf(const auto& lines) {
    std::vector<Nodes> result;
    for (const auto& line : lines)
        result.push_back(line.nodes);
    return result;
}

std::vector<CheckedLine> through(const std::vector<Line>& lines, auto work) {
    LineNet net;
    for (size_t i = 0; i < lines.size(); ++i)
        net.add(lines[i], int(i));
    work(net);
    return net.take();
}

// Walks in small steps, so that lines cross, touch, run over each other and end near each other.
std::vector<Line> randomLines(std::mt19937& random, int count, int extent, int step) {
    const auto any = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    std::vector<Line> lines;
    for (int i = 0; i < count; ++i) {
        Nodes nodes{{any(0, extent), any(0, extent)}};
        for (int n = any(1, 6); n > 0; --n) {
            const Node next{nodes.back().x + any(-step, step), nodes.back().y + any(-step, step)};
            if (next != nodes.back())
                nodes.push_back(next);
        }
        if (nodes.size() > 1)
            lines.emplace_back(std::move(nodes));
    }
    return lines;
}

TEST(Kontr1, LinesAreSplitWhereOthersEndOnThem) {
    std::vector<Line> lines{Line({{0, 0}, {100, 0}, {200, 0}}), Line({{50, 90}, {50, 3}}),
                            Line({{101, 90}, {101, 2}}),  // close to a node of the first
                            Line({{198, 90}, {198, 1}})}; // too near its end
    lines[0].attributes.resize(1);
    int changed = 0;
    const auto after = through(lines, [&](LineNet& net) {
        Kontr1::SplitAtLineEnds(net, {5, 2}, [&](int) { ++changed; });
    });
    EXPECT_EQ(changed, 2);
    EXPECT_EQ(nodesOf(after), (std::vector<Nodes>{{{0, 0}, {50, 0}},
                                                  {{50, 0}, {100, 0}},
                                                  {{100, 0}, {200, 0}},
                                                  {{50, 90}, {50, 3}},
                                                  {{101, 90}, {101, 2}},
                                                  {{198, 90}, {198, 1}}}));
    EXPECT_EQ(after[2].attributes.size(), 1u);
}

TEST(Kontr1, AnEndMeetsALineWhereItsOwnSegmentLeads) {
    const struct {
        const char* what;
        Node end, inner;
        std::optional<Node> at; // on the line 0,0 100,0
        double distance = 0;
    } cases[] = {{"straight above", {50, 3}, {50, 90}, Node{50, 0}, 3},
                 {"too far above", {50, 6}, {50, 90}, {}},
                 {"on its way there", {50, 4}, {90, 44}, Node{46, 0}, 4},
                 {"nearly beside the line", {50, 4}, {90, 14}, Node{50, 0}, 4},
                 {"too far ahead", {50, 4}, {100, 34}, {}},
                 {"close to a node", {2, 3}, {2, 90}, Node{0, 0}, 3},
                 {"beyond the line", {103, 2}, {103, 90}, Node{100, 0}, 4},
                 {"too far beyond", {104, 4}, {104, 90}, {}},
                 {"on a node", {100, 0}, {50, 90}, Node{100, 0}, 0}};
    for (const auto& c : cases) {
        const auto hit = Kontr1::endOn(c.end, c.inner, {0, 0}, {100, 0}, {5, 2});
        ASSERT_EQ(hit.has_value(), c.at.has_value()) << c.what;
        if (hit) {
            EXPECT_EQ(hit->at, *c.at) << c.what;
            EXPECT_EQ(hit->distance, c.distance) << c.what;
        }
    }
}

TEST(Kontr1, FindsTheSamePlacesAsAPlainWalk) {
    std::mt19937 random(7);
    for (int map = 0; map < 300; ++map) {
        const auto lines = randomLines(random, 25, map % 2 ? 200 : 60, 40);
        auto plain = lines;
        const Kontr1::EndPara para{map % 7, double(map % 3)};
        PlainWalk::PlainEndSplitter(plain, para).run();
        const auto split = through(lines, [&](LineNet& net) { Kontr1::SplitAtLineEnds(net, para); });
        ASSERT_EQ(nodesOf(split), nodesOf(plain)) << map;

        auto merged = lines;
        plain = lines;
        Kontr1::JoinPara join;
        join.connect = map % 2;
        ASSERT_EQ(Kontr1::MergeLines(merged, 1 + map % 20, join), PlainWalk::plainMerge(plain, 1 + map % 20, join));
        ASSERT_EQ(nodesOf(merged), nodesOf(plain)) << map;
    }
}

// Where two segments cross, they must do so within a unit of a node that both have.
void expectCommonNodes(const std::vector<CheckedLine>& lines) {
    std::vector<std::pair<Node, Node>> segments;
    for (const CheckedLine& line : lines)
        for (size_t i = 0; i + 1 < line.nodes.size(); ++i)
            segments.emplace_back(line.nodes[i], line.nodes[i + 1]);
    for (size_t i = 0; i < segments.size(); ++i)
        for (size_t k = i + 1; k < segments.size(); ++k) {
            const auto& [a, b] = segments[i];
            const auto& [c, d] = segments[k];
            if (a == b || c == d || a == c || a == d || b == c || b == d)
                continue;
            const double pc = project(c, a, b).across, pd = project(d, a, b).across, pa = project(a, c, d).across,
                         pb = project(b, c, d).across;
            ASSERT_FALSE(pc * pd < 0 && pa * pb < 0) << a.x << ',' << a.y << ' ' << b.x << ',' << b.y << " x " << c.x
                                                     << ',' << c.y << ' ' << d.x << ',' << d.y;
        }
}

TEST(Kontr1, AfterSplittingLinesMeetOnlyInNodesWhereTheyEnd) {
    std::mt19937 random(11);
    for (int map = 0; map < 300; ++map) {
        const auto lines = randomLines(random, 30, 100, map % 3 ? 60 : 8);
        int changes = 0;
        auto split = through(lines, [&](LineNet& net) { Kontr1::SplitAtCrossings(net, [&](int) { ++changes; }); });
        expectCommonNodes(split);
        std::map<int, int> parts;
        for (const CheckedLine& line : split)
            ++parts[line.code];
        EXPECT_EQ(std::ssize(split) - std::ssize(lines), changes);
        // The parts follow each other from the line's start to its end.
        size_t at = 0;
        for (size_t i = 0; i < lines.size(); ++i) {
            EXPECT_EQ(split[at].nodes.front(), lines[i].nodes.front());
            for (int part = 1; part < parts[int(i)]; ++part, ++at)
                EXPECT_EQ(split[at].nodes.back(), split[at + 1].nodes.front());
            EXPECT_EQ(split[at++].nodes.back(), lines[i].nodes.back());
        }
        // Nothing is left to do.
        const std::vector<Line> again(split.begin(), split.end());
        EXPECT_TRUE(nodesOf(through(again, [](LineNet& net) { Kontr1::SplitAtCrossings(net); })) == nodesOf(split))
            << map;
        expectCommonNodes(through(again, [](LineNet& net) {
            const Kontr1::EndPara para{5, 2};
            Kontr1::SplitWhereMoved(net, Kontr1::SplitAtLineEnds(net, para));
            Kontr1::JoinNearEnds(net, para);
        }));
    }
    // A node for the second line's end bends the first one across its own sharp corner.
    const std::vector<Line> sharp{Line({{9, 1}, {25, 1}, {26, 29}, {23, 0}}), Line({{24, 3}, {23, 24}})};
    expectCommonNodes(through(sharp, [](LineNet& net) {
        Kontr1::SplitAtCrossings(net);
        Kontr1::SplitWhereMoved(net, Kontr1::SplitAtLineEnds(net, {4, 2}));
    }));
}

TEST(Kontr1, CrossingsAndCommonNodes) {
    const struct {
        const char* what;
        std::vector<Line> lines;
        std::vector<Nodes> after;
    } cases[] = {
        {"a crossing",
         {Line({{0, 0}, {100, 0}}), Line({{50, -50}, {50, 50}})},
         {{{0, 0}, {50, 0}}, {{50, 0}, {100, 0}}, {{50, -50}, {50, 0}}, {{50, 0}, {50, 50}}}},
        {"two crossings of one segment",
         {Line({{0, 0}, {90, 0}}), Line({{60, -9}, {60, 9}}), Line({{30, -9}, {30, 9}})},
         {{{0, 0}, {30, 0}},
          {{30, 0}, {60, 0}},
          {{60, 0}, {90, 0}},
          {{60, -9}, {60, 0}},
          {{60, 0}, {60, 9}},
          {{30, -9}, {30, 0}},
          {{30, 0}, {30, 9}}}},
        {"a node of both",
         {Line({{0, 0}, {50, 0}, {100, 0}}), Line({{50, -50}, {50, 0}, {50, 50}})},
         {{{0, 0}, {50, 0}}, {{50, 0}, {100, 0}}, {{50, -50}, {50, 0}}, {{50, 0}, {50, 50}}}},
        {"its own vertices do not split a line",
         {Line({{0, 0}, {50, 0}, {50, 50}, {0, 0}})},
         {{{0, 0}, {50, 0}, {50, 50}, {0, 0}}}},
        {"in a gap the second part begins with the pen up",
         {Line({{0, 0}, {0, Node::gapMarker}, {100, 0}, {0, Node::gapMarker}, {200, 0}}), Line({{50, -50}, {50, 0}})},
         {{{0, 0}, {0, Node::gapMarker}, {50, 0}},
          {{50, 0}, {0, Node::gapMarker}, {100, 0}, {0, Node::gapMarker}, {200, 0}},
          {{50, -50}, {50, 0}}}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(nodesOf(through(c.lines, [](LineNet& net) { Kontr1::SplitAtCrossings(net); })), c.after) << c.what;
}

TEST(Kontr1, NearEndsComeToOnePlace) {
    const auto joined = [](std::vector<std::pair<Node, int>> ends) { // with the priority of their lines
        std::vector<Line> lines;
        for (size_t i = 0; i < ends.size(); ++i)
            lines.emplace_back(Nodes{{int(i) * 300 - 300, 400}, ends[i].first});
        LineNet net;
        for (size_t i = 0; i < ends.size(); ++i)
            net.add(lines[i], 0, true, ends[i].second);
        Kontr1::JoinNearEnds(net, {10, 0});
        const auto after = net.take();
        for (const CheckedLine& line : after)
            EXPECT_EQ(line.nodes.back(), after[0].nodes.back());
        return after[0].nodes.back();
    };
    EXPECT_EQ(joined({{{0, 0}, 5}, {{4, 0}, 12}}), (Node{2, 0}));
    EXPECT_EQ(joined({{{0, 0}, 5}, {{3, 0}, 5}, {{3, 6}, 5}}), (Node{2, 2}));
    EXPECT_EQ(joined({{{0, 0}, 5}, {{3, 0}, 5}, {{3, 0}, 5}}), (Node{3, 0}));
    EXPECT_EQ(joined({{{0, 0}, 4}, {{0, 0}, 4}, {{3, 0}, 30}, {{3, 0}, 30}}), (Node{0, 0}));
    EXPECT_EQ(joined({{{0, 0}, 4}, {{0, 0}, 4}, {{3, 0}, 0}, {{3, 0}, 0}}), (Node{3, 0}));
    // A line that goes far and comes back stays, whether its own ends or another's bring it together.
    const Line back({{0, 0}, {300, 0}, {4, 0}}), other({{2, 400}, {2, 1}});
    for (const std::vector<Line>& lines : {std::vector{back}, {other, back}})
        EXPECT_EQ(through(lines, [](LineNet& net) { Kontr1::JoinNearEnds(net, {10, 0}); }).size(), lines.size());
}

TEST(Kontr1, LooseEndsAreFoundAndShortOnesTrimmed) {
    const std::vector<Line> lines{Line({{0, 0}, {100, 0}, {200, 0}}), Line({{100, 0}, {100, 9}}), // a stub
                                  Line({{50, 0}, {50, 90}}),                                      // ends on the first
                                  Line({{0, 0}, {-50, -50}, {-50, 0}, {0, 0}}), Line({{150, 1}, {150, 90}})};
    std::vector<Node> loose;
    through(lines, [&](LineNet& net) {
        Kontr1::FindLooseEnds(net, [&](const Kontr1::EndFinding& end) { loose.push_back(end.end); });
    });
    EXPECT_EQ(loose, (std::vector<Node>{{200, 0}, {100, 9}, {50, 90}, {150, 1}, {150, 90}}));
    std::vector<int> removed;
    const auto trimmed = through(lines, [&](LineNet& net) {
        Kontr1::TrimStubs(net, {4, 2, 10}, [&](int code) { removed.push_back(code); });
    });
    EXPECT_EQ(removed, std::vector<int>{1});
    EXPECT_EQ(trimmed.size(), 4u);
    // Of a longer line only what goes beyond the last common node.
    const std::vector<Line> over{Line({{0, 0}, {100, 0}, {106, 0}}), Line({{100, -90}, {100, 0}, {100, 90}})};
    const auto shorter = through(over, [](LineNet& net) { Kontr1::TrimStubs(net, {4, 2, 10}); });
    EXPECT_EQ(shorter[0].nodes, (Nodes{{0, 0}, {100, 0}}));
}

TEST(Kontr1, LinesThatGoOnInEachOtherBecomeOne) {
    const auto joined = [](std::vector<std::pair<int, Nodes>> given) {
        std::vector<CheckedLine> lines(given.size());
        for (size_t i = 0; i < given.size(); ++i) {
            lines[i].code = given[i].first;
            lines[i].nodes = given[i].second;
        }
        Kontr1::JoinEndToEnd(lines);
        return nodesOf(lines);
    };
    EXPECT_EQ(joined({{1, {{0, 0}, {10, 0}}}, {1, {{20, 0}, {10, 0}}}, {1, {{0, 0}, {0, 9}}}}),
              (std::vector<Nodes>{{{20, 0}, {10, 0}, {0, 0}, {0, 9}}}));
    EXPECT_EQ(joined({{1, {{0, 0}, {10, 0}}}, {1, {{10, 0}, {20, 0}}}, {2, {{10, 0}, {10, 9}}}}).size(), 3u);
    EXPECT_EQ(joined({{1, {{0, 0}, {10, 0}}}, {2, {{10, 0}, {20, 0}}}}).size(), 2u);
}

TEST(Kontr1, LinesThatMeetAreJoinedStraightOn) {
    const Kontr1::JoinPara connect{true, {}, {}}, apart;
    struct {
        const char* what;
        std::vector<Line> lines;
        Kontr1::JoinPara para;
        int joins;
        std::vector<Nodes> after;
    } cases[] = {
        {"bridged",
         {Line({{0, 0}, {10, 0}}), Line({{20, 2}, {12, 2}})},
         connect,
         1,
         {{{0, 0}, {10, 0}, {12, 2}, {20, 2}}}},
        {"lengthened to the crossing",
         {Line({{0, 0}, {10, 0}}), Line({{12, 9}, {12, 2}})},
         apart,
         1,
         {{{0, 0}, {12, 0}, {12, 9}}}},
        {"closed",
         {Line({{0, 0}, {50, 0}, {50, 50}, {0, 1}})},
         connect,
         1,
         {{{0, 0}, {50, 0}, {50, 50}, {0, 1}, {0, 0}}}},
        {"the two that continue each other",
         {Line({{0, 50}, {0, 0}}), Line({{-50, 0}, {0, 0}}), Line({{0, 0}, {50, 1}})},
         connect,
         1,
         {{{-50, 0}, {0, 0}, {50, 1}}, {{0, 50}, {0, 0}}}},
        {"too far apart",
         {Line({{0, 0}, {10, 0}}), Line({{15, 0}, {20, 0}})},
         connect,
         0,
         {{{15, 0}, {20, 0}}, {{0, 0}, {10, 0}}}},
    };
    for (auto& c : cases) {
        EXPECT_EQ(Kontr1::MergeLines(c.lines, 5, c.para), c.joins) << c.what;
        EXPECT_EQ(nodesOf(c.lines), c.after) << c.what;
    }
}

} // namespace
