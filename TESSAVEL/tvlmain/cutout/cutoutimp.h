#pragma once

#include "tvlmain/cutout/cutout.h"
#include "tvlmain/cutout/cutoutstages.h"
#include "tvlmain/cutout/modelstages.h"
#include "tvlmain/pseudocursor/cutoutpc.h"
#include "zuvcore/transform.h"
#include "zuvvumo/facerects.h"

// In pixels of the image: along its edges, or around all of it, as the user wants it.
std::vector<std::vector<PixelPoint>> CutoutOutlineOf(const RasterTexture* image);

// What shows of it while the user places it.
CutoutShape ShapeOfCutout(const CutoutSource& source);

// With which it is drawn when it is moved or changed.
CutoutTools ToolsOfPlacedCutout(CFloatingCutoutItemImp& item);

class CutoutImp final : public Cutout {
public:
    CutoutImp(CutoutSource source, const CutoutSettings& settings, bool isText);

    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    void endStroke(VumoDocument&, VumoViewBase&) override;
    void stop() override;
    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override;

    bool placesCutouts() const override { return true; }
    void activate() override;
    int undoMessage() const override;
    std::uint32_t whyNothingShows() const override { return lostBecause; }
    Zuv::Handle<Thumb> makeMark(ThumbInfo& info) override;

    void setEffectTool(const Zuv::Handle<EffectTool>&) override;
    void setTextureTool(const Zuv::Handle<TextureTool>&) override;
    void setBlendTool(const Zuv::Handle<BlendTool>&) override;

    const CutoutSettings& settings() const override { return settings_; }
    const CutoutSource& source() const override { return source_; }
    bool isText() const override { return isText_; }
    void setName(const std::wstring& name) override { settings_.name = name; }
    void setTwist(Zuv::Angle twist) override { settings_.twist = twist; }
    bool usesColourStrength() const override;

    void beginAgain(const CFloatingCutoutItemImp& placed, VumoViewBase&, const StrokePoint&) override;
    Zuv::Handle<CFloatingCutoutItem> place(VumoDocument&, VumoViewBase&, const SurfaceFrame&,
                                           const CutoutPlacing&) override;
    bool recastShadow(const Zuv::Handle<CFloatingCutoutItemImp>& item, VumoViewBase& view,
                      LitSurfaces& surfaces, const TileChoice& where) override;

private:
    bool looksAtPicture() const override { return matte || grain; }
    bool goesByPicture() const;  // its coverage, as FloatingCutoutDataImp tells it
    void runMatte(StageRow&, int first, int end) override;
    void runFog(StageRow&, int first, int end) override;
    void runGrain(StageRow&, int first, int end) override;
    void runEffectFinish(StageRow&, int first, int end) override;

    // ---- While the mouse is down (cutout.cpp)
    struct SurfacePoint {
        Zuv::Point<3> world;
        Zuv::Vector<3> normal;
        bool hasDepth = false;
    };
    SurfacePoint pointUnder(VumoDocument& document, PixelPoint pixel) const;
    void anchorAt(VumoDocument& document, PixelPoint pixel, bool anchor);
    void showPosition(const VumoDocument& document, const SurfacePoint& point) const;

    // ---- Drawing (cutoutplacing.cpp, drawmodel.cpp)
    CutoutPicture pictureAt(const VumoDocument& document, const SurfaceFrame& frame,
                            const Zuv::NonUniformTransform<3>& placement) const;
    FaceRects screenRects(const VumoDocument& document, const Zuv::NonUniformTransform<3>& placement) const;
    std::uint16_t materialFor(VumoDocument& document, const CFloatingCutoutItem* previous) const;
    bool drawPicture(VumoDocument& document, VumoViewBase& view, const FaceRects& region);
    bool drawModel(VumoDocument& document, VumoViewBase& view, const SurfaceFrame& frame,
                   const Zuv::NonUniformTransform<3>& placement, const FaceRects& region,
                   const CutoutLight& light);
    bool castShadow(CFloatingCutoutItemImp& item, VumoViewBase& view, LitSurfaces& surfaces,
                    const TileChoice& where = {});

    CutoutSource source_;
    CutoutSettings settings_;
    const bool isText_;
    Zuv::Handle<CutoutEffect> cutoutEffect;  // of a picture, as the next
    Zuv::Handle<CutoutTexture> cutoutTexture;
    Zuv::Handle<Cutout3dEffect> model3dEffect;  // of a model, as the next
    Zuv::Handle<Cutout3dTexture> model3dTexture;
    Zuv::Handle<CutoutBlender> cutoutBlender;
    Zuv::Handle<AlphaBitmap> keptCoverage;  // of the one that is being drawn; mostly null

    StrokePoint strokeStart;
    bool placedInStroke = false;
    std::uint32_t lostBecause = 0;
    SurfaceFrame frame;  // its axes are those where the mouse was pressed
    bool anchored = false;
    PixelPoint anchor, current;
    bool noDepth = false;  // at the anchor
    WorldPlane anchorPlane;
};

// Places a cutout in the stead of another one, which undo brings back. Between beginStroke and endStroke.
// Returns what stands there: the old one when the user cancels.
Zuv::Handle<CFloatingCutoutItem> PlaceInstead(Cutout& cutout, const Zuv::Handle<CFloatingCutoutItemImp>& old,
                                              const std::wstring& path, const SurfaceFrame& frame,
                                              VumoViewBase& view);
