#pragma once

#include <array>
#include <optional>

#include "tvlmain/cutout/floatingcutoutitem.h"

// The handles by which the user changes a placed cutout. Upright, as it stands.
namespace TweakHandle {
enum : int {
    None = 0,
    TopLeft = 1,
    TopRight = 2,
    BottomLeft = 3,
    BottomRight = 4,
    NearLeft = 5,  // of a model's box at half its height, as the next three
    NearRight = 6,
    FarLeft = 7,
    FarRight = 8,
    Top = 9,
    Bottom = 10,
    Left = 11,
    Right = 12,
    Near = 13,  // of a model, as the next
    Far = 14,
    Hook = 15,
    AcrossAxis = 16,  // the lines through the hook
    UpAxis = 17,
    DepthAxis = 18,
    Inside = 19,
    Elsewhere = 21,  // the handles don't show there
};
constexpr bool isCorner(int handle) { return handle >= TopLeft && handle <= FarRight; }
constexpr bool isSide(int handle) { return handle >= Top && handle <= Far; }
constexpr bool isAxis(int handle) { return handle >= AcrossAxis && handle <= DepthAxis; }
constexpr bool moves(int handle) { return handle == Hook || handle == Inside; }
}  // namespace TweakHandle

// Where a cutout is to stand, and how it is to look there.
struct CutoutChange {
    SurfaceFrame frame;
    CutoutSettings settings;
};

// A placed cutout as it stood when the user took hold of it. Its own coordinates are pixels of the image,
// with rows downwards, or units of the model, whose z goes up.
struct TweakedCutout {
    explicit TweakedCutout(const Zuv::Handle<CFloatingCutoutItemImp>& cutout);

    const Zuv::Handle<CFloatingCutoutItemImp> item;
    const CutoutChange before;
    const bool isModel;
    const Zuv::Extent<3> box;  // its size, in its own coordinates
    const Zuv::Point<3> hook;  // likewise
    const Zuv::NonUniformTransform<3> toWorld;

    // Across, up and away from its front, as it shows: mirrored ones turn with it. In its own coordinates,
    // and as unit vectors of the world.
    const std::array<Zuv::Vector<3>, 3> directions, axes;

    VumoDocument& document() const { return item->data().mutableDocument(); }
    Zuv::Point<3> handleAt(int handle) const;  // a corner or side, in its own coordinates, as the next
    Zuv::Point<3> oppositeOf(int handle) const;
    Zuv::Point<3> centre() const { return toWorld.preMultiply(Zuv::Point<3>::midPoint(box.min, box.max)); }
    Zuv::Vector<3> offset(const SurfaceFrame& frame) const;  // from where it hangs to the frame's origin
    int upAxis() const { return isModel ? 2 : 1; }

    Zuv::NonUniformTransform<3> placement(const CutoutChange& change) const {
        return item->source.placement(document(), change.frame, change.settings);
    }
    // Where the mouse points at it, in the world; none beside it.
    std::optional<Zuv::Point<3>> pointUnder(PixelPoint pixel) const;
};
