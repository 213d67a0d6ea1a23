/*
 * Divides a picture into connected regions of like colour and material on a continuous surface,
 * and paints each in its mean colour. build() reads bands of rows on several cores into seen, then
 * labels them one row after another, since each row depends on the labels above it. Regions that
 * meet are linked through mergedInto, so a label has to be followed to its root before its
 * region's sums mean anything. A second pass can give single pixels to a region beside them.
 * paintRegions() needs the labels of a build() that returned true.
 */
#include "tvlmain/segment/regionclassifier.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/program.h"
#include "zuvcore/parallel.h"
#include "zuvcore/plane.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/toleranceshare.h"

using Zuv::Handle;
using Zuv::MakeHandle;

namespace {

using RegionId = std::uint32_t;           // 0: none
constexpr std::uint32_t Opaque = 0x8000;  // in a pixel's look

// Only the sums of a region that still exists are up to date; a merged one keeps its old numbers.
// The sums are 64 bits wide because a pixel adds up to 65025, which would overflow 32 bits after
// some 66000 pixels.
struct Region {
    std::uint64_t red = 0, green = 0, blue = 0;  // sums, each pixel counting as much as it shows
    std::uint64_t alpha = 0;
    std::uint32_t pixels = 0;
    std::uint32_t look = 0;   // of its first pixel: what must be alike for others to join
    RegionId mergedInto = 0;  // 0: it still exists

    void add(RgbaPixel p) {
        red += unsigned(p.alpha) * p.red;
        green += unsigned(p.alpha) * p.green;
        blue += unsigned(p.alpha) * p.blue;
        alpha += p.alpha;
        ++pixels;
    }
    void add(const Region& r) {
        red += r.red, green += r.green, blue += r.blue, alpha += r.alpha;
        pixels += r.pixels;
    }
    // A clear one stays clear, whatever single pixels it has taken in.
    RgbaPixel meanColour() const {
        // Weighting by alpha lets faint pixels tint the mean less. Red 200 at alpha 255 with red
        // 80 at alpha 85 gives 57800 / 340 = 170, and an alpha of 340 / 2 = 170.
        if (alpha == 0 || !(look & Opaque)) return {};
        return {std::uint8_t(red / alpha), std::uint8_t(green / alpha), std::uint8_t(blue / alpha),
                std::uint8_t(alpha / pixels)};
    }
};

// Regions grow row by row: a pixel joins those of its left and upper neighbours when it looks like them and
// lies on the same surface, and so makes them one.
class RegionClassifier {
public:
    RegionClassifier(VumoDocument& itsDocument, const ClassifySettings& itsSettings);

    // Both are false when the user has cancelled.
    bool build();
    bool paintRegions(RgbaBitmap& to) const;

private:
    struct Place {  // of a pixel in the world
        Zuv::Point<3> point;
        Zuv::Plane surface;
        double tolerance;  // points closer than that to the surface lie on it
    };

    // What growing asks of a pixel.
    struct Seen {
        RgbaPixel colour;
        std::uint32_t look;         // alike for pixels that may share a region
        bool goesOnLeft, goesOnUp;  // lies on the same surface as the pixel there
    };
    std::vector<Place> placesOf(int y) const;
    void readRows(int first, int end);
    std::uint32_t lookOf(RgbaPixel colour, std::uint16_t material) const;
    bool isOnSurfaceOf(const Place& pixel, const Place& neighbour) const;

    void growRegions(int y);
    void joinCopies(PixelPoint pixel, RegionId& region);
    void joinNeighbour(RegionId neighbour, std::uint32_t look, RgbaPixel colour, RegionId& region);
    void joinIsolated(int y);
    RegionId regionForIsolated(PixelPoint pixel, std::uint32_t look);

    RegionId& labelAt(PixelPoint p) {
        return labels[std::size_t(p.y) * std::size_t(width) + std::size_t(p.x)];
    }
    RegionId rootOf(RegionId region);
    RegionId merge(RegionId a, RegionId b);

    VumoDocument& document;
    const ClassifySettings settings;
    const int width, height, faceSize, step;
    const double leastCosine;
    const ShownInFull inFull;
    const Handle<RgbaBitmap> colourPlane;
    const Handle<ZBitmap> depthPlane;
    const Handle<MatBitmap> materialPlane;

    std::vector<RegionId> labels;  // of all pixels, row by row
    std::vector<Region> regions;   // by their ids

    std::vector<Seen> seen;  // of the rows that were read last, from this one on
    int firstSeen = 0;
};

// step is the width of a colour level: 8 levels make it 32, while 0 or fewer make it 256, which
// puts every channel value into level 0. Labels start as 0, which marks pixels not reached yet.
// The one region made here is the placeholder for id 0, so real ids begin at 1.
RegionClassifier::RegionClassifier(VumoDocument& itsDocument, const ClassifySettings& s)
    : document(itsDocument),
      settings(s),
      width(document.width()),
      height(document.height()),
      faceSize(document.isCubeMap() ? document.projection()->faceSize() : 0),
      step(std::max(1, 256 / std::max(s.colourLevels, 1))),
      leastCosine(Zuv::Angle::fromDegrees(s.delta).cos()),
      inFull(document, s.restore),
      colourPlane(s.restore ? document.baseColour : document.paintingState.colourBitmap()),
      depthPlane(s.restore ? document.baseDepth : document.paintingState.depthBitmap()),
      materialPlane(s.restore ? document.baseMaterial : document.paintingState.materialBitmap()),
      labels(std::size_t(width) * std::size_t(height)),
      regions(1) {}

// ---- Pixels

std::vector<RegionClassifier::Place> RegionClassifier::placesOf(int y) const {
    std::vector<std::uint32_t> depths(static_cast<std::size_t>(width));
    std::vector<Zuv::Point<3>> points(depths.size());
    std::vector<Zuv::Plane> surfaces(depths.size());
    depthPlane->readRow(0, y, depths);
    document.projection()->rowToWorld(0, y, depths, points);
    FittedPlanesWhenStrokeBegan(document, 0, y, surfaces, settings.restore);
    std::vector<Place> places(depths.size());
    // The diagonal of a pixel halfway to the farthest depth.
    constexpr double Halfway = 0x7FFFFFFF;
    const ViewProj& projection = *document.projection();
    const double tolerance =
        projection.pixelToWorld(0, 0, Halfway).distance(projection.pixelToWorld(1, 1, Halfway));
    // Scales the tolerance for each pixel by its own depth.
    const ToleranceShare share(projection);
    for (std::size_t i = 0; i < places.size(); ++i)
        places[i] = {points[i], surfaces[i], tolerance * share.at(depths[i])};
    return places;
}

// On all cores, a few rows on each: the one above them is looked at twice.
void RegionClassifier::readRows(int first, int end) {
    constexpr int Together = 8;
    firstSeen = first;
    seen.resize(std::size_t(end - first) * std::size_t(width));
    // Each part writes only its own rows of seen, so the parts need no lock. 60 rows make (60 + 7)
    // / 8 = 8 parts, the last with 4 rows.
    SharePixelsAmongCores(std::int64_t(seen.size()), (end - first + Together - 1) / Together, [&](int part) {
        const int top = first + part * Together;
        std::vector<Place> above, places;
        // Also reaches back into the band before, so that regions go on across its border.
        if (top > 0) places = placesOf(top - 1);
        std::vector<RgbaPixel> colours(static_cast<std::size_t>(width));
        // Stays all zero when materials don't matter, so that they can't keep regions apart.
        std::vector<std::uint16_t> materials(colours.size());
        for (int y = top; y < std::min(top + Together, end); ++y) {
            // Afterwards above holds row y - 1 and places row y, so within a part each row is
            // worked out once.
            above = std::exchange(places, placesOf(y));
            colourPlane->readRow(0, y, colours);
            if (settings.useMaterial) materialPlane->readRow(0, y, materials);
            Seen* const row = &seen[std::size_t(y - first) * std::size_t(width)];
            for (int x = 0; x < width; ++x) {
                const auto i = std::size_t(x);
                // The faces of a cube lie side by side in a row. The first column of a face has no
                // true neighbour to its left; joinCopies makes the connections between faces.
                const bool hasLeft = faceSize != 0 ? x % faceSize != 0 : x != 0;
                row[i] = {colours[i], lookOf(colours[i], materials[i]),
                          hasLeft && isOnSurfaceOf(places[i], places[i - 1]),
                          y > 0 && isOnSurfaceOf(places[i], above[i])};
            }
        }
    });
}

// Packs the material into the upper 16 bits, then Opaque, then five bits each for red, green and
// blue. With a step of 32, material 0 and a colour that comes out as (200, 100, 30), the levels
// are 6, 3 and 0 and the look is 0x9860. The limit of 31 keeps a level from running into the bits
// beside it. Clear pixels differ by material alone.
std::uint32_t RegionClassifier::lookOf(RgbaPixel pixel, std::uint16_t material) const {
    const RgbPixel c = OverWhite(inFull(pixel));
    const auto level = [&](int channel) { return std::uint32_t(std::min(channel / step, 31)); };
    const std::uint32_t look = std::uint32_t(material) << 16;
    return pixel.alpha == 0 ? look : look | Opaque | level(c.red) << 10 | level(c.green) << 5 | level(c.blue);
}

// Both tests are needed. Parallel surfaces at different depths agree in their normals but fail on
// distance; at a sharp bend the neighbour's point may lie close enough, but the normals differ.
bool RegionClassifier::isOnSurfaceOf(const Place& pixel, const Place& neighbour) const {
    return std::abs(pixel.surface.distance(neighbour.point)) <= pixel.tolerance &&
           dot(pixel.surface.normal(), neighbour.surface.normal()) >= leastCosine;
}

// ---- Regions

RegionId RegionClassifier::rootOf(RegionId region) {
    while (const RegionId next = regions[region].mergedInto) {
        if (const RegionId afterNext = regions[next].mergedInto) regions[region].mergedInto = afterNext;
        region = next;
    }
    return region;
}

// Both must be roots. The lower id stays, so links made here always lead to lower numbers and
// can't form a circle. Merging a region with itself would count its pixels twice.
RegionId RegionClassifier::merge(RegionId a, RegionId b) {
    if (a == b) return a;
    const auto [stays, goes] = std::minmax(a, b);
    const RegionId kept = stays;
    regions[kept].add(regions[goes]);
    regions[goes].mergedInto = kept;
    return kept;
}

void RegionClassifier::joinNeighbour(RegionId neighbour, std::uint32_t look, RgbaPixel colour,
                                     RegionId& region) {
    if (regions[neighbour].look != look) return;
    // The pixel is counted only when it gets its first region. If it already has one, just the two
    // regions become one.
    if (region != 0) {
        region = merge(region, neighbour);
    } else {
        region = neighbour;
        regions[region].add(colour);
    }
}

// The other places that show the same point of a cube.
void RegionClassifier::joinCopies(PixelPoint pixel, RegionId& region) {
    // Only pixels on the edge of a face have copies, so all others leave early.
    const int x = pixel.x % faceSize, last = faceSize - 1;
    if (x != 0 && x != last && pixel.y != 0 && pixel.y != last) return;
    for (int face = 0; face < 6; ++face) {
        PixelPoint copy;
        if (face == pixel.x / faceSize || !CubePixelCopy(faceSize, pixel, face, copy)) continue;
        const RegionId label = labelAt(copy);
        // A label of 0 means that the copy hasn't been reached; it will find this pixel when its
        // turn comes. Looks aren't compared, and the pixel isn't added to the sums, as its copy
        // has been counted already.
        if (label != 0) region = region == 0 ? rootOf(label) : merge(region, rootOf(label));
    }
}

// Looks only left and up, where labels exist already. The arms of a U start as two regions, say 1
// and 2; where the bottom row connects them, 2 is merged into 1, and the pixels labelled 2 keep
// that label and reach 1 through rootOf.
void RegionClassifier::growRegions(int y) {
    const Seen* const row = &seen[std::size_t(y - firstSeen) * std::size_t(width)];
    for (int x = 0; x < width; ++x) {
        const auto& [colour, look, goesOnLeft, goesOnUp] = row[x];
        RegionId region = 0;
        if (faceSize != 0) joinCopies({x, y}, region);
        if (goesOnLeft) joinNeighbour(rootOf(labelAt({x - 1, y})), look, colour, region);
        if (goesOnUp) joinNeighbour(rootOf(labelAt({x, y - 1})), look, colour, region);
        if (region == 0) {
            region = RegionId(regions.size());
            regions.emplace_back().look = look;
            regions.back().add(colour);
        }
        labelAt({x, y}) = region;
    }
}

// ---- Single pixels

// Of the regions around, one that looks alike if there is any, and of those the largest.
RegionId RegionClassifier::regionForIsolated(PixelPoint p, std::uint32_t look) {
    const std::array<PixelPoint, 4> beside =
        faceSize != 0
            ? CubeNeighbours(faceSize, p)
            : std::array<PixelPoint, 4>{{{p.x - 1, p.y}, {p.x + 1, p.y}, {p.x, p.y - 1}, {p.x, p.y + 1}}};
    RegionId chosen = 0;
    for (const int i : {2, 0, 1, 3}) {  // above, left, right, below
        // Places beyond the picture are passed over. If none is left, the result is 0.
        if (!document.tiles.contains(beside[i].x, beside[i].y)) continue;
        const RegionId other = rootOf(labelAt(beside[i]));
        // The look is compared before the size: a region of 3 pixels that looks alike beats a
        // different one of 5000. Equal ranks leave the earlier choice.
        const auto rank = [&](RegionId id) {
            return std::pair(regions[id].look == look, regions[id].pixels);
        };
        if (chosen == 0 || rank(other) > rank(chosen)) chosen = other;
    }
    return chosen;
}

void RegionClassifier::joinIsolated(int y) {
    for (int x = 0; x < width; ++x) {
        const RegionId own = rootOf(labelAt({x, y}));
        Region& region = regions[own];
        // A pixel that another single one has joined in this pass counts 2 by now and stays.
        if (region.pixels != 1) continue;
        const std::uint32_t look = lookOf(region.meanColour(), std::uint16_t(region.look >> 16));
        const RegionId chosen = regionForIsolated({x, y}, look);
        // A region merged into itself would keep rootOf in its loop forever.
        if (chosen == 0 || chosen == own) continue;
        regions[chosen].add(region);
        // Not done by merge(), which keeps the lower id and could so give the region the look of
        // the single pixel. A link may lead to a higher number here, but as both are roots no
        // circle arises.
        region.mergedInto = chosen;
    }
}

// ---- The whole picture

bool RegionClassifier::build() {
    const int passes = settings.mergeIsolated ? 2 : 1;
    ProgressRange range(passes == 2 ? 0.9 : 1);
    constexpr int RowsAtOnce = 64;
    for (int y = 0; y < height; ++y) {
        if (!SetProgress(double(y) / height)) return false;
        // seen holds one band of at most 64 rows, which has to be read before its first row grows.
        if (y % RowsAtOnce == 0) readRows(y, std::min(y + RowsAtOnce, height));
        growRegions(y);
    }
    if (passes == 1) return true;
    // Waits for all rows, because a region of one pixel may still grow from the right or from
    // below.
    range.step(1);
    for (int y = 0; y < height; ++y) {
        if (!SetProgress(double(y) / height)) return false;
        joinIsolated(y);
    }
    return true;
}

bool RegionClassifier::paintRegions(RgbaBitmap& to) const {
    std::vector<RgbaPixel> colourOf(regions.size());
    // Finds the colour of each id once, so that painting a pixel is a mere lookup. The links are
    // only followed here, not shortened, as the method is const.
    for (std::size_t id = 1; id < regions.size(); ++id) {
        RegionId root = RegionId(id);  // of a lower number, or a single pixel's, whose way is short
        while (regions[root].mergedInto != 0) root = regions[root].mergedInto;
        colourOf[id] = regions[root].meanColour();
    }
    std::vector<RgbaPixel> row(static_cast<std::size_t>(width));
    for (int y = 0; y < height; ++y) {
        if (!SetProgress(double(y) / height)) return false;
        const RegionId* const own = &labels[std::size_t(y) * std::size_t(width)];
        std::transform(own, own + width, row.begin(), [&](RegionId id) { return colourOf[id]; });
        to.writeRow(0, y, row);
    }
    return true;
}

}  // namespace

Handle<RgbaBitmap> ComputeClassification(VumoDocument& document, const ClassifySettings& settings) {
    constexpr std::uint32_t FindingRegions = 10465;
    const WaitCursorShown waiting;
    const ProgressLevel level(FindingRegions);
    ProgressRange range(0.8);
    RegionClassifier classifier(document, settings);
    if (!classifier.build()) return {};
    range.step(1);
    // Made only after the regions are found. If the user cancels while it's being painted, the
    // partly filled bitmap is dropped and the caller gets null.
    const auto result = MakeHandle<RgbaBitmap>(document);
    return classifier.paintRegions(*result) ? result : Handle<RgbaBitmap>();
}
