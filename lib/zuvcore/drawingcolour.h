#pragma once

#include <cstdint>

namespace Zuv {

// The colour of a drawing record: a place in the drawing's colour table, or packed red, green, blue and
// alpha.
class DrawingColour {
public:
    DrawingColour() = default;
    static DrawingColour fromIndex(std::uint16_t index) { return {index, 0}; }
    static DrawingColour fromRGBA(std::uint32_t rgba) { return {RgbIndex, rgba}; }

    bool isRGB() const { return index_ == RgbIndex; }
    bool isZeroIndex() const { return index_ == 0; }
    std::uint16_t index() const { return index_; }
    std::uint32_t rgba() const { return rgba_; }

    friend bool operator==(const DrawingColour&, const DrawingColour&) = default;

private:
    static constexpr std::uint16_t RgbIndex = 0xFFFF;

    DrawingColour(std::uint16_t index, std::uint32_t rgba) : index_(index), rgba_(rgba) {}

    std::uint16_t index_ = 0;
    std::uint32_t rgba_ = 0;
};

}  // namespace Zuv
