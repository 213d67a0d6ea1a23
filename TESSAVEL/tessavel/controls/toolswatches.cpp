/*
 * Paints a tool's swatch once into an image and draws that image whenever the button needs it.
 * Setting another texture or grain stores the handle and then repaints through setPicture. A
 * button that is off stays blank, and one that is on without a picture shows a stock icon.
 */
#include "tessavel/controls/toolswatches.h"

#include "platform/context.h"
#include "platform/text.h"

using namespace Platform;

namespace {

constexpr RgbPixel White{255, 255, 255}, Black{0, 0, 0};

// Tells at the upper left that the texture lets through what is behind it.
void drawAlphaMark(Context& context, const Rect& in) {
    const Size size = measureText(L"α", SystemFont::EmphasizedSystem);
    // Fitted to the letter and rounded up: a width of 9.3 gives 10 + 4 = 14.
    const Rect box{in.x, in.y, std::ceil(size.width) + 4, std::ceil(size.height)};
    context.save();
    context.setFillColour(Colour(0, 0, 0));
    context.fillRect(box);
    context.setFillColour(Colour(1, 1, 1));
    context.setStrokeColour(Colour(1, 1, 1));
    // Half a unit inwards, so that a line one unit wide lies wholly inside the box.
    context.strokeRect(box.inset(0.5, 0.5));
    drawText(context, L"α", SystemFont::EmphasizedSystem, box, Alignment::Centre);
    context.restore();
}

}  // namespace

void ToolSwatch::setShown(bool shown) {
    if (shown != isOn()) control().setValue(shown);
}

void ToolSwatch::setPicture(const Painter& paint) {
    // Dropped first, so without a painter or with an empty swatch no old picture remains.
    picture = {};
    const Rect size = swatchRect();
    const int width = int(size.width), height = int(size.height);
    if (paint && width > 0 && height > 0) {
        // Three bytes for each pixel with no padding between rows: 20 by 10 takes 600.
        std::vector<std::uint8_t> bytes(std::size_t(3) * width * height);
        paint(width, height, reinterpret_cast<RgbPixel*>(bytes.data()));
        picture = Image::owning(std::move(bytes), {.width = width, .height = height, .form = PixelForm::Rgb});
    }
    control().invalidate();
}

void ToolSwatch::drawSwatch(Context& context, const Rect& in) {
    if (!isOn()) return;
    if (picture)
        context.drawImage(in, picture);
    else
        Icon::stock("caut"_code).draw(context, {in.x + 2, in.y + 2, 16, 16});
}

void TextureButton::setTexture(const Zuv::Handle<TextureTool>& newTexture) {
    if (newTexture == texture) return;
    // Stored before setPicture, which calls the painter at once, and the painter reads this
    // member.
    texture = newTexture;
    setPicture(!texture ? Painter() : [this](int width, int height, RgbPixel* pixels) {
        texture->drawSwatch(width, height, pixels, White, Black);
    });
}

void TextureButton::drawSwatch(Context& context, const Rect& in) {
    ToolSwatch::drawSwatch(context, in);
    // Drawn after the picture, so that the mark lies on top.
    if (isOn() && texture && texture->textureFlags() & TextureTool::HasAlpha) drawAlphaMark(context, in);
}

void GrainButton::setGrain(const Zuv::Handle<GrainTool>& newGrain) {
    if (newGrain == grain) return;
    grain = newGrain;
    // As with the texture, the painter reads the member that was just set.
    setPicture(!grain ? Painter() : [this](int width, int height, RgbPixel* pixels) {
        grain->drawSwatch(width, height, pixels, White, Black);
    });
}
