#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/geometry.h"
#include "zuvcore/glyphoutline.h"

namespace Platform {

struct FontChoice {
    std::wstring name;  // in full: "DejaVu Sans Condensed". One that isn't there gives the standard font
    double size = 12;   // points, which are pixels at scale 1
    bool italic = false, bold = false;

    friend bool operator==(const FontChoice&, const FontChoice&) = default;
};

// Lines of text in any font, as pictures and shapes. Characters that the font lacks come from others. Each
// line begins at the left, where the one before it ends; without characters it is as high as its font.
class TextBlock {
public:
    // Tabs lead to stops that lie so many points apart; 0 for as many as suit the size.
    TextBlock(const std::wstring& text, const FontChoice& font, double tabStops = 0);
    ~TextBlock();

    double width() const { return size.width; }  // of the longest line
    double height() const { return size.height; }
    Rect ink() const;       // where it paints: some letters reach out of their lines
    double xWidth() const;  // of the letter x

    // How much of each pixel it covers, the top row first. The block begins at the origin, in points.
    std::vector<std::uint8_t> coverage(int pixelsWide, int pixelsHigh, double pixelsPerPoint,
                                       Point origin) const;
    // Without the signs, as emoji, that their font has only as pictures.
    std::vector<Zuv::GlyphOutline> outlines() const;

    // Once all lines were put together from the left, and signs that are pictures were missing: whether it
    // looked the same.
    bool looksAsOnce() const;

private:
    struct Lines;
    const std::unique_ptr<Lines> lines;
    Size size;
};

}  // namespace Platform
