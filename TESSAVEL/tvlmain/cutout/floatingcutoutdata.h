#pragma once

#include <cstdint>
#include <functional>

#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/texture/rastertexture.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/strokepoint.h"
#include "zuvvumo/surfaceframe.h"
#include "zuvvumo/worldplane.h"

// Some of a document's tiles. None: all of them.
using TileChoice = std::function<bool(int tile)>;
bool MeetsTiles(const FaceRects& region, const TileGeometry& grid, const TileChoice& where);

// Whether the side of a surface that one sees is turned to the light.
enum class Facing : std::uint8_t { Unknown, Light, Away };
Facing FacingOf(const Zuv::Vector<3>& normal, const Zuv::Vector<3>& ray, const Zuv::Vector<3>& towardsLight);

class FacingBitmap final : public PixelBitmap<Facing> {
public:
    explicit FacingBitmap(const DocumentFrame& document) : PixelBitmap(document, PixelKind::Flag) {}
};

// The planes of a placed cutout: a picture lies on one plane of the world, a model has a depth for each
// pixel.
class FloatingCutoutDataImp final : public FloatingCutoutData {
public:
    FloatingCutoutDataImp(VumoDocument& document, const SurfaceFrame& frame, bool is3D);

    std::uint32_t depthAt(int x, int y) const override;
    Zuv::Plane planeAt(int x, int y) const override;
    std::uint16_t materialAt(int x, int y) const override;
    Zuv::Point<3> pointAt(int x, int y, bool& inside) const;  // (x, y, depth code)

    Zuv::Handle<RgbBitmap> colour() const override { return colour_; }
    Zuv::Handle<AlphaBitmap> coverage() const override { return coverage_; }
    Zuv::Handle<AlphaBitmap> shadow() const override { return shadow_; }
    Zuv::Handle<ZBitmap> depth() const override { return depth_; }
    Zuv::Handle<MatBitmap> material() const override { return material_; }
    // Of a model, in the light in which it was drawn. Depths alone don't tell it of leaves as small as a
    // pixel.
    Zuv::Handle<FacingBitmap> facing() const { return facing_; }
    const VumoDocument* document() const override { return &document_; }
    VumoDocument& mutableDocument() const { return document_; }
    std::size_t tallyMemory(MemoryTally& tally) const override;

    void addMaterial(std::uint16_t id);                    // one that its pixels use
    void setShadow(const Zuv::Handle<AlphaBitmap>& mask);  // null for none; the document shows the change
    void matchCubeSeams();
    void matchShadowSeams();

    // What it was placed with.
    StrokePoint strokePoint;  // where its stroke began; its locks look there
    PixelPoint startPixel() const { return {strokePoint.x, strokePoint.y}; }
    const SurfaceFrame frame;
    bool goesByPicture = false;  // its coverage: it would be another one where the picture has changed since

    WorldPlane plane;                        // on which a picture lies
    Zuv::Handle<RasterTexture> imageSource;  // whose outline shows

    CutoutLight light;
    // When its shadow was cast (SurfaceChanges::now), and where it can fall. 0 while it is still to be cast.
    std::uint64_t shadowCast = 0;
    FaceRects shadowRegion;
    std::uint64_t shadowLeftUndone = 0;  // when the user didn't wait for it; 0: he did
    bool shadowGoesByPicture = false;    // as the coverage

private:
    VumoDocument& document_;
    Zuv::Handle<RgbBitmap> colour_;
    Zuv::Handle<AlphaBitmap> coverage_, shadow_;
    Zuv::Handle<ZBitmap> depth_;
    Zuv::Handle<MatBitmap> material_;
    Zuv::Handle<FacingBitmap> facing_;
};

// Has what lies in the tile's shadows composed anew. Depths and materials stay as they are.
void OutdateShadow(VumoDocument& document, int tile);
