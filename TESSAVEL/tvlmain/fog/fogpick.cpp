/*
 * Turns places picked in the picture into fog settings. PlaceFog chooses by the part: placeEnd
 * writes one end, reach the range, and moveLine shifts both ends. Points in space and their ranges
 * are kept in millimetres, places on the screen in pixels. In a cube map, distances and shifts on
 * the screen are worked out on a plane that touches the sphere around the eye, the same way the
 * fog is measured during a stroke.
 */
#include "tvlmain/fog/fogpick.h"

#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/fog/fogmeasure.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

using Settings = FogSettings;

// The normal points away from the eye, so subtracting brings the point towards the eye by the
// offset.
Point<3> raised(const Settings& s, const FogPlace& place) {
    return place.surface - place.normal * s.centrePickOffset;
}

void placeEnd(Settings& s, bool full, VumoDocument& document, const FogPlace& place) {
    switch (s.fogType) {
        case Settings::FogDepth: {
            const ProjectionParams& camera = document.camera;
            // Goes from depth code to world units to millimetres: near depth 10, depth 2000, a
            // depth unit of 0.01 and 2 mm to a unit give (10 + 20) * 2 = 60.
            const double depth =
                document.projection()->seamlessDepth(place.pixel.x, place.pixel.y, place.depth);
            (full ? s.full : s.none) =
                float((camera.nearDepth + depth * DepthUnit(camera)) * MillimetresPerWorldUnit(camera));
            break;
        }
        case Settings::FogHeight:
            (full ? s.full : s.none) = float(place.surface.z);
            break;
        case Settings::FogPoints:
            (full ? s.fullPoint : s.nonePoint) = place.surface;
            break;
        case Settings::FogLine:
            (full ? s.fullPoint : s.nonePoint) = raised(s, place);
            break;
        // With an axis of unit length this is the sine of the ray's angle above the plane across
        // the axis: 0 within that plane, 1 along the axis.
        case Settings::FogElevation:
            (full ? s.fullElev : s.noneElev) = float(
                dot(document.projection()->viewingRay(place.pixel.x, place.pixel.y).unit(), s.elevAxis));
            break;
        case Settings::FogImageGradient:
        case Settings::FogImageLine:
            (full ? s.full2D : s.none2D) = place.pixel;
            break;
    }
}

bool endsDiffer(const Settings& s) {
    switch (s.fogType) {
        case Settings::FogDepth:
        case Settings::FogHeight:
            return s.full != s.none;
        case Settings::FogElevation:
            return s.fullElev != s.noneElev;
        case Settings::FogPoints:
        case Settings::FogLine:
            return s.fullPoint.distance(s.nonePoint) > 0;
        default:
            return s.full2D != s.none2D;
    }
}

// From the line through both points, also beyond them.
double distanceFromLine(const Vector<3>& toPoint, const Vector<3>& along) {
    // A line without length has no finite direction, and the distance is then that to the point
    // itself. Otherwise the part along the line is taken off: (3, 4, 0) and a line along x give 4.
    const Vector<3> direction = along.unit();
    return std::isfinite(direction.x) ? (toPoint - direction * dot(toPoint, direction)).length()
                                      : toPoint.length();
}

// In pixels. Stays as it is where a panorama shows what lies behind.
void reachPixel(Settings& s, VumoDocument& document, PixelPoint pixel) {
    const Zuv::Handle<ViewProj> view = document.projection();
    const auto flat = [](PixelPoint from, PixelPoint to) {
        return Vector<3>{double(to.x) - from.x, double(to.y) - from.y, 0};
    };
    const bool isLine = s.fogType == Settings::FogImageLine;
    if (!view->isCubeMap()) {
        s.range2D = float(isLine ? distanceFromLine(flat(s.full2D, pixel), flat(s.full2D, s.none2D))
                                 : flat(s.centre2D, pixel).length());
        return;
    }
    const auto ray = [&](PixelPoint p) { return view->viewingRay(p.x, p.y).unit(); };
    const Vector<3> full = ray(s.full2D), none = ray(s.none2D);
    // For a line the plane touches half way between the ends. The line then passes through the
    // origin of the offsets, and full - none, of unit rays, runs within the plane.
    const PanoramaPlane plane(view, isLine ? full + none : ray(s.centre2D));
    Vector<3> offset;
    if (!plane.offsetAt(pixel.x, pixel.y, offset)) return;
    const double distance = isLine ? distanceFromLine(offset, full - none) : offset.length();
    // Back from radii to pixels, the reverse of what MakeCentredFog does: 0.5 on faces of 1024
    // gives 256.
    if (std::isfinite(distance)) s.range2D = float(distance * view->faceSize() / 2);
}

void reach(Settings& s, VumoDocument& document, const FogPlace& place) {
    if (s.fogType == Settings::FogImageCentre || s.fogType == Settings::FogImageLine)
        reachPixel(s, document, place.pixel);
    else if (s.fogType == Settings::FogLine)
        s.range = float(distanceFromLine(place.surface - s.fullPoint, s.nonePoint - s.fullPoint));
    else
        s.range = float(s.centre.distance(place.surface));
}

void moveLine(Settings& s, VumoDocument& document, const FogPlace& from, const FogPlace& to) {
    if (s.fogType == Settings::FogLine) {
        // The way starts on the line, which already has its offset, so the target alone is raised.
        const Vector<3> way = raised(s, to) - from.surface;
        s.fullPoint = s.fullPoint + way;
        s.nonePoint = s.nonePoint + way;
        return;
    }
    const Zuv::Handle<ViewProj> view = document.projection();
    if (!view->isCubeMap()) {
        const int x = to.pixel.x - from.pixel.x, y = to.pixel.y - from.pixel.y;
        s.full2D = {s.full2D.x + x, s.full2D.y + y};
        s.none2D = {s.none2D.x + x, s.none2D.y + y};
        return;
    }
    const auto ray = [&](PixelPoint p) { return view->viewingRay(p.x, p.y); };
    const PanoramaAxes before(*view, ray(from.pixel)), now(*view, ray(to.pixel));
    for (PixelPoint* end : {&s.full2D, &s.none2D}) {
        // Keeps the end's steps across and down while the plane moves from one pixel to the other.
        // Set off from the eye, the ray gives a point in space that the view turns back into a
        // pixel.
        const Vector<3> there = now.ahead + now.along(before.at(ray(*end)));
        const Point<3> pixel = view->worldToPixel(document.camera.eye + there);
        *end = {Zuv::RoundToPixel(pixel.x), Zuv::RoundToPixel(pixel.y)};
    }
}

}  // namespace

void PlaceFog(FogSettings& settings, FogPart part, VumoDocument& document, const FogPlace& place,
              const FogPlace* end) {
    switch (part) {
        case FogPart::None:
        case FogPart::Full: {
            const bool full = part == FogPart::Full;
            placeEnd(settings, full, document, place);
            if (!end) break;
            // The opposite end is tried on a copy. If both ends come out the same, the fog would
            // have no extent, so the first end stays as placed and the other as it was.
            Settings dragged = settings;
            placeEnd(dragged, !full, document, *end);
            if (endsDiffer(dragged)) settings = dragged;
            break;
        }
        case FogPart::Centre:
            if (settings.fogType == Settings::FogImageCentre)
                settings.centre2D = place.pixel;
            else
                settings.centre = raised(settings, place);
            // The new centre has to be set by now, since reach measures the range from it.
            if (end) reach(settings, document, *end);
            break;
        case FogPart::Range:
            reach(settings, document, end ? *end : place);
            break;
        case FogPart::Line:
            if (end) moveLine(settings, document, place, *end);
            break;
    }
}

// Without a view the flat middle is taken. In a cube map the mean of two pixels could fall on an
// unrelated face, so the unit directions are added instead, which halves the angle between them.
PixelPoint MiddleOfFogLine(const FogSettings& s, const VumoDocument& document) {
    const Zuv::Handle<ViewProj> view = document.projection();
    if (!view || !view->isCubeMap()) return {(s.full2D.x + s.none2D.x) / 2, (s.full2D.y + s.none2D.y) / 2};
    const auto ray = [&](PixelPoint p) { return CubePixelToDirection(view->faceSize(), p).unit(); };
    return CubeDirectionToFacePixel(view->faceSize(), Point<3>() + ray(s.full2D) + ray(s.none2D));
}
