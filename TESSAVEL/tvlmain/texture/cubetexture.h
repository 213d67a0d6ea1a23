#pragma once

#include <cstdint>
#include <vector>

#include "tvlmain/texture/exporttexture.h"
#include "tvlmain/texture/mipmap.h"
#include "tvlmain/texture/texture.h"

// Whether an image holds six square faces, side by side or one above the other.
constexpr bool HasSixFaces(int width, int height) { return width == 6 * height || 6 * width == height; }

// An image all around a point, on six square faces, in its own size and in all halved ones. They are blended
// across the faces' edges, so that no seams show. In the world, where z goes up:
//
//     face             0       1      2       3       4      5
//     looks along      +y      +x     -y      -x      +z     -z
//     columns go to    +x      -y     -x      +y      +x     +x
//     rows go to       -z      -z     -z      -z      +y     -y
class CubeMipMap : public Zuv::Handlable {
public:
    // Six faces side by side or one above the other. Another image covers what it can of the six, from the
    // left; the rest is clear. For alphaFromColour see MipMap.
    CubeMipMap(std::vector<RgbPixel> colour, std::vector<std::uint8_t> alpha, bool alphaFromColour, int width,
               int height);

    int faceSize() const { return faceSize_; }
    bool hasColour() const { return hasColour_; }
    bool hasAlpha() const { return hasAlpha_; }
    bool isStrip() const { return isStrip_; }                      // the image had six faces
    const std::vector<Raster>& levels() const { return levels_; }  // the faces side by side

    // Towards (x, y, z); the footprint is in the units of that direction's length.
    void sample(RgbPixel& colour, float& alpha, double x, double y, double z, double footprint) const;

private:
    void fillFirstLevel(const std::vector<RgbPixel>& colour, const std::vector<std::uint8_t>& alpha,
                        bool alphaFromColour, int width, int height);
    WeightedTexel sampleLevel(int level, double x, double y, double z) const;

    int faceSize_ = 0;
    bool hasColour_, hasAlpha_, isStrip_;
    bool covers_;  // each texel has an alpha, its own or that of an image that is no strip
    std::vector<Raster> levels_;
};

// A panorama as a texture, looked up by the direction from its centre.
class CubeTexture : public Texture3d, public ExportTexture {
public:
    CubeTexture(std::vector<RgbPixel> colour, std::vector<std::uint8_t> alpha, bool alphaFromColour,
                int width, int height, float resolution);

    void sample(RgbPixel& colour, float& alpha, double x, double y, double z,
                double footprint) const override {
        image->sample(colour, alpha, x, y, z, footprint);
    }
    unsigned channels() const override;

    int width() const override { return 6 * image->faceSize(); }
    int height() const override { return image->faceSize(); }
    float xResolution() const override { return resolution; }
    float yResolution() const override { return resolution; }
    const RgbPixel* colourPixels() const override;
    const std::uint8_t* alphaPixels() const override;
    unsigned exportChannels() const override { return channels() & (HasColour | HasAlpha); }

private:
    Zuv::Handle<CubeMipMap> image;
    float resolution;
};
