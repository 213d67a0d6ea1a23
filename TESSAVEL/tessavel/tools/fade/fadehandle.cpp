/*
 * Draws the outline of a fade on the picture or in the world, tells which part of it the mouse is
 * over, and moves that part. partAt names the part, grab keeps it with a copy of the fade, and
 * each drag starts again from that copy, so that moves don't add up. draw drags first, so the
 * outline follows the mouse. World places and ranges are held in millimetres: they are divided by
 * the millimetres per world unit for use in the document, and multiplied on the way back.
 */
#include "tessavel/tools/fade/fadehandle.h"

#include <cmath>
#include <vector>

#include "tvlmain/document/document.h"
#include "tvlmain/fog/fogmeasure.h"
#include "tvlmain/program.h"
#include "tvlmain/pseudocursor/worldoutline.h"
#include "zuvcore/rounding.h"

using Platform::Context;
using Zuv::Point;
using Zuv::Vector;

namespace {

// Curves that follow each other, in whole pixels.
class Chain {
public:
    void add(const std::array<Point<2>, 4>& curve) {
        // A later curve leaves out its first point, which has to be the last point of the curve
        // before. One curve gives 4 points, two give 7 and the four quarters of a ring 13.
        for (std::size_t i = points.empty() ? 0 : 1; i < curve.size(); ++i)
            points.push_back({Zuv::RoundToPixel(curve[i].x), Zuv::RoundToPixel(curve[i].y)});
    }
    void draw(Context& context, VumoViewBase& view, PixelPoint around) const {
        view.drawBezierChain(context, around, points);
    }

private:
    std::vector<PixelPoint> points;
};

}  // namespace

FogPlace PickedFogPlace(const VumoDocument& document) {
    const PickedPoint picked = GetPickedPoint();
    const double unit = MillimetresPerWorldUnit(document.camera);
    return {picked.pixel, picked.depth, Point<3>() + (picked.world - Point<3>()) * unit,
            GetPickedPlane().normal()};
}

bool FadeHandle::isLine() const {
    return fade.fogType == FogSettings::FogLine || fade.fogType == FogSettings::FogImageLine;
}

HandleSpace FadeHandle::spaceIn(const VumoDocument& document) const {
    return {document, fade.isOnScreen() ? HandleSpace::Picture : HandleSpace::World};
}

Point<3> FadeHandle::placeOf(FogPart part, const VumoDocument& document) const {
    // Asks for the centre or an end: any part but Centre and Full gives the none point, so Range
    // and Line have no place of their own here.
    if (fade.isOnScreen())
        return spaceIn(document).pointAt(part == FogPart::Centre ? fade.centre2D
                                         : part == FogPart::Full ? fade.full2D
                                                                 : fade.none2D);
    const Point<3>& place = part == FogPart::Centre ? fade.centre
                            : part == FogPart::Full ? fade.fullPoint
                                                    : fade.nonePoint;
    return Point<3>() + (place - Point<3>()) / MillimetresPerWorldUnit(document.camera);
}

// ---- Taking hold of it

std::optional<FogPart> FadeHandle::partAt(const VumoViewBase& view, PixelPoint mouse) const {
    const VumoDocument& document = view.document();
    const HandleSpace space = spaceIn(document);
    const auto isAt = [&](const Point<3>& place) {
        const auto pixel = space.pixelOf(place);
        return pixel && IsAtHandle(view, mouse, *pixel);
    };
    if (!isLine()) return isAt(placeOf(FogPart::Centre, document)) ? FogPart::Centre : FogPart::Range;

    const Point<3> full = placeOf(FogPart::Full, document), none = placeOf(FogPart::None, document);
    // The ends are tried before the line, since the nearest point of the line is at its end there
    // too. Where both ends coincide, Full wins.
    if (isAt(full)) return FogPart::Full;
    if (isAt(none)) return FogPart::None;
    const Point<3> nearest = NearestBetween(full, none, space.sight(mouse));
    if (isAt(nearest)) return FogPart::Line;
    // Nothing to take hold of if the nearest point has no pixel, or if both ends fall on the same
    // one and no line is seen.
    if (!space.pixelOf(nearest) || space.pixelOf(full) == space.pixelOf(none)) return {};
    return FogPart::Range;
}

void FadeHandle::grab(FogPart part, const VumoViewBase& view, PixelPoint mouse) {
    const VumoDocument& document = view.document();
    FogPlace at{.pixel = mouse};
    if (part == FogPart::Line) {
        // A line can be held anywhere along it, so the start of the drag is the point of the line
        // nearest to the mouse, not the surface behind it.
        const Point<3> nearest =
            NearestBetween(placeOf(FogPart::Full, document), placeOf(FogPart::None, document),
                           spaceIn(document).sight(mouse));
        at.surface = Point<3>() + (nearest - Point<3>()) * MillimetresPerWorldUnit(document.camera);
    }
    grabbed = {part, fade, at};
}

bool FadeHandle::drag(VumoViewBase& view) {
    if (!grabbed) return false;
    VumoDocument& document = view.document();
    FogPlace place = PickedFogPlace(document);
    if (!fade.isOnScreen()) {
        if (grabbed->part == FogPart::Range) {
            // The range is measured on a plane through the centre or line that faces the viewer,
            // so no surface has to be hit. Other parts go to the picked place, which must be
            // inside the picture.
            const auto reached = spaceIn(document).pointOn(planeForRange(document), place.pixel);
            if (!reached) return false;
            place.surface = Point<3>() + (*reached - Point<3>()) * MillimetresPerWorldUnit(document.camera);
        } else if (!document.tiles.contains(place.pixel.x, place.pixel.y)) {
            return false;
        }
    }
    fade = grabbed->before;
    if (grabbed->part == FogPart::Line)
        PlaceFog(fade, FogPart::Line, document, grabbed->at, &place);
    else
        PlaceFog(fade, grabbed->part, document, place);
    return true;
}

// ---- Drawing

void FadeHandle::draw(Context& context, PixelPoint, VumoViewBase& view) {
    drag(view);
    if (fade.isOnScreen())
        drawOnPicture(context, view);
    else if (view.document().projection())
        drawInWorld(context, view);
}

void FadeHandle::drawOnPicture(Context& context, VumoViewBase& view) const {
    const double range = fade.range2D;
    Chain outline;
    if (!isLine()) {
        Vector<2> from{range, 0}, to{0, range};
        // Each step turns both vectors by a quarter: the old end becomes the start, and the old
        // start, negated, the end. With range r they run (r, 0), (0, r), (-r, 0), (0, -r) and
        // back.
        for (int i = 0; i < 4; ++i, to = -std::exchange(from, to)) outline.add(QuarterEllipse({}, from, to));
        view.drawSquareMarker(context, fade.centre2D);
        return outline.draw(context, view, fade.centre2D);
    }

    Vector<2> half{(double(fade.full2D.x) - fade.none2D.x) / 2, (double(fade.full2D.y) - fade.none2D.y) / 2};
    if (const auto projection = view.document().projection(); projection && projection->isCubeMap()) {
        const auto ray = [&](PixelPoint p) { return projection->viewingRay(p.x, p.y).unit(); };
        // On a cube map the difference in pixels says nothing across faces. The line is laid out
        // around the direction midway between both ends instead; rays that are opposite cancel out
        // and leave no such direction.
        const PanoramaAxes axes(*projection, ray(fade.full2D) + ray(fade.none2D));
        if (!std::isfinite(axes.ahead.x)) return;  // they lie opposite each other
        half = axes.at(ray(fade.full2D)) * (projection->faceSize() / 2.0);
    }
    const Vector<2> along = half.length() > 0 ? half.unit() * range : Vector<2>{range, 0};
    for (const double side : {1.0, -1.0}) {
        // Each round makes one straight side and the cap that follows it, and the second round
        // starts where the first cap ended. With half = (10, 0) and a range of 4, the first side
        // runs from (-10, -4) to (10, -4), and its cap through (14, 0) to (10, 4). An infinite
        // line keeps just the two sides.
        const Vector<2> end = half * side, ahead = along * side, beside{ahead.y, -ahead.x};
        const Point<2> from = Point<2>() - end + beside, to = Point<2>() + end + beside;
        Chain rim;
        rim.add({from, from, to, to});
        if (!fade.infiniteLine) {
            rim.add(QuarterEllipse(Point<2>() + end, beside, ahead));
            rim.add(QuarterEllipse(Point<2>() + end, ahead, -beside));
        }
        rim.draw(context, view, MiddleOfFogLine(fade, view.document()));
    }
    view.drawLine(context, fade.full2D, fade.none2D);
    view.drawSquareMarker(context, fade.full2D);
    view.drawSquareMarker(context, fade.none2D);
}

// Around a line, with its range as radius.
struct FadeHandle::Tube {
    Point<3> full, none;
    Vector<3> along;
    FacingAxes axes;
    double radius;
};

FadeHandle::Tube FadeHandle::tubeIn(const VumoDocument& document) const {
    const Point<3> full = placeOf(FogPart::Full, document), none = placeOf(FogPart::None, document);
    const Vector<3> sight = spaceIn(document).sightTo(Point<3>::midPoint(full, none));
    // Ends that coincide have no direction, so the x axis stands in.
    const Vector<3> along = full == none ? Vector<3>{1, 0, 0} : (none - full).unit();
    return {full, none, along, FacingAxes(along, sight),
            fade.range / MillimetresPerWorldUnit(document.camera)};
}

// Faces the viewer, and holds the centre or the line.
Zuv::Plane FadeHandle::planeForRange(const VumoDocument& document) const {
    if (isLine()) {
        const Tube tube = tubeIn(document);
        return {tube.axes.nearer, tube.full};
    }
    const Point<3> centre = placeOf(FogPart::Centre, document);
    return {spaceIn(document).sightTo(centre), centre};
}

void FadeHandle::drawInWorld(Context& context, VumoViewBase& view) const {
    const VumoDocument& document = view.document();
    const HandleSpace space = spaceIn(document);
    const auto drawMarker = [&](const Point<3>& place) {
        if (const auto pixel = space.pixelOf(place)) view.drawSquareMarker(context, *pixel);
    };
    if (!isLine()) {
        // The circle lies in the same plane that a drag of the range is measured on.
        const Zuv::Plane plane = planeForRange(document);
        DrawFacingCircle(context, view, plane.point(), plane.normal(),
                         fade.range / MillimetresPerWorldUnit(document.camera));
        return drawMarker(plane.point());
    }

    const Tube tube = tubeIn(document);
    const Vector<3> across = tube.axes.across * tube.radius;
    view.drawLine3d(context, tube.full, tube.none);
    view.drawLine3d(context, tube.full + across, tube.none + across);
    view.drawLine3d(context, tube.full - across, tube.none - across);
    if (!fade.infiniteLine) {  // it goes on round the ends
        const Vector<3> beyond = tube.along * tube.radius;
        // The two quarters at an end go from one side line, by the point furthest out, to the
        // other. The direction is negated at the full end so that both caps point away from the
        // line.
        for (const auto& [end, way] : {std::pair(tube.full, -beyond), std::pair(tube.none, beyond)}) {
            view.drawBezier3d(context, QuarterEllipse(end, across, way));
            view.drawBezier3d(context, QuarterEllipse(end, way, -across));
        }
    }
    for (const Point<3>& end : {tube.full, tube.none}) DrawRim(context, view, end, tube.axes, tube.radius);
    for (const Point<3>& end : {tube.full, tube.none}) drawMarker(end);
}
