#include "tvlmain/cutout/litsurfaces.h"

#include "tvlmain/document/document.h"

using Zuv::Vector;

LitSurfaces::LitSurfaces(VumoDocument& itsDocument, const Vector<3>& towardsLight)
    : document(itsDocument),
      projection(document.projection()),
      tolerance(document),
      asGiven(towardsLight),
      light(towardsLight.unit()),
      cutouts(ShownCutouts(document)),
      known(std::size_t(document.tiles.tileCount())),
      bodies(known.size()),
      columns(std::size_t(document.width() >> document.tiles.tileShiftX) + 1) {}

bool LitSurfaces::isLit(int x, int y) {
    const TileGeometry& grid = document.tiles;
    const int tile = grid.tileAt(x, y);
    std::vector<Facing>& ofTile = known[std::size_t(tile)];
    if (ofTile.empty())
        ofTile.resize(std::size_t(grid.area(tile).width) * std::size_t(grid.area(tile).height));
    Facing& facing = ofTile[std::size_t((y & grid.maskY) * grid.rowLengthAt(x) + (x & grid.maskX))];
    if (facing == Facing::Unknown) facing = facingAt(x, y, tile);
    return facing == Facing::Light;
}

Facing LitSurfaces::facingAt(int x, int y, int tile) {
    Column& column = columns[std::size_t(x >> document.tiles.tileShiftX)];
    if (column.tile != tile)
        column = {tile, std::make_unique<CutoutsOverTile>(document, cutouts, tile),
                  std::make_unique<ComposedSurfaces>(document)};
    constexpr std::uint32_t farthest = 4294967295;
    const Vector<3> ray = projection->pixelToWorld(x, y, farthest) - projection->pixelToWorld(x, y, 0);
    const CFloatingCutoutItem* const over = column.cutouts->at({x, y}, 0, true);
    if (!over || LiesBehind(over->data().depthAt(x, y), column.surfaces->depthAt(x, y), tolerance))
        return FacingOf(column.surfaces->fittedPlaneAt(x, y).normal(), ray, light);
    if (const auto* const item = PlacedItem(over); item && item->data().light.direction == asGiven) {
        TileHandle holder;
        const auto facing = item->data().facing();
        const Facing* const drawn = facing ? facing->pixelForRead(x, y, holder) : nullptr;
        if (drawn && *drawn != Facing::Unknown) return *drawn;
    }
    return FacingOf(over->data().planeAt(x, y).normal(), ray, light);
}

// What lies between the nearest and the farthest depth of a tile, or of its part on a face of a cube map.
const LitSurfaces::Body& LitSurfaces::bodyOf(int tile) {
    std::optional<Body>& body = bodies[std::size_t(tile)];
    if (body) return *body;
    body.emplace();
    const TileArea area = document.tiles.area(tile);
    const int right = area.x + area.width - 1, bottom = area.y + area.height - 1;
    const int face = projection->isCubeMap() ? projection->faceSize() : document.width();
    TileHandle holder;
    const std::uint32_t* const codes = document.compositeDepth->tileForRead(tile, holder);
    for (int first = area.x, last; first <= right; first = last + 1) {
        last = std::min(right, first - first % face + face - 1);
        std::uint32_t nearest = NoDepth, farthest = 0;
        for (int y = 0; y < area.height; ++y)
            for (int x = first - area.x; x <= last - area.x; ++x) {
                const std::uint32_t code = codes[y * area.width + x];
                nearest = std::min(nearest, code);
                farthest = std::max(farthest, code == NoDepth ? 0 : code);
            }
        if (nearest == NoDepth) continue;
        for (const std::uint32_t code : {nearest, farthest}) {
            for (const int x : {first, last})
                for (const int y : {area.y, bottom})
                    body->corners.push_back(projection->pixelToWorld(x, y, code));
            const Zuv::Point<3> corner = projection->pixelToWorld(first, area.y, code),
                                halfway = projection->pixelToWorld(first + 0.5, area.y + 0.5, code);
            body->pixel = std::max(body->pixel, 2 * corner.distance(halfway));
        }
    }
    return *body;
}
