/*
 * Checks the region type that keeps one bounding rectangle for each face of a cube map, or a
 * single one for other documents. Points, rectangles and polygons are added, cut to the document
 * and split among the faces. The corners of rectangles are inclusive, and later calls build on
 * what earlier ones left in the region, so the order within a test matters.
 */
#include "zuvvumo/facerects.h"

#include <gtest/gtest.h>

#include "zuvvumo/cubemap.h"
#include "zuvvumo/testing/testframe.h"

using Zuv::IntExtent;
using Zuv::Point;

TEST(FaceRects, StayWithinAFlatDocument) {
    const TestFrame document(640, 480, TestCamera(CameraKind::Perspective));
    FaceRects region(document);
    EXPECT_TRUE(region.isEmpty());
    region.addPoint({-1, 5});
    EXPECT_TRUE(region.isEmpty());
    region.addRect({{-10, -10}, {5, 5}});
    EXPECT_EQ(region[0], IntExtent({0, 0}, {5, 5}));
    // plus() returns a larger copy and leaves the region alone, as the next line shows. The result
    // is one box around both parts, including the space between them.
    EXPECT_EQ(region.plus({{600, 470}, {700, 500}})[0], IntExtent({0, 0}, {639, 479}));
    EXPECT_EQ(region[0], IntExtent({0, 0}, {5, 5}));

    FaceRects other(document);
    other.addRect({{3, 2}, {9, 9}});
    FaceRects both = region;
    both.unite(other);
    EXPECT_EQ(both[0], IntExtent({0, 0}, {9, 9}));
    region.intersect(other);
    EXPECT_EQ(region[0], IntExtent({3, 2}, {5, 5}));
    // The region ends at column 5 and the clip begins at 6; as both are inclusive, nothing is
    // left.
    region.clip({{6, 0}, {9, 9}});
    EXPECT_TRUE(region.isEmpty());
    // Without a document there are no bounds to lie in, so nothing can be added.
    EXPECT_TRUE(FaceRects().addRect({{0, 0}, {5, 5}}).isEmpty());
}

TEST(FaceRects, SplitAtTheFacesOfACube) {
    const TestFrame document(600, 100, TestCamera(CameraKind::CubeMap));
    FaceRects region(document);
    ASSERT_EQ(region.count(), 6);
    region.addRect({{50, 10}, {250, 20}});
    EXPECT_EQ(region[0], IntExtent({50, 10}, {99, 20}));
    EXPECT_EQ(region[1], IntExtent({100, 10}, {199, 20}));
    EXPECT_EQ(region[2], IntExtent({200, 10}, {250, 20}));
    EXPECT_TRUE(region[3].isEmpty() && region[4].isEmpty() && region[5].isEmpty());

    FaceRects corner(document);
    // The front's upper right corner is also a pixel of the right face and of the top, and a point
    // is added to each face that has a copy of it.
    corner.addPoint({99, 0});
    EXPECT_EQ(corner[0], IntExtent({99, 0}, {99, 0}));
    EXPECT_EQ(corner[1], IntExtent({100, 0}, {100, 0}));
    EXPECT_EQ(corner[4], IntExtent({499, 99}, {499, 99}));
    EXPECT_TRUE(corner[2].isEmpty() && corner[3].isEmpty() && corner[5].isEmpty());

    // A cube map of the wrong shape.
    FaceRects wrong(TestFrame(600, 20, TestCamera(CameraKind::CubeMap)));
    wrong.addPoint({599, 19});
    wrong.addRect(IntExtent::wholeSpace);
    EXPECT_EQ(wrong[5], IntExtent({500, 0}, {599, 19}));
}

TEST(FaceRects, HoldPolygonsWithTheirMargin) {
    const TestFrame perspective(100, 50, TestCamera(CameraKind::Perspective));
    const TestFrame parallel(100, 50, TestCamera(CameraKind::Parallel));
    // In the first case the corners are (10, 10), (20, 10) and (30, 30), and the margin of 2 gives
    // 8 to 32. In the third, the edge from (20, 10) towards the point behind the eye rises by 3
    // for every 4 across and reaches the last row, 49, at x = 20 + 39 · 4/3 = 72. So the polygon
    // is cut at the image's sides before its box is taken, or the box would reach column 99. In
    // parallel views the third coordinate plays no part, even when negative.
    const struct {
        const TestFrame& document;
        ViewPolygon polygon;
        double margin;
        IntExtent rect;
    } cases[] = {
        // In perspective, x and y are multiplied by the third coordinate.
        {perspective, {{20, 20, 2}, {40, 20, 2}, {90, 90, 3}}, 2, {{8, 8}, {32, 32}}},
        {perspective, {{-15, 100, 10}, {50, 100, 10}, {50, 200, 10}}, 2, {{0, 8}, {7, 22}}},
        {perspective,
         {{100, 100, 10}, {200, 100, 10}, {200, 200, -10}},
         0,
         {{10, 10}, {72, 49}}},  // behind the eye
        {perspective, {{100, 100, -1}, {200, 100, -1}, {200, 200, -1}}, 0, {}},
        {parallel, {{20, 20, 2}, {40, 20, 2}, {90, 40, -3}}, 1, {{19, 19}, {91, 41}}},
        {parallel, {{200, 20, 2}, {400, 20, 2}, {300, 40, 3}}, 1, {}},
        {parallel, {}, 1, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        FaceRects region(c.document);
        region.addPolygon(c.polygon, c.margin);
        EXPECT_EQ(region[0], c.rect);
    }

    // Over the edge between front and right, reaching the shared column on both.
    const TestFrame cube(60, 10, TestCamera(CameraKind::CubeMap));
    FaceRects region(cube);
    ViewPolygon polygon;
    // The factor 5 moves the corners away from the eye without changing where they appear.
    for (const PixelPoint p : {PixelPoint{7, 3}, {12, 3}, {12, 6}, {7, 6}})
        polygon.push_back(Point<3>{} + CubePixelToDirection(10, p) * 5);
    region.addPolygon(polygon, 0);
    EXPECT_EQ(region[0].min.x, 7);
    EXPECT_EQ(region[0].max.x, 9);
    EXPECT_EQ(region[1].min.x, 10);
    EXPECT_EQ(region[1].max.x, 12);
    EXPECT_TRUE(region[2].isEmpty() && region[3].isEmpty() && region[4].isEmpty() && region[5].isEmpty());
}

TEST(ClipPolygonToPlane, PointsOnThePlaneAreOutside) {
    const Zuv::Plane plane({0, 0, 1}, {0, 0, 0});
    const ViewPolygon below{{0, 0, 0}, {1, 0, -1}, {0, 1, -1}};
    EXPECT_TRUE(ClipPolygonToPlane(below, plane, false).empty());
    // With the flag set, the side against the normal is kept. Both edges at the corner on the
    // plane are cut exactly there, so that corner comes out twice, first and last.
    const ViewPolygon kept = ClipPolygonToPlane(below, plane, true);
    EXPECT_EQ(kept, (ViewPolygon{{0, 0, 0}, {1, 0, -1}, {0, 1, -1}, {0, 0, 0}}));
}
