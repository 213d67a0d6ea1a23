/*
 * Draws text into bitmaps and compares the pixels with what measureText promised, and checks
 * shortening and the clipboard. The helper inked turns a bitmap into the rectangle that was really
 * painted. Comparisons leave a few pixels of room, because letters don't fill their measured width
 * exactly.
 */
#include "platform/text.h"

#include <gtest/gtest.h>

#include "platform/clipboard.h"

namespace Platform {
namespace {

// The smallest rectangle around all pixels that aren't transparent.
Rect inked(const BitmapContext& bitmap) {
    const Image image = bitmap.image();
    const auto pixels = image.pixels(PixelForm::Rgba);
    // Starts empty and must add nothing of its own, or the origin would belong to each result. A
    // bitmap without ink gives this empty rectangle.
    Rect all;
    for (int y = 0; y < image.height(); y++)
        for (int x = 0; x < image.width(); x++)
            if (pixels[(std::size_t(y) * image.width() + x) * 4 + 3])
                all = all.united({double(x), double(y), 1, 1});
    return all;
}

TEST(Text, IsDrawnWhereItWasMeasured) {
    const std::wstring text = L"Wägung";
    const Size size = measureText(text, SystemFont::System);
    EXPECT_GT(size.width, 30);
    EXPECT_LT(measureText(text, SystemFont::SmallSystem).width, size.width);
    EXPECT_GT(measureText(text, SystemFont::EmphasizedSystem).width, size.width);
    EXPECT_GT(measureText(text + L"\n.", SystemFont::System).height, size.height * 1.9);
    for (const Alignment alignment : {Alignment::Left, Alignment::Centre, Alignment::Right}) {
        BitmapContext bitmap(200, 40, PixelForm::RgbaPremultiplied);
        drawText(bitmap, text, SystemFont::System, {10, 10, 180, 25}, alignment);
        const Rect ink = inked(bitmap);
        // The alignment's number says how many halves of the free space go to the left. For text
        // 60 wide, 120 are free, so the left edge is at 10, 70 or 130.
        const double left = 10 + (180 - size.width) * static_cast<int>(alignment) / 2;
        EXPECT_NEAR(ink.x, left, 2);
        EXPECT_NEAR(ink.width, size.width, 3);
        EXPECT_TRUE((Rect{10, 10, 180, size.height + 1}.contains(ink)));
    }
}

TEST(Text, IsCutOffAtItsRectangle) {
    BitmapContext bitmap(100, 40, PixelForm::RgbaPremultiplied);
    // Twelve wide letters fit neither the width of 30 nor the height of 10, so both directions are
    // tested.
    drawText(bitmap, L"MMMMMMMMMMMM", SystemFont::System, {20, 5, 30, 10});
    EXPECT_TRUE((Rect{20, 5, 30, 10}.contains(inked(bitmap))));
}

TEST(Clipboard, KeepsText) {
    // The clef lies beyond the first 65536 characters and would be lost if the text went through
    // single 16-bit units.
    EXPECT_EQ(putTextOnClipboard(L"Größe 𝄞"), NoError);
    EXPECT_EQ(textOnClipboard(), L"Größe 𝄞");
}

TEST(Text, IsCutInTheMiddleToFit) {
    const std::wstring path = L"/home/ada/pictures/harbour.vmx";
    const double wide = measureText(path, SystemFont::System).width;
    // Text that fits comes back unchanged. The extra 1 keeps rounding from deciding the matter.
    EXPECT_EQ(cutInMiddle(path, SystemFont::System, wide + 1), path);
    const std::wstring cut = cutInMiddle(path, SystemFont::System, wide / 2);
    // Whatever marks the cut has to fit into the width as well.
    EXPECT_LE(measureText(cut, SystemFont::System).width, wide / 2);
    EXPECT_TRUE(cut.starts_with(L"/h") && cut.ends_with(L"mx"));
}

}  // namespace
}  // namespace Platform
