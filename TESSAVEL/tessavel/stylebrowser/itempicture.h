#pragma once

#include "platform/context.h"
#include "tvlmain/styles/tsvstyle.h"

// A picture of a category or style: a swatch of its colour, or an image. Of some images only the shape is
// known: these show in the colour.
struct ItemPicture {
    Platform::Image image;
    Platform::Colour colour;
    bool isSwatch = false;

    void draw(Platform::Context& context, const Platform::Rect& in) const;
};

// What shows the style's tool, texture or grain; no image when nothing does.
Platform::Image StyleIconImage(TsvStyle& style, std::uint32_t field);
// The one that says most of the item.
ItemPicture PictureOfItem(StyleItem& item);
Platform::Colour ColourOfStyle(TsvStyle& style);  // black when it leaves the colour alone
