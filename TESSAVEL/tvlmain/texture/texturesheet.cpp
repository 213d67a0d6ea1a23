/*
 * Lays one copy of a texture's image on a document and lets the mouse move, turn or size it. The
 * constructor turns settings and placement into a hook, two axes and the edges counted from that
 * hook, all in pixels of a flat picture or in units of the world. A grip found by gripAt goes to
 * dragged, which leaves its own sheet alone and returns a changed copy. Then store compares the
 * two sheets and writes the difference back, so it has to be called on the sheet that was built
 * from those settings. Drawing and gripping share the same handles and axis ends.
 */
#include "tvlmain/texture/texturesheet.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/texture/texturetable.h"
#include "zuvcore/rounding.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr double PlaneTolerance = 0.05;  // in diagonals of a pixel

// An image that lies flat goes by the picture's own axes.
TextureAxes axesOf(const TextureSettings& settings, const TexturePlacement& placement) {
    if (!settings.isFlat()) return TextureAxes::on(placement.plane.normal(), placement, settings.angle);
    // Rows count downwards, so a right angle takes across from {1, 0, 0} to {0, 1, 0} and down
    // from {0, 1, 0} to {-1, 0, 0}.
    const double c = settings.angle.cos(), s = settings.angle.sin();
    return {{c, s, 0}, {-s, c, 0}};
}

}  // namespace

TextureSheet::TextureSheet(const TextureSettings& settings, const RasterTexture& image,
                           const TexturePlacement& placement, const VumoDocument& document, PixelPoint at)
    : space(document, settings.isFlat() ? HandleSpace::Picture : HandleSpace::World),
      projection(document.projection()),
      axes(axesOf(settings, placement)),
      angle(settings.angle) {
    if (settings.isFlat()) {
        hook = {placement.imageOrigin.x, placement.imageOrigin.y, 0};
    } else {
        plane = WorldPlane(placement.plane, document, PlaneTolerance);
        // Projected, so that the hook lies in the plane even if the stored origin is a little off
        // it. Everything below measures within that plane.
        hook = placement.plane.project(placement.origin);
    }
    // Texels are in millimetres on surfaces, and dividing by this gives units of the world. Flat
    // texels are in pixels already.
    const double unit = settings.isFlat() ? 1 : MillimetresPerWorldUnit(document.camera);
    const TexelSize texel = TexelSizeOf(settings, image, document.width(), document.height());
    // An image 200 texels wide with its hook at 50 has edges at -50 and 150. Texels of 2 mm and a
    // unit of 4 mm make that -25 and 75.
    width = {-settings.hookX, image.width() - settings.hookX};
    width.scale(texel.width / unit);
    height = {-settings.hookY, image.height() - settings.hookY};
    height.scale(texel.height / unit);

    // Finds which repetition lies under the pixel and moves the hook there by whole images. With
    // 200 columns, texel 450 is in column 2 and texel -50 in column -1, so floor is needed rather
    // than cutting off the fraction.
    const Vector<3> way = pointAt(at, at) - hook;
    const Point<2> shown = TexelInShownCopy({settings.hookX + dot(way, axes.across) * unit / texel.width,
                                             settings.hookY + dot(way, axes.down) * unit / texel.height},
                                            settings.hookFloat);
    const double column = std::floor(shown.x / image.width()), row = std::floor(shown.y / image.height());
    // A pixel for which no finite point of the plane was found leaves the hook where the placement
    // has it.
    if (std::isfinite(column + row))
        hook = hook + axes.across * (column * width.size()) + axes.down * (row * height.size());
}

Point<3> TextureSheet::pointAt(PixelPoint from, PixelPoint pixel) const {
    if (!space.isWorld()) return space.pointAt(pixel);
    if (!projection) return {};
    PixelPoint target = pixel;
    // The depth has to be fetched before target is read, because the call may move target back to
    // a pixel where the plane still shows.
    const double code = plane.clippedDepthAt(from, target);
    return projection->pixelToWorld(target.x, target.y, code);
}

// At 0 the edges are averaged, so this is the centre of the image, which is often not the hook.
std::optional<PixelPoint> TextureSheet::middle() const { return space.pixelOf(handle(0, 0)); }

// Beyond the picture's edge. In a panorama, which has none, the axes are short.
Point<3> TextureSheet::axisEnd(const Vector<3>& way) const {
    if (!projection) return hook;
    if (!space.isWorld()) return hook + way * (2.0 * (projection->width() + projection->height()));
    if (!projection->isCubeMap()) {
        constexpr double farAway = 100;
        const Point<3> corner = projection->pixelToWorld(0, 0, NoDepth);
        return hook + way * (farAway * corner.distance(projection->pixelToWorld(
                                           projection->width(), projection->height(), NoDepth)));
    }
    // The length doubles from 1 until the axis covers 20 pixels, across and down added together,
    // and ends at 1024 at the latest. It also stops as soon as one of its ends has no pixel.
    constexpr int shortest = 20, mostDoublings = 10;  // pixels
    const auto from = space.pixelOf(hook);
    double length = 1;
    for (int i = 0; i < mostDoublings; ++i, length *= 2) {
        const auto to = space.pixelOf(hook + way * length);
        if (!from || !to || std::abs(to->x - from->x) + std::abs(to->y - from->y) >= shortest) break;
    }
    return hook + way * length;
}

// ---- Taking hold of it

std::optional<TextureGrip> TextureSheet::gripAt(const VumoViewBase& view, PixelPoint mouse) const {
    const auto onScreen = [&](PixelPoint p) { return view.pixelToView({double(p.x), double(p.y)}); };
    // Gives the handle's own pixel instead of the mouse's. The drag is measured from there, so the
    // handle goes to the mouse exactly, even if it was taken hold of a little beside its middle.
    const auto near = [&](const Point<3>& place) {
        const auto pixel = space.pixelOf(place);
        return pixel && IsAtHandle(view, mouse, *pixel) ? pixel : std::nullopt;
    };
    // The order of these tests decides where handles overlap: the hook, corners, middles of the
    // edges, axes, and last the area of the image. With a hook at 0, 0 the upper left corner
    // coincides with the hook, and the hook wins.
    if (const auto pixel = near(hook)) return TextureGrip{TextureGrip::Move, *pixel};

    constexpr std::array<std::array<int, 2>, 8> corners{
        {{-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {-1, 0}, {1, 0}, {0, -1}, {0, 1}}};
    for (const auto& [right, down] : corners) {
        const auto pixel = near(handle(right, down));
        if (!pixel) continue;
        // When the opposite handle can't be seen, the direction stays zero.
        const auto opposite = space.pixelOf(handle(-right, -down));
        return TextureGrip{TextureGrip::Size, *pixel, right, down,
                           opposite ? onScreen(*pixel) - onScreen(*opposite) : Vector<2>()};
    }
    // An axis can be taken hold of anywhere along its length: the place on it that comes nearest
    // to the line of sight is tested like a handle.
    const Zuv::Line<3> sight = space.sight(mouse);
    if (near(NearestBetween(hook, axisEnd(axes.across), sight)))
        return TextureGrip{TextureGrip::TurnAcross, mouse};
    if (near(NearestBetween(hook, axisEnd(-axes.down), sight)))
        return TextureGrip{TextureGrip::TurnUp, mouse};

    // A mirrored image has its first edge beyond its last, hence the sorting.
    const auto isWithin = [](const Edges& edges, double where) {
        return where > std::min(edges.first, edges.last) && where < std::max(edges.first, edges.last);
    };
    // Has to come before pointAt, which answers with a place on the plane even for a pixel beyond
    // its horizon.
    if (space.isWorld() && !space.pointOn(plane.plane(), mouse)) return {};
    const Vector<3> way = pointAt(mouse, mouse) - hook;
    if (isWithin(width, dot(way, axes.across)) && isWithin(height, dot(way, axes.down)))
        return TextureGrip{TextureGrip::Move, mouse};
    return {};
}

TextureSheet TextureSheet::moved(double right, double down) const {
    TextureSheet result = *this;
    result.hook = hook + axes.across * right + axes.down * down;
    return result;
}

// All is measured from this sheet, so each step of a drag should start from the sheet as it was
// when taken hold of, with the mouse's present pixel. Steps then don't add up their rounding.
TextureSheet TextureSheet::dragged(const TextureGrip& grip, PixelPoint to, Keys keys) const {
    const Point<3> reached = pointAt(grip.pixel, to);
    const double right = dot(reached - hook, axes.across), down = dot(reached - hook, axes.down);
    TextureSheet result = *this;
    if (grip.kind == TextureGrip::Move) {
        // Moves by the way between the two pixels, so the hook keeps its distance from the mouse.
        result.hook = hook + (reached - pointAt(grip.pixel, grip.pixel));
        return result;
    }
    if (grip.kind != TextureGrip::Size) {
        // The turn that makes the axis point at the mouse. For the upward axis, a mouse straight
        // above the hook gives 0, and one straight to the right gives a right angle, which turns
        // up into the old across.
        Zuv::Angle turn = grip.kind == TextureGrip::TurnAcross ? Zuv::Angle::fromXY(right, down)
                                                               : Zuv::Angle::fromXY(-down, right);
        if (!std::isfinite(turn.cos())) turn = -angle;  // the mouse is on the hook: straight again
        result.angle = angle + turn;
        result.axes = {axes.across * turn.cos() + axes.down * turn.sin(),
                       axes.down * turn.cos() - axes.across * turn.sin()};
        return result;
    }

    // The factor that brings the held edge to the mouse while the opposite edge or the hook stays.
    // With edges at -25 and 75, pulling the right one to 125 gives 150 / 100 = 1.5. Past the fixed
    // place it is negative, which mirrors the image.
    const auto growth = [&](const Edges& edges, int which, double where) {
        if (which == 0) return 1.0;
        const double fixed = keys.aboutHook ? 0 : edges.at(-which), span = edges.at(which) - fixed;
        return span != 0 ? (where - fixed) / span : 0;
    };
    double across = growth(width, grip.right, right), along = growth(height, grip.down, down);
    // At a corner the stronger factor counts for both sides, but each keeps its own sign, so that
    // one side alone can still be mirrored.
    if (keys.alike && grip.right != 0 && grip.down != 0) {
        const double most = std::max(std::abs(across), std::abs(along));
        across = std::copysign(most, across);
        along = std::copysign(most, along);
    }
    // A factor of 0 would leave a side without length, and store divides by that length. The side
    // keeps its size instead.
    if (across == 0) across = 1;
    if (along == 0) along = 1;
    result.width.scale(across);
    result.height.scale(along);
    // Scaling is about the hook, so the hook moves to bring the opposite edge back. Edges at -25
    // and 75 grown by 1.5 become -37.5 and 112.5, and the hook moves by -25 * (1 - 1.5) = 12.5:
    // the left edge is at -25 again and the right one at 125.
    if (!keys.aboutHook)
        result.hook = hook + axes.across * (width.at(-grip.right) * (1 - across)) +
                      axes.down * (height.at(-grip.down) * (1 - along));
    return result;
}

void TextureSheet::store(const TextureSheet& changed, const RasterTexture& image, TextureSettings& settings,
                         TexturePlacement& placement) const {
    // A negative factor becomes a positive scale and a flipped mirror flag. The hook's texel is
    // then counted from the other side: of 200 texels, 50 becomes 150, whose edges, -150 and 50,
    // are the old ones mirrored about the hook. Both directions take their limits from the row of
    // hScale.
    const auto resize = [&](float& scale, double by, bool& isMirrored, float& hookTexel, int texels) {
        scale = float(RowOf<&TextureSettings::hScale>(TextureTable).nearest(std::abs(by) * scale));
        if (by >= 0) return;
        isMirrored = !isMirrored;
        hookTexel = float(texels) - hookTexel;
    };
    settings.angle = changed.angle;
    resize(settings.hScale, changed.width.size() / width.size(), settings.reflectX, settings.hookX,
           image.width());
    resize(settings.vScale, changed.height.size() / height.size(), settings.reflectY, settings.hookY,
           image.height());
    if (space.isWorld())
        placement.origin = changed.hook;
    else
        placement.imageOrigin = {changed.hook.x, changed.hook.y};
}

Point<2> HookOfFirstStroke(const TextureSettings& settings, const RasterTexture& image,
                           const TexturePlacement& placement, const VumoDocument& document,
                           PixelPoint start) {
    // Without a floating hook a stroke hangs the texture at the origin, so the way is the
    // placement's origin negated. With that at 100, texels of 2 and a hook at 10, the result is 10
    // - 100 / 2 = -40.
    Vector<3> way;  // to where that stroke hangs it
    if (settings.isFlat()) {
        if (settings.hookFloat) way = {double(start.x), double(start.y), 0};
        way = way - Vector<3>{placement.imageOrigin.x, placement.imageOrigin.y, 0};
    } else {
        Point<3> begin;
        bool isInFront = false;
        if (const auto projection = document.projection(); projection && settings.hookFloat)
            begin = projection->pixelToWorld(
                WorldPlane(placement.plane, document, PlaneTolerance).pointAt(start.x, start.y, isInFront));
        // In millimetres, since on surfaces the texels' size is too.
        way = (begin - placement.origin) * MillimetresPerWorldUnit(document.camera);
    }
    const TextureAxes axes = axesOf(settings, placement);
    const TexelSize texel = TexelSizeOf(settings, image, document.width(), document.height());
    return {settings.hookX + dot(way, axes.across) / texel.width,
            settings.hookY + dot(way, axes.down) / texel.height};
}

// ---- Drawing

void TextureSheet::draw(Platform::Context& context, VumoViewBase& view, bool withHandles) const {
    // The first corner is repeated at the end to close the outline.
    constexpr std::array<std::array<int, 2>, 5> corners{{{-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {-1, -1}}};
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
        const Point<3> from = handle(corners[i][0], corners[i][1]),
                       to = handle(corners[i + 1][0], corners[i + 1][1]);
        if (space.isWorld())
            view.drawLine3d(context, from, to);
        else
            view.drawLine(context, *space.pixelOf(from), *space.pixelOf(to));
    }
    const auto drawMarker = [&](const Point<3>& place) {
        if (const auto pixel = space.pixelOf(place)) view.drawSquareMarker(context, *pixel);
    };
    if (withHandles)
        for (int down = -1; down <= 1; ++down)
            for (int right = -1; right <= 1; ++right)
                if (right != 0 || down != 0) drawMarker(handle(right, down));

    // Short ones while it is dragged: all that a line passes must be drawn anew for each step.
    const double beside = std::max(std::abs(width.size()), std::abs(height.size()));
    // On surfaces projectSegment replaces start and end by pixels, so the end in the world is
    // passed as a copy. A flat end is in pixels from the outset.
    const auto drawAxis = [&](const Vector<3>& way, RgbPixel colour) {
        const auto from = space.pixelOf(hook);
        if (!from) return;
        Point<3> start, end = withHandles ? axisEnd(way) : hook + way * beside;
        if (space.isWorld() &&
            projection->projectSegment(start, end, hook, Point<3>(end), false) == SegmentClip::Nothing)
            return;
        view.drawColouredLine(context, colour, *from, {Zuv::RoundToPixel(end.x), Zuv::RoundToPixel(end.y)});
    };
    drawAxis(axes.across, {255, 0, 0});
    drawAxis(-axes.down, {0, 255, 0});
    if (withHandles) drawMarker(hook);
}
