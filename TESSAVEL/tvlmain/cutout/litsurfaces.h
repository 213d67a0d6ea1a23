#pragma once

#include <memory>
#include <vector>

#include "tvlmain/cutout/floatingcutoutimp.h"

// Which of the surfaces that show, placed cutouts among them, are turned to the light of the cutouts. Each
// pixel is looked at once, also for the shadows of many: keep it as long as nothing but shadows changes.
class LitSurfaces {
public:
    explicit LitSurfaces(VumoDocument& document);

    bool isLit(int x, int y);                                   // of what the composite shows there
    bool isLit(const Zuv::Plane& surface, int x, int y) const;  // on the side that one sees there

private:
    VumoDocument& document;
    const Zuv::Handle<ViewProj> projection;
    const Zuv::Vector<3> light;  // towards it
    CutoutSet cutouts;
    const Zuv::Handle<ByteAlphaBitmap> known;  // a State
    enum State : std::uint8_t { NotLookedAt, Lit, TurnedAway };

    // The tiles that were looked at last, by their column.
    struct Column {
        int tile = -1;
        std::unique_ptr<CutoutsOverTile> cutouts;
    };
    std::vector<Column> columns;
};
