/*
 * Serves all kinds of masks with what doesn't depend on their shape: it packs their pictures into
 * thumbs, blends colours over white, and turns projected points into pixel offsets for outlines.
 * The transform of a textured dab finds the texel under a document pixel and holds it within the
 * mask.
 */
#include "tvlmain/penmask/penmask.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/penmask/penmasktransform.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

Zuv::Handle<Thumb> PenMask::makeThumb(int width, int height, int& colourType) const {
    if (!isColoured()) {
        auto thumb = Zuv::MakeHandle<VectorThumb<std::uint8_t>>(width, height);
        renderGrey(thumb->pixels.data(), width, height);
        colourType = ThumbInfo::Grey;
        return thumb;
    }
    std::vector<RgbPixel> pixels(std::size_t(width) * height);
    renderColour(pixels.data(), width, height);
    auto thumb = Zuv::MakeHandle<VectorThumb<std::uint16_t>>(width, height);
    auto* bytes = reinterpret_cast<std::uint8_t*>(thumb->pixels.data());
    // Five bits of red, six of green and five of blue, the high byte first whatever the machine's
    // byte order: 255, 128, 0 becomes FC 00.
    for (const RgbPixel& p : pixels) {
        *bytes++ = std::uint8_t((p.red & 0xF8) | p.green >> 5);
        *bytes++ = std::uint8_t((p.green & 0x1C) << 3 | p.blue >> 3);
    }
    colourType = ThumbInfo::Colour;
    return thumb;
}

RgbPixel PenMask::overWhite(RgbPixel colour, float coverage) {
    const auto channel = [&](int c) { return Zuv::RoundToByte(255 + (c - 255) * coverage); };
    return {channel(colour.red), channel(colour.green), channel(colour.blue)};
}

PixelPoint PenMask::offsetFrom(PixelPoint at, const Zuv::Point<3>& point, const ViewProj& projection) {
    const Zuv::Point<3> pixel = projection.viewToPixel(point);
    Zuv::Point<2> position{pixel.x, pixel.y};
    if (const int s = projection.faceSize()) {
        // The faces lie side by side, s pixels each. A point near the far end can round up to 6 *
        // s, which would be a seventh face.
        const int face = std::clamp(Zuv::RoundToPixel(pixel.x) / s, 0, 5);
        position = CubeFaceCoords(s, position, face, at.x / s);
    }
    return {Zuv::RoundToPixel(position.x - at.x), Zuv::RoundToPixel(position.y - at.y)};
}

PixelPoint PenMaskTransform3d::toMask(PixelPoint document) const {
    const Zuv::Point<2> texel = placement_.texelAt(document);
    return {std::clamp(Zuv::RoundToPixel(texel.x), 0, width_ - 1),
            std::clamp(Zuv::RoundToPixel(texel.y), 0, height_ - 1)};
}
