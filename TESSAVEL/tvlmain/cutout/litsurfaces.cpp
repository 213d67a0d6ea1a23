#include "tvlmain/cutout/litsurfaces.h"

#include "tvlmain/document/document.h"

using Zuv::Vector;

LitSurfaces::LitSurfaces(VumoDocument& itsDocument, const Vector<3>& towardsLight)
    : document(itsDocument),
      projection(document.projection()),
      tolerance(document),
      light(towardsLight.unit()),
      cutouts(ShownCutouts(document)),
      known(std::size_t(document.tiles.tileCount())),
      columns(std::size_t(document.width() >> document.tiles.tileShiftX) + 1) {}

bool LitSurfaces::isLit(int x, int y) {
    const TileGeometry& grid = document.tiles;
    const int tile = grid.tileAt(x, y);
    std::vector<State>& ofTile = known[std::size_t(tile)];
    if (ofTile.empty())
        ofTile.resize(std::size_t(grid.area(tile).width) * std::size_t(grid.area(tile).height));
    State& state = ofTile[std::size_t((y & grid.maskY) * grid.rowLengthAt(x) + (x & grid.maskX))];
    if (state == NotLookedAt) {
        Column& column = columns[std::size_t(x >> grid.tileShiftX)];
        if (column.tile != tile)
            column = {tile, std::make_unique<CutoutsOverTile>(document, cutouts, tile),
                      std::make_unique<ComposedSurfaces>(document)};
        const CFloatingCutoutItem* const over = column.cutouts->at({x, y}, 0, true);
        const bool shows =
            over && !LiesBehind(over->data().depthAt(x, y), column.surfaces->depthAt(x, y), tolerance);
        state = isLit(shows ? over->data().planeAt(x, y) : column.surfaces->fittedPlaneAt(x, y), x, y)
                    ? Lit
                    : TurnedAway;
    }
    return state == Lit;
}

bool LitSurfaces::isLit(const Zuv::Plane& surface, int x, int y) const {
    constexpr std::uint32_t farthest = 4294967295;
    constexpr double grazing = 0.002;  // planes are fitted to rounded depths
    const Vector<3> ray = projection->pixelToWorld(x, y, farthest) - projection->pixelToWorld(x, y, 0);
    const double towards = dot(surface.normal(), light);
    return dot(ray, surface.normal()) < 0 ? towards > grazing : towards < -grazing;
}
