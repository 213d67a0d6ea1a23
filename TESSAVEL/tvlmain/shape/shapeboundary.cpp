/*
 * Gives the lines that bound a shape in a row of pixels, for the coverage to be clipped by. The
 * corners are brought into projection space first, and centre and half sides are derived from
 * them. A rectangle keeps its four edges for all rows. For an ellipse, each row is turned into a
 * line through a circle of radius 1, and the tangents at its two crossings become the edges.
 */
#include "tvlmain/shape/shapeboundary.h"

#include <cmath>

#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

ViewPolygon ShapeBoundary::cornersOf(const ShapeFigure& figure, const VumoDocument& document) {
    ViewPolygon corners;
    // The constructor relies on this order: the fourth corner less the first is the way across,
    // the second less the first the way down, and the first and third are opposite.
    for (const Point<2>& part : {Point<2>{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
        Point<3> corner = figure.at(part.x, part.y);
        if (figure.isInWorld) corner = document.projection()->toProjection().preMultiply(corner);
        // Without perspective there is nothing to divide by, so the third coordinate is set to 1.
        if (!figure.isInWorld || document.projection()->kind() == ViewProj::Kind::Parallel) corner.z = 1;
        corners.push_back(corner);
    }
    return corners;
}

ShapeBoundary::ShapeBoundary(const ShapeFigure& figure, const VumoDocument& document, int face)
    : face_(face),
      faceSize_(document.isCubeMap() ? document.projection()->faceSize() : 0),
      isEllipse_(figure.kind == ShapeSettings::Ellipse) {
    const ViewPolygon corners = cornersOf(figure, document);
    centre_ = ToVector(Point<3>::midPoint(corners[0], corners[2]));
    halfAcross_ = (corners[3] - corners[0]) * 0.5;
    halfDown_ = (corners[1] - corners[0]) * 0.5;
    // Rows of panoramas run the other way in projection space.
    isMirrored_ = (dot(centre_, halfAcross_.cross(halfDown_)) < 0) != (faceSize_ != 0);
    if (!isEllipse_)
        for (std::size_t i = 0; i < edges_.size(); ++i) edges_[i] = edge(corners[i], corners[(i + 1) % 4]);
}

EdgeLine ShapeBoundary::edge(Point<3> from, Point<3> to) const {
    // A drag to the left or upwards can reverse the order in which the corners go round. Swapping
    // the ends keeps the inside on the same side of each edge.
    if (isMirrored_) std::swap(from, to);
    return faceSize_ ? FaceLineOfSegment(from, to, face_, faceSize_) : LineOfSegment(from, to);
}

ShapeBoundary::RowLine ShapeBoundary::lineOfRow(double y) const {
    Vector<3> across{0, 1, -y};  // to all that shows in the row
    if (faceSize_) {
        const double left = double(face_) * faceSize_;
        across = CubePixelToDirection(faceSize_, Point<2>{left, y})
                     .cross(CubePixelToDirection(faceSize_, Point<2>{left + faceSize_ - 1, y}));
    }
    // A point of the ellipse's plane lies in the row where dot(across, centre + halfAcross * a +
    // halfDown * b) is 0. Divided by the length of the slope, this gives the line's distance from
    // the centre in the circle.
    const Vector<2> slope{dot(across, halfAcross_), dot(across, halfDown_)};
    const double steepness = slope.length(), distance = -dot(across, centre_) / steepness;
    return {distance, slope / steepness};
}

std::span<const EdgeLine> ShapeBoundary::edgesInRow(int y, double filter) {
    if (!isEllipse_) return edges_;

    // Rows that only touch it still hold some of it: the part of their pixels that is nearer to its middle.
    constexpr double nearlyTouching = 0.99, touching = 0.9999;
    RowLine line = lineOfRow(y);
    // The comparison is negated so that a distance that is not a number comes in here too, and
    // finds no edges below.
    if (!(std::abs(line.distance) < nearlyTouching)) {
        const RowLine above = lineOfRow(y - filter), below = lineOfRow(y + filter);
        line = std::abs(above.distance) < std::abs(below.distance) ? above : below;
        if (!(std::abs(line.distance) < touching)) return {};
    }
    const Vector<2> middle = line.away * line.distance;
    // Half the chord: at a distance of 0.6 it is 0.8 long.
    const Vector<2> half =
        Vector<2>{-line.away.y, line.away.x} * std::sqrt(1 - line.distance * line.distance);
    int count = 0;
    for (const Vector<2>& at : {middle - half, middle + half}) {
        const Vector<3> point = centre_ + halfAcross_ * at.x + halfDown_ * at.y;
        const Vector<3> tangent = halfAcross_ * at.y - halfDown_ * at.x;
        edges_[count++] = edge(ToPoint(point), ToPoint(point + tangent));
    }
    return {edges_.data(), 2};
}
