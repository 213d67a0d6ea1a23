/*
 * Turns strokes and picks on the picture into the settings of a light. PlaceLight looks up both
 * ends of a stroke on the visible surface with PickSurfacePoint and changes, in a copy of the
 * stored light, what isn't fixed. PickLightPart sets a chosen part in place, from points already
 * in millimetres. In both, ranges go to the surface itself, while the lamp hangs before it by
 * centrePickOffset. World units become millimetres as soon as a point is read, so the arithmetic
 * after that needs no scale.
 */
#include "tvlmain/light/lightplacing.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/program.h"

using Light = LightParameters;
using Zuv::Point;
using Zuv::Vector;

namespace {

bool isDrag(const VumoViewBase& view, PixelPoint first, PixelPoint last) {
    constexpr double clickReach = 10;  // points of the view
    // Each axis counts by itself: 10 across and 10 down is still a click, 11 across and 0 down is
    // a drag.
    const Vector<2> way = view.pixelToView({double(last.x), double(last.y)}) -
                          view.pixelToView({double(first.x), double(first.y)});
    return std::abs(way.x) > clickReach || std::abs(way.y) > clickReach;
}

// A stroke that ends at the light itself says nothing of its reach.
void reach(Light& light, double distance) {
    constexpr double rounding = 1e-6;
    // A distance up to the rounding leaves dirRange as it was, so a stroke can't shrink it to
    // nothing.
    if (distance > rounding) light.dirRange = std::min(distance, Light::Farthest);
}

// To the line between the ends, or the endless one.
double distanceFromLine(const Light& light, const Point<3>& place, bool isEndless) {
    const Vector<3> along = light.alongLine();
    // With a unit vector along the line, this is how far from nonePoint the perpendicular meets
    // it. For ends at 0 and 100 on the x axis and a place at (130, 40, 0) it is 130: the endless
    // line is 40 away. Clamped to 100, the distance goes to the end instead: 50.
    double foot = dot(place - light.nonePoint, along);
    if (!isEndless) foot = std::clamp(foot, 0.0, light.fullPoint.distance(light.nonePoint));
    return place.distance(light.nonePoint + along * foot);
}

}  // namespace

std::optional<LitPlace> PickSurfacePoint(const VumoViewBase& view, PixelPoint pixel) {
    VumoDocument& document = view.document();
    if (!document.tiles.contains(pixel.x, pixel.y)) return {};
    const double unit = MillimetresPerWorldUnit(document.camera);
    const auto inMillimetres = [&](const Point<3>& p) { return ToPoint(ToVector(p) * unit); };
    // While a base channel is on view, depth and normal both come from the base picture; otherwise
    // both come from the surface frame.
    if (view.displayMode() & (BaseColour | BaseDepth | BaseMaterial)) {
        const std::uint32_t depth = document.baseDepthAt(pixel.x, pixel.y);
        return LitPlace{inMillimetres(document.pixelToWorld(pixel.x, pixel.y, depth)),
                        document.surfacePlaneAt(pixel.x, pixel.y, nullptr, true).normal()};
    }
    const SurfaceFrame surface = document.surfaceFrameAt(pixel, {}, false, nullptr);
    return LitPlace{inMillimetres(surface.origin), surface.normal};
}

LitPlace PickedLitPlace(const VumoDocument& document) {
    const double unit = MillimetresPerWorldUnit(document.camera);
    return {ToPoint(ToVector(GetPickedPoint().world) * unit), GetPickedPlane().normal()};
}

double DistanceFromLight(const Light& light, const Point<3>& place) {
    // Endless whatever infiniteLine says, unlike the strokes in PlaceLight, which stop at the ends
    // of a finite line.
    if (light.dirMode == Light::Line) return distanceFromLine(light, place, true);
    return place.distance(light.dirCentre);
}

Light PlaceLight(const Light& stored, const VumoViewBase& view, PixelPoint first, PixelPoint last) {
    Light light = stored;
    // Both ends are looked up before anything changes, so a stroke with either end outside returns
    // the light as stored.
    const auto from = PickSurfacePoint(view, first), to = PickSurfacePoint(view, last);
    if (!from || !to) return light;
    const bool dragged = isDrag(view, first, last);
    const double offset = light.centrePickOffset;

    if (light.dirMode == Light::Directional) {
        // A drag is read as the way towards the light. A click takes the normal turned round, as
        // that points away from the eye and the light has to fall on the side that is seen.
        if (!light.fixedDirection)
            light.normal = DirectionOr(dragged ? to->surface - from->surface : -from->normal, light.normal);
        return light;
    }
    if (light.dirMode == Light::Line) {
        if (light.dynamicPosition) {
            light.nonePoint = from->before(offset);
            light.fullPoint = to->before(offset);
        }
        // The stroke has drawn the line itself: from there to where it ended is only the way off the surface.
        if (!light.fixedRange && !light.dynamicPosition)
            reach(light, distanceFromLine(light, to->surface, light.infiniteLine));
        return light;
    }

    // Has to come first: range and direction below are measured from the new centre.
    if (light.dynamicPosition) light.dirCentre = from->before(offset);
    // With a lamp that stays where it is, even a click shows a way from it to the surface. A click
    // that has just placed the lamp shows none: the range stays, and the cone shines along the
    // normal, straight at the surface.
    const bool pointsThere = dragged || !light.dynamicPosition;
    if (!light.fixedRange && pointsThere) reach(light, to->surface.distance(light.dirCentre));
    if (!light.fixedDirection)
        light.normal = DirectionOr(pointsThere ? to->surface - light.dirCentre : from->normal, light.normal);
    return light;
}

void PickLightPart(Light& light, LightPart part, const LitPlace& place, const LitPlace* end) {
    const double offset = light.centrePickOffset;
    const bool isCone = light.dirMode == Light::Cone;
    switch (part) {
        case LightPart::FullPoint:
        case LightPart::NonePoint: {
            const bool isFull = part == LightPart::FullPoint;
            (isFull ? light.fullPoint : light.nonePoint) = place.before(offset);
            // When both places are the same, the other end stays, so that the line doesn't shrink
            // to a point.
            if (end && light.dirMode == Light::Line && !(end->before(offset) == place.before(offset)))
                (isFull ? light.nonePoint : light.fullPoint) = end->before(offset);
            return;
        }
        case LightPart::Direction: {
            // This is the way the light travels. A cone stores it as it is, the directional light
            // stores the opposite. On a floor seen from above the normal is (0, 0, -1): a click
            // gives the cone (0, 0, -1) and the directional light (0, 0, 1).
            const Vector<3> shines = end ? end->surface - place.surface : place.normal;
            light.normal = DirectionOr(isCone ? shines : -shines, light.normal);
            return;
        }
        case LightPart::Centre:
            light.dirCentre = place.before(offset);
            if (!end) return;
            reach(light, end->surface.distance(light.dirCentre));
            if (isCone) light.normal = DirectionOr(end->surface - light.dirCentre, light.normal);
            return;
        case LightPart::Range:
            light.dirRange = std::min(DistanceFromLight(light, place.surface), Light::Farthest);
            return;
    }
}
