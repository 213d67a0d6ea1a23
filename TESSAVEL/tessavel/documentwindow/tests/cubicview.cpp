/*
 * Stands in a room painted as a cube map, turns and zooms the view, and checks that screen and
 * document agree in places, colours, strokes, outlines and the printed page. The faces lie side by
 * side in the document, each Side pixels wide, so 5 * Side + 60 is column 60 of the sixth. A test
 * aims the view with lookAt, converts with viewToPixel and pixelToView, and reaches the screen
 * through onScreen. After a direct change to the document, the view has to be invalidated before
 * the screen can be compared.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>

#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/testing/driver.h"
#include "platform/testing/finescreen.h"
#include "platform/testing/soon.h"
#include "platform/workspace.h"
#include "tessavel/documentwindow/maccubicview.h"
#include "tessavel/documentwindow/pointpick.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvvumo/cubemap.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

constexpr int Side = 256;

// Somebody who stands in the corner of a room.
class Panorama : public testing::Test, protected ::Testing::Session {
protected:
    Panorama() {
        ResetToolPipeline();
        // Leaves a content of 800 by 600 once the scroll bars and the status bar have taken their
        // 15 each.
        view->window().resize(815, 630);
        settle();
    }
    ~Panorama() override {
        // The order matters. The cursor goes first, since a Probe refers to variables of a test
        // that has ended. Then the windows close and the handles are let go, the view before its
        // document, and the session ends last.
        SetPseudoCursor(nullptr);
        document->closeWindows();
        view = nullptr;
        document = nullptr;
        endSession();
    }
    void lookAt(const Zuv::Point<2>& pixel, ZoomRatio zoom = {2, 1}) {
        view->setZoom(zoom, &pixel, false, true);
        // Lets the view draw, so that a test can read the screen right afterwards.
        settle();
    }
    Rect room() const { return view->contentView().bounds(); }
    Point middle() const { return {room().width / 2, room().height / 2}; }
    Point onScreen(Point inView) const { return View::convert(inView, view->contentView(), {}); }
    Zuv::Vector<3> ahead() const {
        Zuv::Angle toEdge;
        return view->viewDirection(toEdge);
    }

    // Must stay above view, which is initialised from the first window of this document.
    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom({CameraKind::CubeMap, 0, Side});
    Zuv::Handle<MacCubicView> view{&dynamic_cast<MacCubicView&>(*document->views()[0])};
};

// Whole numbers are the middles of pixels, so the middle of 256 columns, 0 to 255, is 127.5.
constexpr Zuv::Point<2> FrontMiddle{127.5, 127.5}, FrontRightEdge{255, 100}, UpperCorner{255, 0},
    Down{5 * Side + 60.0, 80};

TEST_F(Panorama, ShowsEachPixelWhereItsPointIs) {
    view->setDisplayMode(BaseDepth);
    // Choosing the channel sets the status field but doesn't by itself promise a new picture, so
    // the view is told to draw everything again.
    view->invalidateAll();
    for (const Zuv::Point<2>& pixel : {FrontMiddle, FrontRightEdge, UpperCorner, Down}) {
        lookAt(pixel);
        SCOPED_TRACE(pixel.x);
        for (const Point p :
             {middle(), Point{5, 5}, Point{room().width - 5, 40}, Point{100, room().height - 5}}) {
            const Zuv::Point<2> there = view->viewToPixel(p), back = view->pixelToView(there);
            EXPECT_NEAR(back.x, p.x, 0.01);
            EXPECT_NEAR(back.y, p.y, 0.01);
            const RgbaPixel expected =
                document->channelPixelAt(BaseDepth, int(there.x + 0.5), int(there.y + 0.5));
            // Adding 0.5 before the cut to int picks the nearest pixel. The screen may differ by 6
            // of 255, as it mixes neighbours.
            if (expected.alpha == 0) continue;  // above the walls
            const Colour shown = Workspace::colourAt(onScreen({std::floor(p.x), std::floor(p.y)}));
            EXPECT_NEAR(shown.red() * 255, expected.red, 6);
        }
        // The point straight behind has no place in the picture in front. pixelToView then gives
        // exactly (-100, -100), which callers can tell from a place inside the view.
        const Zuv::Vector<3> behind = -CubePixelToDirection(Side, pixel);
        const Zuv::Point<3> opposite = DirectionToCubePixel(Side, Zuv::Point<3>{} + behind);
        EXPECT_EQ(view->pixelToView({opposite.x, opposite.y}), (Zuv::Point<2>{-100, -100}));
    }
}

TEST_F(Panorama, SamplesThePixelsOfItsBackToo) {
    const PixelPoint spot{3 * Side + 100, 100};
    {
        TileHandle holder;
        *document->layerColourPixel(spot.x, spot.y, holder) = {200, 30, 0, 255};
    }
    document->invalidateViews(0);
    const Zuv::Point<2> pixel{double(spot.x), double(spot.y)};
    // Off the centre and at 1:1, the pixel doesn't fall squarely on one of the screen. An exact
    // match of the colour thus shows that it comes from the document.
    lookAt({pixel.x + 20, pixel.y + 7}, {1, 1});  // there the screen shows it mixed with its neighbours
    moveTo(onScreen(view->pixelToView(pixel)));
    EXPECT_EQ(SampleColourUnderCursor(), (RgbPixel{200, 30, 0}));
}

TEST_F(Panorama, AtRestItUsesAllPixelsOfAFineScreen) {
    if (!isOnFineScreen()) return;
    document->invalidateViews(0);
    lookAt(FrontMiddle, {1, 2});
    // Looks at 5 by 5 screen pixels, since the mark may land beside the computed place. Red minus
    // green leaves grey and white at 0, so a bright wall can't pass for the mark.
    const auto mostRed = [&](PixelPoint spot) {  // there and around
        const Point p = onScreen(view->pixelToView({double(spot.x), double(spot.y)}));
        const Image shown = fineScreen();
        const std::vector<std::uint8_t> rgb = shown.pixels(PixelForm::Rgb);
        int most = 0;
        // The image has two pixels per point, hence the factor 2.
        for (int y = int(2 * p.y) - 2; y <= int(2 * p.y) + 2; ++y)
            for (int x = int(2 * p.x) - 2; x <= int(2 * p.x) + 2; ++x) {
                const std::uint8_t* pixel =
                    &rgb[3 * (std::size_t(y) * std::size_t(shown.width()) + std::size_t(x))];
                most = std::max(most, pixel[0] - pixel[1]);
            }
        return most;
    };
    const auto mark = [&](PixelPoint spot) {
        TileHandle holder;
        *document->layerColourPixel(spot.x, spot.y, holder) = {255, 0, 0, 255};
        view->invalidate(FaceRects(*document).plus({spot, spot}), false);
    };
    mark({130, 120});
    // Tried repeatedly, because the fine picture comes once the view has been at rest. The second
    // mark below gets no such wait and must be fine at once.
    EXPECT_TRUE(soon([&] {
        pass(0.3);  // each look draws the view, which waits for rest after that
        return mostRed({130, 120}) > 200;
    }));
    mark({110, 140});
    EXPECT_GT(mostRed({110, 140}), 200) << "painted there at once";
}

// Whatever the hand or the wheel does, the pixel that was under the mouse stays there.
TEST_F(Panorama, StaysUnderTheMouse) {
    constexpr int middleButton = 3;
    const Point places[] = {{100, 80}, {700, 90}, {650, 480}, {90, 500}, middle()};
    // The middle of a face, an edge, a corner and a place on the fourth face, each held at five
    // places of the window. They cover the spots where a move crosses from one face to another.
    for (const Zuv::Point<2>& pixel : {FrontMiddle, FrontRightEdge, UpperCorner, {3.5 * Side, 200}})
        for (const Point from : places) {
            SCOPED_TRACE(testing::Message() << pixel.x << " at " << from.x << ' ' << from.y);
            lookAt(pixel);
            const auto staysAt = [&](const Zuv::Point<2>& held, Point where) {
                const Point now = view->pixelToView(held);
                EXPECT_NEAR(now.x, where.x, 1);
                EXPECT_NEAR(now.y, where.y, 1);
            };
            Zuv::Point<2> held = view->viewToPixel(from);
            // One notch in and one out, both around the mouse. The same pixel must stay within a
            // point of it after either.
            for (const int notches : {1, -1}) {
                wheel(onScreen(from), notches);
                staysAt(held, from);
            }
            const Point to{from.x + 40, from.y - 30};
            // Asked for anew, since the wheel may have moved things by a fraction that would add
            // to the tolerance of the drag.
            held = view->viewToPixel(from);
            drag(onScreen(from), onScreen(to), 0, middleButton);
            staysAt(held, to);
            EXPECT_EQ(mouseLocation(), onScreen(to));
        }
}

// It must not leap to the other side.
TEST_F(Panorama, TheHandGoesOverTheZenith) {
    // Aims 0.05 of a face off the middle of the fifth one, with half a face to its edge: that is
    // atan(0.1), about 6 degrees from the zenith. A short drag can then carry the view across.
    lookAt({4.5 * Side, 0.55 * Side}, {1, 1});
    const double heading = std::atan2(ahead().x, ahead().z);
    constexpr int middleButton = 3;
    const Point from{middle().x, 40}, to{middle().x, 60};
    const Zuv::Point<2> held = view->viewToPixel(from);
    drag(onScreen(from), onScreen(to), 0, middleButton);
    // A leap to the other side would turn the heading by about pi. std::remainder folds the
    // difference into -pi to pi, so headings on both sides of that seam still count as near.
    EXPECT_NEAR(std::remainder(std::atan2(ahead().x, ahead().z) - heading, 2 * M_PI), 0, 0.1);
    EXPECT_NEAR(view->pixelToView(held).y, to.y, 1);
}

TEST_F(Panorama, TurnsWithKeysAndHand) {
    lookAt(FrontMiddle);
    const Zuv::Point<2> rightEdge = view->viewToPixel({room().width, middle().y});
    key(KeyChar::PageDown, CommandKey);
    // The key turns by one width of the window: what was at the right edge is now at the left,
    // with nothing skipped or shown twice.
    const Zuv::Point<2> leftEdge = view->viewToPixel({0, middle().y});
    EXPECT_NEAR(leftEdge.x, rightEdge.x, 0.1);
    EXPECT_NEAR(leftEdge.y, rightEdge.y, 0.1);

    // Four steps are more than enough from level to the top, so this also checks that the turn
    // stops there.
    for (int i = 0; i < 4; ++i) key(KeyChar::PageUp);
    EXPECT_NEAR(ahead().y, 1, 1e-9) << "no farther than straight up";
    key(KeyChar::End);
    EXPECT_NEAR(ahead().y, -1, 1e-9);

    lookAt(FrontRightEdge);
    const Point from = middle(), to{from.x + 40, from.y - 25};
    const Zuv::Point<2> held = view->viewToPixel(from);
    constexpr int middleButton = 3;
    drag(onScreen(from), onScreen(to), 0, middleButton);
    EXPECT_NEAR(view->pixelToView(held).x, to.x, 2);
    EXPECT_NEAR(view->pixelToView(held).y, to.y, 2);

    const Zuv::Vector<3> before = ahead();
    send(Event(Events::CommandProcess).set(Params::Command, {.id = "zOiv"_code}), view->window());
    // The target is brought into the projection's space, and taking the origin away makes it a
    // direction. A dot product of 1 between unit vectors means that both point the same way.
    const Zuv::Vector<3> target =
        document->projection()->toProjection().preMultiply(document->camera.viewTarget) - Zuv::Point<3>{};
    EXPECT_NEAR(dot(ahead(), target.unit()), 1, 1e-9);
    view->zoomBack();
    EXPECT_NEAR(dot(ahead(), before), 1, 1e-6);
}

TEST_F(Panorama, ZoomsAsFarAsItCanBeSeen) {
    view->window().resize(200 + 15, 150 + 30);  // with scroll bars and status bar
    ASSERT_EQ(room(), (Rect{0, 0, 200, 150}));
    // The first two ask for too little and too much and get the limits, 1:2 and 16:1. Uneven
    // ratios become whole ones: 4:6 and 6:4 both end at 1:1. A numerator of 0 must give the
    // smallest zoom too.
    const struct {
        ZoomRatio wanted, got;
    } cases[] = {{{1, 9}, {1, 2}}, {{32, 1}, {16, 1}}, {{4, 6}, {1, 1}}, {{6, 4}, {1, 1}}, {{0, 1}, {1, 2}}};
    for (const auto& c : cases) {
        view->setZoom(c.wanted, nullptr, false, true);
        EXPECT_EQ(view->zoom(), c.got) << c.wanted.num << ':' << c.wanted.den;
    }

    // Around the edge between two faces.
    view->zoomToRect({240, 100}, {270, 130});
    for (const Zuv::Point<2>& corner : {Zuv::Point<2>{240, 100}, {270, 130}})
        EXPECT_TRUE(room().contains(view->pixelToView(corner)));
    EXPECT_GE(view->zoom().num, 3);
    // A rectangle without extent would ask for an endless zoom, so it gets the largest one.
    view->zoomToRect({240, 100}, {240, 100});
    EXPECT_EQ(view->zoom(), view->maxZoom());
}

std::vector<std::uint8_t> shownNow() {
    // The same file serves both looks of a test, so the pixels are returned and not the path.
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "shown.png";
    ImageFile picture;
    EXPECT_TRUE(savePicture(file));
    EXPECT_EQ(readImageFile(file, picture), NoError);
    return picture.image.pixels(PixelForm::Rgb);
}

// What a stroke leaves on the screen is what a new look at the document shows.
TEST_F(Panorama, ShowsStrokesOverEdgesAndCorners) {
    const struct {
        Zuv::Point<2> pixel;
        ZoomRatio zoom;
    } cases[] = {{FrontRightEdge, {1, 1}}, {UpperCorner, {2, 1}}, {FrontRightEdge, {1, 2}}};
    for (const auto& c : cases) {
        // Makes the content 200 by 150, a size at which 1:2 is allowed. The check of the zoom
        // below would fail if it were limited.
        if (c.zoom.den > 1) view->window().resize(215, 180);
        lookAt(c.pixel, c.zoom);
        ASSERT_EQ(view->zoom(), c.zoom);
        const Point from{middle().x - 60, middle().y + 20}, to{middle().x + 60, middle().y - 30};
        drag(onScreen(from), onScreen(to));
        // The stroke is dark, and these parts lie on both sides of the edge as well as near it. A
        // face left unpainted shows up as a bright spot.
        for (const double part : {0.1, 0.4, 0.5, 0.6, 0.9})
            EXPECT_LT(Workspace::colourAt(onScreen(from + (to - from) * part)).red(), 0.5) << part;
        const std::vector<std::uint8_t> painted = shownNow();
        view->invalidateAll();
        settle();
        const std::vector<std::uint8_t> again = shownNow();
        const auto differs = [](int before, int now) { return std::abs(before - now) > 1; };
        // mismatch stops at the first pair for which its test fails, here one that differs by more
        // than 1. Reaching the end means that there is none.
        EXPECT_TRUE(std::ranges::mismatch(painted, again, std::not_fn(differs)).in1 == painted.end())
            << c.pixel.x << ' ' << c.zoom.num << ':' << c.zoom.den;
    }
}

// Calls its function with each drawing of the overlay, in place of an outline.
class Probe final : public PseudoCursor {
public:
    explicit Probe(std::function<void(Context&, PixelPoint)> itsDrawing) : drawing(std::move(itsDrawing)) {}
    void draw(Context& context, PixelPoint pixel, VumoViewBase&) override { drawing(context, pixel); }

private:
    std::function<void(Context&, PixelPoint)> drawing;
};

TEST_F(Panorama, DrawsOutlinesInPerspective) {
    lookAt(FrontMiddle, {1, 1});
    Rect square, line, hidden, curve;
    const auto outlineAt = [&](Point where) {
        // Emptied before the move, because the drawing adds to these rectangles and would
        // otherwise still cover the last place.
        square = line = hidden = curve = {};
        moveTo(onScreen(where));
    };
    SetPseudoCursor(Zuv::MakeHandle<Probe>([&](Context& context, PixelPoint pixel) {
        const auto add = [&](Rect& bounds, auto draw) {  // the overlay is also drawn in parts
            // A new path for each shape, so that its bounds hold nothing of the one before. The
            // last beginPath below leaves no path behind for the caller.
            context.beginPath();
            draw();
            bounds = bounds.united(context.pathBounds());
        };
        add(square, [&] {
            view->drawPolylines(context, pixel, {{{-20, -20}, {20, -20}, {20, 20}, {-20, 20}, {-20, -20}}});
        });
        add(line, [&] { view->drawLine(context, {100, 128}, {Side + 20, 140}); });
        add(hidden, [&] { view->drawLine(context, {2 * Side + 100, 20}, {2 * Side + 200, 128}); });
        const auto world = [&](int x) { return document->projection()->pixelToWorld(x, x, 1e9); };
        add(curve, [&] { view->drawBezier3d(context, {world(80), world(90), world(100), world(110)}); });
        context.beginPath();
    }));
    outlineAt(middle());
    // At 1:1 the middle of the view shows a pixel as a point, so the 40 pixels of the square stay
    // 40.
    EXPECT_NEAR(square.width, 40, 1);
    EXPECT_NEAR(square.height, 40, 1);
    EXPECT_NEAR(square.x + 20, middle().x, 1);
    const Point start = view->pixelToView({100, 128}), end = view->pixelToView({Side + 20.0, 140});
    EXPECT_NEAR(line.x, start.x, 0.1);
    EXPECT_NEAR(line.right(), end.x, 0.1);
    EXPECT_NEAR(line.height, end.y - start.y, 0.1);
    EXPECT_TRUE(hidden.empty()) << "it lies behind";
    // The four points lie in order along the diagonal, so the ends of the curve, 80 and 110, are
    // also its bounds.
    EXPECT_NEAR(curve.x, view->pixelToView({80, 80}).x, 0.1);
    EXPECT_NEAR(curve.bottom(), view->pixelToView({110, 110}).y, 0.1);

    // At 1:1 the picture plane lies half a face, 128 points, ahead, so 250 points aside is seen at
    // atan(250 / 128), about 63 degrees. There perspective stretches widths more than heights.
    outlineAt({middle().x + 250, middle().y});
    EXPECT_GT(square.width, 60) << "stretched towards the side";
    EXPECT_GT(square.width, square.height * 1.2);
}

TEST_F(Panorama, LaysSolidThingsWhereThePictureHasThem) {
    lookAt(FrontRightEdge, {1, 1});
    const VumoViewBase::Camera camera = view->cameraTransform();
    ASSERT_TRUE(camera.perspective);
    for (const Zuv::Point<2>& pixel : {Zuv::Point<2>{200, 60}, {Side + 30.0, 180}}) {
        // Goes the way of a solid thing, from the world to the eye, through the perspective and to
        // the window, and must arrive where pixelToView puts the same pixel.
        const Zuv::Point<3> world = document->projection()->pixelToWorld(pixel.x, pixel.y, 1e9);
        const Zuv::Point<3> p = camera.eyeToWindow.preMultiply(
            Zuv::PerspectiveTransform<3>().preMultiply(camera.worldToEye.preMultiply(world)));
        const Point expected = view->pixelToView(pixel);
        // The transform ends in coordinates from -1 to 1 with y upwards, the view counts points
        // downwards from the top. In 800 by 600 the point (600, 150) is thus (0.5, 0.5).
        EXPECT_NEAR(p.x, expected.x / room().width * 2 - 1, 1e-3);
        EXPECT_NEAR(p.y, 1 - expected.y / room().height * 2, 1e-3);
    }
}

TEST_F(Panorama, PrintsWhatItShows) {
    view->setDisplayMode(BaseDepth);
    view->invalidateAll();
    lookAt(FrontRightEdge, {1, 1});
    const double width = room().width, height = room().height;
    // Twice the size of the view and 100 pixels higher: the width sets the scale to 2, and the
    // spare height is split into 50 above and 50 below.
    BitmapContext page(int(2 * width), int(2 * height) + 100, PixelForm::Rgbx);
    view->printPage(page, {0, 0, 2 * width, 2 * height + 100});
    const std::vector<std::uint8_t> printed = page.image().pixels(PixelForm::Rgbx);
    for (const Point p : {Point{20, 20}, {width - 20, 30}, {50, height - 20}}) {
        // Row times row length plus column, as a count of pixels with 4 bytes each. The point (20,
        // 20) is in row 90 and column 40, so at 1600 per row it is 144040.
        const std::size_t at = std::size_t(2 * p.y + 50) * std::size_t(2 * width) + std::size_t(2 * p.x);
        EXPECT_NEAR(printed[4 * at], Workspace::colourAt(onScreen(p)).red() * 255, 4);
    }
}

}  // namespace
