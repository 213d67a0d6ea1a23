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

// Lines of text in any font, as pictures and shapes. Characters that the font lacks come from others. Lines
// that run from right to left begin at the right. One without characters is as high as its font.
class TextBlock {
public:
    // Once all lines lay at the left, and the stops of tabs 80 points apart, whatever the size.
    TextBlock(const std::wstring& text, const FontChoice& font, bool asOnce = false);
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

    // Once all lines were also put together from the left, and signs that are pictures were missing: whether
    // that made no difference here.
    bool looksAsOnce() const;

private:
    struct Lines;
    const std::unique_ptr<Lines> lines;
    Size size;
};

}  // namespace Platform
