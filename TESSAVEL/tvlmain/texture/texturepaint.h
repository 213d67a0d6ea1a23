#pragma once

#include <functional>

#include "tvlmain/stages/stagerow.h"
#include "tvlmain/texture/texture.h"
#include "zuvvumo/thumb.h"

// Keeps a texture where the picture is darker than the texture is strong.
struct TextureThreshold {
    bool on = false;
    bool current = false;       // compares with all layers, not only with the base picture
    float dark = 0, light = 1;  // the picture's brightness that counts as 0 and as 1
    float softness = 0;         // of the edge, from 0 to 1
};

// The coverage that remains where the picture has this brightness. Channels are those of the texture.
float ApplyTextureThreshold(const TextureThreshold& threshold, float coverage, const TextureSample& sample,
                            float brightness, unsigned channels);

// How every texture is laid into the rows of a stroke, and shown in swatches and thumbs.
class TexturePaint {
public:
    TexturePaint(unsigned textureChannels, const TextureThreshold& itsThreshold)
        : channels(textureChannels), threshold(itsThreshold) {}

    // With the toolbox's opacity for textures. The pixel must be covered.
    void lay(StageRow& row, int pixel, const TextureSample& sample) const;

    // What shows in a column of a row, the top one being 0.
    using Sampler = std::function<TextureSample(int x, int y)>;
    // From a, where nothing shows, to the texture's colour or, for one without, to b.
    void drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b,
                    const Sampler& sample) const;
    Zuv::Handle<Thumb> thumbnail(ThumbInfo& info, const Sampler& sample) const;  // on white

    int requirements() const { return threshold.on && threshold.current ? SeesPaint : 0; }

    const unsigned channels;
    const TextureThreshold threshold;

private:
    bool isPlainColour() const { return channels == TextureChannels::HasColour && !threshold.on; }
    // How much shows of a sample, as if over a ramp from black to white.
    float weight(const TextureSample& sample, float brightness) const;
};
