#pragma once

#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/texture/planemapping.h"
#include "tvlmain/texture/texturepaint.h"
#include "tvlmain/texture/textureplacement.h"

// How a texture lies flat on the picture. In a panorama it is wrapped around the vertical axis.
struct FlatTexture {
    double horizontalScale = 1, verticalScale = 1;  // one texel, in widths of the document
    bool stretched = false;                         // the vertical scale is in heights of the document
    Zuv::Angle angle;
    Zuv::Point<2> hook;       // the texel that lies on the placement's pixel
    bool hookFloats = false;  // which is where a stroke begins, when the texture isn't placed yet
};

class TextureTool2d final : public TextureTool {
public:
    TextureTool2d(const Zuv::Handle<Texture2d>& texture, const FlatTexture& settings,
                  const TextureThreshold& threshold);

    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    void beginStroke(int x, int y, VumoDocument& document) override;
    int textureFlags() const override { return int(paint.channels); }
    int requirements() const override { return paint.requirements(); }
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info) override;

private:
    struct Place;  // texture coordinates, and the texels that a pixel covers

    Place placeInPanorama(int x, int y) const;
    TexturePaint::Sampler swatchSampler(double documentWidth) const;

    Zuv::Handle<Texture2d> texture;
    FlatTexture settings;
    TexturePaint paint;

    // Of the stroke
    TexturePlacement placement;
    int placedDocument = 0;  // its serial number; 0 before the first stroke
    FlatFrame frame;         // in a panorama, on the picture that is rolled out
    double footprint = 1;    // there
    PlaneMapping mapping;
    int faceSize = 0;  // 0: not a panorama
};
