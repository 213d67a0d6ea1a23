/*
 * Paints a small swatch of the current grain and lets the hook point of a picture grain be dragged
 * in it. Drawing renders the swatch only when something that shows in it has changed, then lays
 * the cross over it. Hit testing, tracking and drawing share one placement of the picture, so the
 * cross appears where the mouse put it. All the values live in the grain panel, not here.
 */
#include "tessavel/tools/grain/grainthumb.h"

#include <cmath>
#include <cstring>

#include "platform/context.h"
#include "tessavel/tools/grain/setgrain.h"
#include "tvlmain/texture/valuecurve.h"
#include "zuvcore/rounding.h"

using namespace Platform;

Zuv::Point<2> GrainThumb::hookPoint() const {
    const SetGrain* panel = GrainPanel();
    // Without a panel the hook counts as 0, 0.
    return panel ? Zuv::Point<2>{panel->settings.grain.hookX, panel->settings.grain.hookY} : Zuv::Point<2>();
}

// Needs the panel to exist, unlike the getter. The values are stored as float.
void GrainThumb::setHookPoint(const Zuv::Point<2>& hook) {
    GrainSettings& grain = GrainPanel()->settings.grain;
    grain.hookX = float(hook.x);
    grain.hookY = float(hook.y);
}

double GrainThumb::pictureScale(const RasterTexture& picture) const {
    const Rect bounds = view().bounds();
    // The diagonal is fitted to the shorter side, so the picture shows whole at any angle. A
    // picture of 300 by 400 has a diagonal of 500, and in a view of 100 by 50 each point covers 10
    // pixels. The lower bound of 1 avoids a division by zero in an empty view.
    return std::hypot(picture.width(), picture.height()) /
           std::max(1.0, std::min(bounds.width, bounds.height));
}

PreviewedPicture GrainThumb::placed(const RasterTexture& picture) const {
    return {view().bounds(), PreviewedPicture::middleOf(picture), pictureScale(picture),
            GrainPanel()->settings.grain.angle};
}

int GrainThumb::hitTest(Point where) {
    SetGrain* panel = GrainPanel();
    // Only a picture that could be read can be dragged; asking for the images may read its file
    // first.
    const bool hasPicture = panel && panel->settings.grain.type == GrainSettings::Raster &&
                            panel->settings.images().raster && view().bounds().contains(where);
    return hasPicture ? 1 : 0;
}

bool GrainThumb::track(int, Point where) {
    CSetGrain& settings = GrainPanel()->settings;
    const Rect bounds = view().bounds();
    const auto picture = settings.images().raster;
    if (!picture || !bounds.contains(where)) return false;
    // Read back from the settings before and after, so a move too small to change the stored
    // floats reports no change.
    const Zuv::Point<2> before = hookPoint();
    setHookPoint(placed(*picture).pixelAt(where));
    return hookPoint().x != before.x || hookPoint().y != before.y;
}

void GrainThumb::draw(Context& context) {
    SetGrain* panel = GrainPanel();
    if (!panel) return;
    const GrainSettings& grain = panel->settings.grain;
    const GrainImages& images = panel->settings.images();
    render(grain, images);
    const Rect bounds = view().bounds();
    context.drawImage(bounds, image);
    // The cross is drawn anew each time and isn't part of the kept image, so moving the hook needs
    // no new rendering.
    if (grain.type == GrainSettings::Raster && images.raster)
        placed(*images.raster).drawCross(context, hookPoint());
    context.setStrokeColour(Colour(0.6, 0.61, 0.63));
    context.strokeRect(bounds.inset(0.5, 0.5));
}

void GrainThumb::render(const GrainSettings& grain, const GrainImages& images) {
    const Rect bounds = view().bounds();
    // At least one pixel each way, so the image is never of size zero.
    const int width = std::max(1, Zuv::RoundToPixel(bounds.width));
    const int height = std::max(1, Zuv::RoundToPixel(bounds.height));
    // Whatever changes the look of the swatch has to be in this key, or the old image stays. The
    // hook is left out because it only moves the cross.
    const Shown now(width, height, grain.type, grain.fractality, grain.scale, grain.bias, grain.invert,
                    grain.angle.degrees(), grain.repeatX, grain.repeatY, images.raster, images.cube);
    if (image && now == shown) return;
    shown = now;

    constexpr RgbPixel paper{255, 255, 255}, paint{0, 0, 0};
    // Stays all white if no grain can be made.
    std::vector<std::uint8_t> pixels(std::size_t(width) * height * 3, 255);
    if (grain.type == GrainSettings::Raster && images.raster) {
        pixels = renderPicture(grain, *images.raster);
    } else if (const auto tool = MakeGrain(grain, images)) {
        std::vector<RgbPixel> colours(std::size_t(width) * height);
        tool->drawSwatch(width, height, colours.data(), paper, paint);
        // Copies the colours as plain bytes, which relies on a pixel being just three bytes long.
        std::memcpy(pixels.data(), colours.data(), pixels.size());
    }
    image = Image::owning(std::move(pixels), {.width = width, .height = height, .form = PixelForm::Rgb});
}

std::vector<std::uint8_t> GrainThumb::renderPicture(const GrainSettings& grain,
                                                    RasterTexture& picture) const {
    const Rect bounds = view().bounds();
    const int width = Zuv::RoundToPixel(bounds.width), height = Zuv::RoundToPixel(bounds.height);
    const double scale = pictureScale(picture), cos = grain.angle.cos(), sin = grain.angle.sin();
    const Zuv::Point<2> middle = PreviewedPicture::middleOf(picture);
    const ValueCurve curve(grain.bias, grain.invert);
    // Changes the picture that the settings hold, not a copy, which is why it isn't passed as
    // const.
    picture.setRepeats(grain.repeatX, grain.repeatY);
    const AnchoredForSwatch anchored(picture, middle);
    std::vector<std::uint8_t> pixels;
    pixels.reserve(std::size_t(width) * height * 3);
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < width; ++column) {
            // Measured from the middle of the view, where the middle of the picture lies.
            const double x = column - width / 2.0, y = row - height / 2.0;
            RgbPixel colour;
            float grainThere = 1;
            // Turns the offset by the angle and scales it to picture pixels. At angle 0 and scale
            // 10, column 60 of 100 is 10 points from the middle, so it reads 100 pixels to the
            // right of the picture's middle.
            picture.sample(colour, grainThere, middle.x + (x * cos + y * sin) * scale,
                           middle.y + (y * cos - x * sin) * scale, scale);
            // More grain is darker: a curve value of 1 gives black and 0 gives white, the same in
            // all three channels.
            pixels.insert(pixels.end(), 3, Zuv::RoundToByte(255 * (1 - curve(grainThere))));
        }
    return pixels;
}
