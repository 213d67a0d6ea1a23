#pragma once

#include <vector>

#include "tvlmain/document/pixel.h"
#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"

// Cube-map pixels. A cube map is six square faces of s × s pixels side by side. Seen from the eye, in the
// camera frame:
//
//     face             0 front  1 right  2 back   3 left   4 up     5 down
//     looks along      +z       +x       -z       -x       +y       -y
//     columns go to    +x       -z       -x       +z       +x       +x
//     rows go to       -y       -y       -y       -y       +z       -z
//
// The first and last columns and rows of a face lie exactly on the cube's edges. So every border pixel has a
// copy on the neighbouring face, and a corner pixel has two. The canonical copy is the one with the smallest
// column, then row.

// Towards the pixel. The largest component is exactly 1 or -1.
Zuv::Vector<3> CubePixelToDirection(int s, const Zuv::Point<2>& pixel);
inline Zuv::Vector<3> CubePixelToDirection(int s, PixelPoint pixel) {
    return CubePixelToDirection(s, Zuv::Point<2>{double(pixel.x), double(pixel.y)});
}

// The pixel in which a direction ends: that of the face it belongs to, or of a given face's endless plane
// (exact, with the column counted from face 0), or the nearest pixel of a given face.
PixelPoint CubeDirectionToFacePixel(int s, const Zuv::Point<3>& direction);
Zuv::Point<2> CubeDirectionOnFace(int s, const Zuv::Point<3>& direction, int face);
PixelPoint CubeDirectionToPixelOnFace(int s, const Zuv::Point<3>& direction, int face);

PixelPoint CanonicalCubePixel(int s, PixelPoint pixel);

// Where a pixel lies when the cube is unfolded around the given face: on that face its own copy, else beyond
// its edges.
PixelPoint CubeFaceCoords(int s, int x, int y, int face);

// The square of a radius around a pixel, as far as it lies on the given face.
Zuv::IntExtent CubeFaceRect(int s, int x, int y, int radius, int face);

// Moves a pixel over the cube's surface. True when it crossed an edge.
bool StepCubePixel(int s, int& x, int& y, int dx, int dy);

// The straight way from one direction to another: false when both share a face, else true with the point
// where the way leaves the face of the first.
bool CubeFaceExit(const Zuv::Point<3>& a, const Zuv::Point<3>& b, Zuv::Point<3>& exit, int& face);

// The edges that the straight way between two pixels crosses: for each, the last pixel before and the first
// after it.
std::vector<PixelPoint> CubeSegmentCrossings(int s, PixelPoint from, PixelPoint to);
