#pragma once

#include <array>
#include <span>

#include "tvlmain/pen/edgecoverage.h"
#include "tvlmain/shape/shapefigure.h"
#include "zuvvumo/facerects.h"

// The straight edges that bound a shape on one face of a document, row by row. An ellipse has other ones in
// each row: its tangents where the row crosses it.
class ShapeBoundary {
public:
    ShapeBoundary(const ShapeFigure& figure, const VumoDocument& document, int face);

    // None when the row misses it. Valid until the next call.
    std::span<const EdgeLine> edgesInRow(int y, double filter);

    static ViewPolygon cornersOf(const ShapeFigure& figure, const VumoDocument& document);

private:
    // A row as a straight line through the ellipse, in which that is a circle with a radius of 1.
    struct RowLine {
        double distance;      // of the line from the centre
        Zuv::Vector<2> away;  // to the line, a unit vector
    };
    RowLine lineOfRow(double y) const;
    EdgeLine edge(Zuv::Point<3> from, Zuv::Point<3> to) const;

    const int face_, faceSize_;  // 0: a flat picture
    // In the document's projection space. There the way from the picture to the shape's plane is a linear
    // one.
    Zuv::Vector<3> centre_, halfAcross_, halfDown_;
    bool isMirrored_ = false, isEllipse_ = false;
    std::array<EdgeLine, 4> edges_;
};
