/*
 * Turns a raster into a texture of the kind that is asked for. The kind decides whether the
 * colours are kept or just a mask, whether the image repeats, and where its alpha comes from. A
 * single image without alpha may have its first colour made clear, if that looks like a ground
 * somebody painted out. RasterImport keeps one texture for each kind, so that work is done once.
 */
#include <algorithm>
#include <cstdlib>

#include "tvlmain/import/rasterimport.h"

namespace {

// Without an alpha of its own a picture covers the more the darker it is.
std::vector<std::uint8_t> maskOf(const RasterArray& image) {
    if (!image.alpha.empty()) return image.alpha;
    std::vector<std::uint8_t> mask;
    mask.reserve(image.colour.size());
    // The 1 rounds the mean to the nearest number: white gives 766 / 3 = 255 and so no cover,
    // black gives full cover.
    for (const RgbPixel& p : image.colour)
        mask.push_back(std::uint8_t(255 - (p.red + p.green + p.blue + 1) / 3));
    return mask;
}

// Whether somebody painted out what the first pixel belongs to. That has one colour, in areas. In a photo the
// colour is one among many that are nearly the same, if it doesn't fill a good part of it; in patterns and
// frames it makes threads and lines.
bool hasPaintedGround(const RasterArray& image) {
    // The most by which each channel may differ from the ground and still count as similar.
    constexpr int nearly = 8;
    const std::vector<RgbPixel>& colour = image.colour;
    const RgbPixel ground = colour.front();
    const auto isNear = [&](const RgbPixel& p) {
        return std::abs(p.red - ground.red) <= nearly && std::abs(p.green - ground.green) <= nearly &&
               std::abs(p.blue - ground.blue) <= nearly;
    };
    const auto width = std::size_t(image.width);
    std::size_t same = 0, inAreas = 0, similar = 0;
    for (std::size_t i = 0; i < colour.size(); ++i) {
        if (colour[i] != ground) {
            similar += isNear(colour[i]);
            continue;
        }
        ++same;
        // Counts a pixel that closes a block of two by two in the ground's colour. A square of 10
        // by 10 has 81 such pixels among 100, a line one pixel wide has none. The first row and
        // column are left out, as they have no neighbours above or to the left.
        inAreas += i > width && i % width > 0 && colour[i - 1] == ground && colour[i - width] == ground &&
                   colour[i - width - 1] == ground;
    }
    // Near shades may not outnumber the ground itself, unless it fills a third of the image.
    const bool standsOut = similar <= same || 3 * same >= colour.size();
    // At least half of the ground must lie in areas. An image of one colour throughout is no
    // ground, or it would vanish as a whole.
    return 2 * inAreas >= same && standsOut && same < colour.size();
}

std::vector<std::uint8_t> withoutFirstColour(const std::vector<RgbPixel>& colour) {
    std::vector<std::uint8_t> alpha;
    alpha.reserve(colour.size());
    for (const RgbPixel& p : colour) alpha.push_back(p == colour.front() ? 0 : 255);
    return alpha;
}

Zuv::Handle<MipMap> mipMapOf(const RasterArray& image, TextureKind kind) {
    const auto make = [&](std::vector<RgbPixel> colour, std::vector<std::uint8_t> alpha, bool alphaFromColour,
                          bool repeats) {
        return Zuv::MakeHandle<MipMap>(std::move(colour), std::move(alpha), alphaFromColour, image.width,
                                       image.height, repeats);
    };
    // Masks are made without colours. Grey images otherwise hand their flag on, so that alpha can
    // come from the colour, except as stored.
    switch (kind) {
        case TextureKind::Tiled:
            return make(image.colour, image.alpha, image.greyScale, true);
        case TextureKind::Single:
            return image.alpha.empty() && !image.greyScale && hasPaintedGround(image)
                       ? make(image.colour, withoutFirstColour(image.colour), false, false)
                       : make(image.colour, image.alpha, image.greyScale, false);
        case TextureKind::TiledMask:
            return make({}, maskOf(image), false, true);
        case TextureKind::SingleMask:
            return make({}, maskOf(image), false, false);
        case TextureKind::AsStored:
            return make(image.colour, image.alpha, false, false);
    }
    return {};
}

}  // namespace

Zuv::Handle<RasterTexture> MakeTexture(const RasterArray& image, TextureKind kind) {
    const auto pixels = mipMapOf(image, kind);
    if (!pixels) return {};
    const auto texture = Zuv::MakeHandle<RasterTexture>(pixels, image.xResolution, image.yResolution);
    texture->fileStamp = image.fileStamp;
    return texture;
}

Zuv::Handle<RasterTexture> RasterImport::makeTexture(TextureKind kind) {
    if (!raster_) return {};
    // A reference to the kept place, so that making the texture fills it. One that couldn't be
    // made leaves it empty and is tried again next time.
    Zuv::Handle<RasterTexture>& made = textures_.at(std::size_t(kind));
    if (!made) made = MakeTexture(*raster_, kind);
    return made;
}
