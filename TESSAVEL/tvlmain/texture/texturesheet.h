#pragma once

#include <optional>

#include "tvlmain/pseudocursor/handlespace.h"
#include "tvlmain/texture/textureplacement.h"
#include "tvlmain/texture/texturesettings.h"
#include "zuvvumo/worldplane.h"

// What the mouse can take hold of: a corner or an edge of a texture's image, the image itself, or an axis.
struct TextureGrip {
    enum Kind { Size, Move, TurnAcross, TurnUp };

    Kind kind;
    PixelPoint pixel;         // where the drag begins: that of the handle, or under the mouse
    int right = 0, down = 0;  // Size: -1 for the left or upper edge, 1 for the right or lower one
    Zuv::Vector<2> way;       // Size: to the handle from the opposite one, as the view shows it
};

// One copy of a texture's image as it lies on a document: the user moves, turns and sizes it there.
class TextureSheet {
public:
    // The copy that shows at the pixel.
    TextureSheet(const TextureSettings& settings, const RasterTexture& image,
                 const TexturePlacement& placement, const VumoDocument& document, PixelPoint at);

    std::optional<TextureGrip> gripAt(const VumoViewBase& view, PixelPoint mouse) const;
    struct Keys {
        bool alike = false;      // both sides grow in the same way
        bool aboutHook = false;  // the hook stays, instead of the opposite side
    };
    TextureSheet dragged(const TextureGrip& grip, PixelPoint to, Keys keys) const;
    TextureSheet moved(double right, double down) const;  // in pixels or units of the world

    // Puts into settings and placement what has become of this sheet.
    void store(const TextureSheet& changed, const RasterTexture& image, TextureSettings& settings,
               TexturePlacement& placement) const;
    std::optional<PixelPoint> middle() const;  // none when it can't be seen

    void draw(Platform::Context& context, VumoViewBase& view, bool withHandles) const;

private:
    // Where two opposite edges lie, counted from the hook. The other way round when the image is mirrored.
    struct Edges {
        double first, last;
        double at(int which) const { return which < 0 ? first : which > 0 ? last : (first + last) / 2; }
        double size() const { return last - first; }
        void scale(double by) { first *= by, last *= by; }
    };

    Zuv::Point<3> handle(int right, int down) const {
        return hook + axes.across * width.at(right) + axes.down * height.at(down);
    }
    // Of the sheet's plane. Beyond its horizon it is what shows last on the way there.
    Zuv::Point<3> pointAt(PixelPoint from, PixelPoint pixel) const;
    Zuv::Point<3> axisEnd(const Zuv::Vector<3>& way) const;

    HandleSpace space;
    Zuv::Handle<ViewProj> projection;
    WorldPlane plane;  // on surfaces
    TextureAxes axes;
    Zuv::Angle angle;
    Zuv::Point<3> hook;
    Edges width, height;
};

// The hook with which the first stroke on a document, if it begins at this pixel, lays a texture as it lies
// here: for styles, which have no placement.
Zuv::Point<2> HookOfFirstStroke(const TextureSettings& settings, const RasterTexture& image,
                                const TexturePlacement& placement, const VumoDocument& document,
                                PixelPoint start);
