#include "maplib/geometry/Cirkel.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"

#include <gtest/gtest.h>

using Cirkel::Curve;
using Cirkel::Smooth;

TEST(Cirkel, CurvesKeepEndsAndCloseRings) {
    const Nodes corner{{0, 0}, {200, 0}, {200, 200}, {400, 200}}, ring{{0, 0}, {200, 0}, {200, 200}, {0, 200}, {0, 0}};
    for (const Curve curve : {Curve::Arcs, Curve::Spline}) {
        EXPECT_EQ(Smooth({{0, 0}, {9, 9}}, curve), (Nodes{{0, 0}, {9, 9}}));
        EXPECT_EQ(Smooth({{0, 0}, {100, 0}, {200, 0}}, curve).size(), 2u);
        const Nodes smooth = Smooth(corner, curve);
        EXPECT_EQ(smooth.front(), corner.front());
        EXPECT_EQ(smooth.back(), corner.back());
        EXPECT_GT(smooth.size(), 8u);
        // Nowhere a sharp turn.
        for (size_t i = 2; i < smooth.size(); ++i) {
            const double turn = std::abs(RivMath::BearingDegrees(smooth[i - 2], smooth[i - 1]) -
                                         RivMath::BearingDegrees(smooth[i - 1], smooth[i]));
            EXPECT_LT(std::min(turn, 360 - turn), 60) << i;
        }
        const Nodes closed = Smooth(ring, curve);
        EXPECT_EQ(closed.front(), closed.back());
        EXPECT_EQ(closed.front(), curve == Curve::Arcs ? (Node{200, 0}) : (Node{100, 0}));
        // A gap stays where it was, and straight.
        const Nodes gap =
            Smooth({{0, 0}, {0, Node::gapMarker}, {50, 50}, {100, 0}, {0, Node::gapMarker}, {200, 0}, {200, 200}}, curve);
        EXPECT_EQ((Nodes{gap.begin(), gap.begin() + 5}),
                  (Nodes{{0, 0}, {0, Node::gapMarker}, {50, 50}, {100, 0}, {0, Node::gapMarker}}));
        EXPECT_EQ(gap.back(), (Node{200, 200}));
    }
}
