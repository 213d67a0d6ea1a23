#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>

#include "platform/colourspace.h"

namespace Platform::Internal {

// Turns the numbers of one colour space into those of another. A pixel has 4 bytes on either side: blue,
// green, red, alpha (not multiplied in, copied between RGB spaces) or cyan, magenta, yellow, black.
class ColourConversion {
public:
    // Null when nothing needs converting, or when the profiles don't allow it (see possible). Kept for the
    // next call with the same spaces.
    static std::shared_ptr<const ColourConversion> between(const ColourSpace& from, const ColourSpace& to,
                                                           RenderingIntent intent,
                                                           const std::optional<ColourSpace>& proof = {});
    // Some profiles describe where colours come from but not how to get there.
    static bool possible(const ColourSpace& from, const ColourSpace& to);

    // With a proof, as the device of that space would show the colours.
    ColourConversion(const ColourSpace& from, const ColourSpace& to, RenderingIntent intent,
                     const std::optional<ColourSpace>& proof);
    ~ColourConversion();
    ColourConversion(const ColourConversion&) = delete;
    ColourConversion& operator=(const ColourConversion&) = delete;

    void convert(const void* from, void* to, std::size_t pixels) const;  // both may be the same

private:
    void* transform_ = nullptr;
};

}  // namespace Platform::Internal
