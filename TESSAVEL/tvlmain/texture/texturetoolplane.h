#pragma once

#include <optional>
#include <vector>

#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/stages/surroundings.h"
#include "tvlmain/texture/planemapping.h"
#include "tvlmain/texture/texturepaint.h"
#include "tvlmain/texture/textureplacement.h"
#include "zuvvumo/worldplane.h"

// How a texture lies on the surfaces of the picture.
struct SurfaceTexture {
    enum Mode : int {
        Front = 0,        // projected along the view
        Tangent = 1,      // projected onto everything from the surface where the stroke begins
        Wrapped = 2,      // the same, but from stroke to stroke it goes on around corners
        Autowrapped = 3,  // goes on around corners within a stroke
        Autoplane = 4,    // lies on each surface by itself
    };

    int mode = Tangent;
    double texelWidth = 1, texelHeight = 1;  // millimetres
    Zuv::Angle angle;
    Zuv::Point<2> hook;       // the texel that lies on the placement's point
    bool hookFloats = false;  // which is where a stroke begins, when the texture isn't placed yet
};

class TextureToolPlane final : public TextureTool {
public:
    TextureToolPlane(const Zuv::Handle<Texture2d>& texture, const SurfaceTexture& settings,
                     const TextureThreshold& threshold);

    void processRow(StageRow& row, int first, int end) override;
    void processRows(const StageRows& rows, const StageRows::Work& toProcessRow) override;
    void beginStroke(int x, int y, VumoDocument& document) override;
    void setPlane(const WorldPlane& plane) override;
    int textureFlags() const override { return int(paint.channels); }
    int requirements() const override { return paint.requirements(); }
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info) override;

private:
    // A surface that was met, and the texture on it.
    struct Surface {
        WorldPlane plane;
        TextureFrame frame;
        PlaneMapping mapping;
    };

    TexturePlacement placementFor(VumoDocument& document, PixelPoint start, const Zuv::Plane& surface);
    TextureFrame frameOn(const Zuv::Vector<3>& normal) const;  // with the placement's axes
    // As the mode has the texture go on there.
    TextureFrame frameAround(const Zuv::Plane& surface) const;
    Surface surfaceOn(const Zuv::Plane& plane, const VumoDocument& document) const;
    using Depths = Surroundings<std::uint32_t>;
    bool runsOnAt(const WorldPlane& surface, Depths& depths, int x, int y) const;
    int surfaceLikelyAt(std::size_t first, Depths& depths, PixelPoint p) const;  // -1: none that is known
    const PlaneMapping& mappingAt(VumoDocument& document, int x, int y);
    void followRoundThing(VumoDocument& document, PixelPoint from);
    void anchor(const PlaneMapping& mapping);
    TextureSample swatchSample(double right, double down) const;

    Zuv::Handle<Texture2d> texture;
    SurfaceTexture settings;
    TexturePaint paint;

    // Of the stroke
    TexturePlacement placement;
    int placedDocument = 0;  // its serial number; 0 before the first stroke
    Zuv::Handle<ViewProj> projection;
    double texelWidth = 1, texelHeight = 1;  // in units of the world
    Depths strokeDepths;
    PixelPoint start;
    std::optional<PlaneMapping> onlyPlane;  // when the stroke is held to one
    std::vector<Surface> surfaces;          // the first is where the stroke began
    std::size_t around = 1;                 // so many of them belong to the thing on which it began
    std::size_t lastSurface = 0, replaced = 0;
    Surface loneSurface;  // of a pixel that is no part of a larger one
};
