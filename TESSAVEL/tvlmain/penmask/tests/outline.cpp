// What masks show of themselves around the mouse.
#include <gtest/gtest.h>

#include <cmath>

#include "dab.h"
#include "platform/context.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmask2d.h"
#include "tvlmain/penmask/penmask3d.h"
#include "tvlmain/program.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"

using Zuv::Angle;
using Zuv::Point;

namespace {

// Outlines are compared as geometry, so one profile does for all the masks here.
const SoftMaskProfile Soft(1);

// Notes what is drawn in it.
class NotingView final : public ViewOf {
public:
    using ViewOf::ViewOf;

    // The position is dropped: the points are kept just as they are handed over, which for flat
    // masks means relative to the mouse.
    void drawPolylines(Platform::Context&, PixelPoint,
                       const std::vector<std::vector<PixelPoint>>& p) override {
        polylines = p;
    }
    void drawBezierChain(Platform::Context&, PixelPoint, std::span<const PixelPoint> p) override {
        chain.assign(p.begin(), p.end());
    }
    void drawLine3d(Platform::Context&, const Point<3>& a, const Point<3>& b) override {
        lines.push_back({a, b});
    }
    void drawBezier3d(Platform::Context&, const std::array<Point<3>, 4>& curve) override {
        curves.push_back(curve);
    }

    const NotingView& show(const PenMask& mask, PixelPoint mouse = {}) {
        // Every call starts afresh, so the lists hold the last mask's outline only, and an empty
        // list means that nothing was drawn.
        polylines.clear(), chain.clear(), lines.clear(), curves.clear();
        Platform::BitmapContext context(1, 1, Platform::PixelForm::Rgbx);
        mask.outline()->draw(context, mouse, *this);
        return *this;
    }

    std::vector<std::vector<PixelPoint>> polylines;
    std::vector<PixelPoint> chain;
    std::vector<std::array<Point<3>, 2>> lines;
    std::vector<std::array<Point<3>, 4>> curves;
};

class MaskOutline : public testing::Test {
protected:
    void SetUp() override { UseTestTexts(); }

    TestDocument document;
    NotingView view{document};
};

using Polyline = std::vector<PixelPoint>;

}  // namespace

TEST_F(MaskOutline, OfFlatMasksIsTheirEdge) {
    ASSERT_EQ(document.createNew(BlankParams(1000, 200)), 0);
    view.show(*PenMask2d::createRound(20, 0.5, Angle::fromDegrees(90), Soft, false));
    // Four cubic curves that share their ends: 4 · 3 + 1 points, the last one closing the ring.
    // The quarter turn puts the long half axis, 20, along y and the short one, 20 · 0.5 = 10,
    // along x.
    ASSERT_EQ(view.chain.size(), 13u);
    EXPECT_EQ(view.chain[0], (PixelPoint{0, 20}));
    EXPECT_EQ(view.chain[3], (PixelPoint{-10, 0}));
    EXPECT_EQ(view.chain[12], view.chain[0]);

    view.show(*PenMask2d::createRectangular(10, 0.4, {}, Soft, false, false));
    EXPECT_EQ(view.polylines, (std::vector<Polyline>{{{-5, -2}, {5, -2}, {5, 2}, {-5, 2}, {-5, -2}}}));

    // Of the document's width, a tenth.
    view.show(*PenMask2d::createRectangular(10, 0.4, {}, Soft, false, false, 0.1));
    // A tenth of 1000 pixels makes the mark 100 wide and 100 · 0.4 = 40 high, whatever the size of
    // 10 says.
    EXPECT_EQ(view.polylines,
              (std::vector<Polyline>{{{-50, -20}, {50, -20}, {50, 20}, {-50, 20}, {-50, -20}}}));

    // The image's transparent top row doesn't belong to it.
    view.show(*PenMask2d::createFromImage(TwoColouredImage(6, 5), 2, 1, {}, {0, 0}));
    // Scaled by 2, the 6 by 5 texels take 12 by 10 pixels, and the transparent row the first 2 of
    // those.
    EXPECT_EQ(view.polylines, (std::vector<Polyline>{{{0, 2}, {12, 2}, {12, 10}, {0, 10}, {0, 2}}}));
}

TEST_F(MaskOutline, OfSurfaceMasksLiesOnWhatIsUnderTheMouse) {
    MakeRoom(document, {CameraKind::Perspective, 240, 180});
    const auto round = PenMask3d::createRound(300, 1, {}, false, Soft, false);
    const auto square = PenMask3d::createRectangular(300, 1, {}, false, Soft, false, false);
    const auto upright = PenMask3d::createRectangular(300, 1, {}, true, Soft, false, false);
    const auto pixel = document.projection()->worldToPixel({-1000, -1200, 0});
    // Cutting off the fractions moves the point a little, which is why the centre is read back
    // below from the depth at this very pixel.
    const PixelPoint floor{int(pixel.x), int(pixel.y)};

    ASSERT_EQ(view.show(*round, floor).curves.size(), 4u);
    const Point<3> centre =
        document.pixelToWorld(floor.x, floor.y, document.compositeDepthAt(floor.x, floor.y));
    for (const auto& curve : view.curves) {
        EXPECT_NEAR(curve[0].z, 0, 1);
        // Only a curve's ends lie on the circle; its inner control points stand off from it.
        EXPECT_NEAR(curve[0].distance(centre), 300, 1);
    }
    ASSERT_EQ(view.show(*square, floor).lines.size(), 4u);
    ASSERT_EQ(view.show(*upright, floor).lines.size(), 4u);
    // A rectangle's size is its whole side, whereas a round mark's is its radius, so this edge is
    // 300 long and not 600.
    EXPECT_NEAR(std::abs(view.lines[1][0].z - view.lines[1][1].z), 300, 1);
    EXPECT_NEAR(view.lines[0][0].y, centre.y, 1);  // faces along y

    // During a stroke it stays on the stroke's plane.
    const WorldPlane table({{0, 0, -1}, {0, 0, 700}}, document, 0);
    // Attached first, then given its plane. From here on the mouse's ray is met with the plane at
    // z = 700, and what the picture shows under the mouse no longer counts.
    round->attachDocument(table.plane().normal(), document);
    round->setPlane(table);
    ASSERT_EQ(view.show(*round, floor).curves.size(), 4u);
    EXPECT_NEAR(view.curves[0][0].z, 700, 1);
    EXPECT_TRUE(view.show(*round, {120, 0}).curves.empty());  // above its horizon
    // Lets go of the stroke's plane, too: the same pixel gives the floor at z = 0 again.
    round->detach();
    ASSERT_EQ(view.show(*round, floor).curves.size(), 4u);
    EXPECT_NEAR(view.curves[0][0].z, 0, 1);
    // Outside the picture there is no depth to lay the mark on.
    EXPECT_TRUE(view.show(*round, {-1, 0}).curves.empty());
}
