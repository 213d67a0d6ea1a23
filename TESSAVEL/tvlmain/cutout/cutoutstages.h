#pragma once

#include <memory>

#include "tvlmain/cutout/cutoutsettings.h"
#include "tvlmain/cutout/floatingcutoutdata.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/texture/planemapping.h"

// The stages with which a picture is drawn into the planes of a placed cutout, in place of the toolbox's.

// Where a picture lies, and what of it shows.
struct CutoutPicture {
    Zuv::Handle<RasterTexture> image;
    Zuv::Extent<2> shown;  // in its pixels; empty: all
    Zuv::Plane plane;      // facing away from the eye
    PlaneMapping mapping;
};

// Starts with the base picture's colour, and knows how deep the cutout lies.
class CutoutEffect final : public EffectTool {
public:
    void beginStroke(int x, int y, VumoDocument& document) override;
    bool strokePlane(Zuv::Plane& plane) override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }

    WorldPlane plane;  // at first that of the surface on which the stroke begins
};

// Lays the picture, or in the outline style its silhouette in two colours.
class CutoutTexture final : public TextureTool {
public:
    explicit CutoutTexture(const CutoutSettings& settings);
    ~CutoutTexture() override;

    void setPicture(const CutoutPicture& picture, VumoDocument& document);
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return !silhouette; }
    void endStroke() override;

    int textureFlags() const override { return HasColour; }
    void drawSwatch(int, int, RgbPixel*, RgbPixel, RgbPixel) override {}
    Zuv::Handle<Thumb> thumbnail(ThumbInfo&) override { return {}; }

private:
    enum { HasColour = 1 };
    class Silhouette;
    bool isShown(int x, int y) const;

    const CutoutSettings settings;
    CutoutPicture picture;
    std::unique_ptr<Silhouette> silhouette;
};

// Writes colour and coverage into the cutout's planes.
class CutoutBlender final : public BlendTool {
public:
    void processRow(StageRow& row, int first, int end) override;

    Zuv::Handle<FloatingCutoutDataImp> target;
};
