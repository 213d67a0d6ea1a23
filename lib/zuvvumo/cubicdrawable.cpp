/*
 * Draws a flat perspective view of a cube map, row by row. Each output row is split into spans
 * that stay on one face, and on a span the position in the cube map is linear in homogeneous
 * coordinates. So a start and a step are enough for CubeTiles to fetch a run of pixels. The face
 * transforms that give them depend on the view's directions, focal length and centre, and must be
 * updated after these change and before drawing.
 */
#include "zuvvumo/cubicdrawable.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/facerects.h"

using Zuv::NonUniformTransform;
using Zuv::Point;
using Zuv::Vector;

// The focal length makes a face pixel straight ahead scale output pixels wide: a face spans 2 *
// focalLength = faceSize * scale. The centre is half of size - 1 because whole coordinates are the
// middles of pixels.
CubicDrawable::CubicDrawable(const CubicDrawable& source, int width, int height, double scale)
    : forward(source.forward),
      right(source.right),
      up(source.up),
      faceSize(source.faceSize),
      focalLength(source.faceSize * scale * 0.5),
      centre{(width - 1) * 0.5, (height - 1) * 0.5},
      smooth(source.smooth) {
    CubicDrawable::updateFaceTransforms();
}

// Finds the ray through output pixel (0, 0), then for each face the matrix from output pixels to
// homogeneous cube-map positions. The ray of pixel (x, y) is cornerRay + right * x - up * y.
void CubicDrawable::updateFaceTransforms() {
    cornerRay = forward * focalLength - right * centre.x + up * centre.y;
    // So little less than to its edge pixels' middles that no ray is taken for one of the next face.
    constexpr double least = 0.0001;
    // For a face of 512 pixels, a ray on its edges lands at 0.00015 or 510.99995 from the face's
    // first column, just inside the outermost pixels' middles.
    const double half = (faceSize - 1) * 0.5 - least, middle = (faceSize - 1 + least) * 0.5;
    for (int face = 0; face < 6; ++face) {
        const auto onFace = [&, column = face * faceSize + middle](const Vector<3>& ray) {
            const Vector<3> seen = InCubeFaceFrame(face, ray);
            return Vector<3>{column * seen.z + half * seen.x, middle * seen.z - half * seen.y, seen.z};
        };
        // preMultiply weighs these rows with x, y and 1. The first is therefore the change per
        // column, the second per row, and the third the place of pixel (0, 0).
        faceTransforms[std::size_t(face)] =
            NonUniformTransform<3>::makeFromRows(onFace(right), onFace(-up), onFace(cornerRay));
    }
}

// False only when cancelled, which is looked at once per row; rows already drawn stay drawn.
// Nothing to draw counts as success.
bool CubicDrawable::drawRows(const FaceRects& region, const Zuv::IntExtent& output,
                             const CubeTiles::Source& source, const std::atomic<bool>* cancel) {
    if (output.isEmpty() || faceSize < 1 || region.count() < 6) return true;
    const double pixelSize = 2 * focalLength / faceSize;  // of the faces' pixels, straight ahead
    const bool blends = smooth && pixelSize < 2;
    // Halves while a kept pixel stays no larger than about one output pixel, at most 4 times. A
    // pixelSize of 0.25 gives 0.5, then 1.0, and stops before 2.0, so 2 halvings. The extra 0.01
    // leaves room for rounding.
    int halvings = 0;
    while (blends && halvings < 4 && pixelSize * (2 << halvings) < 1.01) ++halvings;
    tiles.prepare(faceSize, halvings, blends);

    std::vector<RgbaPixel> run(std::size_t(std::int64_t(output.max.x) - output.min.x + 1));
    for (int y = output.min.y; y <= output.max.y; ++y) {
        if (cancel && *cancel) return false;
        for (int x = output.min.x, last; x <= output.max.x; x = last + 1) {
            int face = 0;
            Point<3> start;
            Vector<3> step;
            last = faceSpan(x, y, face, output.max.x, start, step);

            // The region's part of it lies between two columns.
            double first = 0, end = last - x;
            // Each border is a linear function of the column, already multiplied by z to avoid
            // dividing. With -9.5 at the start and 0.5 per column, the part begins at column 19.
            const auto limit = [&](double atStart, double perColumn) {  // it is where this isn't negative
                if (perColumn > 0) first = std::max(first, -atStart / perColumn);
                if (perColumn < 0) end = std::min(end, -atStart / perColumn);
                if (perColumn == 0 && atStart < 0) end = -1;
            };
            const Zuv::IntExtent& shown = region[face];
            if (shown.isEmpty()) continue;
            limit(start.x - (shown.min.x - 0.5) * start.z, step.x - (shown.min.x - 0.5) * step.z);
            limit((shown.max.x + 0.5) * start.z - start.x, (shown.max.x + 0.5) * step.z - step.x);
            limit(start.y - (shown.min.y - 0.5) * start.z, step.y - (shown.min.y - 0.5) * step.z);
            limit((shown.max.y + 0.5) * start.z - start.y, (shown.max.y + 0.5) * step.z - step.y);
            // Has to come before the conversions to int: past it both limits lie within the span,
            // while before it a nearly flat slope can make first huge.
            if (first > end) continue;
            // Only whole columns inside count: limits of 2.3 and 7.8 give from 3 and a count of 5.
            const int from = int(std::ceil(first)), count = int(std::floor(end)) - from + 1;
            if (count < 1) continue;
            tiles.read(source, face, start + step * from, step, count, run.data());
            drawRun(x + from, y, count, run.data(), {});
        }
    }
    return true;
}

// Finds the face that pixel (x, y) shows and the last column, up to the given one, to which the
// span goes. start and step are the homogeneous position at x and its change per column.
int CubicDrawable::faceSpan(int x, int y, int& face, int last, Point<3>& start, Vector<3>& step) const {
    const auto showsOnFace = [&](int column, int candidate) {
        const Point<3> p =
            faceTransforms[std::size_t(candidate)].preMultiply(Point<3>{double(column), double(y), 1});
        const int px = Zuv::RoundToPixel(p.x / p.z), py = Zuv::RoundToPixel(p.y / p.z);
        return px >= candidate * faceSize && px < (candidate + 1) * faceSize && py >= 0 && py < faceSize;
    };

    // The face is that of the direction's largest component; on an edge, of those the first that has the
    // pixel.
    const Vector<3> row = cornerRay - up * y, d = row + right * x;
    const double largest = std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)});
    const bool faces[] = {d.z == largest,  d.x == largest, d.z == -largest,
                          d.x == -largest, d.y == largest, d.y == -largest};
    const auto candidates = std::count(std::begin(faces), std::end(faces), true);
    // If no component equals the largest, as can happen with NaN, the search ends at 6, which
    // becomes face 0.
    face = int(std::find(std::begin(faces), std::end(faces), true) - std::begin(faces)) % 6;
    if (candidates > 1) {
        for (int candidate = 0; candidate < 6; ++candidate) {
            if (!faces[candidate] || !showsOnFace(x, candidate)) continue;
            face = candidate;
            break;
        }
    }

    // The row leaves the face where another component becomes as large.
    const int major = candidates > 1 || face == 0 || face == 2 ? 2 : face == 1 || face == 3 ? 0 : 1;
    double leaves = last;
    for (int other = 0; other < 3; ++other) {
        if (other == major) continue;
        for (const int sign : {-1, 1}) {
            // Solves sign * d[other] = d[major] for the column. With z always 1 and x growing by
            // 0.01 from 0, that is column 100. A zero divisor gives infinity or NaN, and neither
            // shortens the span.
            const double column = (sign * row[other] - row[major]) / (right[major] - sign * right[other]);
            if (column > x) leaves = std::min(leaves, column);
        }
    }
    // Rounding can put this column just across the edge, so it is tested and moved back. It never
    // falls below x, so drawRows, which goes on at the next column, always advances.
    int end = Zuv::ToPixel(std::floor(leaves));
    while (end > x && !showsOnFace(end, face)) --end;

    start = faceTransforms[std::size_t(face)].preMultiply(Point<3>{double(x), double(y), 1});
    step = faceTransforms[std::size_t(face)].preMultiply(Vector<3>{1, 0, 0});
    return end;
}
