#pragma once

#include "tvlmain/grain/grainsettings.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/texture/noisetexture.h"

// The grain that the settings describe. Null for a type that needs more than they hold.
Zuv::Handle<GrainTool> MakeGrain(const GrainSettings& settings);

// A grain that shows itself in small pictures.
class PatternGrain : public GrainTool {
public:
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info) override;

protected:
    // What it leaves of a mark at a place in such a picture: 0 to 1.
    virtual float patternAt(int column, int row, int width, int height) const = 0;
};

class NoiseGrain final : public PatternGrain {
public:
    explicit NoiseGrain(const Zuv::Handle<SimpleNoise>& itsNoise) : noise(itsNoise) {}

    void beginStroke(int x, int y, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;

protected:
    float patternAt(int column, int row, int width, int height) const override;

private:
    Zuv::Handle<SimpleNoise> noise;
    int faceSize = 0;  // 0: not a cube map
};

// Goes by the brightness of the picture itself.
class RgbGrain final : public GrainTool {
public:
    RgbGrain(bool invert, bool restore, float bias) : fromBase(restore), curve(bias, invert) {}

    void processRow(StageRow& row, int first, int end) override;
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo&) override { return {}; }

private:
    bool fromBase;
    ValueCurve curve;
};
