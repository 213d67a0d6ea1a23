#pragma once

#include <cstdint>
#include <vector>

#include "platform/image.h"
#include "zuvcore/angle.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"

// The picture of the colour picker: a hexagonal ring of hues around the triangle of one hue, which has black
// and white at its lower corners. Points are pixels of the square picture, whose side is the size.

struct HueHit {
    bool isOnRing = false;
    Zuv::Angle hue;  // of the nearest place on the ring
};
HueHit HueRingHit(const Zuv::Point<2>& p, double size);

struct TriangleHit {
    bool isInside = false;
    double lightness = 0, saturation = 0;  // of the nearest place in the triangle
};
TriangleHit TriangleHitAt(const Zuv::Point<2>& p, double size);

// Where the markers of a colour stand.
Zuv::Point<2> HueMarker(const Zuv::Angle& hue, double size);
Zuv::Point<2> TriangleMarker(double lightness, double saturation, double size);

// Twice as fine as the view, so that its edges are smooth when it is drawn there.
class ColourPickerImage final : public Zuv::Handlable {
public:
    ColourPickerImage(int viewSize, const Zuv::Angle& hue);

    void setHue(const Zuv::Angle& hue);  // recolours the triangle
    // The pixels as they are now. They are shared: drop the image before the hue changes again.
    Platform::Image image() const;
    const std::vector<RgbaPixel>& pixels() const { return picture; }

private:
    // What doesn't depend on the hue: a pixel is the grey plus so much of the pure hue's way from the middle.
    struct TrianglePixel {
        std::int32_t index;
        float grey, chroma;
    };
    const int side;
    std::vector<RgbaPixel> picture;
    std::vector<TrianglePixel> triangle;
};
