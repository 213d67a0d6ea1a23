/*
 * Answers for each pixel which depth, surface and material a placed cutout has there. A picture
 * has no planes for these and answers from its one world plane and its first material. A model
 * gets planes for depth, material and facing in the constructor, and the queries choose their way
 * by whether those handles are null. The shadow comes later through setShadow, which outdates the
 * tiles that differ. On a cube map the seams are matched once the planes are filled.
 */
#include "tvlmain/cutout/floatingcutoutdata.h"

#include <algorithm>
#include <utility>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/drawable.h"

using Zuv::Plane;
using Zuv::Point;

namespace {

constexpr float Covered = 0.5f;

template <class Bitmap>
auto pixelAt(const Bitmap& plane, int x, int y) {
    // The pixel is copied out while `tile` still lives. Where the plane has no pixel to read, a
    // default one is returned, which is 0 for depth codes.
    TileHandle tile;
    const auto* pixel = plane.pixelForRead(x, y, tile);
    return pixel ? *pixel : typename Bitmap::Pixel();
}

}  // namespace

// The callback returns false at the first tile that `where` accepts, which ends the walk and makes
// ForEachBlock return false. `where` must hold a function, since calling an empty one throws.
bool MeetsTiles(const FaceRects& region, const TileGeometry& grid, const TileChoice& where) {
    for (int i = 0; i < region.count(); ++i)
        if (!ForEachBlock(grid, region[i],
                          [&](const TileArea& part, int) { return !where(grid.tileAt(part.x, part.y)); }))
            return true;
    return false;
}

Facing FacingOf(const Zuv::Vector<3>& normal, const Zuv::Vector<3>& ray, const Zuv::Vector<3>& towardsLight) {
    constexpr double grazing = 0.002;  // planes are fitted to rounded depths
    // A normal that points away from the viewer is turned round, so the order of a triangle's
    // corners doesn't matter. With ray (0, 0, -1) and light (0, 0, 1), the normals (0, 0, 1) and
    // (0, 0, -1) both give 1, hence Light.
    const double towards = dot(normal, towardsLight) * (dot(ray, normal) < 0 ? 1 : -1);
    return towards > grazing ? Facing::Light : Facing::Away;
}

FloatingCutoutDataImp::FloatingCutoutDataImp(VumoDocument& document, const SurfaceFrame& itsFrame, bool is3D)
    : strokePoint(document.paintingState.firstStrokePoint()),
      frame(itsFrame),
      document_(document),
      colour_(Zuv::MakeHandle<RgbBitmap>(document)),
      coverage_(Zuv::MakeHandle<AlphaBitmap>(document)) {
    if (!is3D) return;
    depth_ = Zuv::MakeHandle<ZBitmap>(document, 0);
    material_ = Zuv::MakeHandle<MatBitmap>(document);
    facing_ = Zuv::MakeHandle<FacingBitmap>(document);
}

std::uint32_t FloatingCutoutDataImp::depthAt(int x, int y) const {
    // The subtraction is unsigned and wraps on purpose: a stored 1 is depth 0, a stored 0 becomes
    // the largest number.
    if (depth_) return pixelAt(*depth_, x, y) - 1;  // 0 becomes NoDepth
    std::uint32_t code = 0;
    return plane.depthAt(code, x, y) ? code : 0;
}

Point<3> FloatingCutoutDataImp::pointAt(int x, int y, bool& inside) const {
    if (!depth_) return plane.pointAt(x, y, inside);
    const std::uint32_t code = depthAt(x, y);
    // A model's pixel counts as inside when it has a depth and is at least half covered.
    inside = code != NoDepth && pixelAt(*coverage_, x, y) >= Covered;
    return {double(x), double(y), double(code)};
}

std::uint16_t FloatingCutoutDataImp::materialAt(int x, int y) const {
    if (material_) return pixelAt(*material_, x, y);
    return materials.empty() ? 0 : materials.front().id;
}

Plane FloatingCutoutDataImp::planeAt(int x, int y) const {
    if (!depth_) return plane.plane();
    const std::uint32_t own = depthAt(x, y);
    if (own == NoDepth) return document_.backgroundPlaneAt(x);

    // Stays 0 when the document isn't a cube map. Otherwise `neighbour` steps over the edges onto
    // the adjoining faces.
    const int faceSize = document_.isCubeMap() ? document_.height() : 0;
    const auto neighbour = [&](int dx, int dy) {
        PixelPoint p{x + dx, y + dy};
        if (faceSize != 0) {
            p = {x, y};
            StepCubePixel(faceSize, p.x, p.y, dx, dy);
        }
        return p;
    };
    const Point<3> centre = document_.pixelToWorld(x, y, own);
    const auto has = [&](PixelPoint p) { return depthAt(p.x, p.y) != NoDepth; };
    const auto world = [&](PixelPoint p) {
        // A neighbour without depth is taken to lie at the centre's depth, so even a lone pixel
        // gets a plane.
        return document_.pixelToWorld(p.x, p.y, has(p) ? depthAt(p.x, p.y) : own);
    };
    // How much the surface bends on the way over two pixels: across an edge lies another side of the model.
    const auto bend = [&](int dx, int dy) {
        constexpr double unknown = 1e-3;  // about 3 degrees
        const PixelPoint next = neighbour(dx, dy), beyond = neighbour(2 * dx, 2 * dy);
        if (!has(beyond)) return unknown;
        const Point<3> there = world(next);
        // One minus the cosine of the angle between the two steps: 0 for a straight course, 1 for
        // a right angle.
        return 1 - dot((there - centre).unit(), (world(beyond) - there).unit());
    };
    // Whether to look left or up, and not to the other side.
    const auto goesBack = [&](int dx, int dy) {
        constexpr double rounding = 1e-6;
        if (!has(neighbour(-dx, -dy))) return false;
        // Goes back when there is nothing ahead or when the way back is clearly straighter. Near
        // ties go right and down, so that rounding doesn't make the choice flicker.
        return !has(neighbour(dx, dy)) || bend(-dx, -dy) < bend(dx, dy) - rounding;
    };
    const PixelPoint left = neighbour(-1, 0), up = neighbour(0, -1);
    const PixelPoint right = neighbour(1, 0), below = neighbour(0, 1);
    bool useLeft = goesBack(1, 0), useUp = goesBack(0, 1);
    // Three faces meet there, so both steps can arrive at the same pixel. The two directions would
    // then be parallel and their cross product zero, so one of them is turned to its other side.
    if ((useLeft ? left : right) == (useUp ? up : below)) {  // at the corner of a cube
        if (!useUp && has(up))
            useUp = true;
        else
            useLeft = !useLeft;
    }
    const Point<3> h = world(useLeft ? left : right), v = world(useUp ? up : below);
    // Both vectors run left to right and top to bottom whichever neighbour was taken, which keeps
    // the normal on the same side. The plane goes through the middle of the three points.
    const Zuv::Vector<3> across = useLeft ? centre - h : h - centre, down = useUp ? centre - v : v - centre;
    return {across.cross(down), centre + ((h - centre) + (v - centre)) / 3};
}

void FloatingCutoutDataImp::addMaterial(std::uint16_t id) {
    if (std::ranges::any_of(materials, [&](const CutoutMaterialEntry& known) { return known.id == id; }))
        return;
    materials.push_back({id, document_.materialNameCopy(id), document_.materialDisplayName(id),
                         document_.materialColour(id)});
}

void OutdateShadow(VumoDocument& document, int tile) {
    document.markTilePart(tile,
                          {.pixels = document.tiles.extent(tile), .onlyColour = true, .onlyShadows = true});
}

void FloatingCutoutDataImp::setShadow(const Zuv::Handle<AlphaBitmap>& mask) {
    const Zuv::Handle<AlphaBitmap> before = std::exchange(shadow_, mask);
    // With two masks their tiles are compared. With one, the tiles where it is empty look the same
    // as without a shadow. With none, the loop doesn't start.
    const auto isSame = [&](int tile) {
        if (before && mask) return before->tileAt(tile) == mask->tileAt(tile);
        return (before ? before : mask)->isEmptyTile(tile);
    };
    for (int tile = 0; (before || mask) && tile < document_.tiles.tileCount(); ++tile)
        if (!isSame(tile)) OutdateShadow(document_, tile);
}

void FloatingCutoutDataImp::matchCubeSeams() {
    if (!document_.isCubeMap()) return;
    for (TileBitmap* bitmap :
         {static_cast<TileBitmap*>(coverage_.get()), static_cast<TileBitmap*>(depth_.get()),
          static_cast<TileBitmap*>(material_.get()), static_cast<TileBitmap*>(colour_.get()),
          static_cast<TileBitmap*>(facing_.get())})
        if (bitmap) MatchLayerSeams(document_, *bitmap);
    matchShadowSeams();
}

void FloatingCutoutDataImp::matchShadowSeams() {
    if (document_.isCubeMap() && shadow_) MatchLayerSeams(document_, *shadow_, true);
}

std::size_t FloatingCutoutDataImp::tallyMemory(MemoryTally& tally) const {
    std::size_t bytes = 4;
    for (const TileBitmap* bitmap :
         {static_cast<const TileBitmap*>(coverage_.get()), static_cast<const TileBitmap*>(depth_.get()),
          static_cast<const TileBitmap*>(material_.get()), static_cast<const TileBitmap*>(colour_.get()),
          static_cast<const TileBitmap*>(shadow_.get()), static_cast<const TileBitmap*>(facing_.get())})
        if (bitmap) bytes += bitmap->tallyMemory(tally);
    return bytes;
}
