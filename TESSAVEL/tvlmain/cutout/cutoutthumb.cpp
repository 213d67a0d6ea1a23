/*
 * Draws small pictures of a cutout, for the preview and for the marks in lists and styles. An
 * image is sampled through its turn and scales, a model is rendered by a camera in front of it;
 * either way the result is a Samples array of colour and alpha. coloured then puts that onto a
 * background, or draws it as an outline. Empty samples mean that nothing can be drawn, and the
 * callers return nothing in turn.
 */
#include <algorithm>
#include <cmath>

#include "tvlmain/brush/paint.h"
#include "tvlmain/cutout/cutoutimp.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/cutoutpreview.h"
#include "tvlmain/cutout/modelcamera.h"
#include "tvlmain/cutout/modellight.h"
#include "zuvcore/rounding.h"
#include "zuvtarve/buffer.h"

namespace {

constexpr RgbPixel White{255, 255, 255}, Black;
constexpr float Inside = 0.5f;

// Two bytes, the high one first in memory.
std::uint16_t packed(RgbPixel c) {
    // Five bits of red, six of green and five of blue, with the two bytes exchanged: the upper
    // three bits of green end up lowest and the next three highest. Full red gives 0x00F8, full
    // green 0xE007, full blue 0x1F00.
    return std::uint16_t((c.red & 0xF8) | (c.green >> 5) | ((c.green & 0x1C) << 11) | ((c.blue & 0xF8) << 5));
}

using Samples = std::vector<TextureSample>;  // the top row first

// So that the image just fits in as it is turned.
double tightStep(const RasterTexture& image, const CutoutSettings& settings, int w, int h) {
    const double c = std::abs(settings.angle.cos()), s = std::abs(settings.angle.sin());
    const double width = image.width() * std::abs(settings.hScale);
    const double height = image.height() * std::abs(settings.vScale);
    // The sides of the box around the turned image, each over the pixels available. An image of
    // 200 x 100 at scale 1 needs 2 per pixel in a thumb of 100 x 50, but 4 when turned by 90
    // degrees.
    return std::max((c * width + s * height) / w, (s * width + c * height) / h);
}

Samples samplesOf(const RasterTexture& image, const CutoutSettings& settings, int w, int h, double step) {
    const double c = settings.angle.cos(), s = settings.angle.sin();
    const double across = std::abs(settings.hScale), down = std::abs(settings.vScale);
    // From scaled units to image pixels: a step of 2 at a scale of 0.5 moves 4 image pixels. A
    // reflection only changes the direction.
    const double stepX = step / across * (settings.reflectX ? -1 : 1),
                 stepY = step / down * (settings.reflectY ? -1 : 1);
    // A scale of 0 leads here, and there is nothing sensible to sample.
    if (!std::isfinite(stepX) || !std::isfinite(stepY)) return {};
    Samples samples(std::size_t(w) * h);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            // Counted from the middle of the thumb, about which the image turns: with w = 4, q
            // runs from -1.5 to 1.5.
            const double q = x + 0.5 - w / 2.0, r = y + 0.5 - h / 2.0;  // the pixel's middle
            TextureSample& sample = samples[std::size_t(y) * w + x];
            // The thumb's pixel is turned back into the image. The last argument is half the
            // larger of the two steps, in image pixels.
            image.sample(sample.colour, sample.alpha, (c * q + s * r) * stepX + image.width() / 2.0,
                         (c * r - s * q) * stepY + image.height() / 2.0, step / std::min(across, down) * 0.5);
        }
    return samples;
}

class ThumbBuffer final : public Zuv::Buffer {
public:
    ThumbBuffer(int itsWidth, int height) : Buffer(itsWidth), samples(std::size_t(itsWidth) * height) {}
    bool takesPackedColour() const override { return true; }
    void putLine(int row, const Line& line) override {
        for (int x = 0; x < width; ++x) {
            // Four bytes a pixel: three of colour, then the alpha, where 51 gives 0.2. Pixels
            // without a material are empty whatever their alpha says.
            const std::uint8_t* const pixel = &line.colours[std::size_t(4) * x];
            samples[std::size_t(row) * width + x] = {{pixel[0], pixel[1], pixel[2]},
                                                     line.materials[x] ? float(pixel[3]) / 255 : 0};
        }
    }
    Samples samples;
};

// As it will stand, about its middle: half its largest diagonal is 1. What lies flat is turned up, if wanted:
// from the front one would only see its edge.
Zuv::NonUniformTransform<3> standing(const Zuv::Extent<3>& box, const CutoutSettings& settings,
                                     bool turnsFlatUp) {
    using Turn = Zuv::UniformTransform<3>;
    const Zuv::Vector<3> size = box.max - box.min;
    // With a diagonal of 10 and scales of 1 this is 0.2, so the farthest corner is 1 from the
    // middle. The camera's distance and depth range rely on that bound.
    const double unit = 2 / (size.length() * std::max({settings.hScale, settings.dScale, settings.vScale}));
    const Zuv::Vector<3> scale{settings.hScale * unit, settings.dScale * unit, settings.vScale * unit};
    // Moved to the origin first, so that scaling, reflecting and turning leave the middle in
    // place.
    Zuv::NonUniformTransform<3> result(
        Turn::makeTranslation(-ToVector(Zuv::Point<3>::midPoint(box.min, box.max))));
    result.postMultiply(Zuv::NonUniformTransform<3>::makeScaling(
        settings.reflectX ? -scale.x : scale.x, scale.y, settings.reflectY ? -scale.z : scale.z));
    result.postMultiply(TurnOfCutout(settings, true));
    constexpr double flat = 10;  // times as wide as high
    // Judged by the scaled box before its turn: 40 x 30 and 4 high is 50 across, more than 10
    // times 4, so it is turned up.
    if (turnsFlatUp && std::hypot(size.x * scale.x, size.y * scale.y) > flat * size.z * scale.z)
        result.postMultiply(Turn::makeRotation(Zuv::Angle::fromDegrees(90), {1, 0, 0}));
    return result;
}

// From the front, and as large as it fits.
Samples samplesOf(Zuv::Model& model, const CutoutSettings& settings, int w, int h, bool turnsFlatUp) {
    const Zuv::Extent<3> box = model.extent();
    const auto placement = standing(box, settings, turnsFlatUp);
    ProjectionParams view;
    // Nothing reaches further than 1 from the origin, so depths lie between 4 and 6, well within
    // the near and far limits, and the divisions below can't meet 0.
    constexpr double away = 5;
    view.eye = {0, -away, 0};
    view.viewDirection = {0, 1, 0};
    view.viewXAxis = {1, 0, 0};
    view.viewYAxis = {0, 0, 1};
    view.nearDepth = away / 10;
    view.farDepth = 2 * away;
    Zuv::Extent<2> seen;
    // Perspective makes near corners spread more: x = 0.6 is seen at 0.14 for y = -0.8 but at 0.10
    // for y = 0.8. So all corners are projected to find what is seen.
    for (int i = 0; i < 8; ++i) {
        const Zuv::Point<3> corner = placement.preMultiply(box.corner(i));
        seen |= Zuv::Point<2>{corner.x / (corner.y + away), corner.z / (corner.y + away)};
    }
    const Zuv::Vector<2> size = seen.max - seen.min;
    // Leaves a margin of one pixel on each side. If 0.4 x 0.1 is seen in a thumb of 102 x 102, the
    // zoom is 250, and halfWidth 0.204 instead of 0.2.
    const double zoom = std::min((w - 2) / size.x, (h - 2) / size.y);
    // Happens when the model has no extent to be seen.
    if (!std::isfinite(zoom)) return {};
    const Zuv::Point<2> middle = seen.min + size / 2;
    const double halfWidth = w / zoom / 2, halfHeight = h / zoom / 2;
    // The minimum has the larger height, so that rows run from the top down as Samples wants them.
    // The 1 is the depth to which the corners were projected.
    view.windowMinimum = {middle.x - halfWidth, middle.y + halfHeight, 1};
    view.windowMaximum = {middle.x + halfWidth, middle.y - halfHeight, 1};

    const TessavelCamera camera(placement, ViewProj(view, w, h), {{0, 0}, {w - 1, h - 1}});
    ThumbBuffer buffer(w, h);
    Zuv::SilentReporter reporter;
    Zuv::RenderOptions options;
    options.shadows = settings.shadows;
    options.smooth = settings.smooth;
    options.white = settings.white;
    model.render(camera, *LightOfPlacedModel(placement, {-0.5, -2, 1}, settings.shadows), buffer, reporter,
                 options);
    // A member of a local isn't moved on return by itself, and would be copied.
    return std::move(buffer.samples);
}

bool hasColour(const CutoutSource& source) {
    // The image is looked at only if there is no model, so the source must have one of the two.
    return source.model || (source.image->channels() & Texture2d::HasColour);
}

std::vector<RgbPixel> coloured(const Samples& samples, const CutoutSource& source,
                               const CutoutSettings& settings, int w, int h, RgbPixel background) {
    const bool isOutline = settings.cutoutStyle == CutoutSettings::Outline, ownColour = hasColour(source);
    // Pictures without colour are drawn in whichever of black and white shows on the background.
    const RgbPixel ink = background == White ? Black : White;
    const auto isInside = [&](int x, int y) {
        // Beyond the border counts as outside, so a shape that is cut off there still gets its
        // line.
        return x >= 0 && y >= 0 && x < w && y < h && samples[std::size_t(y) * w + x].alpha >= Inside;
    };
    std::vector<RgbPixel> colours;
    colours.reserve(samples.size());
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            const TextureSample& sample = samples[std::size_t(y) * w + x];
            // In the outline style, samples below Inside fade the line's colour into the
            // background, those with four neighbours inside are solid, and the rest form a line
            // one pixel wide, whatever outlineWidth says.
            if (!isOutline)
                colours.push_back(ColourTowards(background, ownColour ? sample.colour : ink, sample.alpha));
            else if (!isInside(x, y))
                colours.push_back(ColourTowards(background, settings.outlineColour, sample.alpha));
            else if (isInside(x - 1, y) && isInside(x + 1, y) && isInside(x, y - 1) && isInside(x, y + 1))
                colours.push_back(settings.solidColour);
            else
                colours.push_back(settings.outlineColour);
        }
    return colours;
}

}  // namespace

double CutoutPreviewStep(const RasterTexture& image, const CutoutSettings& settings, int width, int height) {
    // The diagonal over the shorter side, so the image fits at any angle and keeps its size while
    // it is turned: 300 x 400 in 100 x 200 gives 5.
    return std::hypot(image.width() * settings.hScale, image.height() * settings.vScale) /
           std::max(1, std::min(width, height));
}

std::vector<RgbPixel> DrawCutoutPreview(const CutoutSource& source, const CutoutSettings& settings, int width,
                                        int height, RgbPixel background) {
    if (!source || width <= 0 || height <= 0) return {};
    const Samples samples = source.model
                                ? samplesOf(*source.model, settings, width, height, false)
                                : samplesOf(*source.image, settings, width, height,
                                            CutoutPreviewStep(*source.image, settings, width, height));
    if (samples.empty()) return {};
    return coloured(samples, source, settings, width, height, background);
}

// For the list of cutouts and for styles.
Zuv::Handle<Thumb> CutoutImp::makeMark(ThumbInfo& info) {
    info.size = 0;
    const int w = info.width, h = info.height;
    if (!source_ || w <= 0 || h <= 0) return {};
    // Unlike the preview, a mark turns flat models up and fits an image tightly for its present
    // angle.
    const Samples samples = source_.model ? samplesOf(*source_.model, settings_, w, h, true)
                                          : samplesOf(*source_.image, settings_, w, h,
                                                      tightStep(*source_.image, settings_, w, h));
    if (samples.empty()) return {};

    // Thumbs have their bottom row first.
    const auto fill = [w, h](auto& pixels, auto pixelAt) {
        // Turns the rows over: with h = 3, row 0 of the samples goes to row 2 of the thumb.
        for (int y = 0; y < h; ++y)
            for (int x = 0; x < w; ++x)
                pixels[std::size_t(h - 1 - y) * w + x] = pixelAt(std::size_t(y) * w + x);
    };
    const RgbPixel background = settings_.useThumbBg ? settings_.thumbBgColour
                                : source_.model      ? Black
                                                     : White;
    // One byte of alpha for each pixel is enough here. Models don't come this way, since they
    // count as coloured, nor does the outline style, which has colours of its own.
    if (settings_.cutoutStyle != CutoutSettings::Outline && !hasColour(source_) && background == White) {
        const auto thumb = Zuv::MakeHandle<VectorThumb<std::uint8_t>>(w, h);
        fill(thumb->pixels, [&](std::size_t i) { return Zuv::RoundToByte(samples[i].alpha * 255); });
        info.colourType = ThumbInfo::Grey;
        return thumb;
    }
    const std::vector<RgbPixel> colours = coloured(samples, source_, settings_, w, h, background);
    const auto thumb = Zuv::MakeHandle<VectorThumb<std::uint16_t>>(w, h);
    fill(thumb->pixels, [&](std::size_t i) { return packed(colours[i]); });
    info.colourType = ThumbInfo::Colour;
    return thumb;
}
