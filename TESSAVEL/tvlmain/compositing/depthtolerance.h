#pragma once

#include <algorithm>
#include <cstdint>

class VumoDocument;

// How far two depths may lie apart and still be those of one surface: wherever it is asked what lies before
// what. It goes by the size of a pixel there, and so grows with the distance. A document's own tolerance is
// that of its farthest pixels, and half a metre where it shows a horizon: things that stand near the eye
// aren't one for that.
//
// Make it once for a tile or a picture, not for each pixel.
class DepthTolerance {
public:
    explicit DepthTolerance(const VumoDocument& document);
    // In floats, and without the last bits that these have no room for: layers are composed as fast as that.
    std::uint32_t at(std::uint32_t depth) const {
        const float here = per256 * float(std::int32_t(depth >> 8)) + atFirst;
        return std::uint32_t(std::int32_t(std::min(most, here)));
    }

private:
    float most, atFirst, per256 = 0;  // at the first code, and for so many
};

// Whether a depth lies behind another one, and not on the same surface.
inline bool LiesBehind(std::uint32_t depth, std::uint32_t other, const DepthTolerance& tolerance) {
    return depth > other && depth - other > tolerance.at(depth);
}

inline bool LieOnOneSurface(std::uint32_t a, std::uint32_t b, const DepthTolerance& tolerance) {
    return !LiesBehind(a, b, tolerance) && !LiesBehind(b, a, tolerance);
}
