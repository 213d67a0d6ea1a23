#pragma once

#include <vector>

#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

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
// column.

// Towards a pixel, also between pixels. The largest component is exactly 1 or -1.
Zuv::Vector<3> CubePixelToDirection(int s, const Zuv::Point<2>& pixel);
inline Zuv::Vector<3> CubePixelToDirection(int s, PixelPoint pixel) {
    return CubePixelToDirection(s, Zuv::Point<2>{double(pixel.x), double(pixel.y)});
}
// The same, s - 1 times as long: whole numbers, which are equal for all copies of a pixel.
Zuv::Vector<3> CubePixelVector(int s, PixelPoint pixel);

// The direction as somebody sees it who looks along the face's axis: how far right, up and ahead it goes.
Zuv::Vector<3> InCubeFaceFrame(int face, const Zuv::Vector<3>& direction);

// Where a direction ends: exact column and row, and the length of its largest component.
Zuv::Point<3> DirectionToCubePixel(int s, const Zuv::Point<3>& direction);
// The nearest pixel. On an edge it is that of the lower face.
PixelPoint CubeDirectionToFacePixel(int s, const Zuv::Point<3>& direction);
// Where a direction meets the endless plane of a given face, and the face's pixel nearest to that.
Zuv::Point<2> CubeDirectionOnFace(int s, const Zuv::Point<3>& direction, int face);
PixelPoint CubeDirectionToPixelOnFace(int s, const Zuv::Point<3>& direction, int face);

// A pixel's copy on a given face, if it has one there; the pixel itself on its own face.
bool CubePixelCopy(int s, PixelPoint pixel, int face, PixelPoint& copy);
PixelPoint CanonicalCubePixel(int s, PixelPoint pixel);

// Where a pixel lies when the cube is unfolded around the given face: on that face its own copy, else beyond
// its edges. The second takes positions between pixels, and the face they are counted on.
PixelPoint CubeFaceCoords(int s, int x, int y, int face);
Zuv::Point<2> CubeFaceCoords(int s, const Zuv::Point<2>& position, int from, int to);

// The square of a radius around a pixel, as far as it lies on the given face.
Zuv::IntExtent CubeFaceRect(int s, int x, int y, int radius, int face);

// A step of so many pixels to the right and down on a face, straight on through space, as another face shows
// it: a part t of it leads from pixel p to (p + t·(x, y)) / (1 + t·z). On the face itself z is 0.
Zuv::Vector<3> CubeStepOnFace(int s, int face, const Zuv::Vector<2>& step, int other);

// Moves a pixel over the cube's surface, straight on across edges. True when it crossed one.
bool StepCubePixel(int s, int& x, int& y, int dx, int dy);

// The straight way from one direction to another: false when both share a face, else true with the point
// where the way leaves a's face. face is -1 when there is no such way.
bool CubeFaceExit(const Zuv::Point<3>& a, const Zuv::Point<3>& b, Zuv::Point<3>& exit, int& face);

// The edges that the straight way between two pixels crosses: for each, its pixel on the face before it and
// the one on the face after it, which is its copy or a neighbour of that.
std::vector<PixelPoint> CubeSegmentCrossings(int s, PixelPoint from, PixelPoint to);
