/*
 * Reads the status bar of a document window as text and the picture's window as pixels from the
 * screen, to check what a user sees of the document. Moves, zooms, strokes and commands go in, and
 * field() returns what the status bar then says. The later tests put a PseudoCursor over the view
 * and look at its lines on the screen, or compare the screen before and after a full redraw. Such
 * a cursor is global, so it is taken away again before the view goes.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/toolbox.h"
#include "toolkit/progress.h"
#include "tvlmain/compositing/currentlayer.h"
#include "zuvvumo/channel.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class ShownDocument : public testing::Test, protected ::Testing::Session {
protected:
    ShownDocument() { settle(); }
    ~ShownDocument() override {
        // The cursor may be a class of this test and draws into the view, so it goes before the
        // view and the session.
        SetPseudoCursor(nullptr);
        view = nullptr;
        document = nullptr;
        endSession();
    }
    Point at(double x, double y) const { return ::Testing::onWorkspace(*view, x, y); }
    // Takes the view as an argument because some tests compare two windows of the same document.
    // The controls are found by signature and number, so the numbers below must match those of the
    // status bar.
    static std::wstring field(const VumoView& of, int id) {
        return Control(of.window().findControl({"TSVL"_code, id})).text();
    }
    std::wstring field(int id) const { return field(*view, id); }
    void command(Code id) {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = id}), view->window());
    }

    static constexpr int Position = 3, Channel = 4, Zoom = 6, Material = 9;
    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom();
    Zuv::Handle<VumoView> view = document->views()[0];
};

TEST_F(ShownDocument, SaysWhereTheMouseIs) {
    view->setZoom({1, 1}, nullptr, false, true);  // leaves room around it
    moveTo(at(300, 400));
    EXPECT_TRUE(field(Position).starts_with(L"300/400 "));
    EXPECT_TRUE(field(Position).ends_with(L" mm"));
    const Zuv::Point<2> corner{100, 100};
    view->setZoom({3, 1}, &corner, false, true);  // the picture moves under the mouse
    // Asks the view which pixel lies under the resting mouse. No move has been sent since the
    // zoom, so the field must have followed the zoom by itself.
    const PixelPoint under = view->pixelAt(View::convert(mouseLocation(), {}, view->contentView()));
    EXPECT_TRUE(field(Position).starts_with(std::to_wstring(under.x) + L'/' + std::to_wstring(under.y)));
    view->setZoom({1, 1}, nullptr, false, true);
    // Switches the field to coordinates in space, whose last number is the height, and pDep below
    // switches it back.
    command("pXyz"_code);
    moveTo(at(320, 400));
    EXPECT_TRUE(field(Position).ends_with(L"/0.000 mm")) << "a point of the floor";
    command("pDep"_code);

    // A pixel shows a material only with both its number and its cover in the layer, so the two
    // planes are written separately.
    const std::uint16_t oak = document->createMaterial(L"Oak", {120, 90, 60}, false, false);
    TileHandle plane, mask;
    *document->layerMaterialPixel(300, 400, plane) = oak;
    *document->layerMaterialAlphaPixel(300, 400, mask) = 255;
    moveTo(at(300, 400));
    EXPECT_EQ(field(Material), L"Oak");
    moveTo(at(-20, 400));
    // Both texts must be empty, so joining them allows a single comparison.
    EXPECT_EQ(field(Position) + field(Material), L"");

    const auto second = document->openView();
    command("sImg"_code);  // for all windows
    EXPECT_NE(field(Material).find(L"640"), std::wstring::npos);
    EXPECT_EQ(field(*second, Material), field(Material));
    // The choice holds for all windows and not just for this view, so it is put back.
    command("sMat"_code);
}

TEST_F(ShownDocument, SaysWhatItShowsAndHowLarge) {
    const struct {
        ZoomRatio zoom;
        const wchar_t* text;
    } cases[] = {{{3, 1}, L"3:1"}, {{1, 4}, L"1:4"}, {{3, 2}, L"1.50:1"}, {{2, 3}, L"1:1.50"}};
    for (const auto& c : cases) {
        view->setZoom(c.zoom, nullptr, false, true);
        EXPECT_EQ(field(Zoom), c.text);
    }
    EXPECT_EQ(field(Channel), L"Colour");
    command("oDEP"_code);
    EXPECT_EQ(field(Channel), L"Base depth");
}

TEST_F(ShownDocument, OpensMenusOnThePictureAndItsStatusBar) {
    view->setZoom({1, 1}, nullptr, false, true);
    const auto choose = [](Point where, int button, const wchar_t* item) {
        bool chosen = false;
        // Prepared before the click, because the menu opens during it. If the item can't be
        // chosen, Escape closes the menu so that it doesn't stay open for the rest of the test.
        whenAsked([&] {
            chosen = chooseFromOpenMenu(item);
            if (!chosen) key(KeyChar::Escape);
        });
        click(where, 1, 0, button);
        return chosen;
    };
    const auto inStatusBar = [&](int id) { return middleOf(view->window().findControl({"TSVL"_code, id})); };
    EXPECT_TRUE(choose(at(300, 200), 2, L"Zoom In"));
    // One step up from 1:1, which proves that the item was carried out and not only found.
    EXPECT_EQ(view->zoom(), (ZoomRatio{2, 1}));
    EXPECT_FALSE(choose(at(300, 200), 2, L"Delete Cutout")) << "there is none";
    EXPECT_TRUE(choose(inStatusBar(Channel), 1, L"Depth"));
    EXPECT_EQ(view->displayMode(), CompositeDepth);
    EXPECT_TRUE(choose(inStatusBar(Material), 1, L"Picture Size"));
    EXPECT_NE(field(Material), L"");
    command("sMat"_code);
}

TEST_F(ShownDocument, SaysWhenAStrokeGoesIntoAHiddenLayer) {
    view->setZoom({1, 1}, nullptr, false, true);
    document->layers[0].name = L"Sky";
    document->layers[0].visible = false;
    drag(at(100, 100), at(150, 100));
    const auto warns = [&] { return field(Position).find(L"“Sky” is hidden") != std::wstring::npos; };
    EXPECT_TRUE(warns()) << "still";
    // Showing the layer ends the warning at once, without a move of the mouse. Hiding it again
    // brings none until the next stroke, hence the second drag.
    SetCurrentLayerVisible(*document, true);
    EXPECT_FALSE(warns());
    SetCurrentLayerVisible(*document, false);
    drag(at(100, 100), at(150, 100));
    EXPECT_TRUE(warns());
    // Sky is still hidden, but the warning is about the layer that strokes go into, and a new one
    // ends it.
    AppendNewLayer(*document);
    EXPECT_FALSE(warns());
    moveTo(at(300, 400));
    EXPECT_TRUE(field(Position).starts_with(L"300/400 "));
}

TEST_F(ShownDocument, TakesBackWhatLongWorkHasToldAtItsEnd) {
    {
        // Its lifetime is the length of the work. The message has to outlast the hiding of the
        // progress window and go only with the closing brace.
        const ProgressLevel work(10074);
        Views().showStatusMessage(L"Fill");
        HideProgressWindow();  // the work's first part is over
        EXPECT_EQ(field(Position), L"Fill");
    }
    EXPECT_EQ(field(Position), L"");
}

TEST_F(ShownDocument, ShowsAMessageInTheFrontWindowAlone) {
    Views().showStatusMessage(L"Click the first point");
    moveTo(at(300, 400));
    EXPECT_EQ(field(Position), L"Click the first point");
    // The new window comes to the front. The next message goes there, and the older one disappears
    // from the window that is now behind.
    const auto second = document->openView();
    Views().showStatusMessage(L"And the next");
    EXPECT_EQ(field(Position), L"");
    EXPECT_EQ(field(*second, Position), L"And the next");
    // An empty text takes the message away.
    Views().showStatusMessage({});
    EXPECT_EQ(field(*second, Position), L"");
}

TEST_F(ShownDocument, RedrawsOnlyWhatShowsAChange) {
    // Shows the base colour alone, so a change in a layer's plane can't be seen here and should
    // cause no drawing.
    view->setDisplayMode(BaseColour);
    view->invalidateAll();
    settle();
    // True while the screen still has the old light pixel. The planes are changed without drawing,
    // so it tells whether a redraw took place.
    const auto shown = [&] { return Workspace::colourAt(at(20, 20)).red() > 0.5; };
    // Writes five pixels in a row, from x = 18 to 22, through a pointer into the tile. They must
    // therefore all lie in the same tile. Asking for the pixel to write also marks the plane as
    // changed.
    const auto blacken = [&](TileBitmap& plane) {
        TileHandle tile;
        auto* pixel = static_cast<RgbaPixel*>(plane.pixelForWrite(20, 20, tile));
        for (int i = -2; i < 3; ++i) pixel[i] = {0, 0, 0, 255};
    };
    // Uses up what was marked as changed before, so that only the steps below count.
    document->updateViews(nullptr, false, false);
    blacken(*document->baseColour);
    document->layers[0].colour->clearChanged();
    TileHandle tile;
    document->layerColourPixel(20, 20, tile);  // the layers' planes aren't what it shows
    tile = nullptr;
    // Now the base colour is black at the spot but not marked, while the layer's colour is marked.
    // A view that goes by the planes it shows leaves the screen as it is.
    document->baseColour->clearChanged();
    document->updateViews(nullptr, false, false);
    settle();
    EXPECT_TRUE(shown());
    blacken(*document->baseColour);
    // The view named here is left out of the update, so its screen stays light although the base
    // colour is marked as changed.
    document->updateViews(view.get(), false, false);  // has drawn it itself
    settle();
    EXPECT_TRUE(shown());
    // Marks the plane once more, so that the last update has something to draw whatever the one
    // before did with the mark.
    blacken(*document->baseColour);
    document->updateViews(nullptr, false, false);
    settle();
    EXPECT_FALSE(shown());
}

TEST_F(ShownDocument, SmallPicturesAreMadeAnewOnlyAfterTheirLayerWasPaintedOn) {
    DocumentLayer& layer = document->layers[0];
    // A hidden layer adds nothing to the picture, yet its small image has to follow its paint in
    // the same way.
    for (const bool visible : {true, false}) {
        layer.visible = visible;
        TileHandle tile;
        document->layerColourPixel(20, 20, tile);
        document->updateViews(nullptr, false, false);
        // The mark must survive the update and wait until the small image is made. After that an
        // update with no new paint must not set it again.
        EXPECT_TRUE(layer.changed);
        LayerThumbnailImage(layer, *document);
        document->updateViews(nullptr, false, false);
        EXPECT_FALSE(layer.changed) << visible;
    }
}

// A box on the floor.
class Box final : public PseudoCursor {
public:
    // The bits of the number choose the side: 1 for x, 2 for y, 4 for z. Corner 3 is thus (-800,
    // -1000, 0) and corner 6 is (-1600, -1000, 700). Two corners whose numbers differ in a single
    // bit share an edge.
    static std::array<Zuv::Point<3>, 8> corners() {
        std::array<Zuv::Point<3>, 8> all;
        for (unsigned i = 0; i < 8; ++i)
            all[i] = {i & 1 ? -800.0 : -1600.0, i & 2 ? -1000.0 : -1800.0, i & 4 ? 700.0 : 0.0};
        return all;
    }
    void draw(Context& context, PixelPoint, VumoViewBase& view) override {
        view.drawBox3d(context, corners());
    }
};

TEST_F(ShownDocument, DashesTheHiddenEdgesOfABox) {
    moveTo(at(20, 20));
    SetPseudoCursor(Zuv::MakeHandle<Box>());
    settle();
    // How much of the line between two corners is drawn.
    const auto drawn = [&](unsigned from, unsigned to) {
        // From a corner in space to its pixel in the picture, then into the view and on to the
        // workspace, where colours are read.
        const auto place = [&](unsigned corner) {
            const Zuv::Point<3> pixel = document->projection()->worldToPixel(Box::corners()[corner]);
            return View::convert(view->pixelToView({pixel.x, pixel.y}), view->contentView(), {});
        };
        const Point a = place(from), b = place(to);
        constexpr int samples = 60;
        int dark = 0;
        // Leaves out both ends, where other edges meet. That makes 59 samples divided by 60, so a
        // line without gaps gives 0.983 and never 1.
        for (int i = 1; i < samples; ++i) {
            const double t = double(i) / samples;
            double least = 1;
            // Takes the darkest of three neighbours, as a thin line may lie one pixel beside the
            // computed place. The step is up and down, and for an upright line sideways as well,
            // since otherwise it would stay on the line.
            for (const double off : {-1.0, 0.0, 1.0})  // across lines that aren't upright
                least = std::min(least, Workspace::colourAt({a.x + t * (b.x - a.x) + off * (a.x == b.x),
                                                             a.y + t * (b.y - a.y) + off})
                                            .red());
            dark += least < 0.8;
        }
        return double(dark) / samples;
    };
    // More than 0.95 means at least 58 of the 59 samples, so these edges are drawn through.
    EXPECT_GT(drawn(0, 1), 0.95);
    EXPECT_GT(drawn(6, 7), 0.95);
    EXPECT_LT(drawn(2, 3), 0.85);
    EXPECT_LT(drawn(3, 1), 0.85);
    // The lower limit tells a dashed edge from one that is missing: more than 18 samples must be
    // dark, but fewer than 51.
    EXPECT_GT(drawn(2, 3), 0.3);

    SetPseudoCursor(nullptr);
    settle();
    EXPECT_EQ(drawn(0, 1), 0);
}

// Lines and marks of all kinds around the mouse.
class Outlines final : public PseudoCursor {
public:
    bool marksAll = false;  // for redrawing, not only what the lines touch
    void draw(Context& context, PixelPoint mouse, VumoViewBase& view) override {
        // Covers the whole content, so that all of it counts as touched and is drawn again, not
        // just the squares under the lines.
        if (marksAll) view.drawPicture(context, view.contentBounds(), [] { return Image(); });
        // Four curves in a chain, measured from the mouse: one starting point and three more for
        // each curve, where the end of one is the start of the next. The last point equals the
        // first, which closes the circle of radius 90.
        const PixelPoint circle[] = {{90, 0},   {90, 50},  {50, 90},   {0, 90},    {-50, 90},
                                     {-90, 50}, {-90, 0},  {-90, -50}, {-50, -90}, {0, -90},
                                     {50, -90}, {90, -50}, {90, 0}};
        view.drawBezierChain(context, mouse, circle);
        view.drawLine(context, mouse, {200, 10});
        view.drawDashedLine(context, {20, 180}, mouse);
        view.drawSquareMarker(context, mouse);
        view.drawDiamondMarker(context, {mouse.x + 40, mouse.y});
    }
};

TEST_F(ShownDocument, ShowsTheOutlineOfAMarkOnlyUnderTheMouse) {
    ChooseTool(ToolMode::Brush);
    moveTo(at(300, 400));
    EXPECT_TRUE(Views().showsPseudoCursor(*view));
    const Bounds title = view->window().bounds(WindowPart::TitleBar);
    // On the title bar the mouse is over the window but not over the picture. Choosing another
    // tool there must not bring the outline up.
    moveTo({title.left + 60.0, title.top + 8.0});
    for (const ToolMode tool : {ToolMode::Painter, ToolMode::Brush}) {
        ChooseTool(tool);
        EXPECT_FALSE(Views().showsPseudoCursor(*view));
    }
    moveTo(at(300, 400));
    EXPECT_TRUE(Views().showsPseudoCursor(*view));
}

// Only squares that lines touch are drawn again. Nothing of the lines may lie beside these.
TEST_F(ShownDocument, LeavesNoTraceOfOutlinesThatMove) {
    // A cube map is drawn in another way than a plain picture, so the same moves are made over
    // both.
    const auto panorama = ::Testing::openRoom({.kind = CameraKind::CubeMap, .height = 256});
    for (const Zuv::Handle<VumoView>& shown : {view, panorama->views()[0]})
        for (const ZoomRatio zoom : {ZoomRatio{1, 1}, {3, 1}, {2, 3}}) {
            SCOPED_TRACE(testing::Message()
                         << shown->document().isCubeMap() << ' ' << zoom.num << ':' << zoom.den);
            shown->window().select();
            shown->setZoom(zoom, nullptr, false, true);
            const auto outlines = Zuv::MakeHandle<Outlines>();
            const Point middle = middleOf(shown->contentView());
            moveTo(middle);
            SetPseudoCursor(outlines);
            // Short steps, so that the old and the new outline overlap. The last one ends 77 to
            // the right of the middle and 55 above it.
            for (int step = 0; step < 12; ++step) moveTo({middle.x + 7 * step, middle.y - 5 * step});
            settle();
            const auto before = screen().pixels(PixelForm::Rgb);
            // The mouse stays where it is, so the full redraw has to give the very same screen. A
            // byte that differs belongs to a line that an earlier step left behind or failed to
            // draw.
            outlines->marksAll = true;
            shown->redrawOverlay();
            settle();
            const auto after = screen().pixels(PixelForm::Rgb);
            ASSERT_EQ(before.size(), after.size());
            int different = 0;
            for (std::size_t i = 0; i < before.size(); ++i) different += before[i] != after[i];
            EXPECT_EQ(different, 0);
            SetPseudoCursor(nullptr);
        }
}

}  // namespace
