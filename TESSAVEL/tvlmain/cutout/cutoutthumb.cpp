// The small picture of a cutout, for the list of cutouts and for styles.
#include <algorithm>
#include <cmath>

#include "tvlmain/brush/paint.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "zuvcore/rounding.h"

namespace {

constexpr RgbPixel White{255, 255, 255}, Black;
constexpr float Inside = 0.5f;

// Two bytes, the high one first in memory.
std::uint16_t packed(RgbPixel c) {
    return std::uint16_t((c.red & 0xF8) | (c.green >> 5) | ((c.green & 0x1C) << 11) | ((c.blue & 0xF8) << 5));
}

}  // namespace

Zuv::Handle<Thumb> CutoutImp::makeMark(ThumbInfo& info) {
    info.size = 0;
    const auto& image = source_.image;
    const int w = info.width, h = info.height;
    if (!image || w <= 0 || h <= 0) return {};

    // The turned image fits into the thumb.
    const double c = settings_.angle.cos(), s = settings_.angle.sin();
    const double across = std::abs(settings_.hScale), down = std::abs(settings_.vScale);
    const double width = image->width() * across, height = image->height() * down;
    const double step = std::max((std::abs(c) * width + std::abs(s) * height) / w,
                                 (std::abs(s) * width + std::abs(c) * height) / h);
    const double stepX = step / across * (settings_.reflectX ? -1 : 1),
                 stepY = step / down * (settings_.reflectY ? -1 : 1);
    if (!std::isfinite(stepX) || !std::isfinite(stepY)) return {};
    std::vector<TextureSample> samples(std::size_t(w) * h);  // the top row first
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            const double q = x - w / 2.0, r = y - h / 2.0;
            TextureSample& sample = samples[std::size_t(y) * w + x];
            image->sample(sample.colour, sample.alpha, (c * q + s * r) * stepX + image->width() / 2,
                          (c * r - s * q) * stepY + image->height() / 2, step / std::min(across, down) * 0.5);
        }

    const RgbPixel background = settings_.useThumbBg ? settings_.thumbBgColour : White;
    const bool hasColour = image->channels() & Texture2d::HasColour;
    const bool isOutline = settings_.cutoutStyle == CutoutSettings::Outline;
    if (!isOutline && !hasColour && background == White) {
        const auto thumb = Zuv::MakeHandle<VectorThumb<std::uint8_t>>(w, h);
        for (int y = 0; y < h; ++y)
            for (int x = 0; x < w; ++x)
                thumb->pixels[std::size_t(h - 1 - y) * w + x] =
                    Zuv::RoundToByte(samples[std::size_t(y) * w + x].alpha * 255);
        info.colourType = ThumbInfo::Grey;
        return thumb;
    }

    const auto isInside = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < w && y < h && samples[std::size_t(y) * w + x].alpha >= Inside;
    };
    const auto thumb = Zuv::MakeHandle<VectorThumb<std::uint16_t>>(w, h);
    info.colourType = ThumbInfo::Colour;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            const TextureSample& sample = samples[std::size_t(y) * w + x];
            RgbPixel colour;
            if (!isOutline)
                colour = ColourTowards(background, hasColour ? sample.colour : Black, sample.alpha);
            else if (!isInside(x, y))
                colour = ColourTowards(background, settings_.outlineColour, sample.alpha);
            else if (isInside(x - 1, y) && isInside(x + 1, y) && isInside(x, y - 1) && isInside(x, y + 1))
                colour = settings_.solidColour;
            else
                colour = settings_.outlineColour;
            thumb->pixels[std::size_t(h - 1 - y) * w + x] = packed(colour);
        }
    return thumb;
}
