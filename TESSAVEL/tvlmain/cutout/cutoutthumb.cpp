// The small picture of a cutout, for the list of cutouts and for styles.
#include <algorithm>
#include <cmath>

#include "tvlmain/brush/paint.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/modellight.h"
#include "zuvcore/rounding.h"
#include "zuvtarve/buffer.h"

namespace {

constexpr RgbPixel White{255, 255, 255}, Black;
constexpr float Inside = 0.5f;

// Two bytes, the high one first in memory.
std::uint16_t packed(RgbPixel c) {
    return std::uint16_t((c.red & 0xF8) | (c.green >> 5) | ((c.green & 0x1C) << 11) | ((c.blue & 0xF8) << 5));
}

using Samples = std::vector<TextureSample>;  // the top row first

Samples samplesOf(const RasterTexture& image, const CutoutSettings& settings, int w, int h) {
    // The turned image fits into the thumb.
    const double c = settings.angle.cos(), s = settings.angle.sin();
    const double across = std::abs(settings.hScale), down = std::abs(settings.vScale);
    const double width = image.width() * across, height = image.height() * down;
    const double step = std::max((std::abs(c) * width + std::abs(s) * height) / w,
                                 (std::abs(s) * width + std::abs(c) * height) / h);
    const double stepX = step / across * (settings.reflectX ? -1 : 1),
                 stepY = step / down * (settings.reflectY ? -1 : 1);
    if (!std::isfinite(stepX) || !std::isfinite(stepY)) return {};
    Samples samples(std::size_t(w) * h);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            const double q = x - w / 2.0, r = y - h / 2.0;
            TextureSample& sample = samples[std::size_t(y) * w + x];
            image.sample(sample.colour, sample.alpha, (c * q + s * r) * stepX + image.width() / 2,
                         (c * r - s * q) * stepY + image.height() / 2, step / std::min(across, down) * 0.5);
        }
    return samples;
}

class ThumbBuffer final : public Zuv::Buffer {
public:
    ThumbBuffer(int itsWidth, int height) : Buffer(itsWidth), samples(std::size_t(itsWidth) * height) {}
    bool takesPackedColour() const override { return true; }
    void putLine(int row, const Line& line) override {
        for (int x = 0; x < width; ++x) {
            const std::uint8_t* const pixel = &line.colours[std::size_t(4) * x];
            samples[std::size_t(row) * width + x] = {{pixel[0], pixel[1], pixel[2]},
                                                     line.materials[x] ? float(pixel[3]) / 255 : 0};
        }
    }
    Samples samples;
};

// Seen from the front and a little from above, and as large as it fits.
Samples samplesOf(Zuv::Model& model, const CutoutSettings& settings, int w, int h) {
    const Zuv::Extent<3> box = model.extent();
    const Zuv::Point<3> centre = box.min + (box.max - box.min) / 2;
    const double radius = (box.max - box.min).length() / 2;
    const Zuv::Ray view(180 - settings.twist.degrees(), -15);
    const Zuv::Point<3> eye = centre - view.zAxis * (5 * radius);
    Zuv::Extent<2> seen;
    for (int i = 0; i < 8; ++i) {
        const Zuv::Vector<3> corner = box.corner(i) - eye;
        const double distance = dot(corner, view.zAxis);
        seen |= Zuv::Point<2>{dot(corner, view.xAxis) / distance, -dot(corner, view.yAxis) / distance};
    }
    const Zuv::Vector<2> size = seen.max - seen.min;
    const double zoom = std::min((w - 2) / size.x, (h - 2) / size.y);
    if (!std::isfinite(zoom)) return {};
    const Zuv::PerspectiveCamera camera({w, h, w / zoom, h / zoom, w / 2.0 - zoom * (seen.min.x + size.x / 2),
                                         h / 2.0 - zoom * (seen.min.y + size.y / 2)},
                                        eye, view, radius, 10 * radius);
    ThumbBuffer buffer(w, h);
    Zuv::SilentReporter reporter;
    Zuv::RenderOptions options;
    options.smooth = settings.smooth;
    options.white = settings.white;
    model.render(camera, *LightOfPlacedModel({}, {-0.5, -2, 1}), buffer, reporter, options);
    return std::move(buffer.samples);
}

}  // namespace

Zuv::Handle<Thumb> CutoutImp::makeMark(ThumbInfo& info) {
    info.size = 0;
    const auto& image = source_.image;
    const int w = info.width, h = info.height;
    if (!source_ || w <= 0 || h <= 0) return {};

    const Samples samples =
        source_.model ? samplesOf(*source_.model, settings_, w, h) : samplesOf(*image, settings_, w, h);
    if (samples.empty()) return {};

    const RgbPixel background = settings_.useThumbBg ? settings_.thumbBgColour : White;
    const bool hasColour = source_.model || (image->channels() & Texture2d::HasColour);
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
