#include "tvlmain/stereo/stereocapturer.h"

#include <algorithm>
#include <cmath>

#include "toolkit/progress.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::IntExtent;
using Zuv::Point;
using Zuv::RoundToPixel;
using Zuv::Vector;

namespace {

// What comes so near to an eye that one pixel covers more than this many isn't seen by it.
constexpr int LargestSpot = 64;

// A pixel's spots are the middles of its four edges, and its own.
constexpr std::size_t Edges = 4;

// The pixels whose middles lie between the edges. So neighbours that stay side by side leave no gap, nor does
// one cover the other. A little more, for they may come to lie askew.
IntExtent covered(const Zuv::Extent<2>& edges) {
    constexpr double askew = 0.02;
    const auto from = [](double edge) { return Zuv::ToPixel(std::ceil(edge - askew)); };
    const auto to = [](double edge) { return Zuv::ToPixel(std::ceil(edge + askew) - 1); };
    const PixelPoint first{from(edges.min.x), from(edges.min.y)}, last{to(edges.max.x), to(edges.max.y)};
    return first.x <= last.x && first.y <= last.y ? IntExtent(first, last) : IntExtent();
}

std::uint32_t depthCode(double depth) {
    return depth <= 0 ? 0 : depth >= NoDepth ? NoDepth : std::uint32_t(depth + 0.5);
}

}  // namespace

// ---- The eyes

StereoCapturer::Picture::Picture(const VumoDocument& document)
    : colour(Zuv::MakeHandle<RgbaBitmap>(document)), depth(Zuv::MakeHandle<ZBitmap>(document)) {}

void StereoCapturer::Eye::letGo() {
    colour.attach({});
    depth.attach({});
}

void StereoCapturer::Eye::clearLayer() {
    letGo();
    layer.colour->clearAll();
    layer.depth->clearAll();
    colour.attach(layer.colour);
    depth.attach(layer.depth);
}

StereoCapturer::StereoCapturer(VumoDocument& itsDocument, Zuv::Angle halfAngle, double convergenceDepth)
    : document(itsDocument),
      projection(itsDocument.projection()),
      convergence(convergenceDepth + projection->depthOffset()),
      tangent(halfAngle.tan()),
      eyes{Eye(document, 1), Eye(document, -1)} {
    if (projection->isCubeMap()) {
        const int s = projection->faceSize();
        for (int face = 0; face < 6; ++face) {
            const auto ray = [&](int x, int y) {
                return CubePixelToDirection(s, PixelPoint{face * s + x, y});
            };
            const Vector<3> corner = ray(0, 0);
            faceSteps[std::size_t(face)] = {(ray(s - 1, 0) - corner) / std::max(s - 1, 1),
                                            (ray(0, s - 1) - corner) / std::max(s - 1, 1)};
        }
        return;
    }

    // The scene turns about an upright axis through the point that both eyes look at.
    constexpr double middleCode = 2147483648.0;
    const double x = document.width() * 0.5, y = document.height() * 0.5;
    const Vector<3> there = projection->pixelToWorld(x, y, convergenceDepth) - Point<3>{};
    const Vector<3> upwards =
        (projection->pixelToWorld(x, y - 100, middleCode) - projection->pixelToWorld(x, y, middleCode))
            .unit();
    for (Eye& eye : eyes) {
        eye.turn = projection->toWorld();
        eye.turn.postMultiply(Zuv::UniformTransform<3>::makeTranslation(-there));
        eye.turn.postMultiply(
            Zuv::UniformTransform<3>::makeRotation(eye.side > 0 ? halfAngle : -halfAngle, upwards));
        eye.turn.postMultiply(Zuv::UniformTransform<3>::makeTranslation(there));
        eye.turn.postMultiply(projection->toProjection());
    }
}

StereoCapturer::~StereoCapturer() = default;

bool StereoCapturer::pollCancel() {
    cancelled = cancelled || UserCancelled();
    return cancelled;
}

// ---- Pixels as the eyes see them

void StereoCapturer::Eye::fill(const IntExtent& covered, const IntExtent& room, std::uint32_t code,
                               RgbaPixel pixel) {
    const IntExtent area = covered & room;
    if (area.isEmpty() || area.max.x - area.min.x >= LargestSpot || area.max.y - area.min.y >= LargestSpot)
        return;
    for (int y = area.min.y; y <= std::min(area.max.y + 1, room.max.y); ++y)
        for (int x = area.min.x; x <= std::min(area.max.x + 1, room.max.x); ++x) {
            // The next column and row are filled for the case that nothing else will be seen there: where a
            // near thing and a far one have moved apart.
            const bool isGap = x > area.max.x || y > area.max.y;
            if (colour.read(x, y).alpha != 0 && (isGap || depth.read(x, y) < code)) continue;
            colour.write(x, y, pixel);
            depth.write(x, y, isGap ? NoDepth : code);
        }
}

void StereoCapturer::splatPixel(int x, int y, std::uint32_t code, RgbaPixel colour) {
    if (colour.alpha == 0) return;
    std::array<Point<3>, 5> spots;
    if (projection->isCubeMap()) {
        // The pixel goes on straight where it hangs over its face's edge.
        const double z = code + projection->depthOffset();
        const Point<3> middle = projection->pixelToView(x, y, code);
        const auto& [across, down] = faceSteps[std::size_t(x / projection->faceSize())];
        spots = {middle - across * (0.5 * z), middle + across * (0.5 * z), middle - down * (0.5 * z),
                 middle + down * (0.5 * z), middle};
        for (Eye& eye : eyes) splatCube(eye, spots, colour);
        return;
    }
    spots = {projection->pixelToView(x - 0.5, y, code), projection->pixelToView(x + 0.5, y, code),
             projection->pixelToView(x, y - 0.5, code), projection->pixelToView(x, y + 0.5, code),
             projection->pixelToView(x, y, code)};
    for (Eye& eye : eyes) splatFlat(eye, spots, colour);
}

void StereoCapturer::splatFlat(Eye& eye, const std::array<Point<3>, 5>& spots, RgbaPixel colour) {
    Zuv::Extent<2> edges;
    Point<3> seen;
    for (std::size_t i = 0; i < spots.size(); ++i) {
        seen = eye.turn.preMultiply(spots[i]);
        if (projection->kind() == ViewProj::Kind::Perspective) {
            if (!(seen.z > 0)) return;
            seen = {seen.x / seen.z, seen.y / seen.z, seen.z - projection->depthOffset()};
        }
        if (i < Edges) edges |= Point<2>{seen.x, seen.y};
    }
    eye.fill(covered(edges), {{0, 0}, {document.width() - 1, document.height() - 1}}, depthCode(seen.z),
             colour);
}

void StereoCapturer::splatCube(Eye& eye, const std::array<Point<3>, 5>& spots, RgbaPixel colour) {
    const int s = projection->faceSize();
    std::array<Point<3>, 5> shifted, seen;  // seen: each on its own face
    unsigned faces = 0;
    for (std::size_t i = 0; i < spots.size(); ++i) {
        // Sideways: for the left eye, near things lie farther right. Straight up and down there is no side.
        Point<3> p = spots[i];
        const double distance = std::hypot(p.x, p.z);
        if (distance > 0) {
            const double shift = eye.side * (convergence - distance) * tangent / distance;
            p = {p.x + shift * p.z, p.y, p.z - shift * p.x};
        }
        shifted[i] = p;
        seen[i] = DirectionToCubePixel(s, p);
        if (!(seen[i].z > 0)) return;
        faces |= 1u << RoundToPixel(seen[i].x) / s;
    }
    const std::uint32_t code = depthCode(seen[Edges].z - projection->depthOffset());
    for (int face = 0; face < 6; ++face) {
        if (!(faces >> face & 1)) continue;
        const bool hasAll = faces == 1u << face;
        Zuv::Extent<2> edges;
        bool before = true;  // the face's plane has them all
        for (std::size_t i = 0; i < Edges; ++i) {
            before = before && (hasAll || InCubeFaceFrame(face, shifted[i] - Point<3>{}).z > 0);
            edges |= hasAll ? Point<2>{seen[i].x, seen[i].y} : CubeDirectionOnFace(s, shifted[i], face);
        }
        if (before) eye.fill(covered(edges), {{face * s, 0}, {face * s + s - 1, s - 1}}, code, colour);
    }
}

// ---- Layers

void StereoCapturer::beginLayer() {
    for (Eye& eye : eyes) eye.clearLayer();
}

void StereoCapturer::addTile(int tile, const RgbaPixel* pixels, const ZBitmap& depth) {
    if (pollCancel()) return;
    const TileArea area = document.tiles.area(tile);
    TileHandle holder;
    const std::uint32_t* code = depth.tileForRead(tile, holder);
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x) splatPixel(x, y, *code++, *pixels++);
}

void StereoCapturer::endLayer(int blendType, float opacity, bool isShadow) {
    for (Eye& eye : eyes) eye.letGo();
    ProgressRange progress(isShadow ? 0.5 : 0);
    if (isShadow) flushDeferred();  // it falls on the cutouts, too
    progress.step(1);
    ProgressRange tileProgress;
    const int count = document.tiles.tileCount();
    for (int tile = 0; tile < count && !cancelled; ++tile) {
        tileProgress.step(double(tile + 1) / count);
        for (Eye& eye : eyes) {
            if (eye.layer.colour->isEmptyTile(tile) || pollCancel()) continue;
            blendFragments(eye, tile, takeFragments(eye, tile, false));
            blendLayer(eye, tile, blendType, opacity);
        }
    }
}

void StereoCapturer::blendLayer(Eye& eye, int tile, int blendType, float opacity) {
    const TileArea area = document.tiles.area(tile);
    TileHandle holders[4];
    const RgbaPixel* layer = eye.layer.colour->tileForRead(tile, holders[0]);
    const std::uint32_t* layerDepth = eye.layer.depth->tileForRead(tile, holders[1]);
    RgbaPixel* result = eye.result.colour->tileForWrite(tile, holders[2]);
    std::uint32_t* resultDepth = eye.result.depth->tileForWrite(tile, holders[3]);
    std::vector<RgbaPixel> row(std::size_t(area.width));
    for (int y = 0; y < area.height; ++y) {
        int first = area.width, end = 0;
        for (int x = 0; x < area.width; ++x) {
            const bool hidden = result[x].alpha != 0 && resultDepth[x] < layerDepth[x];
            row[std::size_t(x)] = hidden ? RgbaPixel() : layer[x];
            if (row[std::size_t(x)].alpha == 0) continue;
            resultDepth[x] = layerDepth[x];
            first = std::min(first, x);
            end = x + 1;
        }
        if (first < end) BlendRgbaRow(result, row.data(), blendType, opacity, first, end, area.x, area.y + y);
        layer += area.width;
        layerDepth += area.width;
        result += area.width;
        resultDepth += area.width;
    }
}

// ---- Floating cutouts, which may be partly transparent: they wait until it is known what lies behind them

void StereoCapturer::setCutoutBlend(int blendType, float opacity) {
    cutoutBlend = blendType;
    cutoutOpacity = opacity;
}

void StereoCapturer::addCutout(CFloatingCutoutItem& cutout, ZBitmap& cutoutDepth) {
    const FloatingCutoutData& data = cutout.data();
    const auto colours = data.colour();
    const auto coverage = data.coverage();
    if (!colours || !coverage) return;
    beginLayer();
    ProgressRange progress;
    const int count = document.tiles.tileCount();
    for (int tile = 0; tile < count && !cancelled; ++tile) {
        progress.step(double(tile + 1) / count);
        if (colours->isEmptyTile(tile) || pollCancel()) continue;
        const TileArea area = document.tiles.area(tile);
        TileHandle holders[3];
        const RgbPixel* colour = colours->tileForRead(tile, holders[0]);
        const Alpha* alpha = coverage->tileForRead(tile, holders[1]);
        std::uint32_t* nearest = cutoutDepth.tileForWrite(tile, holders[2]);
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x, ++colour, ++alpha, ++nearest) {
                if (!(*alpha > 0)) continue;
                const std::uint32_t code = data.depthAt(x, y);
                splatPixel(x, y, code,
                           {colour->red, colour->green, colour->blue, Zuv::RoundToByte(*alpha * 255)});
                // The plane holds 1 more than the depth, and 0 for none, which so counts as farthest.
                if (*alpha > 0.5f && code != NoDepth && code < *nearest - 1) *nearest = code + 1;
            }
    }

    for (Eye& eye : eyes) {
        eye.letGo();
        DeferredCutout deferred{Picture(document), {}};
        for (int tile = 0; tile < count; ++tile) {
            if (eye.layer.colour->isEmptyTile(tile)) continue;
            deferred.picture.colour->shareTile(*eye.layer.colour, tile);
            deferred.picture.depth->shareTile(*eye.layer.depth, tile);
            deferred.tiles.insert(tile);
        }
        if (!deferred.tiles.empty()) eye.deferred.push_back(std::move(deferred));
    }
}

// What the present layer hides, or all that there is.
std::vector<StereoCapturer::Fragment> StereoCapturer::takeFragments(Eye& eye, int tile, bool all) {
    std::vector<Fragment> taken;
    const TileArea area = document.tiles.area(tile);
    TileHandle layerHolders[2];
    const RgbaPixel* layer = eye.layer.colour->tileForRead(tile, layerHolders[0]);
    const std::uint32_t* layerDepth = eye.layer.depth->tileForRead(tile, layerHolders[1]);
    for (DeferredCutout& cutout : eye.deferred) {
        if (!cutout.tiles.contains(tile)) continue;
        bool remains = false;
        {
            TileHandle holders[2];
            RgbaPixel* colour = cutout.picture.colour->tileForWrite(tile, holders[0]);
            const std::uint32_t* depth = cutout.picture.depth->tileForRead(tile, holders[1]);
            for (int p = 0; p < area.width * area.height; ++p) {
                if (colour[p].alpha == 0) continue;
                if (all || (layer[p].alpha != 0 && layerDepth[p] < depth[p])) {
                    taken.push_back({p, depth[p], colour[p]});
                    colour[p] = {};
                } else {
                    remains = true;
                }
            }
        }
        if (remains) continue;
        cutout.tiles.erase(tile);
        cutout.picture.colour->clearTile(tile);
        cutout.picture.depth->clearTile(tile);
    }
    return taken;
}

void StereoCapturer::blendFragments(Eye& eye, int tile, std::vector<Fragment> fragments) {
    if (fragments.empty()) return;
    std::ranges::stable_sort(fragments, std::ranges::greater{}, &Fragment::depth);  // the farthest first
    const TileArea area = document.tiles.area(tile);
    TileHandle holders[2];
    RgbaPixel* colour = eye.result.colour->tileForWrite(tile, holders[0]);
    std::uint32_t* depth = eye.result.depth->tileForWrite(tile, holders[1]);
    for (const Fragment& fragment : fragments) {
        const int x = fragment.pixel % area.width, y = fragment.pixel / area.width;
        BlendRgbaRow(colour + fragment.pixel, &fragment.colour, cutoutBlend, cutoutOpacity, 0, 1, area.x + x,
                     area.y + y);
        depth[fragment.pixel] = fragment.depth;
    }
}

void StereoCapturer::flushDeferred() {
    ProgressRange progress;
    const int count = document.tiles.tileCount();
    for (int tile = 0; tile < count && !pollCancel(); ++tile) {
        progress.step(double(tile + 1) / count);
        for (Eye& eye : eyes) blendFragments(eye, tile, takeFragments(eye, tile, true));
    }
}
