#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "tvlmain/cutout/floatingcutoutimp.h"
#include "tvlmain/document/surfacequeries.h"

// The surfaces that show, placed cutouts among them: where they are, and which of them are turned to a light.
// Each pixel is looked at once, also for the shadows of many: keep it as long as nothing but shadows changes.
class LitSurfaces {
public:
    LitSurfaces(VumoDocument& document, const Zuv::Vector<3>& towardsLight);

    // Of what the composite shows there, whose surfaces must be up to date. Several threads may ask at once,
    // each in its own columns of tiles.
    bool isLit(int x, int y);

    // A body that holds all of a tile's surfaces. One thread asks at a time.
    struct Body {
        std::vector<Zuv::Point<3>> corners;  // none where only the sky shows
        double pixel = 0;  // the longest way from one pixel's surface to the next at its depth
    };
    const Body& bodyOf(int tile);

private:
    Facing facingAt(int x, int y, int tile);

    VumoDocument& document;
    const Zuv::Handle<ViewProj> projection;
    const DepthTolerance tolerance;
    const Zuv::Vector<3> asGiven, light;  // towards it
    const CutoutSet cutouts;
    std::vector<std::vector<Facing>> known;  // of each tile's pixels; empty where nobody has asked
    std::vector<std::optional<Body>> bodies;

    // The tiles that were looked at last, by their column.
    struct Column {
        int tile = -1;
        std::unique_ptr<CutoutsOverTile> cutouts;
        std::unique_ptr<ComposedSurfaces> surfaces;
    };
    std::vector<Column> columns;
};
