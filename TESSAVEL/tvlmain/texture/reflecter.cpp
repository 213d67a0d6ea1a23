/*
 * Makes the picture that a flat mirror shows, by sending the pixels before the mirror's plane to
 * the places where their reflections are seen. Captured tiles become spots, rectangles of one
 * colour large enough to close the gaps between neighbouring reflections, and pixels that cover
 * the mirror are marked on the way. Drawing keeps for each pixel the spot whose source is nearest
 * in the picture, and stores that distance for the ripples. Finishing comes last: it flushes the
 * cutouts, ripples the picture, clears what is hidden and makes the borders of cube faces agree.
 */
#include "tvlmain/texture/reflecter.h"

#include <algorithm>
#include <cmath>

#include "toolkit/progress.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "tvlmain/texture/noisetexture.h"
#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/tilebitmapaccess.h"

using Zuv::IntExtent;
using Zuv::Point;
using Zuv::Vector;

namespace {

// Where there is no depth, the picture is seen as far away as can be.
constexpr std::uint32_t Farthest = NoDepth - 9;

constexpr double OnMirror = 0.05;  // in diagonals of a pixel

// What would become larger than this isn't one surface, or comes too near to the eye.
constexpr int LargestSpot = 64;

Vector<3> directionOf(int faceSize, PixelPoint pixel) { return CubePixelToDirection(faceSize, pixel).unit(); }

}  // namespace

Reflecter::Reflecter(VumoDocument& itsDocument, PixelPoint at)
    : MergingCapturer(itsDocument, 1),
      projection(itsDocument.projection()),
      mirror(itsDocument.surfacePlaneAt(at.x, at.y), itsDocument, OnMirror),
      reflect(projection->toWorld()),
      hides(std::size_t(itsDocument.width()) * std::size_t(itsDocument.height())) {
    // The order matters: a point goes from the camera's space into the world, is mirrored there on
    // the plane, and goes back to the camera.
    reflect.postMultiply(Zuv::UniformTransform<3>::makeReflection(mirror.plane()));
    reflect.postMultiply(projection->toProjection());
}

Reflecter::~Reflecter() = default;

// ---- Pixels as the mirror shows them

Reflecter::Image Reflecter::imageOf(PixelPoint pixel, std::uint32_t depth) const {
    // A pixel without depth needs a finite place to be reflected from. The image keeps the
    // original depth, so that it can still be told apart later.
    const std::uint32_t code = std::min(depth, Farthest);
    Image image{.pixel = pixel, .depth = depth};
    // Within the tolerance a pixel belongs to the mirror itself, and is neither reflected nor able
    // to hide it.
    image.isBefore = mirror.distanceAt(pixel.x, pixel.y, code) < -mirror.toleranceAt(code);
    const Point<3> there = reflect.preMultiply(projection->pixelToView(pixel.x, pixel.y, code));
    if (projection->isCubeMap()) {
        image.isSeen = true;
        image.seenAt = CubeDirectionToFacePixel(projection->faceSize(), there);
    } else if (const bool isParallel = projection->kind() == ViewProj::Kind::Parallel;
               isParallel || there.z > 0) {
        // A parallel view has no division by depth. Otherwise (300, 200, 2) is seen at (150, 100),
        // and a point with z of 0 or less lies behind the eye and stays unseen.
        const double z = isParallel ? 1 : there.z;
        image.isSeen = true;
        image.seenAt = {Zuv::RoundToPixel(there.x / z), Zuv::RoundToPixel(there.y / z)};
    }
    return image;
}

std::vector<Reflecter::Image> Reflecter::imagesOf(const CapturedTile& tile) const {
    const TileArea& area = tile.area;
    std::vector<Image> images;
    // One pixel more on every side, so that the neighbours of the tile's own pixels are found by
    // plain offsets. For a tile 64 wide a row has 66 images and the tile's first pixel is number
    // 67.
    images.reserve(std::size_t(area.width + 2) * std::size_t(area.height + 2));
    for (int y = area.y - 1; y <= area.y + area.height; ++y)
        for (int x = area.x - 1; x <= area.x + area.width; ++x) {
            const int column = x - area.x, row = y - area.y;
            const bool isInside =
                unsigned(column) < unsigned(area.width) && unsigned(row) < unsigned(area.height);
            if (isInside)
                images.push_back(imageOf({x, y}, tile.depth[std::size_t(row * area.width + column)]));
            else
                images.push_back(document.tiles.contains(x, y) ? imageOf({x, y}, tile.depthAround(x, y))
                                                               : Image());
        }
    return images;
}

void Reflecter::findSpots(const CapturedTile& tile, std::span<SpotsByTile> spots) {
    const TileArea& area = tile.area;
    const std::vector<Image> images = imagesOf(tile);
    const int s = projection->faceSize(), stride = area.width + 2;
    // Of cutouts, what is half transparent doesn't hide the mirror.
    const int hidingAlpha = tile.isCutout ? 129 : 1;
    const RgbaPixel* colour = tile.pixels.data();
    for (int row = 1; row <= area.height; ++row)
        for (int column = 1; column <= area.width; ++column, ++colour) {
            if (colour->alpha == 0) continue;
            const Image& image = images[std::size_t(row * stride + column)];
            const auto [x, y] = image.pixel;
            if (image.isBefore) {
                // Left, right, above, below: isSmooth compares the first two and the last two as
                // opposite pairs.
                Beside beside{&image - 1, &image + 1, &image - stride, &image + stride};
                std::array<Image, 4> overEdge;
                // At the border of a cube face the next column or row isn't the neighbour in
                // space, so the four are looked up and reflected anew. Testing s first avoids a
                // division by zero for flat pictures.
                if (s > 0 && (x % s == 0 || (x + 1) % s == 0 || y == 0 || y == s - 1)) {
                    const auto pixels = CubeNeighbours(s, image.pixel);
                    for (std::size_t i = 0; i < pixels.size(); ++i) {
                        overEdge[i] = imageOf(pixels[i], tile.depthAround(pixels[i].x, pixels[i].y));
                        beside[i] = &overEdge[i];
                    }
                }
                // At the edge of an object the spot shrinks to one pixel, or it would smear over
                // the gap to what lies behind.
                addSpots(image, isSmooth(image, beside) ? &beside : nullptr, *colour, spots[0]);
            }
            // A cutout's pixel without depth counts as one at Farthest. For others without depth
            // the distance says nothing, so the plane's class at that place decides, whatever the
            // alpha.
            const bool hasDepth = image.depth != NoDepth || tile.isCutout;
            const bool hidesMirror = hasDepth ? image.isBefore && colour->alpha >= hidingAlpha
                                              : mirror.classifyDepth(x, y, 0) == PlaneSide::Invisible;
            // Marks are only set here, so they add up over the tiles.
            if (hidesMirror) hides[pixelNumber(image.pixel)] = 1;
        }
}

// Whether the pixel and those beside it lie on one surface: its depth is about what lies between theirs.
bool Reflecter::isSmooth(const Image& image, const Beside& beside) const {
    // A neighbour that isn't seen has no place to stretch the spot to, and one with depth beside
    // one without can't be the same surface.
    for (const Image* other : beside)
        if (!other->isSeen || (other->depth == NoDepth) != (image.depth == NoDepth)) return false;
    if (image.depth == NoDepth) return true;
    constexpr double rounding = 256;
    const bool isParallel = projection->kind() == ViewProj::Kind::Parallel;
    const double o = projection->depthOffset(), c = image.depth;
    // The depth may be off by 256 or by a pixel's width there, whichever is more, so that coarse
    // depths don't break up a surface.
    const double most = std::max(rounding, projection->pixelWidthAt(c));
    const auto isBetween = [&](double a, double b) {
        if (isParallel) return std::abs(c - (a + b) / 2) <= most;
        // In perspective the reciprocal of offset plus depth is what changes evenly across a
        // plane. With no offset, 10000 and 30000 have 15000 between them, not 20000. Both sides
        // are multiplied by the sum of the two, which saves a division that could be by zero.
        return std::abs((c - a) * (o + b) + (c - b) * (a + o)) <= most * std::abs(a + 2 * o + b);
    };
    return isBetween(beside[0]->depth, beside[1]->depth) && isBetween(beside[2]->depth, beside[3]->depth);
}

void Reflecter::addSpots(const Image& image, const Beside* beside, RgbaPixel colour,
                         SpotsByTile& spots) const {
    if (!image.isSeen) return;
    // Between the images of the pixels beside it, or only its own.
    const auto spot = [&](auto place) {
        const PixelPoint own = place(image.seenAt);
        if (!beside) return IntExtent(own, own);
        // Reaching from one neighbour to the other makes spots overlap: if three pixels in a row
        // are seen at 10, 13 and 16, the middle one fills 10 to 16.
        IntExtent between;
        for (const Image* other : *beside) {
            const PixelPoint at = place(other->seenAt);
            between |= IntExtent(at, at);
        }
        // Subtracted as doubles, because places near the eye can be so far apart that integers
        // overflow. A difference of 63 is still one surface, 64 is not.
        const bool isOneSurface = double(between.max.x) - between.min.x < LargestSpot &&
                                  double(between.max.y) - between.min.y < LargestSpot;
        return isOneSurface ? between : IntExtent(own, own);
    };
    const auto add = [&](const IntExtent& area) {
        if (!area.isEmpty()) spots.add({area, colour, std::uint32_t(pixelNumber(image.pixel))});
    };
    const int s = projection->faceSize();
    if (s == 0)
        return add(spot([](PixelPoint p) { return p; }) &
                   IntExtent({0, 0}, {document.width() - 1, document.height() - 1}));

    // One bit for each face that the spot touches. With faces of 512 pixels, x = 1300 is on face 2
    // and sets the bit of value 4.
    unsigned faces = 1u << image.seenAt.x / s;
    if (beside)
        for (const Image* other : *beside) faces |= 1u << other->seenAt.x / s;
    for (int face = 0; face < 6; ++face)
        if (faces >> face & 1)
            add(spot([&](PixelPoint p) { return CubeFaceCoords(s, p.x, p.y, face); }) &
                IntExtent({face * s, 0}, {face * s + s - 1, s - 1}));
}

void Reflecter::draw(std::span<const Spot> spots, const Seen& tile) const {
    const int s = projection->faceSize(), width = document.width();
    for (const Spot& spot : spots) {
        // Takes the pixel's number apart again: at a width of 1000, 5007 is x = 7, y = 5.
        const PixelPoint from{int(spot.origin % std::uint32_t(width)),
                              int(spot.origin / std::uint32_t(width))};
        if (s == 0) {
            drawSpot(spot, tile,
                     [&](int x, int y) { return float(std::abs(from.x - x) + std::abs(from.y - y)); });
        } else {
            // Faces that meet in space can lie apart in the bitmap, so the distance is measured
            // between directions instead of pixels.
            const Vector<3> source = directionOf(s, from);
            drawSpot(spot, tile, [&](int x, int y) {
                const Vector<3> way = directionOf(s, {x, y}) - source;
                return float(way.length() * s / 2);  // in pixels, as large as in the middle of a face
            });
        }
    }
}

// Draws the part of a spot that lies in the tile; a spot across several tiles is completed by
// drawing it for each of them.
template <class DistanceTo>
void Reflecter::drawSpot(const Spot& spot, const Seen& tile, DistanceTo distanceTo) {
    const TileArea& area = tile.area;
    const int right = std::min(spot.x + spot.width, area.x + area.width),
              lowest = std::min(spot.y + spot.height, area.y + area.height);
    for (int y = std::max(spot.y, area.y); y < lowest; ++y)
        for (int x = std::max(spot.x, area.x); x < right; ++x) {
            const int pixel = (y - area.y) * area.width + x - area.x;
            const float distance = distanceTo(x, y);
            RgbaPixel& there = tile.colour[pixel];
            float& its = tile.distance[pixel];
            // A clear pixel takes any spot, so its distance needn't be set beforehand. Then the
            // nearer source wins, and at equal distance the one with more alpha. If that is equal
            // too the first stays, which makes the order of the spots count.
            if (there.alpha != 0 && (its < distance || (its == distance && there.alpha >= spot.colour.alpha)))
                continue;
            there = spot.colour;
            its = distance;
        }
}

// ---- The whole picture

namespace {

// Where the mirror's unevenness has each pixel look instead.
class RippleMap {
public:
    RippleMap(const Ripples& ripples, int itsFaceSize)
        : noise(Zuv::MakeHandle<SimpleNoise>(0.5f, float(1 / ripples.size), 0.5f, false)),
          strength(ripples.strength),
          faceSize(itsFaceSize) {}

    PixelPoint operator()(int x, int y, float distance) const {
        if (faceSize == 0) {
            // The shift grows with the distance to the source, so a reflection hardly moves close
            // to the thing it shows. At a distance of 40 and a strength of 0.1 the reach is 4
            // pixels, and a noise value of 0.75 shifts by 2.
            const double reach = distance * strength;
            // Two layers of the same noise, so that x and y don't shift alike.
            return {x + Zuv::RoundToPixel(shift(x, y, 1 / 3.0) * reach),
                    y + Zuv::RoundToPixel(shift(x, y, 4 / 3.0) * reach)};
        }
        // The noise is taken on a sphere around the eye, as large in pixels as a face, so that
        // ripples run on over the edges of the faces.
        const Vector<3> d = directionOf(faceSize, {x, y}), at = d * (faceSize / 2.0);
        // Turns the pixels of draw back into a length between unit directions: 64 pixels on a face
        // of 512 are 0.25, before the strength.
        const double reach = distance * 2 / faceSize * strength;
        return CubeDirectionToFacePixel(
            faceSize,
            Point<3>{} + d +
                Vector<3>{shift(at.x, at.y, at.z), shift(at.y, at.z, at.x), shift(at.z, at.x, at.y)} * reach);
    }

private:
    double shift(double x, double y, double z) const {
        constexpr double sample = 3;  // finer ones would only be grains
        // A noise value of 0.5 means no shift.
        return 2 * noise->value(x, y, z, sample) - 1;
    }

    const Zuv::Handle<SimpleNoise> noise;
    const double strength;
    const int faceSize;
};

}  // namespace

// Shifts the finished picture, so that ripples tear no holes into it. Where they would lead out of it, it
// stays.
void Reflecter::ripple(const Ripples& ripples) {
    // Pixels are read from a copy, since otherwise some would be fetched from tiles that are
    // already shifted.
    const auto even = Zuv::MakeHandle<RgbaBitmap>(*picture());
    const DistanceBitmap& distances = *sights[0].result.distance;
    const RippleMap lookAt(ripples, projection->faceSize());
    std::vector<int> tiles;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile)
        if (!even->isEmptyTile(tile)) tiles.push_back(tile);

    const auto shifted = [&](int tile) {
        const TileArea area = document.tiles.area(tile);
        TileBitmapAccess<RgbaPixel> colours(even);
        TileHandle holders[2];
        const RgbaPixel* own = even->tileForRead(tile, holders[0]);
        const float* distance = distances.tileForRead(tile, holders[1]);
        // Begins with the unshifted pixels, so those without a better source need no further care.
        std::vector<RgbaPixel> pixels(own, own + area.width * area.height);
        std::size_t i = 0;
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++i) {
                if (pixels[i].alpha == 0) continue;
                const PixelPoint from = lookAt(x, y, distance[i]);
                if (const RgbaPixel seen = colours.read(from.x, from.y); seen.alpha != 0) pixels[i] = seen;
            }
        return pixels;
    };
    RunInOrder(
        int(tiles.size()),
        [&](int i) {
            // Asked while the job is prepared and handed over by value. Once cancelled, a job
            // returns nothing, and its tile keeps the pixels it had.
            const bool goesOn = !pollCancel();
            return [&shifted, goesOn, tile = tiles[std::size_t(i)]] {
                return goesOn ? shifted(tile) : std::vector<RgbaPixel>();
            };
        },
        [&](int i, const std::vector<RgbaPixel>& pixels) {
            TileHandle holder;
            if (!pixels.empty())
                std::ranges::copy(pixels, picture()->tileForWrite(tiles[std::size_t(i)], holder));
        });
}

// The border pixels of faces that meet are the same.
void Reflecter::joinFaces() {
    const int s = projection->faceSize(), last = s - 1;
    TileBitmapAccess<RgbaPixel> pixels(picture());
    // Collected first and written afterwards, so that no read depends on an earlier write. Corners
    // belong to two sides and come twice with the same value.
    std::vector<std::pair<PixelPoint, RgbaPixel>> copies;
    for (int face = 0; face < 6; ++face)
        for (int i = 0; i < s; ++i)
            for (const PixelPoint p : {PixelPoint{face * s + i, 0}, PixelPoint{face * s + i, last},
                                       PixelPoint{face * s, i}, PixelPoint{face * s + last, i}})
                if (const PixelPoint first = CanonicalCubePixel(s, p); !(first == p))
                    copies.emplace_back(p, pixels.read(first.x, first.y));
    for (const auto& [to, pixel] : copies) pixels.write(to.x, to.y, pixel);
}

IntExtent Reflecter::finish(const Ripples& ripples) {
    ProgressRange progress(0.5);
    // Must come before the ripples, which shift the picture as it stands and would miss what is
    // added later.
    flushCutouts();
    progress.step(1);
    // Before the hidden pixels are cleared: ripples can still fetch colours from behind what
    // stands before the mirror, and its outline isn't rippled.
    if (ripples.strength > 0) ripple(ripples);

    IntExtent seen;
    for (int tile = 0; tile < document.tiles.tileCount(); ++tile) {
        if (picture()->isEmptyTile(tile)) continue;
        // A cancelled run returns an empty extent and may leave the picture partly cleared.
        if (pollCancel()) return {};
        const TileArea area = document.tiles.area(tile);
        TileHandle holder;
        RgbaPixel* pixel = picture()->tileForWrite(tile, holder);
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++pixel) {
                if (hides[pixelNumber({x, y})] != 0) *pixel = {};
                if (pixel->alpha != 0) seen |= IntExtent({x, y}, {x, y});
            }
    }
    // After the clearing, so that border pixels of adjoining faces agree on being clear as well.
    if (projection->isCubeMap()) joinFaces();
    return seen;
}
