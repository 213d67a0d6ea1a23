/*
 * Paints a swatch of the texture panel's current texture and lets the user drag the point by which
 * an image is placed. Drawing first brings a cached picture up to date, which is computed pixel by
 * pixel only when something it depends on has changed, and then lays the cross and outline over
 * it. The cross, the outline and the mouse share one mapping between view and image. The settings
 * belong to the panel, which is looked up anew each time and may not be there.
 */
#include "tessavel/tools/texture/texturethumb.h"

#include <cmath>
#include <cstring>

#include "platform/context.h"
#include "tessavel/tools/texture/settexture.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

// Null without a panel, for other types of texture, and when no image is loaded. The callers take
// that to mean there is no cross to draw or drag.
RasterTexture* shownImage() {
    SetTexture* panel = TexturePanel();
    return panel && panel->settings.texture.type == TextureSettings::Image
               ? panel->settings.presentImages().raster.get()
               : nullptr;
}

}  // namespace

Zuv::Point<2> TextureThumb::hookPoint() const {
    const SetTexture* panel = TexturePanel();
    return panel ? Zuv::Point<2>{panel->settings.texture.hookX, panel->settings.texture.hookY}
                 : Zuv::Point<2>();
}

// Needs the panel to exist. In this class track calls it, after shownImage has made sure of that.
void TextureThumb::setHookPoint(const Zuv::Point<2>& hook) {
    TextureSettings& texture = TexturePanel()->settings.texture;
    texture.hookX = float(hook.x);
    texture.hookY = float(hook.y);
}

// The larger of two demands. The image has to fit in nine tenths of the view, and its diagonal in
// the shorter side, so that it stays whole at any angle. 400 by 300 pixels in a view of 100 by 100
// give 4 / 0.9 = 4.44 and 500 / 100 = 5, so 5 pixels go to a point. For 1000 by 10 the first
// demand wins, with 11.1 against 10.
double TextureThumb::imageScale(const RasterTexture& image) const {
    const Rect bounds = view().bounds();
    constexpr double share = 0.9;  // of the view, at most
    // At least 1, so that an empty view doesn't lead to a division by zero.
    const double width = std::max(1.0, bounds.width), height = std::max(1.0, bounds.height);
    return std::max(std::max(image.width() / width, image.height() / height) / share,
                    std::hypot(image.width(), image.height()) / std::min(width, height));
}

// Has to use the same middle, scale and angle as render, or the cross would sit beside the spot it
// marks.
PreviewedPicture TextureThumb::placed(const RasterTexture& image) const {
    return {view().bounds(), PreviewedPicture::middleOf(image), imageScale(image),
            TexturePanel()->settings.texture.angle};
}

int TextureThumb::hitTest(Point where) { return shownImage() && view().bounds().contains(where) ? 1 : 0; }

bool TextureThumb::track(int, Point where) {
    const Rect bounds = view().bounds();
    const RasterTexture* image = shownImage();
    // Outside the view the point stays where the drag last put it.
    if (!image || !bounds.contains(where)) return false;
    const Zuv::Point<2> before = hookPoint();
    setHookPoint(placed(*image).pixelAt(where));
    // Read back after it was stored as float, so a step too small for that counts as no change.
    return hookPoint().x != before.x || hookPoint().y != before.y;
}

void TextureThumb::draw(Context& context) {
    SetTexture* panel = TexturePanel();
    if (!panel) return;
    const TextureSettings& texture = panel->settings.texture;
    // Must come before the picture is drawn. Neither the hook point nor the outline is part of it,
    // so dragging the cross doesn't compute the swatch again.
    render(texture, panel->settings.presentImages());
    const Rect bounds = view().bounds();
    context.drawImage(bounds, picture);
    if (const RasterTexture* image = shownImage()) {
        const PreviewedPicture place = placed(*image);
        place.drawCross(context, hookPoint());
        if (panel->settings.previewsOutline) {
            const double across = image->width(), down = image->height();
            context.beginPath();
            context.moveTo(place.placeOf({0, 0}));
            for (const Zuv::Point<2>& corner :
                 {Zuv::Point<2>{0, down}, Zuv::Point<2>{across, down}, Zuv::Point<2>{across, 0}})
                context.lineTo(place.placeOf(corner));
            context.closePath();
            context.strokePath();
        }
    }
    context.setStrokeColour(Colour(0.6, 0.61, 0.63));
    // Half a point inwards, so that a line one point wide lies wholly inside the view.
    context.strokeRect(bounds.inset(0.5, 0.5));
}

void TextureThumb::render(const TextureSettings& s, const TextureImages& images) {
    const Rect bounds = view().bounds();
    const int width = std::max(1, Zuv::RoundToPixel(bounds.width));
    const int height = std::max(1, Zuv::RoundToPixel(bounds.height));
    // Whatever the swatch depends on has to be listed here. A setting left out could change and
    // the old picture would still show.
    const Shown now(width, height, s.type,
                    Noise(s.complexity, s.bias, s.invert, s.frequency, s.amplitude, s.symmetric, s.scale,
                          s.planeNormal.x, s.planeNormal.y, s.planeNormal.z, s.planeOffset),
                    Threshold(s.threshold, s.dark, s.light, s.thresholdSoft), s.angle.degrees(), s.repeatX,
                    s.repeatY, s.reflectX, s.reflectY, s.tiled, images.raster, images.cube,
                    images.captured.image, images.captured.cube);
    // The test for a picture makes the first call paint, whatever the settings are.
    if (picture && now == shown) return;
    shown = now;

    constexpr RgbPixel paper{255, 255, 255}, paint{0, 0, 0};
    // Starts as bare paper, which is what remains when no branch below has anything to sample. The
    // cast makes the product a size_t before it can overflow an int.
    std::vector<RgbPixel> colours(std::size_t(width) * height, paper);
    const auto draw = [&](unsigned channels, const TexturePaint::Sampler& sampler) {
        TexturePaint(channels, s.thresholdValues())
            .drawSwatch(width, height, colours.data(), paper, paint, sampler);
    };
    TextureSample sample;
    if (s.type == TextureSettings::Image && images.raster) {
        RasterTexture& image = *images.raster;
        PrepareImage(s, image);
        const double scale = imageScale(image), cos = s.angle.cos(), sin = s.angle.sin();
        const Zuv::Point<2> middle = PreviewedPicture::middleOf(image);
        const AnchoredForSwatch anchored(image, middle);
        draw(image.channels(), [&](int column, int row) {
            // Goes from the swatch back to the image: the distance from the middle is turned, then
            // scaled. At 90 degrees and a scale of 5, a pixel 10 to the right of the middle takes
            // its colour from middle.y - 50.
            const double x = column - width / 2.0, y = row - height / 2.0;
            image.sample(sample.colour, sample.alpha, middle.x + (x * cos + y * sin) * scale,
                         middle.y + (y * cos - x * sin) * scale, scale);
            return sample;
        });
    } else if (s.type == TextureSettings::Captured && images.captured.image) {
        const RasterTexture& image = *images.captured.image;
        // The larger ratio, so the whole capture fits: 200 by 100 pixels in 100 by 100 give 2,
        // with paper free to show where the image ends.
        const double scale = std::max(image.width() / double(width), image.height() / double(height));
        draw(image.channels(), [&](int column, int row) {
            image.sample(sample.colour, sample.alpha, (column - width / 2.0) * scale + image.width() / 2.0,
                         (row - height / 2.0) * scale + image.height() / 2.0, scale);
            return sample;
        });
    } else if (const auto& cube = s.type == TextureSettings::Captured ? images.captured.cube : images.cube;
               cube && !s.isNoise()) {
        // The swatch is a flat window into the cube, a third of its shorter side away. At 90 by 90
        // that is 30, with 45 to each edge, so one sees about 56 degrees to either side.
        const double ahead = std::min(width, height) / 3.0;
        draw(cube->channels(), [&](int column, int row) {
            cube->sample(sample.colour, sample.alpha, column - width / 2.0, ahead, height / 2.0 - row, 1);
            return sample;
        });
    } else if (s.isNoise()) {
        // A flat slice through the noise, with the first coordinate held fixed. A swatch 80 pixels
        // wide shows 80 / 20 = 4 units.
        constexpr double perUnit = 20, depth = 1.0 / 60;  // pixels; and where the noise is cut
        const auto noise = MakeNoiseTexture(s);
        draw(noise->channels(), [&](int column, int row) {
            noise->sample(sample.colour, sample.alpha, depth, column / perUnit, (height - row) / perUnit,
                          1 / perUnit);
            return sample;
        });
    }
    // Copying the bytes in one go relies on an RgbPixel being exactly three bytes, without
    // padding.
    std::vector<std::uint8_t> pixels(colours.size() * 3);
    std::memcpy(pixels.data(), colours.data(), pixels.size());
    picture = Image::owning(std::move(pixels), {.width = width, .height = height, .form = PixelForm::Rgb});
}
