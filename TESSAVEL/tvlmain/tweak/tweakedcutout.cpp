/*
 * Works out once, from a cutout's frame and settings, what a drag is measured against: its box,
 * its hook and its axes in the world. Places on the box are reckoned in the cutout's own
 * coordinates, and toWorld takes them into the world. pointUnder goes the other way, from a pixel
 * over a plane through the middle back into the box.
 */
#include "tvlmain/tweak/tweakedcutout.h"

#include "tvlmain/document/document.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

Zuv::Extent<3> boxOf(const CutoutSource& source) {
    if (source.model) return source.modelBox();
    const Zuv::IntExtent rect = source.imageRect();
    if (rect.isEmpty()) return {Point<3>{}, Point<3>{}};
    return {Point<3>{}, {double(rect.max.x), double(rect.max.y), 0}};
}

Point<3> hookOf(const CutoutSettings& settings, const CutoutSource& source) {
    Point<3> hook = settings.hookPoint;
    if (source.model) return hook;
    // A mirrored image is held by the same place of the mirrored picture.
    const Zuv::IntExtent rect = source.imageRect();
    // With rect.max.x at 400, a hook at 30 goes to 370.
    if (settings.reflectX) hook.x = rect.max.x - hook.x;
    if (settings.reflectY) hook.y = rect.max.y - hook.y;
    return hook;
}

std::array<Vector<3>, 3> directionsOf(const CutoutSettings& settings, bool isModel) {
    const double across = settings.reflectX ? -1 : 1, up = settings.reflectY ? -1 : 1;
    if (isModel) return {Vector<3>{across, 0, 0}, {0, 0, up}, {0, 1, 0}};
    // Rows go downwards, so up is -y. An image mirrored one way has (0, 0, -1) as away; mirrored
    // both ways, it has (0, 0, 1) again.
    return {Vector<3>{across, 0, 0}, {0, -up, 0}, {0, 0, across * up}};
}

std::array<Vector<3>, 3> inWorld(const std::array<Vector<3>, 3>& directions,
                                 const Zuv::NonUniformTransform<3>& toWorld) {
    return {toWorld.preMultiply(directions[0]).unit(), toWorld.preMultiply(directions[1]).unit(),
            toWorld.preMultiply(directions[2]).unit()};
}

// How far a handle lies across, up and away, from -1 to 1 of the box.
constexpr struct {
    // The handle's number is the index, so the rows must keep the order of TweakHandle from None
    // to Far; Hook and the numbers after it have no row.
    int across, up, away;
} handlePlaces[] = {
    {0, 0, 0},                                         // none
    {-1, 1, 0},  {1, 1, 0},  {-1, -1, 0}, {1, -1, 0},  // corners
    {-1, 0, -1}, {1, 0, -1}, {-1, 0, 1},  {1, 0, 1},   // those at half height
    {0, 1, 0},   {0, -1, 0}, {-1, 0, 0},  {1, 0, 0},   // sides
    {0, 0, -1},  {0, 0, 1},
};

Point<3> placeInBox(const TweakedCutout& cutout, int handle, int sign) {
    const auto& place = handlePlaces[handle];
    // A sign of -1 leads through the middle to the opposite place. For an image's box from (0, 0)
    // to (400, 300), TopLeft gives (0, 0) and its opposite (400, 300).
    const Vector<3> half = (cutout.box.max - cutout.box.min) * (0.5 * sign);
    const Point<3> middle = Point<3>::midPoint(cutout.box.min, cutout.box.max);
    return middle + (cutout.isModel ? Vector<3>{half.x * place.across, half.y * place.away, half.z * place.up}
                                    : Vector<3>{half.x * place.across, -half.y * place.up, 0});
}

}  // namespace

// Members are initialised in the order in which the struct declares them: placement needs item and
// before, and axes needs directions and toWorld, so those must stay declared ahead.
TweakedCutout::TweakedCutout(const Zuv::Handle<CFloatingCutoutItemImp>& cutout)
    : item(cutout),
      before{cutout->data().frame, cutout->settings},
      isModel(cutout->source.model),
      box(boxOf(cutout->source)),
      hook(hookOf(cutout->settings, cutout->source)),
      toWorld(placement(before)),
      directions(directionsOf(cutout->settings, isModel)),
      axes(inWorld(directions, toWorld)) {}

Point<3> TweakedCutout::handleAt(int handle) const { return placeInBox(*this, handle, 1); }
Point<3> TweakedCutout::oppositeOf(int handle) const { return placeInBox(*this, handle, -1); }

Vector<3> TweakedCutout::offset(const SurfaceFrame& frame) const {
    // An offset of 50 mm at 1000 mm per world unit is 0.05 along the normal.
    return frame.normal * (before.settings.offset / MillimetresPerWorldUnit(document().camera));
}

std::optional<Point<3>> TweakedCutout::pointUnder(PixelPoint pixel) const {
    const auto projection = document().projection();
    if (!projection) return {};
    std::optional<Point<3>> nearest;
    double depth = 0;
    // A model is hit on one of the two planes through its middle on which its handles lie.
    for (int away = 1; away <= (isModel ? 2 : 1); ++away) {
        const WorldPlane plane({axes[0].cross(axes[std::size_t(away)]), centre()}, document(), 0.0);
        bool inFront = false;
        const Point<3> seen = plane.pointAt(pixel.x, pixel.y, inFront);
        // Of two hits the one with the smaller depth counts, but a plane met outside the box never
        // displaces the other.
        if (!inFront || (nearest && seen.z >= depth)) continue;
        const Point<3> world = projection->pixelToWorld(seen);
        Point<3> own = toWorld.preDivide(world);
        // An image's box has no thickness, so a z of 1e-12 would already lie outside it.
        if (!isModel) own.z = 0;  // but for rounding
        if (!box.contains(own)) continue;
        nearest = world;
        depth = seen.z;
    }
    return nearest;
}
