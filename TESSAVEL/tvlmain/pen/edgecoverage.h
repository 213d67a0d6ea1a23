#pragma once

#include "zuvcore/geometry.h"

// How much of each pixel lies on the inner side of a straight edge. Shapes with straight sides are painted
// row by row: a coverage row starts full, and each edge takes its part away.

// Inside is left of the direction as one sees the picture, whose rows go down.
struct EdgeLine {
    Zuv::Vector<2> direction;  // of unit length
    Zuv::Point<2> point;
};

// How an edge's share h of a pixel joins the value v that is in the row.
enum class CoverageMode {
    Set = 0,              // h
    Multiply = 1,         // v·h
    Difference = 2,       // v + h - 1: for the far side of a band, which may be narrower than a pixel
    MultiplyPartial = 3,  // v·h, but the less is taken the fuller the pixel is: full ones stay full
};

// One side of a shape, between points of a document's projection space.
struct ShapeSide {
    Zuv::Point<3> from, to;
    CoverageMode mode;
};

// Half the side of the square over which a pixel is averaged, at most.
inline constexpr double SoftFilter = 0.7071067811865476, HardFilter = 0.5;

// Applies the edge to row y, whose element 0 is column x0, and narrows [start, end) to what it leaves.
void ClipCoverageRowByEdge(const EdgeLine& edge, CoverageMode mode, double filter, int x0, int y, float* row,
                           int& start, int& end);

// The edge from p to q on a flat picture. Both are given as (x·z, y·z, z), which is the projection space of a
// perspective: z may be negative, behind the eye.
EdgeLine LineOfSegment(const Zuv::Point<3>& p, const Zuv::Point<3>& q);

// The same on one face of a cube map, in pixels of the whole strip, for points of its projection space. An
// edge that misses the face has all of it inside or all of it outside.
EdgeLine FaceLineOfSegment(const Zuv::Point<3>& p, const Zuv::Point<3>& q, int face, int faceSize);
