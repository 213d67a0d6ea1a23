/*
 * Opens a small picture in a window of its own and checks what the view makes of it: zoom,
 * scrolling, screen pixels, outlines and a printed page. The tests drive the view by calls,
 * commands, keys and mouse, then either ask it to convert between picture and view positions or
 * photograph the screen and compare colours. Pixel positions name pixel centres, so the picture's
 * edges lie at -0.5 and at its size less 0.5. A last camera test does without the fixture and
 * opens rooms instead.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "platform/testing/driver.h"
#include "platform/testing/finescreen.h"
#include "tessavel/documentwindow/macnormalview.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/pseudocursor/pseudocursor.h"
#include "zuvvumo/channel.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// 400 by 300 pixels: single black and white ones at the upper left, red that fades out at the upper right,
// the rest blue.
RgbaPixel pattern(int x, int y) {
    // The order matters: the first line takes all rows from 100 down and the middle columns, so
    // the red and the black and white are left with rows 0 to 99. Red has alpha 0 down to row 49
    // and 128 from row 50.
    if (y >= 100 || (x >= 100 && x < 300)) return {0, 0, 255, 255};
    if (x >= 300) return {255, 0, 0, std::uint8_t(y < 50 ? 0 : 128)};
    // Odd sums of x and y give black: (1, 2) is black, (2, 2) white.
    return (x ^ y) & 1 ? RgbaPixel{0, 0, 0, 255} : RgbaPixel{255, 255, 255, 255};
}

class FlatView : public testing::Test, protected ::Testing::Session {
protected:
    // The members below are initialised before this body runs, so the picture is already open when
    // the tools are reset and the events settle.
    FlatView() {
        ResetToolPipeline();
        settle();
    }
    // Both handles are let go by hand because members are otherwise destroyed only after this
    // body, which would be after endSession().
    ~FlatView() override {
        SetPseudoCursor(nullptr);
        SetCurrentApplicator(nullptr);
        view = nullptr;
        document = nullptr;
        endSession();
    }
    // Gives the screen position of a picture pixel, for the mouse as well as for looking into a
    // Screen. The empty view as target means screen coordinates, and rounding down picks the whole
    // point that holds the pixel's centre.
    Point at(double x, double y) const {
        const Point p = View::convert(view->pixelToView({x, y}), view->contentView(), {});
        return {std::floor(p.x), std::floor(p.y)};
    }
    void zoom(ZoomRatio ratio) { view->setZoom(ratio, nullptr, false, true); }
    void command(Code id) {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = id}), view->window());
    }

    Zuv::Handle<MacVumoDocument> document = ::Testing::openPicture(400, 300, pattern);
    Zuv::Handle<VumoView> view = document->views()[0];
};

// What is on the screen.
struct Screen {
    explicit Screen(const Image& image = screen())
        : width(image.width()), rgb(image.pixels(PixelForm::Rgb)) {}
    RgbPixel operator[](Point p) const {
        // Rows follow each other without padding, three bytes to a pixel. There is no check of the
        // range, so the position must lie on the screen.
        const std::uint8_t* pixel = &rgb[3 * (std::size_t(p.y) * std::size_t(width) + std::size_t(p.x))];
        return {pixel[0], pixel[1], pixel[2]};
    }
    int width;
    std::vector<std::uint8_t> rgb;
};

TEST_F(FlatView, FillsItsWindowAndZoomsAboutTheMiddle) {
    const Rect room = view->contentView().bounds();
    EXPECT_EQ(view->pixelToView({-0.5, -0.5}), (Zuv::Point<2>{0, 0})) << "no margin";
    EXPECT_NEAR(view->pixelToView({399.5, 299.5}).x, room.width, 1);
    EXPECT_NEAR(view->pixelToView({399.5, 299.5}).y, room.height, 1);

    // Ratios come back in lowest terms and held between 1:16 and 16:1. Even 0:0 must give a usable
    // ratio, the smallest.
    const struct {
        ZoomRatio wanted, got;
    } cases[] = {
        {{3, 6}, {1, 2}}, {{40, 1}, {16, 1}}, {{1, 40}, {1, 16}}, {{0, 0}, {1, 16}}, {{1, 1}, {1, 1}}};
    for (const auto& c : cases) {
        zoom(c.wanted);
        EXPECT_EQ(view->zoom(), c.got);
    }
    // At 1:1 half of the room left over lies before the picture, rounded to whole points so that
    // pixels aren't smeared over two. The 0.5 leads from the edge of pixel 0 to its centre.
    EXPECT_EQ(view->pixelToView({0, 0}), (Zuv::Point<2>{std::round((room.width - 400) / 2) + 0.5,
                                                        std::round((room.height - 300) / 2) + 0.5}));

    // Asking for the ratio that is already set must not add a step to the history.
    const std::size_t steps = view->zoomHistory().size();
    zoom({1, 1});
    EXPECT_EQ(view->zoomHistory().size(), steps) << "nothing new";
    view->zoomToRect({-9, -5}, {-2, -3});
    EXPECT_EQ(view->zoom(), (ZoomRatio{1, 1})) << "nothing there";
    // Both corners belong to the rectangle, so it is 30 by 50 pixels. All of it must show, with at
    // most three rows to spare, which proves that its height decides the ratio.
    view->zoomToRect({200, 100}, {229, 149});
    const Zuv::IntExtent seen = view->visibleRect();
    EXPECT_TRUE(Zuv::IntExtent({200, 100}, {229, 149}).isInside(seen));
    EXPECT_LT(seen.max.y - seen.min.y, 53);
    command("zOfi"_code);
    EXPECT_TRUE(Zuv::IntExtent({0, 0}, {399, 299}).isInside(view->visibleRect()));
}

// The window takes the picture's shape, but its status bar must be of use.
TEST_F(FlatView, ANarrowPictureLiesInTheMiddleOfAWideEnoughWindow) {
    const auto narrow = ::Testing::openPicture(20, 900, pattern);
    const VumoView& shown = *narrow->views()[0];
    const View channel = shown.window().findControl({"TSVL"_code, 5});
    EXPECT_GE(channel.frame().x, 0);
    const double room = shown.contentView().bounds().width, left = shown.pixelToView({-0.5, 0}).x;
    // The picture is only 20 pixels wide, so a wide margin on the left shows that the window
    // hasn't shrunk to it. The next check wants the same margin on the right.
    EXPECT_GT(left, 50);
    EXPECT_NEAR(left, room - shown.pixelToView({19.5, 0}).x, 1);
    narrow->closeWindows();
}

TEST_F(FlatView, APictureOfAnotherSizeFindsItsPlace) {
    // Answers the question for the new extent in place of a user. A negative margin cuts off: 400
    // - 300 leaves 100 columns.
    struct Cutting : UserDialogue {
        Cutting() { install(); }
        bool alertText(const std::wstring&, const std::wstring&, AlertKind) override { return true; }
        bool askImageExtent(VumoDocument&, CanvasMargins& margins) override {
            margins.right = -300;
            return true;
        }
    } user;
    document->changeImageExtent();
    ASSERT_EQ(document->width(), 100);
    const double room = view->contentView().bounds().width;
    // The view must work out its margins anew after the change: left and right of the 100 columns
    // they may differ by one point at most.
    EXPECT_NEAR(view->pixelToView({-0.5, 0}).x, room - view->pixelToView({99.5, 0}).x, 1);  // the middle
}

TEST_F(FlatView, ShowsPixelsCrispWhenLargeAndSmoothWhenSmall) {
    constexpr RgbPixel black, white{255, 255, 255}, blue{0, 0, 255}, around{223, 223, 223},
        square{191, 191, 191};
    zoom({8, 1});
    key(KeyChar::Home);
    {
        const Screen shown;
        // A pixel is 8 points wide here and at() gives the fifth of them, so -4 and 3 reach its
        // first and last. If both have the full colour, nothing was blended at the pixel's
        // borders.
        for (int x = 1; x < 5; ++x)
            for (const int inside : {-4, 3}) {
                const Point p = at(x, 2);
                EXPECT_EQ(shown[(Point{p.x + inside, p.y + inside})], x & 1 ? black : white)
                    << x << ' ' << inside;
            }
    }
    // Now 16 pixels share one point. Half of them are black and half white, so smoothing must give
    // a grey of about 127, where picking single pixels would give 0 or 255.
    zoom({1, 4});
    const Screen shown;
    const RgbPixel grey = shown[at(50, 50)];
    EXPECT_NEAR(grey.red, 127, 2);
    EXPECT_EQ(shown[at(200, 200)], blue);
    // Eight pixels outside the picture are two points at this ratio, enough to be clear of its
    // edge.
    EXPECT_EQ(shown[at(-8, 200)], around);
    EXPECT_EQ(shown[at(408, 200)], around);
    int white8 = 0, grey8 = 0;
    // Row 20 is wholly transparent. Steps of four pixels are one point each, which makes 23
    // samples, and both shades of the squares must turn up at least eight times among them.
    for (int x = 310; x < 400; x += 4) {
        const RgbPixel pixel = shown[at(x, 20)];
        white8 += pixel == white;
        grey8 += pixel == square;
    }
    EXPECT_GE(white8, 8) << "squares show where the picture is transparent";
    EXPECT_GE(grey8, 8);
    // Alpha 128 lets about half of the squares through. Green is then about 127 over white and 95
    // over the darker square, and red 255 or 223, so the limits hold on either.
    const RgbPixel half = shown[at(350, 80)];
    EXPECT_EQ(half.red > 220 && half.green > 90 && half.green < 130, true)
        << int(half.red) << ' ' << int(half.green);

    view->setScreenMode(VumoView::FullScreen);
    EXPECT_EQ(Screen()[at(-8, 200)], black);
    // The normal mode is set again before the fixture takes the view down.
    view->setScreenMode(VumoView::Normal);
}

TEST_F(FlatView, UsesAllPixelsOfAFineScreen) {
    // Passes without checking anything on an ordinary screen.
    if (!isOnFineScreen()) return;
    for (const ZoomRatio ratio : {ZoomRatio{1, 1}, {1, 2}}) {
        zoom(ratio);
        const Screen shown(fineScreen());
        int alike = 0;
        for (int y = 20; y < 40; ++y)
            for (int x = 20; x < 40; ++x) {
                const Point p =
                    View::convert(view->pixelToView({double(x), double(y)}), view->contentView(), {});
                const RgbaPixel expected = pattern(x, y);
                // A point is two screen pixels wide here, hence the doubling. At 1:2 a picture
                // pixel still has a screen pixel to itself, so all 20 by 20 must come out
                // unblended. Alpha can be left out because this corner is opaque.
                alike += shown[{std::floor(2 * p.x), std::floor(2 * p.y)}] ==
                         RgbPixel{expected.red, expected.green, expected.blue};
            }
        EXPECT_EQ(alike, 400) << ratio.den;
    }
}

// Whatever is drawn anew piece by piece must look as if all of it had been.
TEST_F(FlatView, StrokesAreOnTheScreenAtOnceAndWithoutSeams) {
    const auto picture = [&] {
        SetPseudoCursor(nullptr);  // the brush has an outline
        const Screen shown;
        const Rect room = view->contentView().convert(view->contentView().bounds(), Coordinates::View,
                                                      Coordinates::Workspace);
        // Only the content area is copied, so that changes elsewhere on the screen can't upset the
        // comparison.
        std::vector<std::uint8_t> rows;
        for (double y = room.y; y < room.bottom(); ++y) {
            const auto start = shown.rgb.begin() + 3 * (int(y) * shown.width + int(room.x));
            rows.insert(rows.end(), start, start + 3 * int(room.width));
        }
        return rows;
    };
    // The odd ratios matter: at 1:3 or 2:3 the borders of a redrawn piece fall between pixels,
    // where a seam would show.
    for (const ZoomRatio ratio : {ZoomRatio{1, 1}, {1, 3}, {1, 5}, {2, 3}, {3, 2}, {16, 1}}) {
        zoom(ratio);
        const Rect room = view->contentView().bounds();
        const Point middle = View::convert({room.width / 2, room.height / 2}, view->contentView(), {});
        const auto before = picture();
        press({middle.x - 37, middle.y - 21});
        moveTo({middle.x + 13, middle.y + 30});
        // The button is still down, so this is the stroke as it was drawn piece by piece. Without
        // its backing store the view must then draw everything afresh, and the two pictures have
        // to agree byte for byte.
        const auto painted = picture();
        view->discardBackingStore();
        const auto anew = picture();
        release({middle.x + 13, middle.y + 30});
        command("undo"_code);
        EXPECT_TRUE(painted != before) << ratio.num << ':' << ratio.den;
        EXPECT_TRUE(painted == anew) << ratio.num << ':' << ratio.den;
        // Undoing redraws too, and must bring back exactly what was there before the stroke.
        EXPECT_TRUE(picture() == before) << "undone " << ratio.num << ':' << ratio.den;
    }
}

TEST_F(FlatView, ShowsNothingForAChannelThatTheDocumentHasNot) {
    zoom({1, 1});
    const RgbPixel picture = Screen()[at(200, 200)];
    view->setDisplayMode(CutoutColour);
    view->invalidateAll();
    const RgbPixel empty = Screen()[at(200, 200)];
    // The picture is blue here, with red 0 and blue 255. Equal values can therefore only come from
    // something grey.
    EXPECT_EQ(empty.red, empty.blue) << "one of the squares";
    view->setDisplayMode(BaseColour);
    view->invalidateAll();
    EXPECT_EQ(Screen()[at(200, 200)], picture);
}

TEST_F(FlatView, ScrollsByKeysAndBars) {
    zoom({8, 1});
    const Rect room = view->contentView().bounds();
    const auto corner = [&] { return view->viewToPixel({0, 0}); };
    const auto farEnd = [&] { return view->viewToPixel({room.width, room.height}); };
    key(KeyChar::Home);
    EXPECT_EQ(corner(), (Zuv::Point<2>{-0.5, -0.5}));
    key(KeyChar::PageDown);
    // A page is the height of the window, and at 8:1 a point is an eighth of a pixel. With the
    // command key the same key goes sideways by the window's width.
    EXPECT_NEAR(corner().y, room.height / 8 - 0.5, 0.1);
    EXPECT_EQ(corner().x, -0.5);
    key(KeyChar::PageDown, CommandKey);
    EXPECT_NEAR(corner().x, room.width / 8 - 0.5, 0.1);
    key(KeyChar::PageUp);
    EXPECT_EQ(corner().y, -0.5);
    key(KeyChar::End);
    EXPECT_NEAR(farEnd().x, 399.5, 0.01);
    EXPECT_NEAR(farEnd().y, 299.5, 0.01);

    const View across = view->window().findControl({"TSVL"_code, 1});
    const Bounds frame = view->window().bounds(WindowPart::Content);
    const Rect bar = across.frame();
    const double before = corner().x, y = frame.top + bar.y + bar.height / 2;
    // The bar's frame is relative to the window's content, so the content's place on the screen is
    // added. The vertical position stays at the end from the key before.
    click(Point{frame.left + bar.x + 7, y});  // its arrow
    // One click moves a tenth of the window: width / 8 pixels to a page, and a tenth of that is
    // width / 80.
    EXPECT_NEAR(corner().x, before - room.width / 80, 0.2);
    EXPECT_NEAR(farEnd().y, 299.5, 0.01) << "the other direction stays";
    // After the End key and a single click the thumb is still near the right end, so the drag
    // starts there and pulls it almost to the left end.
    drag({frame.left + bar.x + bar.width - 100, y}, {frame.left + bar.x + 20, y});
    EXPECT_LT(corner().x, 5);
}

// ---- Outlines

struct Outline final : PseudoCursor {
    explicit Outline(std::function<void(Context&, VumoViewBase&)> what) : drawIt(std::move(what)) {}
    void draw(Context& context, PixelPoint, VumoViewBase& in) override { drawIt(context, in); }
    std::function<void(Context&, VumoViewBase&)> drawIt;
};

TEST_F(FlatView, CutsOutlinesToWhatShows) {
    zoom({16, 1});
    const Rect room = view->contentView().bounds();
    std::map<std::string, Rect> bounds;
    const auto note = [&](const char* what, Context& context) {
        // Outlines may be drawn more than once, and try_emplace keeps what the first drawing gave.
        // Starting a new path afterwards keeps each shape's bounds apart from the one before.
        bounds.try_emplace(what, context.pathEmpty() ? Rect{} : context.pathBounds());  // the first has all
        context.beginPath();
    };
    moveTo(at(200, 150));
    SetPseudoCursor(Zuv::MakeHandle<Outline>([&](Context& context, VumoViewBase& in) {
        in.drawLine(context, {0, 150}, {200, 150});
        note("line", context);
        in.drawLine(context, {0, 10}, {399, 10});
        note("line above", context);
        in.drawRect(context, {190, 140}, {210, 160});
        note("rectangle", context);
        in.drawPolylines(context, {200, 150}, {{{0, 0}, {-10000, -10000}}, {{5, 5}}});
        note("polyline", context);
        const PixelPoint curve[] = {{0, 0}, {5, -5}, {10, 5}, {15, 0}, {20, -5}, {25, 5}, {30, 0}, {90, 90}};
        in.drawBezierChain(context, {195, 150}, curve);
        note("curves", context);
        in.drawBezierChain(context, {195, 150}, std::span(curve).first(6));
        note("one curve", context);
    }));
    settle();
    const Zuv::Point<2> middle = view->pixelToView({200, 150});
    // The line starts 200 pixels, or 3200 points, to the left of the middle. It is cut about 10
    // points outside the view, while its visible end stays exact.
    EXPECT_NEAR(bounds["line"].x, -10, 1);
    EXPECT_NEAR(bounds["line"].right(), middle.x, 1e-6);
    // Row 10 is far above the visible part, so nothing at all may be added to the path.
    EXPECT_TRUE(bounds["line above"].empty() && bounds["line above"].width == 0);
    // From 190 to 210 are 20 pixels of 16 points each. Both corners count as centres, so no extra
    // pixel is added.
    EXPECT_NEAR(bounds["rectangle"].width, 320, 1e-6);
    EXPECT_NEAR(bounds["rectangle"].height, 320, 1e-6);
    // The far end lies 10000 pixels away and must be cut. What is left still has to reach well
    // across the view.
    EXPECT_LE(bounds["polyline"].width, room.width);
    EXPECT_GT(bounds["polyline"].width, 100);
    // A chain takes one starting point and then three for each curve. Eight points give two curves
    // that end at 30, and the last point, at 90, is dropped; it would have widened the bounds.
    EXPECT_NEAR(bounds["curves"].width, 30 * 16, 1e-6);
    // Six points are enough for one curve only, which ends at 15.
    EXPECT_NEAR(bounds["one curve"].width, 15 * 16, 1e-6);
}

TEST(FlatViewOfARoom, DrawsAndPlacesSolidThingsWhereTheCameraSeesThem) {
    struct Program : ::Testing::Session {
    } program;
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::Parallel}) {
        const auto document = ::Testing::openRoom({.kind = kind});
        const Zuv::Handle<VumoView> view = document->views()[0];
        view->setZoom({1, 1}, nullptr, false, true);
        const auto projection = document->projection();
        const std::uint32_t depth = document->compositeDepthAt(300, 400);
        // Both points get the same depth, so the line between them runs parallel to the picture
        // and measures 100 pixels each way on the screen.
        const Zuv::Point<3> world = projection->pixelToWorld(300, 400, depth),
                            other = projection->pixelToWorld(400, 300, depth);

        const VumoViewBase::Camera camera = view->cameraTransform();
        Zuv::Point<3> p = camera.worldToEye.preMultiply(world);
        EXPECT_EQ(camera.perspective, kind == CameraKind::Perspective);
        // The perspective division has its place between the two matrices. A parallel camera goes
        // without it.
        if (camera.perspective) p = Zuv::PerspectiveTransform<3>().preMultiply(p);
        p = camera.eyeToWindow.preMultiply(p);
        const Zuv::Point<2> place = view->pixelToView({300, 400});
        const Rect room = view->contentView().bounds();
        // Window coordinates run from -1 to 1 with y upwards, while the view counts from its upper
        // left corner. Hence y is turned round.
        EXPECT_NEAR((p.x + 1) / 2 * room.width, place.x, 1e-3);
        EXPECT_NEAR((1 - p.y) / 2 * room.height, place.y, 1e-3);
        const double nearest = document->camera.nearDepth, farthest = document->camera.farDepth;
        const double share = depth / 4294967295.0;
        // The stored depth is a linear share of the way from near to far. In perspective the
        // result must go with the reciprocal of the distance: with near 1, far 3 and share 0.5 the
        // distance is 2, and (1 - 1/2) / (1 - 1/3) gives 0.75.
        EXPECT_NEAR(p.z,
                    camera.perspective
                        ? (1 - nearest / (nearest + share * (farthest - nearest))) / (1 - nearest / farthest)
                        : share,
                    1e-6);

        Rect line, curve;
        SetPseudoCursor(nullptr);
        moveTo(View::convert(place, view->contentView(), {}));
        SetPseudoCursor(Zuv::MakeHandle<Outline>([&](Context& context, VumoViewBase& in) {
            in.drawLine3d(context, world, other);
            line = context.pathBounds();
            context.beginPath();
            // With each end doubled the curve is a straight line, so it can be measured like the
            // one before.
            in.drawBezier3d(context, {world, world, other, other});
            curve = context.pathBounds();
            context.beginPath();
        }));
        settle();
        EXPECT_NEAR(line.width, 100, 1.1);
        EXPECT_NEAR(line.x, place.x, 1.1);
        EXPECT_NEAR(curve.height, 100, 1e-3);
        // The first point has the larger y, 400 against 300, so it is the lower end.
        EXPECT_NEAR(curve.bottom(), place.y, 1e-3);
        SetPseudoCursor(nullptr);
        document->closeWindows();
    }
}

// ---- Printing

TEST_F(FlatView, PrintsThePictureInTheMiddleOfThePageOnWhite) {
    BitmapContext page(400, 400, PixelForm::Rgbx);
    page.setFillColour(Colour::fromRGB(0, 1, 0));
    // Green stands for paper that nobody has touched. The picture is 300 high on a page of 400, so
    // rows 50 to 349 belong to it and the bands above and below must stay green.
    page.fillRect({0, 0, 400, 400});
    view->printPage(page, {0, 0, 400, 400});
    const Screen printed(page.image());
    constexpr RgbPixel green{0, 255, 0}, white{255, 255, 255}, blue{0, 0, 255}, pink{255, 127, 127};
    EXPECT_EQ(printed[(Point{200, 49})], green);
    EXPECT_EQ(printed[(Point{200, 50})], blue);
    EXPECT_EQ(printed[(Point{200, 349})], blue);
    EXPECT_EQ(printed[(Point{200, 350})], green);
    // Page row 60 is picture row 10, wholly transparent, and shows white instead of the squares.
    // Row 130 is picture row 80, where half covering red over white gives 127 for green and blue.
    EXPECT_EQ(printed[(Point{350, 60})], white);
    EXPECT_EQ(printed[(Point{350, 130})], pink);
}

}  // namespace
