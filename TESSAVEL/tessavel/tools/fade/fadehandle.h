#pragma once

#include <array>
#include <optional>

#include "tvlmain/fog/fogpick.h"
#include "tvlmain/pseudocursor/handlespace.h"
#include "zuvcore/geometry.h"

// What the mouse points at, for PlaceFog.
FogPlace PickedFogPlace(const VumoDocument& document);

// The outline of a fade around a centre or a line, up to where it ends. Its parts can be dragged: that
// changes the fade that it holds, not the panel's.
class FadeHandle final : public PseudoCursor {
public:
    explicit FadeHandle(const FogSettings& itsFade) : fade(itsFade) {}

    // Everything beside the centre, or the line, is the range. None for a line that can't be seen.
    std::optional<FogPart> partAt(const VumoViewBase& view, PixelPoint mouse) const;
    void grab(FogPart part, const VumoViewBase& view, PixelPoint mouse);
    // To what the mouse points at. False where the part can't go: then it stays.
    bool drag(VumoViewBase& view);

    const FogSettings& settings() const { return fade; }
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    bool isLine() const;
    HandleSpace spaceIn(const VumoDocument& document) const;
    // In the units of that space.
    Zuv::Point<3> placeOf(FogPart part, const VumoDocument& document) const;
    struct Tube;  // around a line in the world
    Tube tubeIn(const VumoDocument& document) const;
    Zuv::Plane planeForRange(const VumoDocument& document) const;

    void drawOnPicture(Platform::Context& context, VumoViewBase& view) const;
    void drawInWorld(Platform::Context& context, VumoViewBase& view) const;

    FogSettings fade;
    struct Grabbed {
        FogPart part;
        FogSettings before;
        FogPlace at;
    };
    std::optional<Grabbed> grabbed;
};
