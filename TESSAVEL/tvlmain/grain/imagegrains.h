#pragma once

#include "tvlmain/grain/grain.h"
#include "tvlmain/texture/planemapping.h"
#include "tvlmain/texture/valuecurve.h"
#include "zuvvumo/viewproj.h"

// An image that lies flat on the picture or, in a panorama, around the scene.
class RasterGrain final : public PatternGrain {
public:
    RasterGrain(const Zuv::Handle<RasterTexture>& image, const GrainSettings& settings);

    void beginStroke(int x, int y, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info) override;

protected:
    float patternAt(int column, int row, int width, int height) const override;

private:
    FlatFrame frameFor(double pixelWidth, double pixelHeight, const Zuv::Point<2>& at = {}) const;
    struct Place {
        Zuv::Point<2> texel;
        double footprint;
    };
    Place placeInPanorama(int x, int y) const;
    double scale() const;

    const Zuv::Handle<RasterTexture> image;
    const GrainSettings settings;
    const ValueCurve curve;
    // Of the stroke
    Zuv::Point<2> origin;  // where the hook lies: in a panorama, on the picture that is rolled out
    FlatFrame frame;       // the same
    double footprint = 1;  // there
    PlaneMapping mapping;
    int faceSize = 0;  // 0: not a cube map
};

// A panorama around the eye.
class CubeGrain final : public PatternGrain {
public:
    CubeGrain(const Zuv::Handle<CubeTexture>& itsTexture, bool invert, float bias)
        : texture(itsTexture), curve(bias, invert) {}

    int requirements() const override { return GoesByPicture; }  // by its depths
    void beginStroke(int x, int y, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }

protected:
    float patternAt(int column, int row, int width, int height) const override;

private:
    float grainAt(const Zuv::Vector<3>& direction, double footprint) const;

    const Zuv::Handle<CubeTexture> texture;
    const ValueCurve curve;
    Zuv::Handle<ViewProj> view;
    Zuv::Point<3> eye;
};
