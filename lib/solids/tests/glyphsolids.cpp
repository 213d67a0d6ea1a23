/*
 * Tests how outlines of glyphs become solid letters. The helpers draw contours from quadratic
 * curves, and the main test compares volume, extent and faces of the result with numbers worked
 * out from radii, scale and depth. Lengths in the clump are multiplied by GlyphSolidUnit before
 * they are compared.
 */
#include "solids/glyphsolids.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace Zuv;

namespace {

// A circle of quadratic curves, clockwise as it is seen, which y makes downwards.
GlyphOutline::Contour circle(double radius, bool clockwise) {
    constexpr int arcs = 8;
    const auto at = [=](double part, double r) {
        const double turn = part * 2 * std::numbers::pi / arcs * (clockwise ? 1 : -1);
        return Point<2>{r * std::cos(turn), r * std::sin(turn)};
    };
    GlyphOutline::Contour contour{at(0, radius), {}};
    // The control point lies where the tangents at both ends of an arc meet, half an arc on and
    // farther out by 1 / cos of that half angle. The last arc ends where the contour started.
    for (int i = 1; i <= arcs; ++i)
        contour.curves.push_back({at(i - 0.5, radius / std::cos(std::numbers::pi / arcs)), at(i, radius)});
    return contour;
}
GlyphOutline::Contour square(double half) {
    GlyphOutline::Contour contour{{-half, -half}, {}};
    Point<2> last = contour.start;
    for (const Point<2> corner : {Point<2>{half, -half}, {half, half}, {-half, half}, {-half, -half}}) {
        // A control point in the middle of a side makes the curve straight.
        contour.curves.push_back({{(last.x + corner.x) / 2, (last.y + corner.y) / 2}, corner});
        last = corner;
    }
    return contour;
}

TEST(GlyphSolids, ARingWithADotInItIsClosedAndAsLargeAsItsLetters) {
    const Quark front(L"front"), side(L"side");
    // All contours run the same way: what lies in what decides.
    const GlyphOutline glyph{{100, -50}, 60, {circle(30, true), circle(20, true), square(5)}};
    const auto surface = GlyphOutlinesToPolygons(front, side, 2, 10, {{glyph}});
    const Clump& clump = surface->clump();
    EXPECT_TRUE(clump.closed);

    // Scaled by 2, and 10 thick.
    const double pi = std::numbers::pi, expected = (pi * (60 * 60 - 40 * 40) + 20 * 20) * 10;
    const double cube = std::pow(GlyphSolidUnit, 3);
    // The radii 30 and 20 become 60 and 40, and the dot is 20 wide. The curves become straight
    // edges, hence the margin.
    EXPECT_NEAR(clump.massProperties().volume * cube, expected, expected * 0.01) << "and not inside out";
    const Extent<3> box = surface->extent();
    // (100 - 30) * 2. In z the centre at -50 becomes 100, as y ran downwards, with 60 to either
    // side.
    EXPECT_NEAR(box.min.x * GlyphSolidUnit, 140, 0.2);
    EXPECT_NEAR(box.max.x * GlyphSolidUnit, 260, 0.2);
    EXPECT_NEAR(box.min.y * GlyphSolidUnit, -10, 1e-3);
    EXPECT_NEAR(box.max.y * GlyphSolidUnit, 0, 1e-3);
    EXPECT_NEAR(box.min.z * GlyphSolidUnit, 40, 0.2) << "it stands upright";
    EXPECT_NEAR(box.max.z * GlyphSolidUnit, 160, 0.2);

    int faces = 0, withHole = 0;
    for (const auto& face : surface->faces()) {
        if (!(face.matstyle == front)) continue;
        ++faces;
        withHole += face.hasHoles();
    }
    // The ring and the dot each have a front and a back, and those of the ring have the hole.
    EXPECT_EQ(faces, 4);
    EXPECT_EQ(withHole, 2);
}

TEST(GlyphSolids, WhatHasNoAreaAddsNothing) {
    // One glyph has no contours, and the other goes to 10 and straight back.
    const GlyphOutline blank{{0, 0}, 0, {}},
        line{{0, 0}, 10, {{{0, 0}, {{{5, 0}, {10, 0}}, {{5, 0}, {0, 0}}}}}};
    EXPECT_EQ(GlyphOutlinesToPolygons({}, {}, 1, 1, {{blank, line}})->faceCount(), 0u);
}

}  // namespace
