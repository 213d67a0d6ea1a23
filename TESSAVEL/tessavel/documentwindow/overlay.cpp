/*
 * Draws the outlines over the picture and keeps track of the places they touch. findLocks runs a
 * measuring pass that shows nothing but collects these places; those of the previous pass and the
 * new ones are then invalidated, and drawOverlayPart draws there. Lines gather in the context's
 * path until strokeOverlayPath flushes it, so whatever changes the style or draws at once has to
 * flush first. Real drawing goes through the outlines twice, first as a wide halo and then with
 * fine lines on top.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "platform/input.h"
#include "tessavel/documentwindow/documentviews.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "zuvcore/rounding.h"

// The transparent window over the picture, in which outlines are drawn. Redrawing a part of it also shows the
// picture under that part anew, so that only what changes is redrawn.

using namespace Platform;
using Zuv::RoundToPixel;
using Zuv::ToPixel;

namespace {

// Rounds outwards, so that no partly covered pixel is lost. With x = 2.5, a width of 3 and a
// margin of 1, the extent goes from floor(1.5) = 1 to ceil(6.5) = 7.
Zuv::IntExtent aroundRect(const Rect& r, double margin) {
    return {{ToPixel(std::floor(r.x - margin)), ToPixel(std::floor(r.y - margin))},
            {ToPixel(std::ceil(r.right() + margin)), ToPixel(std::ceil(r.bottom() + margin))}};
}

// The extent's max is still part of it, hence the 1: from 2 to 5 is a width of 4.
Rect rectOf(const Zuv::IntExtent& e) {
    return {double(e.min.x), double(e.min.y), double(e.max.x) - e.min.x + 1, double(e.max.y) - e.min.y + 1};
}

// Marks are tested by their centre alone, so one that is centred outside the clip may still reach
// into it. The margin has to exceed that reach, which is 8.5 for a diamond with its rim.
constexpr int ClipMargin = 10;

// For the locks while the mouse moves: the rest of a 60th of a second is for drawing. And how long it rests
// before a longer search begins.
constexpr double SearchSeconds = 0.006, RestSeconds = 0.03;

}  // namespace

void VumoView::redrawOverlay() {
    overlayPixel = pixelAt(View::convert(mouseLocation(), {}, content));
    // Locks stay hidden on the pixel that was painted last, until the mouse is over another one.
    if (paintedPixel != overlayPixel) paintedPixel.reset();
    findLocks(SearchSeconds);
}

void VumoView::findLocksAtRest() { restTimer.fireIn(RestSeconds); }

void VumoView::findLocks(double mostSeconds) {
    const bool canShow = Views().showsPseudoCursor(*this) && !paintedPixel;
    locks = canShow ? LockDisplay(overlayPixel, *this, mostSeconds) : LockDisplay();
    // Each new search stops the timer, and one that ran out of time starts it again. While the
    // mouse keeps moving, the timer is thus put off until it rests for 0.03 seconds.
    restTimer.stop();
    if (locks.tookTooLong()) findLocksAtRest();

    // The old places are taken before the area is emptied. They must be redrawn too, or the
    // outlines would stay where they were; when nothing is to be shown any more, they are the only
    // ones.
    std::vector<Rect> changed = overlayTouches.rects();
    overlayTouches = TouchedArea(contentBounds());
    if (Views().showsPseudoCursor(*this) || Views().showsCutouts(*this)) {
        // Draws it nowhere, to learn where it will be.
        BitmapContext nowhere(1, 1, PixelForm::RgbaPremultiplied);
        // Measuring covers the whole content, not the part that was last drawn, so that marks
        // anywhere in it are counted.
        overlayClip = aroundRect(content.bounds(), ClipMargin);
        onlyMeasures = true;
        drawOverlay(nowhere);
        onlyMeasures = false;
    }
    std::ranges::copy(overlayTouches.rects(), std::back_inserter(changed));
    for (const Rect& part : changed) overlay.contentView().invalidate(part);
}

void VumoView::pictureMoved() {
    redrawOverlay();
    const Point mouse = View::convert(mouseLocation(), {}, content);
    // The picture has moved under a mouse that may be at rest, so the pixel below it is noted here
    // without waiting for a mouse event. That holds only if the mouse is really over this window,
    // and not over another one in front.
    if (GetActiveView() || !content.bounds().contains(mouse) || Window::at(mouseLocation()) != ownWindow)
        return;
    const PixelPoint pixel = pixelAt(mouse);
    Views().pick.note(mouse, pixel);
    Views().pick.take(*this, isInPicture(pixel));
    refreshStatus(&pixel);
}

void VumoView::coverContent() {
    const Bounds around = ownWindow.bounds(WindowPart::Content);
    const Zuv::IntExtent shown = contentBounds();
    overlay.setBounds(WindowPart::Content,
                      {around.left, around.top, around.left + shown.max.x, around.top + shown.max.y});
    redrawOverlay();
}

void VumoView::drawOverlayPart(Context& context, const Area& part) {
    const Rect visible = part.bounds().intersected(content.bounds());
    // Cleared even where the part lies outside the content, where nothing is drawn afterwards.
    for (const Rect& r : part.rects()) context.clearRect(r);
    if (visible.empty()) return;
    context.clip(visible);
    overlayClip = aroundRect(visible, ClipMargin);
    drawOverlay(context);
}

void VumoView::drawOverlay(Context& context) {
    context.beginPath();
    drawsHalo = true;  // so that the lines also show on dark ground
    context.setStrokeColour(Colour::fromRGBA(1, 1, 1, 0.6));
    context.setFillColour(Colour::fromRGB(1, 1, 1));
    context.setLineWidth(2);
    drawOutlines(context);

    drawsHalo = false;
    // The halo is enough for measuring: its line width of 2 covers the fine line of 0.5, and marks
    // are larger with their rim.
    if (!onlyMeasures) {
        context.setStrokeColour(Colour());
        context.setFillColour(Colour());
        context.setLineWidth(0.5);
        drawOutlines(context);
    }
    if (!locks.extent().isEmpty() && !paintedPixel && !GetActiveView()) drawLockDisplay(context);
}

void VumoView::drawOutlines(Context& context) {
    if (Views().showsPseudoCursor(*this))
        if (const auto outline = Views().pseudoCursor()) outline->draw(context, overlayPixel, *this);
    if (Views().showsCutouts(*this) && document().floatingCutouts)
        document().floatingCutouts->drawOutlines(context, *this);
    strokeOverlayPath(context);
}

void VumoView::strokeOverlayPath(Context& context) {
    if (context.pathEmpty()) return;
    // Must come before the path is used up. When only measuring, the path is then dropped instead
    // of stroked, so that the next lines aren't counted together with it.
    overlayTouches.addPath(context);
    onlyMeasures ? context.beginPath() : context.strokePath();
}

void VumoView::drawOverlayImage(Context& context, const Zuv::IntExtent& pixels, const Image& image) {
    strokeOverlayPath(context);
    const Zuv::IntExtent bounds = contentBounds();
    // The image spans the whole content, while only the given pixels count as touched. Their max
    // is inclusive, hence the 1 that is added.
    context.drawImage(rectOf(bounds), image);
    overlayTouches.add({pixels.min, {pixels.max.x + 1, pixels.max.y + 1}});
}

// Below all lines, which come with their halo first.
void VumoView::drawPicture(Context& context, const Zuv::IntExtent& part,
                           const std::function<Image()>& picture) {
    strokeOverlayPath(context);
    overlayTouches.add(part);
    // The picture is made and drawn in the halo pass alone. In the second pass it would cover the
    // halos, and for measuring its extent is enough.
    if (!drawsHalo || onlyMeasures) return;
    if (const Image image = picture()) context.drawImage(rectOf(part), image);
}

// ---- Marks that are drawn at once

bool VumoView::markerPlace(Context& context, PixelPoint pixel, PixelPoint& place) {
    // Flushes first, as marks are filled at once and a diamond begins a new path, which would lose
    // the pending lines. The place is set even when the result is false.
    strokeOverlayPath(context);
    const Zuv::Point<2> p = pixelToView({double(pixel.x), double(pixel.y)});
    place = {RoundToPixel(p.x), RoundToPixel(p.y)};
    return Zuv::IntExtent(place, place).isInside(overlayClip);
}

void VumoView::drawSquareMarker(Context& context, PixelPoint pixel) {
    constexpr int side = 11, margin = 2;
    PixelPoint at;
    if (!markerPlace(context, pixel, at)) return;
    const PixelPoint corner{at.x - side / 2, at.y - side / 2};
    // The rim of 1 goes around on all sides: at 20 the square covers 15 to 26, with its rim 14 to
    // 27, and 13 to 28 counts as touched.
    const int rim = drawsHalo ? 1 : 0;
    context.fillRect(
        Rect{double(corner.x - rim), double(corner.y - rim), double(side + 2 * rim), double(side + 2 * rim)});
    overlayTouches.add(
        {{corner.x - margin, corner.y - margin}, {corner.x + side + margin, corner.y + side + margin}});
}

void VumoView::drawDiamondMarker(Context& context, PixelPoint pixel) {
    // The sides are slanted, so 1.5 more along the axes makes a rim of 1.5 / √2, about 1.06.
    const double reach = drawsHalo ? 8.5 : 7;  // with a rim as wide as a square's
    PixelPoint at;
    if (!markerPlace(context, pixel, at)) return;
    const double x = at.x, y = at.y;
    context.beginPath();
    context.moveTo({x - reach, y});
    context.lineTo({x, y - reach});
    context.lineTo({x + reach, y});
    context.lineTo({x, y + reach});
    context.closePath();
    overlayTouches.add(aroundRect(context.pathBounds(), 2));
    context.fillPath();
}

template <class Draw>
void VumoView::drawApart(Context& context, Draw draw) {
    // Pending lines are stroked in the old style before draw may change it, and those that draw
    // adds are stroked before restore takes its style away. Without either flush, lines would come
    // out in the wrong colour or dashes.
    strokeOverlayPath(context);
    context.save();
    draw();
    strokeOverlayPath(context);
    context.restore();
    context.beginPath();
}

void VumoView::drawColouredLine(Context& context, RgbPixel colour, PixelPoint a, PixelPoint b) {
    drawApart(context, [&] {
        if (!drawsHalo)
            context.setStrokeColour(
                Colour::fromRGB(colour.red / 255.0, colour.green / 255.0, colour.blue / 255.0));
        drawLine(context, a, b);
    });
}

void VumoView::drawInColour(Context& context, RgbPixel colour, const std::function<void()>& draw) {
    drawApart(context, [&] {
        // The weights add up to 10, so the limit is half of the greatest sum, 2550. Yellow gives
        // 765 + 1530 = 2295 and gets a dark halo; pure red gives 765 and gets a light one.
        const bool isLight = 3 * colour.red + 6 * colour.green + colour.blue > 5 * 255;
        const Colour shown =
            !drawsHalo ? Colour::fromRGB(colour.red / 255.0, colour.green / 255.0, colour.blue / 255.0)
            : isLight  ? Colour::fromRGBA(0, 0, 0, 0.6)
                       : Colour::fromRGBA(1, 1, 1, 0.6);
        context.setStrokeColour(shown);
        context.setFillColour(shown);
        if (!drawsHalo) context.setLineWidth(1);
        draw();
    });
}

namespace {
constexpr std::array<double, 2> Dashes{5, 5};
}

void VumoView::drawDashedLine(Context& context, PixelPoint a, PixelPoint b) {
    drawApart(context, [&] {
        context.setLineDash(0, Dashes);
        drawLine(context, a, b);
    });
}

void VumoView::drawDashedLine3d(Context& context, const Zuv::Point<3>& a, const Zuv::Point<3>& b) {
    drawApart(context, [&] {
        context.setLineDash(0, Dashes);
        drawLine3d(context, a, b);
    });
}

void VumoView::drawDashedBezier3d(Context& context, const std::array<Zuv::Point<3>, 4>& points) {
    drawApart(context, [&] {
        context.setLineDash(0, Dashes);
        drawBezier3d(context, points);
    });
}

// Each bit of a corner's index tells at which end it lies along one axis, so corners 0 and 7 are
// opposite. Edges on a visible face are solid and the others dashed. Without a projection nothing
// is drawn.
void VumoView::drawBox3d(Context& context, const std::array<Zuv::Point<3>, 8>& corners) {
    const auto projection = document().projection();
    if (!projection) return;
    const bool parallel = projection->kind() == ViewProj::Kind::Parallel;
    // The eye is the origin of view space, brought into the world. A parallel projection has no
    // such point, so there one direction serves for all faces.
    const Zuv::Point<3> eye = projection->toWorld().preMultiply(Zuv::Point<3>{0, 0, 0});
    const Zuv::Vector<3> towardsViewer = projection->toWorld().preMultiply(Zuv::Vector<3>{0, 0, -1}).unit();

    // For each direction of the edges: whether the face through corner 0, and the one opposite, can be seen.
    std::array<std::array<bool, 2>, 3> faces{};
    for (int axis = 0; axis < 3; ++axis) {
        constexpr double edgeOn = 0.01;
        const Zuv::Vector<3> u = (corners[std::size_t(1) << axis] - corners[0]).unit();
        const Zuv::Vector<3> fromFirst = parallel ? towardsViewer : (eye - corners[0]).unit();
        const Zuv::Vector<3> fromLast = parallel ? towardsViewer : (eye - corners[7]).unit();
        // u points into the box from the first face and out of it at the last, hence the opposite
        // signs. A face seen almost from its edge, within about 0.6 degrees, counts as hidden, so
        // that rounding doesn't make its lines flicker.
        faces[std::size_t(axis)] = {dot(u, fromFirst) < -edgeOn, dot(u, fromLast) > edgeOn};
    }
    for (std::size_t axis = 0; axis < 3; ++axis) {
        const std::size_t along = std::size_t(1) << axis;
        for (std::size_t from = 0; from < 8; ++from) {
            // Each edge is taken once, from its end without the axis bit: four for each axis,
            // twelve in all.
            if (from & along) continue;
            bool seen = false;  // on one of the two faces that meet in the edge
            for (std::size_t other = 0; other < 3; ++other)
                if (other != axis) seen = seen || faces[other][from >> other & 1];
            if (seen)
                drawLine3d(context, corners[from], corners[from + along]);
            else
                drawDashedLine3d(context, corners[from], corners[from + along]);
        }
    }
}
