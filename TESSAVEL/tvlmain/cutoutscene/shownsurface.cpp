/*
 * Works out for each pixel of a flat window how far the document's surface is there. `of` compares
 * an Origin with those of the kept surfaces and builds a new surface only if none is equal. The
 * constructor reads the depths through ShownPixels, turns them into values that change evenly
 * across a plane, and leans them towards the exact points of the view. readDepths then brings a
 * part of them to the range asked for. The kept list is shared and has no lock, so calls must not
 * overlap.
 */
#include "tvlmain/cutoutscene/shownsurface.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "tvlmain/document/document.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/tilebitmapaccess.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// The greatest 32-bit depth, by which depths are divided without perspective.
constexpr float Farthest = 4294967295.0f;
constexpr float NotThere = -1;  // beside the picture, where nothing can be put

// Finite, since `lean` subtracts and multiplies such values: infinity minus itself or times 0
// would be no number.
constexpr float Endless = 1e30f;

std::vector<int> pixelsAt(const std::vector<double>& points) {
    std::vector<int> pixels;
    for (const double point : points) pixels.push_back(Zuv::RoundToPixel(point));
    return pixels;
}

}  // namespace

Zuv::IntExtent PixelsInWindow(const VumoViewBase& view) {
    const Zuv::IntExtent bounds = view.contentBounds();
    // Bounds from 0 to 64 give the pixels 0 to 63.
    return {bounds.min, {bounds.max.x - 1, bounds.max.y - 1}};
}

ShownPixels::ShownPixels(const VumoViewBase& view, const Zuv::IntExtent& part) {
    for (int x = part.min.x; x <= part.max.x; ++x) across.push_back(view.viewToPixel({x + 0.5, 0}).x);
    for (int y = part.min.y; y <= part.max.y; ++y) down.push_back(view.viewToPixel({0, y + 0.5}).y);
    columns = pixelsAt(across);
    rows = pixelsAt(down);
    const auto projection = view.document().projection();
    if (const int side = projection ? projection->faceSize() : 0) {  // beyond a face's edges it goes on
        // The middle column tells which face it is: 250 with sides of 100 means the columns 200 to
        // 299. The part must not be empty for this. Only the pixels are clamped; across and down
        // keep their points beyond the edges.
        const int left = columns[columns.size() / 2] / side * side;
        for (int& column : columns) column = std::clamp(column, left, left + side - 1);
        for (int& row : rows) row = std::clamp(row, 0, side - 1);
    }
}

ShownSurface::Origin::Origin(const VumoViewBase& from, const VumoViewBase::Camera& camera)
    : document(from.document().serialNumber), projection(from.document().projection()) {
    VumoDocument& itsDocument = from.document();
    // Comes before the tiles are noted, as composing may put others in their place.
    itsDocument.flattenAll();
    const TileBitmap& depths = *itsDocument.compositeDepth;
    // The handles stand for the depths: as a held tile isn't written into, equal ones mean an
    // unchanged picture, and no pixels need comparing.
    for (int slot = 0; slot < depths.slotCount(); ++slot) tiles.push_back(depths.tileAt(slot));

    const Zuv::IntExtent content = PixelsInWindow(from);
    const ZoomRatio zoom = from.zoom();
    const Point<2> corner = from.viewToPixel({0, 0});
    // Plain numbers, so that the default comparison covers zoom, scrolling and camera. Whatever
    // else the reading comes to depend on must be added, or an outdated surface would be taken for
    // a match.
    view = {double(camera.perspective),
            double(content.min.x),
            double(content.min.y),
            double(content.max.x),
            double(content.max.y),
            double(zoom.num),
            double(zoom.den),
            corner.x,
            corner.y,
            double(itsDocument.depthTolerance),
            projection->depthOffset(),
            DepthUnit(itsDocument.camera)};
    for (const Zuv::Matrix<4>& matrix : {Zuv::Matrix<4>(camera.worldToEye.homogeneousMatrix()),
                                         Zuv::Matrix<4>(camera.eyeToWindow.homogeneousMatrix())})
        for (int row = 0; row < 4; ++row) view.insert(view.end(), matrix[row], matrix[row] + 4);
}

std::vector<std::unique_ptr<const ShownSurface>>& ShownSurface::kept() {
    static auto& surfaces = *new std::vector<std::unique_ptr<const ShownSurface>>;  // never destroyed
    return surfaces;
}

const ShownSurface& ShownSurface::of(const VumoViewBase& view, const VumoViewBase::Camera& camera) {
    Origin now(view, camera);
    auto& surfaces = kept();
    const auto known = std::ranges::find_if(surfaces, [&](const auto& one) { return one->origin == now; });
    if (known != surfaces.end()) return **known;
    // Surfaces of an earlier state or another document go. Those with the same tiles may be other
    // faces of this panorama, and stay.
    std::erase_if(surfaces, [&](const auto& one) { return one->origin.tiles != now.tiles; });
    const std::size_t most = now.projection->isCubeMap() ? 6 : 1;
    // New ones are added at the end, so the first is the oldest.
    if (surfaces.size() >= most) surfaces.erase(surfaces.begin());
    // The constructor is private, so make_unique couldn't call it. `now` is moved from here on.
    surfaces.emplace_back(new ShownSurface(view, camera, std::move(now)));
    return *surfaces.back();
}

// With the surfaces go their handles to the document's tiles.
void ShownSurface::forget(const VumoDocument& document) {
    std::erase_if(kept(), [&](const auto& one) { return one->origin.document == document.serialNumber; });
}

ShownSurface::ShownSurface(const VumoViewBase& view, const VumoViewBase::Camera& camera, Origin from)
    : origin(std::move(from)),
      part(PixelsInWindow(view)),
      isPerspective(camera.perspective),
      tolerance(view.document()) {
    VumoDocument& document = view.document();
    const auto projection = document.projection();
    if (isPerspective) {
        // A point's depth in the window is perStep times its -1 / distance, plus atStart. What is
        // endlessly far has 0 and so lands on atStart.
        perStep = camera.eyeToWindow.preMultiply(Vector<3>{0, 0, 1}).z;
        atStart = camera.eyeToWindow.preMultiply(Point<3>{}).z;
        depthUnit = float(DepthUnit(document.camera));
        depthOffset = float(projection->depthOffset());
    } else {
        // Here the kept value is already the depth in the window, and atStart stays 0.
        perStep = 1;
    }
    // Has its full size before the reading, since the bands write into it at the same time.
    places.resize(std::size_t(part.max.x - part.min.x + 1) * std::size_t(part.max.y - part.min.y + 1));
    read(view);
}

// Shares the part's rows among the cores.
template <class Work>
void ShownSurface::eachBand(Work work) const {
    constexpr int least = 32;
    const int height = part.max.y - part.min.y + 1, bands = std::clamp(height / least, 1, 8);
    // Each band ends where the next begins, however it is rounded: 100 rows make 3 bands with the
    // edges 0, 33, 66 and 100.
    const auto edge = [=](int band) { return height * band / bands; };
    ShareAmongCores(bands, [&](int band) { work(edge(band), edge(band + 1)); });
}

// A column or row of the view, between others that show the pixels beside its own.
struct ShownSurface::Place {
    float beyond;  // the middle of its pixel
    int last, next;
    float perLast, perNext;  // 1 / how many pixels away these are, 0 at the view's edge
};

// At double size the points 9.75, 10.25, 10.75 and 11.25 lie on the pixels 10, 10, 11 and 11. With
// a step of 2 the second is 0.25 beyond its pixel's middle; it finds no other pixel before it, so
// perLast is 0, and pixel 11 after it, so perNext is 1.
std::vector<ShownSurface::Place> ShownSurface::placesAt(const std::vector<double>& points,
                                                        const std::vector<int>& pixels, int step) {
    std::vector<Place> result;
    const int count = int(pixels.size());
    for (int i = 0; i < count; ++i) {
        const auto at = [&](int other) { return pixels[std::size_t(other)]; };
        const int last = std::max(i - step, 0), next = std::min(i + step, count - 1);
        const auto share = [](int distance) { return distance ? 1 / float(distance) : 0.0f; };
        result.push_back({float(points[std::size_t(i)] - at(i)), last, next, share(at(i) - at(last)),
                          share(at(next) - at(i))});
    }
    return result;
}

// A pixel of the document has the depth of its middle, also on a surface that one sees from the side. What
// lies on that isn't to sink in: so each point of the view gets the depth that the surface has right there.
void ShownSurface::lean(const std::vector<Place>& columns, const std::vector<Place>& rows) {
    // Neighbours are read from this copy, since in `places` another band may have changed them
    // already.
    const std::vector<float> before = places;
    // Along one side of an edge, not across it.
    const auto slope = [](float here, float last, float next, const Place& at) {
        const float back = (here - last) * at.perLast, ahead = (next - here) * at.perNext;
        if (at.perLast == 0) return ahead;
        if (at.perNext == 0) return back;
        // At a peak or in a dip the surface turns, so the pixel keeps the depth of its middle.
        if ((back < 0) != (ahead < 0)) return 0.0f;
        // With 1 back and 40 ahead, the 40 is taken for the jump to another surface, and 1 for the
        // slope of this one.
        return std::abs(back) < std::abs(ahead) ? back : ahead;
    };
    const std::ptrdiff_t width = std::ptrdiff_t(columns.size());
    eachBand([&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const Place& row = rows[std::size_t(y)];
            const float* const here = before.data() + y * width;
            const float *const above = before.data() + row.last * width, *const below =
                                                                             before.data() + row.next * width;
            float* const to = places.data() + y * width;
            for (std::ptrdiff_t i = 0; i < width; ++i) {
                const Place& column = columns[std::size_t(i)];
                to[i] += column.beyond * slope(here[i], here[column.last], here[column.next], column) +
                         row.beyond * slope(here[i], above[i], below[i], row);
            }
        }
    });
}

void ShownSurface::measure(float* codes, int count) const {
    const float offset = depthOffset, nothing = -Endless;
    if (isPerspective) {
        // The distance is (code + offset) * depthUnit: a sum of 100 and a unit of 0.5 give 50, and
        // so -0.02. Endless comes out as almost 0. What isn't there gets a hugely negative value
        // instead, nearer than any surface, so that nothing shows before it.
        const float scale = -1 / depthUnit;
        for (int i = 0; i < count; ++i) codes[i] = codes[i] < 0 ? nothing : scale / (codes[i] + offset);
    } else {
        // Endless stays far above 1 here, until readDepths clamps it.
        for (int i = 0; i < count; ++i) codes[i] = codes[i] < 0 ? nothing : (codes[i] + offset) / Farthest;
    }
}

void ShownSurface::read(const VumoViewBase& view) {
    const ShownPixels shown(view, part);
    const auto& [across, down, columns, rows] = shown;
    // Most of the time goes by waiting for memory, since the picture can be far larger than its window.
    eachBand([&](int first, int end) {
        readRows(view.document(), columns,
                 std::span(rows).subspan(std::size_t(first), std::size_t(end - first)),
                 places.data() + std::ptrdiff_t(first) * std::ptrdiff_t(columns.size()));
    });
    const ZoomRatio zoom = view.zoom();
    // How many of the view's pixels one of the document takes, rounded up: a zoom of 3/2 gives 2,
    // one of 1/2 gives 1.
    const int pixel = (zoom.num + zoom.den - 1) / zoom.den;  // or more, so that it is another one
    // Waits until the bands are done, since a row also leans on rows beyond its own band.
    lean(placesAt(across, columns, pixel), placesAt(down, rows, pixel));
}

void ShownSurface::readRows(VumoDocument& document, const std::vector<int>& columns,
                            std::span<const int> rows, float* row) const {
    const int width = int(columns.size());
    // What lies on a surface isn't hidden by it.
    const auto codeOf = [&](std::uint32_t depth) {
        return depth == NoDepth ? Endless : float(depth) + float(tolerance.at(depth));
    };
    TileBitmapAccess<std::uint32_t> depths(document.compositeDepth);
    // No row has this number, so the first one is read and never copied from before the band's
    // start.
    int before = std::numeric_limits<int>::min();
    for (const int pixelRow : rows) {
        if (pixelRow == before) {  // enlarged
            // The row above has been through `measure` already, so its copy must skip that.
            std::copy_n(row - width, width, row);
            row += width;
            continue;
        }
        before = pixelRow;
        std::span<const std::uint32_t> run;
        int start = 0;
        for (int i = 0; i < width; ++i) {
            const int x = columns[std::size_t(i)];
            // A run holds the pixels of this row from x on, so another is fetched only where a
            // column leaves it. An empty one, beside the picture, contains no column and is asked
            // for anew each time.
            if (x < start || x >= start + int(run.size())) {
                run = depths.run(x, pixelRow);
                start = x;
            }
            row[i] = run.empty() ? NotThere : codeOf(run[std::size_t(x - start)]);
        }
        measure(row, width);
        row += width;
    }
}

void ShownSurface::readDepths(std::vector<float>& result, const Zuv::IntExtent& of, double lower,
                              double upper) const {
    // Joins two steps, from the kept value to the window's depth and from there to the range;
    // upper must differ from lower, and `of` must lie within the part. Without perspective, 0.2 to
    // 0.6 gives a scale of 2.5 and an offset of -0.5: 0.3 becomes 0.25, and 0.1 is clamped to 0.
    const float scale = float(perStep / (upper - lower)), offset = float((atStart - lower) / (upper - lower));
    const std::ptrdiff_t width = part.max.x - part.min.x + 1, length = of.max.x - of.min.x + 1;
    result.resize(std::size_t(length) * std::size_t(of.max.y - of.min.y + 1));
    SharePixelsAmongCores(std::int64_t(result.size()), of.max.y - of.min.y + 1, [&](int line) {
        float* const to = result.data() + line * length;
        const float* const row =
            places.data() + (of.min.y + line - part.min.y) * width + (of.min.x - part.min.x);
        for (std::ptrdiff_t i = 0; i < length; ++i) to[i] = std::clamp(row[i] * scale + offset, 0.0f, 1.0f);
    });
}

double ShownSurface::endless(double lower, double upper) const {
    // The kept value of such a point is 0, which leaves only atStart. Unlike readDepths, this
    // isn't clamped.
    return isPerspective ? (atStart - lower) / (upper - lower) : 0;
}
