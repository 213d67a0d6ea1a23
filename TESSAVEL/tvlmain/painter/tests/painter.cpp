/*
 * Paints with the painter into small documents and measures the darkness that results. The helpers
 * of the Painting fixture prepare settings, put marks down and find the extent of what was
 * painted. Most tests go through a list of cases and wipe the picture in between, because the
 * measurements take in whatever is on it. Some tests at the end look at the limits of the settings
 * and at the thumbs instead of at strokes alone.
 */
#include "tvlmain/painter/painter.h"

#include "painting.h"
#include "platform/input.h"
#include "tvlmain/painter/markgeometry.h"
#include "zuvvumo/cubemap.h"

namespace {

// Each side is compared by itself, so a failure shows which end of a mark is wrong.
void expectExtent(const Zuv::IntExtent& extent, const Zuv::IntExtent& wanted, int tolerance) {
    EXPECT_NEAR(extent.min.x, wanted.min.x, tolerance);
    EXPECT_NEAR(extent.min.y, wanted.min.y, tolerance);
    EXPECT_NEAR(extent.max.x, wanted.max.x, tolerance);
    EXPECT_NEAR(extent.max.y, wanted.max.y, tolerance);
}

// Refuses the right half of a picture, and counts how often it was told to begin.
class LeftHalf final : public MattingTool {
public:
    void beginStroke(int, int, VumoDocument&) override { ++begun; }
    void processRow(StageRow& row, int first, int end) override {
        // Columns count from the left of the document, so the offset of the row is added. In a
        // document 200 wide, 100 is the first column refused.
        for (int i = first; i < end; ++i)
            if (row.x + i >= row.document->width() / 2) row.coverage[i] = 0;
    }
    bool nextSpan(int&, int&, int, unsigned, VumoDocument&) override { return false; }
    bool growSpan(int&, int&, int, VumoDocument&) override { return false; }

    int begun = 0;
};

}  // namespace

TEST_F(Painting, LinesTaperFromStartToEndThroughTheirHook) {
    struct Case {
        const char* what;
        void (*change)(PainterSettings&);
        Zuv::IntExtent extent;  // of a line from 20 wide to 10 wide, 50 long, at (100, 100)
    } const cases[] = {
        {"plain", [](PainterSettings&) {}, {{65, 90}, {130, 110}}},
        {"hook at the start", [](PainterSettings& s) { s.hook = 0; }, {{90, 90}, {155, 110}}},
        {"hook at the end", [](PainterSettings& s) { s.hook = 100; }, {{40, 90}, {105, 110}}},
        {"down", [](PainterSettings& s) { s.angle = 90; }, {{90, 65}, {110, 130}}},
        {"widths by length",
         [](PainterSettings& s) { s.relative = true, s.start = 80, s.end = 40; },
         {{55, 80}, {135, 120}}},
        {"length by document", [](PainterSettings& s) { s.lengthDocPercent = 50; }, {{40, 90}, {155, 110}}},
        {"bars across",
         [](PainterSettings& s) { s.shape = PainterSettings::RectangularPen; },
         {{74, 90}, {126, 110}}},
    };
    document.createNew(BlankParams(200, 200));
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        PainterSettings settings = still();
        c.change(settings);
        paintAt(settings, {100, 100});
        expectExtent(painted(), c.extent, 1);
        // Otherwise the extent of the next case would include this mark.
        wipe();
    }
}

// The factor goes from 1 at depth 0 to the depthScale of 3 at NoDepth. The plain mark is 65 long
// with its ends and 20 high, so a depth halfway would make it 130 by 40.
TEST_F(Painting, MarksGrowWithTheDistance) {
    MakeRoom(document, {});
    PainterSettings settings = still();
    settings.depthScale = 3;
    for (const int y : {460, 200}) {
        // Read before the mark is painted, so that the expectation rests on the bare room.
        const double factor = 1 + 2.0 * document.compositeDepthAt(320, y) / NoDepth;
        wipe();
        // The room is made afresh, so the second mark does not meet the first one.
        MakeRoom(document, {});
        paintAt(settings, {320, y});
        const Zuv::IntExtent extent = painted();
        EXPECT_NEAR(extent.max.x - extent.min.x, 65 * factor, 2);
        EXPECT_NEAR(extent.max.y - extent.min.y, 20 * factor, 2);
    }
}

// With depth 0 everywhere the surface is equally near at each pixel, so a fixed direction must
// give the same angle wherever it is asked for. The points lie on a slanting row from (10, 25) to
// (80, 60), which varies both coordinates.
TEST_F(Painting, MarksTurnAlikeAllOverTheNearestSurface) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel}) {
        document.reset();
        document.paintingState.dropDocumentBuffers();
        MakeRoom(document, {.kind = kind, .width = 100, .height = 100});
        TileBitmapAccess<std::uint32_t> depths(document.baseDepth);
        // The depths are overwritten before prepareForEditing, which follows once the layers are
        // gone too.
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) depths.write(x, y, 0);
        document.layers.clear();
        document.prepareForEditing();
        const MarkFrame frame{PainterSettings::FixedDirection, {1, 0, 0}};
        for (int at = 10; at < 90; at += 10)
            EXPECT_NEAR(frame.turned(document, {at, 20 + at / 2}, {}).degrees(), 81.6, 0.1) << at;
    }
}

// A straight line of this width would be 12 high, so more than 16 shows that it bends. Each column
// between its ends must hold a dark pixel, or the line has a gap.
TEST_F(Painting, WobblingLinesBendButStayWhole) {
    document.createNew(BlankParams(200, 200));
    for (const int shape : {PainterSettings::RoundPen, PainterSettings::RectangularPen}) {
        PainterSettings settings = still();
        settings.shape = shape;
        settings.wobble = 60;
        settings.length = 100;
        settings.start = settings.end = 12;
        paintAt(settings, {100, 100});
        const Zuv::IntExtent extent = painted();
        EXPECT_GT(extent.max.y - extent.min.y, 16);
        for (int x = extent.min.x; x <= extent.max.x; ++x) {
            int dark = 0;
            for (int y = 0; y < 200; ++y) dark += darkness(x, y) > 127;
            EXPECT_GT(dark, 0) << "column " << x;
        }
        wipe();
    }
}

TEST_F(Painting, TheThinnestLinesShowEverywhere) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap}) {
        document.reset();
        document.paintingState.dropDocumentBuffers();
        MakeRoom(document, {.kind = kind, .width = 100, .height = 100});
        for (const int shape : {PainterSettings::RoundPen, PainterSettings::RectangularPen})
            for (const PixelPoint at : {PixelPoint{50, 50}, {70, 85}}) {
                PainterSettings settings = still();
                settings.shape = shape;
                settings.start = settings.end = 1;
                settings.length = 10;
                paintAt(settings, {at.x, at.y});
                for (int x = at.x - 4; x <= at.x + 4; ++x) {
                    int darkest = 0;
                    for (int y = at.y - 3; y <= at.y + 3; ++y) darkest = std::max(darkest, darkness(x, y));
                    EXPECT_GT(darkest, 127) << int(kind) << " " << shape << " " << x;
                }
            }
    }
}

// The line runs from 50 to 150 and is 30 wide. Columns 70 to 129 stay at least 20 pixels away from
// its ends, beyond their softness of 15, so each row must be as dark there as in column 100.
TEST_F(Painting, SoftLinesAreEvenAlongTheirLength) {
    document.createNew(BlankParams(200, 200));
    for (const int shape : {PainterSettings::RoundPen, PainterSettings::RectangularPen}) {
        PainterSettings settings = still();
        settings.shape = shape;
        settings.softness = 100;
        settings.length = 100;
        settings.start = settings.end = 30;
        paintAt(settings, {100, 100});
        for (const int side : {-10, -5, 0, 5, 10})
            for (int x = 70; x < 130; ++x)
                EXPECT_NEAR(darkness(x, 100 + side), darkness(100, 100 + side), 3) << x << " " << side;
        // Row 88 is 12 pixels from the middle and row 95 only 5, so this shows that the line is
        // soft at all.
        EXPECT_LT(darkness(100, 88), darkness(100, 95));
        wipe();
    }
}

// A mark consists of overlapping dabs, yet at pressure 0.5 it must come out as 128 and no darker.
// A second mark covers half of what is left: 0.75 * 255 is about 191. Lines and images have to
// agree in this.
TEST_F(Painting, OpacityHoldsForAWholeMarkAndMarksCoverEachOther) {
    document.createNew(BlankParams(200, 200));
    PainterSettings line = still(), image = images({imageMark(20, 20, 40)});
    for (PainterSettings* settings : {&line, &image}) {
        settings->useDynamics = settings->opacity = true;
        paint(Painter::create(*settings), {{100, 100, 0.5f}});
        EXPECT_NEAR(darkness(100, 100), 128, 2);
        wipe();
        paint(Painter::create(*settings), {{100, 100, 0.5f}, {100, 100, 0.5f}});
        EXPECT_NEAR(darkness(100, 100), 191, 2);
        wipe();
    }
}

// The fade is measured along the way from the first point. At 100 of 400 pixels a quarter of 255
// is gone, 63 in whole numbers, which leaves 192. The last point is 500 away and must stay at the
// end of the fade instead of running past it. A negative fade goes the other way and begins with
// nothing.
TEST_F(Painting, StrokesFadeWithTheWayOfTheMouse) {
    document.createNew(BlankParams(600, 60));
    PainterSettings settings = still();
    settings.useDynamics = true;
    settings.fadeType = 2;
    // Short marks stay clear of their neighbours 100 pixels away.
    settings.length = 10;
    for (const bool in : {false, true}) {
        settings.fade = in ? -400 : 400;
        paint(Painter::create(settings), {{50, 30}, {150, 30}, {250, 30}, {350, 30}, {550, 30}});
        for (const int way : {0, 100, 200, 300, 500}) {
            const int faded = std::min(way, 400) * 255 / 400;
            EXPECT_NEAR(darkness(50 + way, 30), in ? faded : 255 - faded, 2) << way;
        }
        wipe();
    }
}

// A mark can stray 52 pixels each way, and its own reach of 35 to the left, 30 to the right and 10
// up and down comes on top. The tolerance is wide because random places need not come near the
// limits. The press records its own point and also paints a mark, so with 100 drags there are 102
// points.
TEST_F(Painting, MarksStrayWithinTheirSpread) {
    document.createNew(BlankParams(400, 400));
    PainterSettings settings;  // 80 % of 65 pixels
    SetCurrentApplicator(Painter::create(settings));
    press({200, 200});
    for (int i = 0; i < 100; ++i) drag({200, 200});
    finish();
    expectExtent(painted(), {{200 - 52 - 35, 200 - 52 - 10}, {200 + 52 + 30, 200 + 52 + 10}}, 15);
    EXPECT_EQ(document.paintingState.strokePoints().size(), 102u);  // the press and all that painted
}

// The command key lifts the brush. The one point left is that of the press itself.
TEST_F(Painting, NothingIsPaintedOrRecordedWhileTheBrushIsLifted) {
    document.createNew(BlankParams(100, 100));
    paint(Painter::create(still()), {{50, 50, 1, Platform::CommandKey}});
    EXPECT_EQ(totalDarkness(), 0);
    EXPECT_EQ(document.paintingState.strokePoints().size(), 1u);
}

// The matte refuses columns from 100 on. Unhindered, the mark at 80 would run from 40 to 120 and
// reach 127 with its half width of 7. Here its last dab has its centre at 99 and still reaches
// 106, unless strict cuts the dab itself off at 99. At 120 the mark starts on refused ground and
// leaves nothing. With reset the matte is told to begin once for the stroke and once more for the
// mark.
TEST_F(Painting, MattesEndLinesAndWhenStrictCutThem) {
    document.createNew(BlankParams(200, 200));
    struct Case {
        bool reset, strict;
        int x, right, begun;  // where the mark is put, how far it reaches
    } const cases[] = {
        {true, false, 80, 106, 2},
        {true, true, 80, 99, 2},
        {false, false, 80, 106, 1},
        {false, false, 120, 0, 1},
    };
    for (const Case& c : cases) {
        // A new matte for each case, so that its count starts at 0.
        const auto matte = Zuv::MakeHandle<LeftHalf>();
        SetCurrentMattingTool(matte);
        PainterSettings settings = still();
        settings.reset = c.reset;
        settings.strict = c.strict;
        settings.length = 80;
        settings.start = settings.end = 14;
        paintAt(settings, {c.x, 100});
        EXPECT_EQ(matte->begun, c.begun);
        if (c.right == 0)
            EXPECT_EQ(totalDarkness(), 0);
        else
            EXPECT_NEAR(painted().max.x, c.right, 1) << c.strict;
        wipe();
    }
}

// The empty entry takes no turn: the second point gets the high image and the third the wide one
// again. 15 pixels to the right of the middle lies inside an image 40 wide but outside one 4 wide,
// and the same holds downwards for the high one.
TEST_F(Painting, ImagesAreLaidInTurnAndMissingOnesLeftOut) {
    document.createNew(BlankParams(400, 100));
    const MultiMarkSettings wide = imageMark(40, 4, 40), high = imageMark(4, 40, 40);
    paint(Painter::create(images({wide, MultiMarkSettings(), high})), {{50, 50}, {150, 50}, {250, 50}});
    for (const auto& [x, isWide] : {std::pair{50, true}, {150, false}, {250, true}}) {
        EXPECT_EQ(darkness(x + 15, 50) > 127, isWide) << x;
        EXPECT_EQ(darkness(x, 65) > 127, !isWide) << x;
    }
    wipe();
    paintAt(images({MultiMarkSettings()}), {100, 50});  // as good as a round pen
    expectExtent(painted(), {{65, 40}, {130, 60}}, 1);
}

// The six faces lie side by side, each 100 square, and the marks are put within a few pixels of
// their edges. Pixels that stand for the same place on the cube must then be equally dark.
TEST_F(Painting, MarksCrossACubesEdgesWithoutASeam) {
    MakeRoom(document, {.kind = CameraKind::CubeMap, .height = 100});
    const int s = 100;
    for (const int shape :
         {PainterSettings::RoundPen, PainterSettings::RectangularPen, PainterSettings::Images})
        for (const PixelPoint at : {PixelPoint{s - 3, 50}, {s + 50, 4}, {5 * s - 4, s - 5}}) {
            PainterSettings settings = images({imageMark(30, 20, 40)});
            settings.shape = shape;
            settings.angle = 30;
            paintAt(settings, {at.x, at.y});
        }
    // Magnified images have soft edges, which may just reach another face.
    for (int x = 0; x < 20; ++x) paintAt(images({imageMark(3, 2, 20)}), {3 * s - 20 + x, 4 * x + 10});
    int crossing = 0;
    for (int x = 0; x < 6 * s; ++x)
        for (int y = 0; y < s; ++y) {
            const PixelPoint other = CanonicalCubePixel(s, {x, y});
            // A pixel that is its own canonical one has nothing to be compared with.
            if (other == PixelPoint{x, y}) continue;
            EXPECT_EQ(darkness(x, y), darkness(other)) << x << ", " << y;
            crossing += darkness(x, y) > 0;
        }
    // Blank edges would agree as well, so enough of the compared pixels must be dark.
    EXPECT_GT(crossing, 30);
}

// Numbers beyond a limit go to that limit, as the size does to 1000, while infinity and NaN are
// replaced: the endless aspect becomes 1. A direction without length becomes (0, 0, 1).
TEST_F(Painting, SettingsOfAnyFileStayWithinBounds) {
    document.createNew(BlankParams(100, 100));
    const double endless = std::numeric_limits<double>::infinity(), none = std::nan("");
    MultiMarkSettings huge = imageMark(10, 10, 2000000000);
    huge.docPercent = 1e9;
    huge.aspect = endless;
    huge.hookX = none;
    PainterSettings settings = images({huge});
    settings.multiScale = 1e9;
    settings.depthScale = 1e9;
    settings.cellSize = 0;
    settings.reference = {0, 0, 0};
    settings.markFrame = PainterSettings::FixedDirection;
    const PainterSettings limited = settings.withinLimits();
    EXPECT_EQ(limited.multiMarks[0].size, 1000);
    EXPECT_EQ(limited.multiMarks[0].docPercent, 100);
    EXPECT_EQ(limited.multiMarks[0].aspect, 1);
    EXPECT_EQ(limited.multiScale, 1);
    EXPECT_EQ(limited.cellSize, 1);
    EXPECT_EQ(limited.reference, Zuv::Vector<3>(0, 0, 1));
    // Painting gets the settings as they were, not the limited copy. The image must still reach
    // the edge of the picture from its middle.
    paintAt(settings, {50, 50});
    EXPECT_EQ(darkness(99, 50), 255);
}

TEST_F(Painting, ThumbsShowOneMarkInTheMiddle) {
    struct Case {
        int shape, length, angle;
        Zuv::IntExtent extent;
    } const cases[] = {
        {PainterSettings::RoundPen, 20, 0, {{9, 19}, {39, 29}}},    // fits as it is
        {PainterSettings::RoundPen, 200, 90, {{22, 5}, {26, 42}}},  // made smaller
        {PainterSettings::Images, 0, 0, {{7, 7}, {40, 40}}},
    };
    for (const Case& c : cases) {
        PainterSettings settings = images({imageMark(30, 30, 500)});
        settings.shape = c.shape;
        settings.length = c.length;
        settings.angle = c.angle;
        settings.start = settings.end = 10;
        ThumbInfo info;
        const auto thumb = Painter::create(settings)->makeMark(info);
        EXPECT_EQ(info.colourType, ThumbInfo::Grey);
        const auto* grey = dynamic_cast<VectorThumb<std::uint8_t>*>(thumb.get());
        ASSERT_TRUE(grey);
        Zuv::IntExtent extent;
        // The rows are stored from the bottom up, so y is turned over to count from the top.
        for (int y = 0; y < grey->height; ++y)
            for (int x = 0; x < grey->width; ++x)
                if (grey->pixels[std::size_t(grey->height - 1 - y) * grey->width + x] > 127)
                    extent.include({x, y});
        SCOPED_TRACE(c.length);
        expectExtent(extent, c.extent, 1);
    }
}
