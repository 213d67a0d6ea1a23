/*
 * Drives the pen with drags, clicks and the Return key, then compares what the pixels are covered
 * with, in hundredths. Line() makes a pen for single segments and Shape() one for polylines, which
 * stay open between clicks until Return or something else ends them. The fixtures give three
 * settings: a blank flat picture, a room seen by three kinds of camera, and a white cube map. Many
 * tests undo after each case, so that the next one starts from an empty picture. One test asks
 * PolygonRows directly, without a pen.
 */
#include "tvlmain/pen/pen.h"

#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/pen/polygonrows.h"
#include "tvlmain/testing/penrun.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

namespace {

PenSettings Line(int thickness, bool antiAlias = true) {
    PenSettings settings;
    settings.polyline = false;
    settings.thickness = thickness;
    settings.antiAlias = antiAlias;
    return settings;
}

PenSettings Shape(int thickness, bool filled, bool antiAlias = true) {
    PenSettings settings = Line(thickness, antiAlias);
    settings.polyline = true;
    settings.filledPoly = filled;
    return settings;
}

}  // namespace

class FlatPen : public PenRun {
protected:
    void SetUp() override {
        PenRun::SetUp();
        ASSERT_EQ(document.createNew(BlankParams(100, 60)), 0);
    }
    // All that a line covers, in pixels.
    double ink() {
        // For a soft line this comes to its area, since pixels covered in part count by their
        // share.
        double sum = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) sum += covered(x, y) / 100.0;
        return sum;
    }
};

// The second case is the first one backwards and must take the same pixels. The third has equal
// steps both ways and counts as steep, with one pixel for each row. The fourth starts at x = -4
// and is cut at the picture's border.
TEST_F(FlatPen, HairlinesTakeOnePixelForEachColumnOrRow) {
    const struct {
        StrokePoint from, to;
        std::vector<std::string> rows;
    } cases[] = {
        {{0, 0}, {10, 3}, {"##.........", "..###......", ".....####..", ".........##"}},
        {{10, 3}, {0, 0}, {"##.........", "..###......", ".....####..", ".........##"}},
        {{3, 0}, {0, 3}, {"...#.......", "..#........", ".#.........", "#.........."}},
        {{-4, 2}, {2, 2}, {"...........", "...........", "###........", "..........."}},
    };
    for (const auto& c : cases) {
        usePen(Line(1, false));
        drag(c.from, c.to);
        for (int y = 0; y < 4; ++y) EXPECT_EQ(row(0, y, 11), c.rows[y]) << c.from.x << " row " << y;
        DoDocumentOperation(state(), DocumentOperation::Undo);
    }
}

TEST_F(FlatPen, LevelAndUprightLinesAreSharp) {
    // Lines end on the middles of pixels, so a soft one covers half of its first and last pixel,
    // shown as 5. With an even thickness the middle line can't be central: 4 pixels around 20 are
    // 19 to 22, as the rims are shifted slightly down or right.
    const struct {
        int thickness;
        bool antiAlias;
        std::string across, ends;  // beside its middle, and beside its first and last pixel
    } cases[] = {
        {1, true, "...#...", "...5..."},  {3, true, "..###..", "..555.."},  {2, false, "...##..", "...##.."},
        {3, false, "..###..", "..###.."}, {4, false, "..####.", "..####."},
    };
    for (const auto& c : cases)
        for (const bool isUpright : {false, true})
            for (const bool isBackwards : {false, true}) {
                SCOPED_TRACE(testing::Message() << c.thickness << isUpright << isBackwards);
                usePen(Line(c.thickness, c.antiAlias));
                const PixelPoint start{20, 20}, end = isUpright ? PixelPoint{20, 50} : PixelPoint{50, 20};
                // Reads seven pixels across the line, 17 to 23, so that the fourth character is
                // the line's own row or column. For a level line they are gathered one below the
                // other.
                const auto across = [&](int along) {
                    if (isUpright) return row(17, 20 + along, 7);
                    std::string text;
                    for (int y = 17; y < 24; ++y) text += row(20 + along, y, 1);
                    return text;
                };
                const PixelPoint from = isBackwards ? end : start, to = isBackwards ? start : end;
                drag({from.x, from.y}, {to.x, to.y});
                // The line is 30 long: 0 and 30 are its end pixels, -1 and 31 the first ones
                // beyond.
                for (const int along : {0, 30}) EXPECT_EQ(across(along), c.ends);
                for (const int along : {1, 15, 29}) EXPECT_EQ(across(along), c.across);
                for (const int along : {-1, 31}) EXPECT_EQ(across(along), ".......");
                DoDocumentOperation(state(), DocumentOperation::Undo);
            }
}

TEST_F(FlatPen, BandsHaveTheirThicknessInEveryDirection) {
    for (const int thickness : {1, 4})
        for (const PixelPoint to : {PixelPoint{80, 30}, {80, 31}, {75, 50}, {50, 10}, {51, 55}, {20, 5}}) {
            usePen(Line(thickness));
            drag({50, 30}, {to.x, to.y});
            const double length = std::hypot(to.x - 50, to.y - 30);
            // The ink of a band is its length times its thickness, within 2 percent. To (75, 50)
            // the length is about 32.0, so a thickness of 4 should give about 128.
            EXPECT_NEAR(ink(), length * thickness, length * 0.02 * thickness) << to.x << "," << to.y;
            DoDocumentOperation(state(), DocumentOperation::Undo);
        }
}

TEST_F(FlatPen, BandsGoOnEvenlyOverTheirJoints) {
    usePen(Shape(4, false));
    // The four points lie on one straight line that falls by 1 in 5, with joints at x = 30 and x =
    // 55. A gap or a double covering there would change the ink of those columns.
    for (const int x : {5, 30, 55, 80}) click(x, 20 + x / 5);
    ASSERT_TRUE(GetActiveView());
    // Each column holds the same ink.
    for (int x = 10; x < 75; ++x) {
        double sum = 0;
        for (int y = 10; y < 50; ++y) sum += covered(x, y) / 100.0;
        // A column cuts the slanted band over more than its thickness: 4 * hypot(1, 0.2) is about
        // 4.08.
        EXPECT_NEAR(sum, 4 * std::hypot(1, 0.2), 0.1) << x;
    }
}

TEST_F(FlatPen, ReturnClosesAndFillsTheShape) {
    for (const bool clockwise : {true, false}) {
        usePen(Shape(1, true, false));
        EXPECT_FALSE(pressReturn());
        click(10, 10);
        // With one corner there is nothing to close, but the run goes on: the square below needs
        // this first corner.
        EXPECT_FALSE(pressReturn());
        click(clockwise ? 30 : 10, clockwise ? 10 : 30);
        click(30, 30);
        click(clockwise ? 10 : 30, clockwise ? 30 : 10);
        // The fourth side is still missing. Clockwise that is the left one, so row 20 shows just
        // the right side at x = 30; the other way round it is the top one, and both upright sides
        // show.
        EXPECT_EQ(row(8, 20, 25), clockwise ? "......................#.." : "..#...................#..");
        EXPECT_TRUE(pressReturn());
        EXPECT_FALSE(GetActiveView());
        // Rows 10 and 30 are the sides themselves, the others are filled between them: 21 pixels
        // from x = 10 to x = 30.
        for (const int y : {10, 11, 20, 29, 30}) EXPECT_EQ(row(8, y, 25), "..#####################..") << y;
        EXPECT_EQ(covered(20, 9) + covered(20, 31), 0);
        EXPECT_EQ(state().undoBuffer()->undoLabel(), 1219);
        DoDocumentOperation(state(), DocumentOperation::Undo);
        EXPECT_EQ(ink(), 0);
    }
}

TEST_F(FlatPen, ShapesReachBeyondThePicture) {
    // Each side of the diamond leaves the picture, and so do all its corners.
    for (const bool hairline : {true, false}) {
        usePen(Shape(hairline ? 1 : 3, true, !hairline));
        // The corners lie 70 from the centre (50, 30), so a pixel is inside when its distances in
        // x and y add up to less than 70. For (0, 0) that is 80 and for (99, 59) it is 78, both
        // outside; for (50, 0) it is 30.
        click(50, -40);
        click(120, 30);
        click(50, 100);
        click(-20, 30);
        EXPECT_TRUE(pressReturn());
        EXPECT_EQ(row(0, 30, 100), std::string(100, '#'));
        EXPECT_EQ(covered(0, 0), 0);
        EXPECT_EQ(covered(99, 59), 0);
        EXPECT_EQ(covered(50, 0), 100);
        DoDocumentOperation(state(), DocumentOperation::Undo);
    }
}

TEST_F(FlatPen, AClickAloneDrawsNothingAndALineMayTakeTwo) {
    view.zoom = 1;
    usePen(Line(3));
    drag({20, 20}, {30, 10});  // as near as 10 points each way
    EXPECT_EQ(ink(), 0);
    // The start of the short drag is kept, and the line waits for its other end.
    EXPECT_EQ(state().strokePoints().size(), 1u);
    // The line runs from the first press to this release. The place of the second press, (60, 21),
    // leaves no point behind.
    drag({60, 21}, {60, 20});
    EXPECT_FALSE(GetActiveView());
    EXPECT_EQ(covered(21, 20), 100);
    EXPECT_EQ(covered(59, 20), 100);
    EXPECT_EQ(state().strokePoints(), (std::vector<StrokePoint>{{20, 20}, {60, 20}}));
}

TEST_F(FlatPen, DrawsTheSameAgainAtAnotherZoom) {
    usePen(Shape(2, true));
    // Clicking (14, 10) twice puts a repeated point into the stroke, which mustn't disturb the
    // shape.
    for (const PixelPoint p : {PixelPoint{10, 10}, {14, 10}, {14, 10}, {14, 16}, {40, 40}}) click(p.x, p.y);
    // The last corner lies near the first one in the view; the shape closes all the same.
    view.zoom = 1;
    click(12, 14);
    click(10, 30);
    click(10, 18);
    EXPECT_TRUE(pressReturn());
    std::vector<std::string> before, after;
    for (int y = 0; y < 60; ++y) before.push_back(row(0, y, 100));
    // Makes sure that the comparison below isn't between two empty pictures.
    EXPECT_GT(ink(), 100);

    // At a tenth of the size, corners 30 pixels apart are 3 apart in the view. Doing the stroke
    // again must still use all of them.
    view.zoom = 0.1;
    view.redrawn.clear();
    ASSERT_EQ(DoDocumentOperation(state(), DocumentOperation::Reapply, &view), 0);
    EXPECT_EQ(view.redrawn.size(), 1u);
    for (int y = 0; y < 60; ++y) after.push_back(row(0, y, 100));
    EXPECT_EQ(before, after);
}

// Between two clicks the user looks at what a layer hides.
TEST_F(FlatPen, IsDoneAgainWithAllItsCornersAlsoWhenLayersChangedBetweenThem) {
    // Puts an undo step that isn't the pen's between two segments of the same polyline.
    const auto showLayer = [&](bool visible) {
        document.layers[0].visible = visible;
        state().undoBuffer()->record(33588);
    };
    for (const bool undoesLastPart : {false, true}) {
        usePen(Shape(4, false));
        click(10, 10);
        click(60, 10);
        showLayer(false);
        showLayer(true);
        click(60, 50);
        pressReturn();
        EXPECT_EQ(covered(30, 10), 100);
        // The second time round the last part is already undone when the stroke is done again, and
        // it has to come back with the rest.
        if (undoesLastPart) DoDocumentOperation(state(), DocumentOperation::Undo);
        usePen(Shape(1, false, false));
        ASSERT_EQ(DoDocumentOperation(state(), DocumentOperation::Reapply, &view), 0);
        // The band of thickness 4 reached from y = 8 to y = 12. With the new pen's single row at y
        // = 10, row 11 must be empty, so the old line has to be gone.
        EXPECT_EQ(covered(30, 11), 0);
        // This lies on the segment drawn after the layer was switched, so the corners from both
        // sides of that step are used.
        EXPECT_EQ(covered(60, 30), 100);
        while (state().canUndo()) DoDocumentOperation(state(), DocumentOperation::Undo);
        // Ink left over here would mean that a step had recorded its changes against the wrong
        // picture.
        EXPECT_EQ(ink(), 0);
    }
}

TEST_F(FlatPen, ShiftHoldsTheLineStraightUntilItIsLetGo) {
    usePen(Shape(1, false, false));
    drag({10, 10}, {50, 14, 1, 0x200});
    // The pointer ended at (50, 14), yet the line stays on row 10 from x = 10 to x = 50, with an
    // empty pixel at either end.
    EXPECT_EQ(row(9, 10, 43), "." + std::string(41, '#') + ".");
    BeginApplicatorRun(state(), {50, 10}, view);
    AddStrokePoint(state(), {54, 40, 1, 0x2000});
    // The last point comes without a flag, so the line ends at that very point, although the one
    // before was held.
    AddStrokePoint(state(), {80, 40});
    FinishApplicatorStroke(state(), true);
    EXPECT_EQ(covered(80, 40), 100);
}

// A polyline stays open between clicks, while anything can happen to its document.
TEST_F(FlatPen, APolylineOutlivesItsDocument) {
    usePen(Shape(3, false));
    {
        TestDocument closing;
        ASSERT_EQ(closing.createNew(BlankParams(50, 50)), 0);
        // Declared after its document, so the view is destroyed first, then the document, both
        // while the polyline is still open.
        const auto shown = std::make_unique<ZoomedView>(closing);
        for (const StrokePoint& p : {StrokePoint{10, 10}, {40, 10}, {40, 40}}) {
            BeginApplicatorRun(closing.paintingState, p, *shown);
            AddStrokePoint(closing.paintingState, p);
            FinishApplicatorStroke(closing.paintingState, true);
        }
        ASSERT_EQ(GetActiveView(), shown.get());
    }
    // The run went with its view and document, so there is nothing to finish. The next clicks
    // start a new one in the fixture's document.
    EXPECT_FALSE(pressReturn());
    click(10, 10);
    click(40, 10);
    EXPECT_EQ(covered(25, 10), 100);

    // When the document is given time, what was drawn can be undone.
    EXPECT_EQ(CloseApplicatorRun(state()), 0);
    EXPECT_FALSE(GetActiveView());
    EXPECT_EQ(state().undoBuffer()->undoLabel(), 1219);
}

TEST_F(FlatPen, AnotherToolFinishesThePolyline) {
    usePen(Shape(3, false));
    click(10, 10);
    usePen(Shape(3, false));
    EXPECT_FALSE(GetActiveView());
    // A single click has drawn nothing, so finishing it must leave neither an undo step nor a
    // modified document.
    EXPECT_FALSE(state().undoBuffer()->canUndo());
    EXPECT_FALSE(document.modified);
    click(10, 10);
    click(40, 10);
    // Set up after the segment is drawn, so that it notes only what is reported from here on, when
    // the change of pen ends the polyline.
    struct Windows final : DocumentDisplay {
        Windows() { install(); }
        void documentChanged(VumoDocument&, int what) override {
            areUpToDate |= bool(what & Changed::Pixels);
        }
        bool areUpToDate = false;
    } others;
    usePen(Shape(3, false));
    EXPECT_FALSE(GetActiveView());
    EXPECT_TRUE(state().canUndo());
    EXPECT_TRUE(others.areUpToDate);
}

// ---- In the scene

class PenInRoom : public PenRun, public testing::WithParamInterface<CameraKind> {
protected:
    void SetUp() override {
        PenRun::SetUp();
        RoomCamera room;
        room.kind = GetParam();
        if (room.kind == CameraKind::CubeMap) room.height = 300;
        MakeRoom(document, room);
    }
    PixelPoint pixelOf(const Zuv::Point<3>& world) {
        const Zuv::Point<3> p = document.projection()->worldToPixel(world);
        // Tests name places in the world, and clicks and checks go through the same rounding to
        // the nearest pixel.
        return {Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)};
    }
    void clickAt(const Zuv::Point<3>& world) { click(pixelOf(world).x, pixelOf(world).y); }
    int coveredAt(const Zuv::Point<3>& world) { return covered(pixelOf(world).x, pixelOf(world).y); }
};

TEST_P(PenInRoom, LinesHaveAWidthInTheScene) {
    PenSettings settings = Shape(1, true);
    settings.threed = true;
    document.camera.lengthScale = 2;
    settings.width = 400;  // 200 world units
    settings.filledPoly = false;
    usePen(settings);
    // A square on the wall at y = 0, and its middle lines.
    const Zuv::Point<3> corners[] = {{-2500, 0, 500}, {-1000, 0, 500}, {-1000, 0, 2000}, {-2500, 0, 2000}};
    // Three sides come from the clicks and the fourth from Return.
    for (const auto& corner : corners) clickAt(corner);
    ASSERT_TRUE(pressReturn());
    for (int i = 0; i < 4; ++i) {
        const auto middle = Zuv::Point<3>::midPoint(corners[i], corners[(i + 1) % 4]);
        EXPECT_EQ(coveredAt(middle), 100) << i;
        EXPECT_EQ(coveredAt(corners[i]), 100) << i;
        const Zuv::Vector<3> inwards = (Zuv::Point<3>{-1750, 0, 1250} - middle).unit();
        // The band reaches 100 units to either side of its middle line: 60 units inwards is still
        // covered, 160 is not.
        EXPECT_EQ(coveredAt(middle + inwards * 60), 100) << i;
        EXPECT_EQ(coveredAt(middle + inwards * 160), 0) << i;
    }
    // The square's centre is 750 units from each side and stays empty, because filledPoly is off.
    EXPECT_EQ(coveredAt({-1750, 0, 1250}), 0);
}

TEST_P(PenInRoom, ShapesOnTheFloorAreFilled) {
    PenSettings settings = Shape(1, true);
    settings.threed = true;
    settings.width = 10;
    usePen(settings);
    // The triangle's long side runs along x = y. The two places checked below mirror each other
    // across it, so only the first is inside.
    for (const Zuv::Point<3> corner : {Zuv::Point<3>{-1500, -1500, 0}, {-300, -1500, 0}, {-300, -300, 0}})
        clickAt(corner);
    ASSERT_TRUE(pressReturn());
    EXPECT_EQ(coveredAt({-600, -1200, 0}), 100);
    EXPECT_EQ(coveredAt({-1200, -600, 0}), 0);
}

namespace {

// Confines strokes to the floor, also where a wall hides it.
class FloorLock final : public MattingTool {
public:
    // The pen's tests need just the plane from this tool; the functions for spans and rows do
    // nothing.
    void processRow(StageRow&, int, int) override {}
    bool nextSpan(int&, int&, int, unsigned, VumoDocument&) override { return false; }
    bool growSpan(int&, int&, int, VumoDocument&) override { return false; }
    bool strokePlane(Zuv::Plane& plane) override {
        plane = Zuv::Plane({0, 0, 1}, {0, 0, 0});
        return true;
    }
};

}  // namespace

TEST_P(PenInRoom, LinesOnAPlaneEndWhereItGoesOutOfSight) {
    if (GetParam() == CameraKind::Parallel) return;  // sees all of it
    SetCurrentMattingTool(Zuv::MakeHandle<FloorLock>());
    for (const bool threed : {true, false}) {
        PenSettings settings = Line(5);
        settings.threed = threed;
        settings.width = 100;
        usePen(settings);
        // A point 500000 units away on the floor stands in for the horizon. The drag goes on above
        // it, up to row 2, where no pixel shows the floor.
        const PixelPoint start = pixelOf({-1500, -1500, 0}), horizon = pixelOf({300000, 400000, 0});
        drag({start.x, start.y}, {start.x, 2});
        const int middle = (start.y + horizon.y) / 2;
        EXPECT_EQ(covered(start.x, start.y - 5), 100) << threed;
        // Halfway up, a line with a width in the scene has become thin with distance, so a part of
        // full cover is enough.
        EXPECT_GT(covered(start.x, middle), 30) << threed;
        EXPECT_EQ(covered(start.x, horizon.y - 10), 0) << threed;
        DoDocumentOperation(state(), DocumentOperation::Undo);
    }
}

INSTANTIATE_TEST_SUITE_P(Cameras, PenInRoom,
                         testing::Values(CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap));

class PenOnPanorama : public PenRun {
protected:
    static constexpr int Face = 64;
    void SetUp() override {
        PenRun::SetUp();
        ASSERT_EQ(document.createNew(BlankParams(6 * Face, Face, NewDocumentParams::CubeMap)), 0);
        for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
            TileHandle holder;
            const TileArea area = document.tiles.area(tile);
            for (int y = area.y; y < area.y + area.height; ++y)
                std::fill_n(document.layerColourPixel(area.x, y, holder), area.width,
                            RgbaPixel{255, 255, 255, 255});
        }
        // Records the white fill as a step of its own, apart from the lines that the tests draw
        // and undo.
        state().undoBuffer()->record(0);
    }
    // While a line is under way, too: pixels that are the same place must look the same.
    void expectNoSeams() {
        // Compares a pixel with its copy on whichever faces have one. ASSERT_EQ leaves this
        // function at the first difference, which spares thousands of further messages; the
        // calling test goes on.
        for (int y = 0; y < Face; ++y)
            for (int x = 0; x < 6 * Face; ++x)
                for (int face = 0; face < 6; ++face)
                    if (PixelPoint copy; CubePixelCopy(Face, {x, y}, face, copy)) {
                        ASSERT_EQ(covered(x, y), covered(copy.x, copy.y))
                            << x << "," << y << " on face " << face;
                    }
    }
};

TEST_F(PenOnPanorama, LinesCrossTheCubesEdgesWithoutSeams) {
    usePen(Shape(3, false));
    // The corners are on faces 0, 1, 4 and 5 of the strip, so the segments between them have to
    // cross edges. The polyline is still open when the seams are checked.
    click(20, 20);
    click(100, 10);
    click(290, 30);
    click(350, 50);
    expectNoSeams();
    EXPECT_EQ(covered(100, 10), 100);
    EXPECT_EQ(covered(290, 30), 100);
}

TEST_F(PenOnPanorama, TheThinnestLinesHaveNoGaps) {
    // The line goes 52 columns across and at most 25 rows up or down, so it is flat for every end,
    // and each column should hold exactly one pixel.
    for (int end = 8; end < 56; ++end) {
        usePen(Line(1, false));
        drag({6, 30}, {58, end});
        for (int x = 7; x < 58; ++x) {
            int found = 0;
            for (int y = 0; y < Face; ++y) found += covered(x, y) == 100;
            EXPECT_EQ(found, 1) << end << " column " << x;
        }
        DoDocumentOperation(state(), DocumentOperation::Undo);
    }
    // From face 0 to face 4, so the hairline has to cross an edge, where its pixels exist more
    // than once.
    drag({50, 20}, {4 * Face + 40, 50});
    expectNoSeams();
}

TEST(PolygonRows, UprightRectanglesEndAtTheirSidesOnCubesToo) {
    constexpr int face = 320;
    // The fixed seed gives the same rectangles on each run. They are at least 5 pixels wide and
    // high.
    Zuv::QuickRandom random(1);
    const auto next = [&](int from, int to) { return from + int(random.unit() * (to - from)); };
    for (int i = 0; i < 200; ++i) {
        const int left = next(0, face / 2), right = next(left + 5, face), top = next(0, face / 2),
                  bottom = next(top + 5, face);
        const std::vector<PixelPoint> corners{{left, top}, {right, top}, {right, bottom}, {left, bottom}};
        PolygonRows rows(corners, face);
        for (const int y : {top - 1, top, bottom - 1, bottom, bottom + 1}) {
            int covered = 0;
            for (const auto& [first, end] : rows.runs(y, 0, face - 1)) covered += end - first;
            // A row is taken slightly below its pixels' middles, so the top row is inside and the
            // bottom one is not: from 10 to 20, rows 10 to 19 are filled. The count may be off by
            // one pixel through rounding.
            ASSERT_NEAR(covered, y >= top && y < bottom ? right - left : 0, 1)
                << left << ',' << top << " to " << right << ',' << bottom << " row " << y;
        }
    }
}

TEST_F(PenOnPanorama, FillsWhatTheShapeEncloses) {
    // The middles of faces 4 and 5, which lie above and below the four faces around the eye.
    const int up = 4 * Face + Face / 2, down = 5 * Face + Face / 2, middle = Face / 2;
    const struct {
        std::vector<PixelPoint> vertices;
        std::vector<PixelPoint> inside, outside;
    } cases[] = {
        // Around the eye, above the horizon and below it.
        {{{32, 10}, {96, 10}, {160, 10}, {224, 10}},
         {{up, middle}, {4 * Face + 12, 12}},
         {{down, middle}, {32, 40}}},
        {{{32, 50}, {96, 50}, {160, 50}, {224, 50}},
         {{down, middle}, {6 * Face - 13, 12}},
         {{up, middle}, {32, 20}}},
        // Around the corner of three faces, and one side right through it.
        {{{50, 15}, {78, 15}, {4 * Face + 50, 50}},
         {{63, 0}, {64, 0}, {4 * Face + 63, 63}},
         {{20, 30}, {110, 40}}},
        {{{40, 0}, {63, 0}, {63, 30}}, {{60, 10}}, {{40, 20}, {70, 10}, {100, 40}, {up, 30}}},
        // Behind the first face.
        {{{140, 10}, {180, 10}, {180, 50}, {140, 50}}, {{160, 30}}, {{32, 30}, {up, 30}, {130, 30}}},
    };
    // The inside is the smaller part around the eye, whichever way round the corners are clicked,
    // so the reversed order must give the same picture.
    for (const auto& c : cases)
        for (const bool reversed : {false, true}) {
            usePen(Shape(1, true));
            std::vector<PixelPoint> vertices = c.vertices;
            if (reversed) std::reverse(vertices.begin(), vertices.end());
            for (const PixelPoint& p : vertices) click(p.x, p.y);
            ASSERT_TRUE(pressReturn());
            for (const PixelPoint& p : c.inside) EXPECT_EQ(covered(p.x, p.y), 100) << p.x << "," << p.y;
            for (const PixelPoint& p : c.outside) EXPECT_EQ(covered(p.x, p.y), 0) << p.x << "," << p.y;
            expectNoSeams();
            DoDocumentOperation(state(), DocumentOperation::Undo);
        }
}
