/*
 * Hands bitmap pixels to a drawing target, either flat or seen as a cube map. A flat region goes
 * over in blocks, each inside one tile. For a cube map, drawRows walks the view's rows and asks
 * faceSpan how far it can stay on one face, then steps a homogeneous point across that stretch and
 * fetches colours through the callback given by drawCubic. faceSpan only reads the view's vectors
 * and face transforms, so these must be set before drawing starts.
 */
#include "tvlmain/document/drawable.h"

#include <cmath>

using Zuv::Point;
using Zuv::Vector;

int CubicDrawable::faceSpan(int x, int y, int& face, int last, Point<3>& start, Vector<3>& step) const {
    const auto showsOnFace = [&](int column, int candidate) {
        // The faces lie side by side in one strip: with faceSize_ 256, face 2 owns pixel columns
        // 512 to 767.
        const Point<3> p = faceTransforms_[candidate].preMultiply(Point<3>{double(column), double(y), 1});
        const int px = Zuv::RoundToPixel(p.x / p.z), py = Zuv::RoundToPixel(p.y / p.z);
        return px >= candidate * faceSize_ && px < (candidate + 1) * faceSize_ && py >= 0 && py < faceSize_;
    };

    // The face is that of the direction's largest component; on an edge, of those the first that has the
    // pixel.
    const Vector<3> row = origin_ - rowStep_ * y, d = row + columnStep_ * x;
    const double largest = std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)});
    const bool faces[] = {d.z == largest,  d.x == largest, d.z == -largest,
                          d.x == -largest, d.y == largest, d.y == -largest};
    const auto candidates = std::count(std::begin(faces), std::end(faces), true);
    // If no comparison holds, as with NaN components, find gives 6 and the remainder turns that
    // into face 0 instead of an index past the array.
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
            const double column =
                (sign * row[other] - row[major]) / (columnStep_[major] - sign * columnStep_[other]);
            // Parallel components divide by zero; the infinity or NaN that results never lowers
            // the limit.
            if (column > x) leaves = std::min(leaves, column);
        }
    }
    // Rounding can put the last column just over the edge, so it is stepped back, but never before
    // x: the caller always advances.
    int end = Zuv::ToPixel(std::floor(leaves));
    while (end > x && !showsOnFace(end, face)) --end;

    start = faceTransforms_[face].preMultiply(Point<3>{double(x), double(y), 1});
    step = faceTransforms_[face].preMultiply(Vector<3>{1, 0, 0});
    return end;
}

void TileBitmap::drawFlat(ScaledDrawable& target, const Zuv::IntExtent& region) const {
    ForEachBlock(geometry_, region, [&](const TileArea& part, int rowLength) {
        TileHandle tile;
        if (const RgbaPixel* pixels = rgbaBlock(part.x, part.y, part.width, part.height, tile))
            target.drawBlock(part.x, part.y, part.width, part.height, rowLength, pixels, {});
        return true;
    });
}

void TileBitmap::drawCubic(CubicDrawable& target, const FaceRects& region,
                           const Zuv::IntExtent& output) const {
    TileHandle tile;
    target.drawRows(region, output, [&](int x, int y) {
        const RgbaPixel* pixel = rgbaBlock(x, y, 1, 1, tile);
        // A pixel without a block still yields a colour, because drawRows derives a run's first
        // column from its length.
        return pixel ? *pixel : RgbaPixel();
    });
}
