#pragma once

#include "tvlmain/programpart.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

class VumoDocument;

// Where a texture lies on a document. Textures that lie flat on the picture use the first place, those on its
// surfaces the others.
struct TexturePlacement {
    // The document's pixel that the hook is on; in a panorama, that of the rolled out picture.
    Zuv::Point<2> imageOrigin;

    Zuv::Point<3> origin;                 // the world's point that the hook is on
    Zuv::Vector<3> secondaryUp{0, 1, 0};  // up on surfaces that are level
    Zuv::Vector<3> primaryUp{0, 0, 1};    // up on all others
    Zuv::Plane plane;                     // the surface
    bool planeValid = false;              // it is known
};

// Of the copies of an image side by side, the only one that shows when it isn't repeated has this texel. The
// other is the one on the pixel where its first stroke began.
inline Zuv::Point<2> TexelInShownCopy(const Zuv::Point<2>& atStart, bool hookFloats) {
    // What hangs on that pixel mostly does so by a corner: roundings would choose a copy.
    return hookFloats ? Zuv::Point<2>{0.5, 0.5} : atStart;
}

// Unit vectors along an image that lies on a surface.
struct TextureAxes {
    Zuv::Vector<3> across, down;

    // On a surface that faces there, turned clockwise.
    static TextureAxes on(const Zuv::Vector<3>& normal, const TexturePlacement& placement, Zuv::Angle angle);
};

// The texture panel's settings: they keep the placement from stroke to stroke, so that a texture goes on
// where it has begun, and let the user move it.
class TexturePlacements : public ProgramPart<TexturePlacements> {
public:
    virtual const VumoDocument* document() { return nullptr; }  // that it belongs to; null when there is none
    virtual TexturePlacement placement() { return {}; }
    // A pixel that shows the copy of the image that was laid first.
    virtual PixelPoint start() { return {}; }
    // A stroke that starts at this pixel has laid the texture anew.
    virtual void setPlacement(const TexturePlacement&, VumoDocument&, PixelPoint /*start*/) {}
};
