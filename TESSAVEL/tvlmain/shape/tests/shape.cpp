/*
 * Drags shapes across test pictures and compares the paint with what geometry demands. ShapeRun
 * chooses the shape tool, takes strokes back and adds up the paint. FlatShape builds on it for
 * pixel-exact checks on a small blank picture, ShapeInRoom for shapes on the surfaces of a room,
 * where the outline shown during the drag is caught and held against the paint that follows. Many
 * tests undo each drag before the next, since all share one document and leftover paint would be
 * counted again.
 */
#include "tvlmain/shape/shape.h"

#include <numbers>
#include <optional>

#include "platform/context.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/shape/shapefigure.h"
#include "tvlmain/testing/penrun.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/texture/surfacerect.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

namespace {

class ShapeRun : public PenRun {
protected:
    static ShapeSettings flat(int kind, bool filled = true, int thickness = 10) {
        ShapeSettings settings;
        settings.kind = kind;
        settings.threed = false;
        settings.filled = filled;
        settings.thickness = thickness;
        return settings;
    }
    void use(const ShapeSettings& settings) { SetCurrentApplicator(Shape::create(settings)); }
    void undo() { DoDocumentOperation(state(), DocumentOperation::Undo); }
    // The painted area in pixels. Coverage comes in percent, so a pixel painted by half adds 0.5,
    // and soft edges still add up to the area of the shape.
    double ink() {
        double sum = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) sum += covered(x, y) / 100.0;
        return sum;
    }
};

class FlatShape : public ShapeRun {
protected:
    void SetUp() override {
        ShapeRun::SetUp();
        ASSERT_EQ(document.createNew(BlankParams(200, 160)), 0);
    }
};

TEST_F(FlatShape, RectanglesReachFromPixelToPixelInEveryDirection) {
    ShapeSettings hard = flat(ShapeSettings::Rectangle);
    hard.antiAlias = false;
    use(hard);
    // Each start is mirrored at 30, so {40, 20} goes to {20, 40}: all four diagonals span the same
    // square from 20 to 40. Both end pixels belong to it, which makes 21 painted pixels, with two
    // clear ones on either side in a row that begins at 18.
    for (const PixelPoint from : {PixelPoint{20, 20}, {40, 20}, {20, 40}, {40, 40}}) {
        drag({from.x, from.y}, {60 - from.x, 60 - from.y});
        for (const int y : {20, 21, 40})
            EXPECT_EQ(row(18, y, 25), "..#####################..") << from.x << "," << from.y;
        EXPECT_EQ(covered(30, 19) + covered(30, 41), 0);
        undo();
        EXPECT_EQ(ink(), 0);
    }
}

// With a landscape to the horizon depths are coarse, and no pixel's ground is quite level.
TEST(ShapeOnTheGround, LiesAlongTheWorldsAxes) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        TestDocument document;
        MakeRoom(document, {.kind = kind, .farDepth = 1e9});
        const auto pixelOf = [&](const Zuv::Point<3>& world) {
            const Zuv::Point<3> p = document.projection()->worldToPixel(world);
            return PixelPoint{Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)};
        };
        // The two places lie 600 apart along x and 400 along y, which are the sides expected
        // below. The tolerance of 30 leaves room for the rounding to whole pixels.
        const PixelPoint from = pixelOf({-1500, -1500, 0}), to = pixelOf({-900, -1100, 0});
        // Makes sure that the case is the hard one: the normal read from the depths must really be
        // a little off the vertical, or the test would pass without showing anything.
        ASSERT_GT(document.surfacePlaneAt(from.x, from.y).normal().cross({0, 0, 1}).length(), 1e-5);
        ShapeSettings settings;
        settings.threed = true;
        const ShapeFigure figure = ShapePlace(document, settings, from).figureTo(to, settings, false);
        // Which way a side points depends on the drag and on the plane's axes, so its length along
        // the world's axis is compared without its sign.
        EXPECT_NEAR(std::abs(figure.across.x), 600, 30);
        EXPECT_NEAR(std::abs(figure.down.y), 400, 30);
        const auto rect = RectOnSurface(document, from).to(to);
        ASSERT_TRUE(rect);
        EXPECT_NEAR(rect->width, 600, 30);
        EXPECT_NEAR(rect->height, 400, 30);
        const SurfaceFrame frame = document.surfaceFrameAt(from, {}, false, nullptr);
        EXPECT_NEAR(std::abs(frame.u.x), 1, 0.01);
    }
}

TEST_F(FlatShape, BoxesAndFramesAreSharp) {
    // Thickness 0 stands for a filled box here, the others for frames. Quarter and half turns must
    // give the same pixels as no turn, with soft edges as well as hard ones.
    for (const int thickness : {0, 1, 2, 3})
        for (const bool isSoft : {true, false})
            for (const int degrees : {0, 90, 180}) {
                SCOPED_TRACE(testing::Message() << thickness << isSoft << degrees);
                ShapeSettings settings = flat(ShapeSettings::Rectangle, thickness == 0, thickness);
                settings.antiAlias = isSoft;
                settings.angle = Zuv::Angle::fromDegrees(degrees);
                use(settings);
                drag({20, 20}, {40, 35});
                // Rows and columns go one pixel beyond the box on each side, so that paint spilled
                // over an edge is found, too.
                for (int y = 19; y <= 36; ++y) {
                    std::string ought(23, '.');
                    for (int x = 20; x <= 40; ++x) {
                        // How many pixels lie between this one and the nearest edge, negative
                        // outside. With thickness 2 the values 0 and 1 are painted: in a middle
                        // row these are x = 20 and 21, and 39 and 40.
                        const int inside = std::min({x - 20, 40 - x, y - 20, 35 - y});
                        if (inside >= 0 && (thickness == 0 || inside < thickness))
                            ought[std::size_t(x - 19)] = '#';
                    }
                    EXPECT_EQ(row(19, y, 23), ought) << y;
                }
                undo();
            }
}

TEST_F(FlatShape, CoverTheirArea) {
    // An ellipse fills this part of the rectangle around it.
    constexpr double quarter = std::numbers::pi / 4;
    const struct {
        int kind, degrees;
        bool filled;
        int thickness;
        double area;
    } cases[] = {
        {ShapeSettings::Rectangle, 0, true, 10, 101 * 61},
        {ShapeSettings::Rectangle, 0, false, 10, 101 * 61 - 81 * 41},
        {ShapeSettings::Rectangle, 0, false, 31, 101 * 61},  // no hole is left
        {ShapeSettings::Ellipse, 0, true, 10, quarter * 101 * 61},
        {ShapeSettings::Ellipse, 0, false, 10, quarter * 101 * 61 * (1 - 41.0 * 41 / (61 * 61))},
        {ShapeSettings::Ellipse, 0, false, 31, quarter * 101 * 61},
        // Turned by 90° and back, the drag runs along the other sides.
        {ShapeSettings::Ellipse, 90, true, 10, quarter * 101 * 61},
        {ShapeSettings::Ellipse, 30, true, 10, quarter * (100 * 0.8660254 + 31) * (49 - 60 * 0.8660254)},
    };
    // The drag from {130, 90} to {30, 30} covers 101 by 61 pixels with both ends. A rim of 10
    // leaves a hole of 81 by 41 in a rectangle. The hole of an ellipse keeps the proportions of
    // the outer edge instead: both axes shrink by 41/61, so the area shrinks by the square of
    // that.
    for (const auto& c : cases) {
        ShapeSettings settings = flat(c.kind, c.filled, c.thickness);
        settings.angle = Zuv::Angle::fromDegrees(c.degrees);
        use(settings);
        drag({130, 90}, {30, 30});
        // At 30° the sides come to about 117.6 and -2.96, as the drag runs nearly along one of
        // them; hence the absolute value. That area is about 274, of which 1% would be 2.7, so the
        // floor of 3 pixels applies to it.
        EXPECT_NEAR(ink(), std::abs(c.area), std::max(std::abs(c.area) * 0.01, 3.0))
            << c.kind << " at " << c.degrees << ", filled " << c.filled << ", " << c.thickness;
        undo();
    }
}

// Around a large picture the rest would take seconds.
TEST_F(FlatShape, OutlinesHaveOnlyTheTilesComposedAgainThatTheyCross) {
    document.reset();
    ASSERT_EQ(document.createNew(BlankParams(640, 640)), 0);
    // The tiles have to be up to date before the drag, so that the count below shows which ones
    // the frame has touched.
    document.flattenAll();
    use(flat(ShapeSettings::Rectangle, false));
    drag({10, 10}, {630, 630});
    const int across = document.tiles.tilesAcross, down = document.tiles.tilesDown;
    ASSERT_GT(std::min(across, down), 4);
    // The frame runs through the outermost ring of tiles and must leave the others as they were:
    // of 5 by 5 tiles, 9 would stay up to date.
    EXPECT_EQ(std::ranges::count(document.tileFlags, TileUpToDate), (across - 2) * (down - 2));
    // The rim is 10 pixels wide and begins at 10, so x = 12 lies in it, while the middle of the
    // picture lies in the hole.
    EXPECT_EQ(covered(12, 300), 100);
    EXPECT_EQ(covered(300, 300), 0);
}

TEST_F(FlatShape, AreDoneAgainWithTheSidesTheyHad) {
    use(flat(ShapeSettings::Rectangle));
    // Shift was held.
    ASSERT_EQ(ReportReapply(state(), {{100, 100}, {60, 90, 1, 0x200}}, view), 0);
    // The drag goes 40 to the left but just 10 up. With equal sides the longer one counts, so the
    // square reaches up to y = 60 and takes in this pixel, which the plain rectangle from 90 to
    // 100 would miss.
    EXPECT_EQ(covered(62, 62), 100);
    EXPECT_NEAR(ink(), 41 * 41, 4);
    // No key is held now: the square can come out again just because the stroke has kept that its
    // sides were equal.
    ASSERT_EQ(DoDocumentOperation(state(), DocumentOperation::Reapply, &view), 0);
    EXPECT_NEAR(ink(), 41 * 41, 4);
    undo();
    // The same drag without Shift gives 41 by 11 pixels, and doing it again must not bring back
    // the equal sides of the stroke before.
    drag({100, 100}, {60, 90});
    EXPECT_NEAR(ink(), 41 * 11, 4);
    ASSERT_EQ(DoDocumentOperation(state(), DocumentOperation::Reapply, &view), 0);
    EXPECT_NEAR(ink(), 41 * 11, 4);
}

TEST_F(FlatShape, AClickWaitsForTheOtherCorner) {
    use(flat(ShapeSettings::Rectangle));
    drag({50, 50}, {55, 55});  // 10 pixels in both directions together
    EXPECT_TRUE(GetActiveView());
    EXPECT_EQ(ink(), 0);
    // This second click sets the other corner: the rectangle from {50, 50} now reaches {90, 80},
    // and no view stays active.
    drag({90, 80}, {91, 81});
    EXPECT_FALSE(GetActiveView());
    EXPECT_EQ(covered(51, 51), 100);
    EXPECT_EQ(covered(90, 80), 100);

    // It comes to nothing when another tool is chosen or its document closes.
    drag({10, 10}, {10, 10});
    use(flat(ShapeSettings::Ellipse));
    EXPECT_FALSE(GetActiveView());
    drag({10, 10}, {10, 10});
    CloseApplicatorRun(state());
    EXPECT_FALSE(GetActiveView());
    EXPECT_EQ(covered(12, 12), 0);
    // Takes back the rectangle. If one of the dropped clicks had left a step of its own, this
    // would take back that one and the rectangle would remain.
    undo();
    EXPECT_EQ(ink(), 0) << "there is nothing else to take back";
    // With everything undone, a click that is dropped must not mark the document as modified
    // either.
    drag({10, 10}, {10, 10});
    CloseApplicatorRun(state());
    EXPECT_FALSE(document.modified);
}

TEST_F(FlatShape, WithoutHeightOrOutsideThePicturePaintNothing) {
    for (const int kind : {ShapeSettings::Rectangle, ShapeSettings::Ellipse}) {
        ShapeSettings settings = flat(kind);
        use(settings);
        // A level drag has no height.
        drag({20, 20}, {90, 20});
        settings.angle = Zuv::Angle::fromDegrees(45);
        use(settings);
        // Turned by 45°, one side of the shape runs along this drag and takes its whole length, so
        // the other has none.
        drag({20, 20}, {60, 60});
        // This one has both sides, but even turned it stays between x = -90 and -20, left of the
        // picture.
        drag({-90, 20}, {-20, 60});
        EXPECT_EQ(ink(), 0) << kind;
    }
}

// ---- The outline lies where the paint then lies

// Gathers the outline's points: all that it is drawn with are straight lines and curves.
class OutlineView final : public ZoomedView {
public:
    using ZoomedView::ZoomedView;
    void drawLine3d(Platform::Context&, const Zuv::Point<3>& a, const Zuv::Point<3>& b) override {
        for (double part = 0; part < 1; part += 0.1) points.push_back(a + (b - a) * part);
    }
    // The usual weights of a cubic curve, from 1, 0, 0, 0 at its start; halfway they are 1/8, 3/8,
    // 3/8 and 1/8. The two inner points bend the curve without lying on it, so the samples are
    // taken from the curve itself.
    void drawBezier3d(Platform::Context&, const std::array<Zuv::Point<3>, 4>& p) override {
        for (double t = 0; t < 1; t += 0.1) {
            const double s = 1 - t;
            points.push_back(ToPoint(ToVector(p[0]) * (s * s * s) + ToVector(p[1]) * (3 * s * s * t) +
                                     ToVector(p[2]) * (3 * s * t * t) + ToVector(p[3]) * (t * t * t)));
        }
    }
    std::vector<Zuv::Point<3>> points;
};

// Stands in for the program's windows and keeps the pseudo cursor that the tool shows, so that a
// test can draw it into a view of its own.
class Windows final : public DocumentWindows {
public:
    Windows() { install(); }
    void setPseudoCursor(const Zuv::Handle<PseudoCursor>& shown) override { cursor = shown; }
    Zuv::Handle<PseudoCursor> cursor;
};

class ShapeInRoom : public ShapeRun {
protected:
    Windows windows;
    OutlineView outline{document};

    // Pulls each outline point a tenth towards the middle, where there must be paint, and pushes
    // it a tenth away, where there must be none. A point 100 from the middle is looked up at 90
    // and at 110. This works for filled shapes without dents, and it allows for rounding at the
    // edge itself.
    void expectPaintInside(const std::string& what) {
        const auto projection = document.projection();
        // Without points the mean below would divide by zero, and the loop would find nothing
        // wrong.
        ASSERT_FALSE(outline.points.empty()) << what;
        Zuv::Vector<3> sum;
        for (const auto& p : outline.points) sum += ToVector(p);
        const Zuv::Point<3> middle = ToPoint(sum / double(outline.points.size()));
        const auto coveredAt = [&](const Zuv::Point<3>& world) {
            const Zuv::Point<3> pixel = projection->worldToPixel(world);
            return covered(Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y));
        };
        // Failures are counted and reported once, not for each of the many points.
        int wrong = 0;
        for (const auto& p : outline.points) {
            wrong += coveredAt(middle + (p - middle) * 0.9) < 50;
            wrong += coveredAt(middle + (p - middle) * 1.1) > 50;
        }
        EXPECT_EQ(wrong, 0) << what << ", of " << outline.points.size();
    }
};

struct DragInRoom {
    CameraKind camera;
    const char* name;
    PixelPoint from, to;
};
class ShapeOutline : public ShapeInRoom, public testing::WithParamInterface<DragInRoom> {};

TEST_P(ShapeOutline, LiesWhereThePaintThenLies) {
    const DragInRoom& c = GetParam();
    const bool isPanorama = c.camera == CameraKind::CubeMap;
    MakeRoom(document, {c.camera, 640, isPanorama ? 200 : 480});
    for (const int kind : {ShapeSettings::Rectangle, ShapeSettings::Ellipse})
        for (const bool threed : {true, false}) {
            if (!threed && !isPanorama) continue;  // that one is drawn in pixels
            ShapeSettings settings;
            settings.kind = kind;
            settings.threed = threed;
            settings.angle = Zuv::Angle::fromDegrees(10);
            use(settings);
            // The order matters: the run begins and gets its second point, the outline is drawn as
            // it stands during the drag, and then the stroke is finished to give the paint it is
            // compared with.
            BeginApplicatorRun(state(), {c.from.x, c.from.y}, outline);
            AddStrokePoint(state(), {c.to.x, c.to.y});
            // Drops what may have been drawn so far, for a smaller shape, so that just the outline
            // up to c.to is judged.
            outline.points.clear();
            // One pixel is enough: the view gathers the points and leaves the context alone.
            Platform::BitmapContext context(1, 1, Platform::PixelForm::Rgbx);
            windows.cursor->draw(context, c.to, outline);
            FinishApplicatorStroke(state(), true);
            expectPaintInside(std::string(kind ? "ellipse" : "rectangle") + (threed ? "" : ", flat"));
            undo();
        }
}

// The panorama's faces are 200 pixels wide, so the drag from x = 190 to 290 passes the edge at
// 200, and the one from 100 to 1170 ends on another face far along the row.
INSTANTIATE_TEST_SUITE_P(, ShapeOutline,
                         testing::Values(DragInRoom{CameraKind::Perspective, "Floor", {250, 440}, {420, 330}},
                                         DragInRoom{CameraKind::Perspective, "Wall", {420, 200}, {560, 60}},
                                         DragInRoom{CameraKind::Parallel, "Parallel", {200, 400}, {380, 300}},
                                         DragInRoom{CameraKind::CubeMap, "Panorama", {60, 130}, {150, 190}},
                                         DragInRoom{CameraKind::CubeMap, "OverAnEdge", {190, 130}, {290, 60}},
                                         DragInRoom{
                                             CameraKind::CubeMap, "DownToTheFloor", {100, 180}, {1170, 70}}),
                         [](const auto& drag) { return std::string(drag.param.name); });

TEST_F(ShapeInRoom, FramesAreAsWideAsTheSceneSays) {
    MakeRoom(document, {});
    ShapeSettings settings;
    settings.width = 300;
    settings.filled = false;
    use(settings);
    const auto projection = document.projection();
    const auto pixelOf = [&](double x, double y) {
        const Zuv::Point<3> pixel = projection->worldToPixel({x, y, 0});
        return PixelPoint{Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)};
    };
    const PixelPoint from = pixelOf(-1800, -1800), to = pixelOf(-300, -300);
    drag({from.x, from.y}, {to.x, to.y});
    // The rim of 300 reaches from -1800 to -1500 and from -600 to -300. The places lie 20 before
    // and after its edges, such as -1520 in the paint and -1480 in the hole. At y = -1000 they are
    // clear of the two other sides of the frame.
    for (const double part : {-1780.0, -1520.0, -1480.0, -1000.0, -620.0, -580.0, -320.0, -280.0}) {
        const PixelPoint at = pixelOf(part, -1000);
        const bool inFrame = part < -300 && (part < -1500 || part > -600);
        EXPECT_EQ(covered(at.x, at.y), inFrame ? 100 : 0) << part;
    }
}

TEST_F(ShapeInRoom, CopiesOfPixelsOnAPanoramasEdgesAgree) {
    MakeRoom(document, {CameraKind::CubeMap, 0, 100});
    use(flat(ShapeSettings::Ellipse));
    // With faces 100 pixels wide this drag passes the edge at x = 100. The check after it makes
    // sure that paint has reached the last column before it, as copies without any paint would
    // agree, too.
    drag({60, 60}, {140, 20});
    EXPECT_GT(covered(99, 40), 0);
    for (int x = 0; x < document.width(); ++x)
        for (int y = 0; y < 100; ++y)
            for (int face = 0; face < 6; ++face) {
                PixelPoint copy;
                // Most pixels have no copy on a given face; those are passed over.
                if (!CubePixelCopy(100, {x, y}, face, copy)) continue;
                ASSERT_EQ(covered(x, y), covered(copy.x, copy.y)) << x << "," << y;
            }
}

}  // namespace
