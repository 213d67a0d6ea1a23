#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "tvlmain/compositing/cutouttile.h"
#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/cutout/floatingcutoutitem.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvcore/transform.h"

class FaceRects;
class LitSurfaces;
class VumoViewBase;

// The shadow that a placed picture or model casts on what the document shows, other cutouts included.
class ShadowCaster {
public:
    // The placement takes the image's pixels, or the model, to the world.
    ShadowCaster(FloatingCutoutDataImp& cutout, const Zuv::NonUniformTransform<3>& placement,
                 const CutoutSettings& settings, const CutoutSource& source);

    // Fills the cutout's shadow mask; elsewhere than in the chosen tiles it stays as it is. The stages may
    // weaken it, row by row, and may look at the picture if they say so. False when the user cancelled: then
    // the mask is the old one.
    using Stages = std::function<void(StageRow&, int first, int end)>;
    bool cast(VumoViewBase& view, LitSurfaces& surfaces, const TileChoice& where, bool stagesLookAtPicture,
              const Stages& stages);

    FaceRects region() const;  // where it can fall

private:
    // How much of the shadow falls on pixels of a row with these depths. Several threads may ask at once,
    // each in its own columns of tiles.
    void maskRow(int x, int y, std::span<const std::uint32_t> codes, float* shares) const;
    void maskModelRow(int x, int y, std::span<const std::uint32_t> codes, float* shares) const;
    // Whether a pixel's depth is the cutout's own there, or that of what hangs on it or that it hangs on.
    bool belongsTo(std::uint32_t ownCode, std::uint32_t code) const;
    Zuv::Vector<3> smearOf(Zuv::Angle angle, int pixels) const;
    // Where it doesn't, none of it falls on the tile. Quick: many shadows ask for each tile.
    bool canFallOn(int tile) const;
    struct Span {
        double least, most;
    };
    Span spanOf(std::span<const Zuv::Point<3>> points, const Zuv::Vector<3>& along) const;
    void boundShadow(std::span<const Zuv::Point<3>> corners, std::initializer_list<Zuv::Vector<3>> across);

    FloatingCutoutDataImp& cutout;
    VumoDocument& document;
    const Zuv::Handle<ViewProj> projection;
    const DepthTolerance tolerance;
    const Zuv::NonUniformTransform<3>& placement;
    const Zuv::Handle<RasterTexture> image;
    const Zuv::Handle<Zuv::Model> model;

    // The image point that lies between a point of the world and the light, and the distance behind it.
    struct {
        Zuv::Vector<3> across, down, behind;
        Zuv::Point<3> origin;
    } map;
    Zuv::Vector<3> light;  // towards it
    // Planes along the light, two by two: all of the shadow but its soft edges lies between them.
    struct Slab {
        Zuv::Vector<3> across;
        Span between;
    };
    std::vector<Slab> slabs;
    double slant = 0;  // of the light to the image's plane, as a sine
    float spread;
    double widening = 0;   // of the blur, in image pixels for one world unit behind the image
    double leastBlur = 1;  // in footprints of a pixel
    Zuv::Extent<2> shown;
    bool white = false;                   // the model is drawn without its textures
    std::optional<Zuv::Vector<3>> smear;  // of a blurred model's shadow to each side, in its own coordinates
    double around = 0;                    // pixels that a blur takes beside the shadow
    LitSurfaces* surfaces = nullptr;      // on which it falls
};

// The part of an image that a clip box leaves, in its pixels; empty for all.
Zuv::Extent<2> UsedImageBounds(const Zuv::Extent<3>& clip, const RasterTexture& image);
