/*
 * Converts between points of a preview and pixels of the picture turned and scaled in it, and
 * marks a pixel with a cross.
 */
#include "tessavel/tools/previewedpicture.h"

#include <cmath>

using namespace Platform;

Zuv::Point<2> PreviewedPicture::middleOf(const RasterTexture& picture) {
    // Rounded down to a whole pixel: a width of 5 gives 2.
    return {std::floor(picture.width() / 2.0), std::floor(picture.height() / 2.0)};
}

// Scales, then turns back; placeOf undoes both and must stay its inverse. Unturned at scale 2, a
// point 10 right of the preview's middle is 20 pixels right of the picture's.
Zuv::Point<2> PreviewedPicture::pixelAt(Point where) const {
    const double dx = (where.x - bounds.width / 2) * scale, dy = (where.y - bounds.height / 2) * scale;
    return {middle.x + dx * angle.cos() + dy * angle.sin(), middle.y + dy * angle.cos() - dx * angle.sin()};
}

Point PreviewedPicture::placeOf(const Zuv::Point<2>& pixel) const {
    const double x = (pixel.x - middle.x) / scale, y = (pixel.y - middle.y) / scale;
    return {bounds.width / 2 + angle.cos() * x - angle.sin() * y,
            bounds.height / 2 + angle.sin() * x + angle.cos() * y};
}

void PreviewedPicture::drawCross(Context& context, const Zuv::Point<2>& pixel) const {
    const auto [across, down] = placeOf(pixel);
    context.setStrokeColour(Colour(0.8, 0.1, 0.1));
    context.beginPath();
    context.moveTo({across, 0});
    context.lineTo({across, bounds.height});
    context.moveTo({0, down});
    context.lineTo({bounds.width, down});
    context.strokePath();
}
