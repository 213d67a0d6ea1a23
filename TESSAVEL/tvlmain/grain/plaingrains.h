/*
 * Declares the two grains that need no image: one takes its pattern from a noise shared by handle,
 * the other from the picture under the stroke.
 */
#pragma once

#include "tvlmain/grain/grain.h"
#include "tvlmain/texture/noisetexture.h"

class NoiseGrain final : public PatternGrain {
public:
    explicit NoiseGrain(const Zuv::Handle<SimpleNoise>& itsNoise) : noise(itsNoise) {}

    void beginStroke(int x, int y, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }

protected:
    float patternAt(int column, int row, int width, int height) const override;

private:
    Zuv::Handle<SimpleNoise> noise;
    // Set by beginStroke and read by processRow, which takes the flat way while it is 0.
    int faceSize = 0;  // 0: not a cube map
};

// Goes by the brightness of the picture itself.
class RgbGrain final : public GrainTool {
public:
    RgbGrain(bool invert, bool restore, float bias) : fromBase(restore), curve(bias, invert) {}

    // Has to match the source that processRow picks: the base does without the paint, the
    // composite needs it.
    int requirements() const override { return GoesByPicture | (fromBase ? 0 : SeesPaint); }
    void processRow(StageRow& row, int first, int end) override;
    bool sharesRows() const override { return true; }
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) override;
    // An empty handle, as without a picture there is no pattern to show.
    Zuv::Handle<Thumb> thumbnail(ThumbInfo&) override { return {}; }

private:
    bool fromBase;
    ValueCurve curve;
};
