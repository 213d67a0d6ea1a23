/*
 * Finds the picture that stands for a style or category, and draws it. PictureOfItem asks
 * fieldToShow which part of a style to show, takes the style's colour, and fetches an image unless
 * that part is the colour itself. When no image comes of it, a default one fills in. The drawing
 * then fits the result into whatever rectangle it is given.
 */
#include "tessavel/stylebrowser/itempicture.h"

#include <algorithm>

#include "tvlmain/styles/stylethumb.h"

using namespace Platform;

namespace {

const Colour SwatchEdge(0.55, 0.56, 0.58);

// Weighs the colours by how bright they look: yellow gives 0.299 + 0.587 = 0.886 and counts, cyan
// gives 0.701 and doesn't.
bool isHardToSeeOnWhite(const Colour& c) {
    return 0.299 * c.red() + 0.587 * c.green() + 0.114 * c.blue() > 0.8;
}

Image imageOf(const Zuv::Handle<Thumb>& thumb) { return thumb ? thumb->image() : Image(); }

// 0: nothing in it makes a picture.
std::uint32_t fieldToShow(TsvStyle& style) {
    if (style.isCommand()) return ToolField;
    style.toolState();  // knows what there are pictures of
    const std::uint32_t shown = style.activeFields & style.thumbnailFields;
    if (style.thumbnailFields & ThumbnailFileField) return ThumbnailFileField;  // the style's own
    for (const std::uint32_t field : {TextureField, ToolField, GrainField})
        if (shown & field) return field;
    // The colour comes after the pictures, so a style with both a texture picture and a colour
    // shows the texture.
    if (style.activeFields & ColourField) return ColourField;
    // An effect without a tool also gives ToolField; StyleIconImage then finds the effect's icon
    // for it.
    return style.activeFields & (ToolField | EffectField) ? +ToolField : 0;
}

}  // namespace

void ItemPicture::draw(Context& context, const Rect& in) const {
    context.save();
    if (isSwatch) {
        context.setFillColour(SwatchEdge);
        context.fillRect(in);
        context.setFillColour(colour);
        context.fillRect(in.inset(1, 1));
    } else if (image) {
        // The smaller scale keeps the proportions: 48 by 32 in a square of 24 becomes 24 by 16, 4
        // below the top.
        const double scale = std::min(in.width / image.width(), in.height / image.height());
        const double width = image.width() * scale, height = image.height() * scale;
        const Rect place{in.x + (in.width - width) / 2, in.y + (in.height - height) / 2, width, height};
        // A mask is painted in the fill colour and would vanish on white if that is light, so it
        // gets a grey ground.
        if (image.form() == PixelForm::Mask && isHardToSeeOnWhite(colour)) {
            context.setFillColour(SwatchEdge);
            context.fillRect(place);
        }
        context.setFillColour(colour);
        context.drawImage(place, image);
    }
    context.restore();
}

Image StyleIconImage(TsvStyle& style, std::uint32_t field) {
    ThumbInfo info;
    if (const Image image = imageOf(StyleThumbnail(style, field, info, false))) return image;
    if (field == ToolField && !(style.activeFields & ToolField) && style.activeFields & EffectField)
        return imageOf(EffectIcon(style.toolState().effectType, info));
    return style.thumbnailFields & field ? imageOf(DefaultStyleThumb(info)) : Image();
}

Colour ColourOfStyle(TsvStyle& style) {
    if (!(style.activeFields & ColourField)) return {0, 0, 0};
    const RgbPixel colour = style.toolState().colour;
    return Colour::fromBGR(colour.blue, colour.green, colour.red);
}

ItemPicture PictureOfItem(StyleItem& item) {
    ThumbInfo info;
    if (item.kind != StyleItem::Style) return {.image = imageOf(StyleIcon(info))};
    auto& style = static_cast<TsvStyle&>(item);
    const std::uint32_t field = fieldToShow(style);
    ItemPicture picture{.colour = ColourOfStyle(style), .isSwatch = field == ColourField};
    if (style.activeFields & ColourField) {
        // Darkens by the level in percent: at 50 a red of 1.0 becomes 0.5. ColourOfStyle itself
        // gives the full colour.
        const double amount = style.toolState().resultLevel / 100.0;
        const Colour& full = picture.colour;
        picture.colour = {full.red() * amount, full.green() * amount, full.blue() * amount};
    }
    if (field && !picture.isSwatch) picture.image = StyleIconImage(style, field);
    if (!picture.image && !picture.isSwatch) picture.image = imageOf(SecondDefaultThumb(info));
    return picture;
}
