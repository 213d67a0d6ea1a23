#pragma once

#include <optional>
#include <vector>

#include "tvlmain/texture/exporttexture.h"
#include "tvlmain/texture/mipmap.h"
#include "tvlmain/texture/texture.h"
#include "zuvcore/geometry.h"

// The places of a mask that can be put where the user points. Those in the middle of a side lie at the centre
// of what the mask covers there.
enum class HookType : int {
    ByHand = 0,
    TopLeft = 1,
    TopRight = 2,
    BottomLeft = 3,
    BottomRight = 4,
    Centre = 5,
    Top = 6,
    Bottom = 7,
    Left = 8,
    Right = 9,
};

// A picture that brushes, marks, cutouts and textures are made from. RasterImport::makeTexture makes them of
// files.
class RasterTexture : public Texture2d, public ExportTexture {
public:
    static constexpr float ScreenResolution = 2834.6458f;  // pixels per metre: 72 dots per inch

    explicit RasterTexture(const Zuv::Handle<MipMap>& image, float xResolution = ScreenResolution,
                           float yResolution = ScreenResolution);

    int width() const override;  // twice the image's with mirror tiling
    int height() const override;
    unsigned channels() const override;
    void sample(RgbPixel& colour, float& alpha, double x, double y, double footprint) const override;
    void anchor(const Zuv::Point<2>& texel) override;
    Zuv::Point<2> anchoredAt() const override;

    bool reflectX = false, reflectY = false;  // mirrored left to right, and top to bottom
    bool pictureSpace = false;                // lies flat on the picture: see MipMap::sample

    // The image and its mirror images side by side, so that copies join without a seam.
    void setMirrorTiling(bool on);
    // Whether copies of the image go on across and down.
    void setRepeats(bool across, bool down);

    // Outlines along the edges of the texels that are covered by more than 0.05, or 0.5 when strict. Each
    // ends where it began. The last ones are kept: a brush asks for them with each of its masks.
    const std::vector<std::vector<PixelPoint>>& outline(bool strict) const;

    // The hook's place on the mask, in texels; one set by hand leaves the point alone. With wholeBox the
    // middle of a side is that of everything covered, not only of what lies there.
    void hookPoint(HookType type, Zuv::Point<3>& point, bool wholeBox) const;

    float xResolution() const override { return xResolution_; }
    float yResolution() const override { return yResolution_; }
    const RgbPixel* colourPixels() const override;
    const std::uint8_t* alphaPixels() const override;
    unsigned exportChannels() const override { return channels() & (HasColour | HasAlpha); }

private:
    Zuv::Point<2> reflected(const Zuv::Point<2>& texel) const;
    const Raster& texels() const { return active->levels().front(); }
    std::vector<std::vector<PixelPoint>> traceOutline(bool strict) const;

    Zuv::Handle<MipMap> image, mirrored;  // the second once it was asked for
    Zuv::Handle<MipMap> active;           // one of them
    float xResolution_, yResolution_;

    struct Traced {
        const MipMap* image;
        bool strict, reflectX, reflectY;
        std::vector<std::vector<PixelPoint>> outlines;
    };
    mutable std::optional<Traced> traced_;
};
