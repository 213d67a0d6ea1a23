/*
 * Checks that the outline shown at the mouse agrees with the mark that a click then paints. The
 * fixture stands in for the windows and so gets hold of the cursor that the current painter sets.
 * Drawing that cursor into a view that only collects points gives the outline, which the tests
 * compare with the pixels painted afterwards. The outline has to be taken before the press, since
 * the cursor changes or goes away during a stroke.
 */
#include "tvlmain/painter/painterpc.h"
#include "tvlmain/testing/viewof.h"

#include "painting.h"

namespace {

// Keeps the outline that it is to draw, in pixels of the document.
class OutlineView final : public ViewOf {
public:
    using ViewOf::ViewOf;
    void drawLine(Platform::Context&, PixelPoint a, PixelPoint b) override { points = {a, b}; }
    void drawPolylines(Platform::Context&, PixelPoint at,
                       const std::vector<std::vector<PixelPoint>>& lines) override {
        // The lines are relative to the given place, so it is added to get pixels of the document.
        for (const auto& line : lines)
            for (const PixelPoint& p : line) points.push_back({at.x + p.x, at.y + p.y});
    }
    std::vector<PixelPoint> points;
};

// Installs itself when the fixture is built, before a test makes a painter current, and keeps
// whichever cursor is set last. An empty handle means that no outline is shown.
class Windows final : public DocumentWindows {
public:
    Windows() { install(); }
    Zuv::Handle<PseudoCursor> pseudoCursor() override { return cursor; }
    void setPseudoCursor(const Zuv::Handle<PseudoCursor>& next) override { cursor = next; }
    Zuv::Handle<PseudoCursor> cursor;
};

class PainterOutlines : public Painting {
protected:
    std::vector<PixelPoint> outlineAt(PixelPoint mouse) {
        // A new view each time, so that points of earlier outlines do not mix in. The tiny bitmap
        // serves only as the context that draw asks for.
        OutlineView drawn(document);
        Platform::BitmapContext context(1, 1, Platform::PixelForm::Rgbx);
        windows.cursor->draw(context, mouse, drawn);
        return drawn.points;
    }
    Windows windows;
};

}  // namespace

// Thin marks, so that each end of the outline is an end of the mark.
TEST_F(PainterOutlines, LinesAreAnnouncedAsTheyWillBePainted) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel, CameraKind::CubeMap}) {
        int turned = 0;
        for (const int frame : {PainterSettings::PicturePlane, PainterSettings::FacingViewer,
                                PainterSettings::FirstSurface, PainterSettings::FixedDirection})
            for (const PixelPoint at : {PixelPoint{50, 40}, {140, 50}, {100, 105}}) {
                SCOPED_TRACE(testing::Message() << int(kind) << " " << frame << " " << at.x);
                document.reset();
                document.paintingState.dropDocumentBuffers();
                MakeRoom(document, {.kind = kind, .width = 200, .height = 150});
                PainterSettings settings = still();
                settings.markFrame = frame;
                settings.start = settings.end = 4;
                // 15 % of 200 is 30 pixels. A cube map is six faces of 150 wide, so 3 % of 900
                // gives 27, nearly the same.
                settings.lengthDocPercent = kind == CameraKind::CubeMap ? 3 : 15;
                settings.angle = 20;
                settings.hook = 30;
                settings.depthScale = 1.5;
                SetCurrentApplicator(Painter::create(settings));
                const auto ends = outlineAt(at);
                ASSERT_EQ(ends.size(), 2u);
                // At 20 degrees a line in the picture plane is wider than high. An outline higher
                // than wide was turned by its surface, and each kind of camera must show at least
                // one, or the frames would go untested.
                turned += std::abs(ends[1].y - ends[0].y) > std::abs(ends[1].x - ends[0].x);
                press({at.x, at.y});
                finish();
                const int length = int(std::hypot(ends[1].x - ends[0].x, ends[1].y - ends[0].y));
                // A quarter of this length is over 6 pixels. The mark is at most 4 * 1.5 = 6 wide
                // and so reaches 3 past its ends, which leaves the points beyond them blank.
                EXPECT_GE(length, 26);
                for (int i = 0; i < 2; ++i) {
                    EXPECT_GT(darkness(ends[i]), 127);
                    const PixelPoint beyond{ends[i].x + (ends[i].x - ends[1 - i].x) / 4,
                                            ends[i].y + (ends[i].y - ends[1 - i].y) / 4};
                    EXPECT_EQ(darkness(beyond), 0);
                }
            }
        EXPECT_GT(turned, 0);
    }
}

// The size is the diagonal: 40 x 30 has 50, so size 100 doubles it to 80 x 60. With 50 % of a
// document 400 wide the diagonal is 200, hence 160 x 120. A quarter turn swaps width and height.
TEST_F(PainterOutlines, ImagesAreAnnouncedAsTheyWillBePainted) {
    document.createNew(BlankParams(400, 300));
    struct Case {
        double docPercent, multiScale;
        int degrees, width, height;
    } const cases[] = {
        {0, 1, 0, 80, 60},    {0, 0.5, 0, 40, 30},  {0, 1, 90, 60, 80},
        {50, 1, 0, 160, 120}, {50, 0.5, 0, 80, 60},
    };
    for (const Case& c : cases) {
        MultiMarkSettings mark = imageMark(40, 30, 100);
        mark.docPercent = c.docPercent;
        mark.angle = Zuv::Angle::fromDegrees(c.degrees);
        PainterSettings settings = images({mark, imageMark(10, 10, 10)});
        settings.multiScale = c.multiScale;
        SetCurrentApplicator(Painter::create(settings));
        Zuv::IntExtent outline;
        for (const PixelPoint& p : outlineAt({200, 150})) outline.include(p);
        EXPECT_EQ(outline.max.x - outline.min.x, c.width);
        EXPECT_EQ(outline.max.y - outline.min.y, c.height);

        // Held on to because the press already moves on to the second image and its cursor.
        const auto announced = windows.cursor;
        press({200, 150});
        EXPECT_NE(windows.cursor, announced);  // the next image
        finish();
        const Zuv::IntExtent extent = painted();
        // The left and the bottom side together show a mark that is shifted as well as one of the
        // wrong size.
        EXPECT_NEAR(extent.min.x, outline.min.x, 1);
        EXPECT_NEAR(extent.max.y, outline.max.y, 1);
        wipe();
    }
}

TEST_F(PainterOutlines, HideDuringAStrokeAndOutsideThePicture) {
    document.createNew(BlankParams(100, 100));
    SetCurrentApplicator(Painter::create(still()));
    // Column 100 is the first one outside a picture 100 wide.
    EXPECT_TRUE(outlineAt({100, 50}).empty());
    press({50, 50});
    EXPECT_FALSE(windows.cursor);
    finish();
    EXPECT_EQ(outlineAt({50, 50}).size(), 2u);
}
