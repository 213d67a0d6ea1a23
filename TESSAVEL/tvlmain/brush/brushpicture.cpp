/*
 * Draws one mark of a brush as an RGB picture over white, and tells whether two brushes would give
 * the same one. Marks made from settings arrive as grey coverage from a PenMask2d, while marks
 * that are images are sampled pixel by pixel; both fill one buffer, which the finished image takes
 * over. A setting that the drawing comes to depend on must also join the tuple in LookAlike.
 */
#include "tvlmain/brush/brushpicture.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include "tvlmain/brush/brushtip.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmask2d.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;

namespace {

struct ImageMark {
    Handle<RasterTexture> image;
    double aspect;
    Zuv::Angle angle;
};

ImageMark imageMark(const BrushSettings& brush) {
    if (!IsMultiImageBrush(brush.type)) return {brush.image, brush.rasterAspect, brush.angle};
    // Without marks the image is null and the aspect 0: the picture stays white, and LookAlike
    // still compares defined values.
    if (brush.marks.empty()) return {};
    const MultiMarkSettings& first = brush.marks.front();
    return {first.image, first.aspect, first.angle};
}

Handle<PenMask2d> generatedMark(const BrushSettings& brush, int diameter) {
    const auto profile = MakeMaskProfile(brush);
    switch (brush.type) {
        case RectangularBrush:
        case RectangularBrush3d:
            // A square inside the circle of this diameter fits at any angle: 60 gives a side of
            // 42, whose diagonal is about 59.
            return PenMask2d::createRectangular(std::max(int(diameter / std::numbers::sqrt2), 1),
                                                brush.aspect, brush.angle, *profile, brush.rect2Way,
                                                brush.ramp);
        case BristleBrush: {
            // The same bristles each time, and others than those of the strokes.
            const Zuv::QuickRandom before = std::exchange(PenMask2d::bristleRandom, Zuv::QuickRandom(1));
            const auto mark = PenMask2d::createBristle(diameter / 2, brush.aspect, brush.angle, *profile,
                                                       brush.bristles, brush.ramp);
            // The generator is static state of PenMask2d: putting it back lets strokes go on with
            // their sequence as if no picture had been drawn.
            PenMask2d::bristleRandom = before;
            return mark;
        }
        default:
            return PenMask2d::createRound(diameter / 2, brush.aspect, brush.angle, *profile, brush.ramp);
    }
}

}  // namespace

BrushPicture MakeBrushPicture(const BrushSettings& brush, int width, int height) {
    BrushPicture picture;
    if (width < 1 || height < 1) return picture;
    // Leaves two pixels free on either side: 64 by 48 gives 44. At least 2, so that half of it is
    // never 0.
    const int diameter = std::max(std::min(width, height) - 4, 2);
    const std::size_t count = std::size_t(width) * std::size_t(height);
    std::vector<std::uint8_t> pixels(count * 3, 255);
    const bool isImage = IsImageBrush(brush.type) || IsMultiImageBrush(brush.type);
    if (!isImage) {
        std::vector<std::uint8_t> coverage(count);
        generatedMark(brush, diameter)->renderGrey(coverage.data(), width, height);
        for (std::size_t i = 0; i < count; ++i)
            std::fill_n(&pixels[3 * i], 3, std::uint8_t(255 - coverage[i]));
    } else if (const ImageMark mark = imageMark(brush); mark.image) {
        const double imageWidth = mark.image->width(), imageHeight = mark.image->height();
        // Measured along the diagonal, so that the corners fit at any angle: an image of 300 by
        // 400 at aspect 1 has diagonal 500, and with diameter 50 the scale is 10.
        const double scale = std::hypot(imageWidth, Zuv::RoundToPixel(imageHeight * mark.aspect)) / diameter;
        const double c = mark.angle.cos(), s = mark.angle.sin();
        const double footprint = mark.aspect >= 1 ? scale : scale / mark.aspect;
        std::uint8_t* to = pixels.data();
        for (int row = height - 1; row >= 0; --row) {
            const double y = row + 0.5 - height / 2.0;
            for (int column = 0; column < width; ++column, to += 3) {
                const double x = column + 0.5 - width / 2.0;
                RgbPixel colour{};
                float covered = 1;
                // Turns the offset from the centre back into the image's axes. At angle 0, scale
                // 10 and aspect 0.5, the offset (3, 2) reads 30 across and 40 along the height.
                mark.image->sample(colour, covered, imageWidth / 2 + (x * c + y * s) * scale,
                                   imageHeight / 2 + (y * c - x * s) * scale / mark.aspect, footprint);
                const auto over = [&](std::uint8_t channel) {
                    return Zuv::RoundToByte(255 + (channel - 255) * double(covered));
                };
                to[0] = over(colour.red), to[1] = over(colour.green), to[2] = over(colour.blue);
            }
        }
        picture.scale = scale;
    }
    picture.image = Platform::Image::owning(
        std::move(pixels),
        {.width = width, .height = height, .form = Platform::PixelForm::Rgb, .bottomRowFirst = true});
    return picture;
}

bool LookAlike(const BrushSettings& a, const BrushSettings& b) {
    const auto shown = [](const BrushSettings& brush) {
        const ImageMark mark = imageMark(brush);
        // Images are compared by address, not by content. Size is left out, because the mark fills
        // the picture whatever its size.
        return std::tuple(brush.type, brush.profileType, brush.hardness, brush.aspect, brush.angle.cos(),
                          brush.angle.sin(), brush.rect2Way, brush.ramp, brush.bristles, mark.image.get(),
                          mark.aspect, mark.angle.cos(), mark.angle.sin());
    };
    return shown(a) == shown(b);
}
