/*
 * Turns a spline into a single 3D polyline: a curve is built from the control points, or laid
 * through the fit points where there are none, and sampled into vertices.
 */
#include "dwg/dwghandler.h"
#include "dwg/exploding/explode.h"
#include "dwg/exploding/splinecurve.h"

namespace Zuv {

std::vector<std::unique_ptr<DbEntity>> Explode(const DbSpline& spline) {
    const bool hasCurve = !spline.controlPoints.empty();
    std::vector<Point<3>> fitPoints = spline.fitPoints;
    // The first fit point is repeated at the end so that the curve through them comes back to its
    // start; a spline with control points doesn't use this list.
    if (spline.closed && !fitPoints.empty()) fitPoints.push_back(fitPoints.front());
    const SplineCurve curve =
        hasCurve ? SplineCurve(spline.degree, spline.knots, spline.weights, spline.controlPoints)
                 : SplineCurve::through(fitPoints);
    auto polyline = std::make_unique<Db3dPolyline>();
    polyline->layer = spline.layer;
    polyline->material = spline.material;
    polyline->colour = spline.colour;
    constexpr int perControlPoint = 8;
    for (const Point<3>& p : curve.points(perControlPoint)) polyline->vertices.push_back({p});
    std::vector<std::unique_ptr<DbEntity>> parts;
    parts.push_back(std::move(polyline));
    return parts;
}

}  // namespace Zuv
