#pragma once

#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// What a texture's samples tell.
struct TextureChannels {
    enum Channels : unsigned {
        HasColour = 1,
        HasCoverage = 2,  // it doesn't cover everything everywhere
        HasAlpha = 4,     // and that comes from an alpha channel
    };
};

struct TextureSample {
    RgbPixel colour;
    float alpha = 1;  // how far it covers, from 0 to 1
};

// A picture to look things up in. Positions are in its texels, the first of which covers 0 to 1.
class Texture2d : public Zuv::Handlable, public TextureChannels {
public:
    // For a pixel that covers so many texels in width: its colour, and how far it is covered, from 0 to 1.
    virtual void sample(RgbPixel& colour, float& alpha, double x, double y, double footprint) const = 0;
    virtual unsigned channels() const = 0;
    // One that is painted only once lies where this texel is.
    virtual void anchor(const Zuv::Point<2>&) {}
    virtual Zuv::Point<2> anchoredAt() const { return {}; }
};

// While a small picture of a texture is drawn. Then it lies again where a stroke may be painting with it.
class AnchoredForSwatch {
public:
    AnchoredForSwatch(Texture2d& itsTexture, const Zuv::Point<2>& texel)
        : texture(itsTexture), before(itsTexture.anchoredAt()) {
        texture.anchor(texel);
    }
    ~AnchoredForSwatch() { texture.anchor(before); }
    AnchoredForSwatch(const AnchoredForSwatch&) = delete;
    AnchoredForSwatch& operator=(const AnchoredForSwatch&) = delete;

private:
    Texture2d& texture;
    const Zuv::Point<2> before;
};

// A texture of points in space, or of directions. The footprint is measured like the coordinates. What isn't
// among the channels stays unwritten.
class Texture3d : public Zuv::Handlable, public TextureChannels {
public:
    virtual void sample(RgbPixel& colour, float& alpha, double x, double y, double z,
                        double footprint) const = 0;
    virtual unsigned channels() const = 0;
};
