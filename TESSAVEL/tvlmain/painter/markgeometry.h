#pragma once

#include "tvlmain/painter/painter.h"
#include "tvlmain/penmask/facingplane.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/pixel.h"

class VumoDocument;

// Where the painter's marks lie, how large they are and how they are turned. Both the marks and the outlines
// that announce them go by this.

// The plane on which a mark is laid out, in pixels: that of the picture or, in a cube map, a sphere around
// the eye.
class MarkSheet {
public:
    explicit MarkSheet(PixelPoint middle) : middle_(middle) {}
    MarkSheet(const VumoDocument& document, PixelPoint middle);

    Zuv::Point<3> at(double right, double down) const;  // counted from the mark's middle
    // Halfway between two points, moved aside by a part of their distance.
    Zuv::Point<3> between(const Zuv::Point<3>& a, const Zuv::Point<3>& b, double aside) const;
    PixelPoint pixelAt(const Zuv::Point<3>& point) const;
    // An angle at the mark's middle as it counts at another pixel: around a cube map's poles, "to the right"
    // soon means another way.
    Zuv::Angle angleAt(PixelPoint pixel, Zuv::Angle angle) const;

private:
    Zuv::Point<3> ontoSphere(const Zuv::Vector<3>& towards) const;

    PixelPoint middle_;
    int faceSize_ = 0;  // of a cube map
    FacingPlane facing_{2, {}};
};

// What a mark's angle counts from.
struct MarkFrame {
    int kind = PainterSettings::PicturePlane;  // a PainterSettings::Frame
    Zuv::Vector<3> reference;                  // not for FacingViewer

    // The angle in the picture of a mark there. Where nothing stands or the surface lies square to the
    // reference, it remains what it is.
    Zuv::Angle turned(VumoDocument& document, PixelPoint at, Zuv::Angle angle) const;
};

// How much larger marks there are than nearest to the eye.
double DepthFactor(VumoDocument& document, PixelPoint at, double depthScale);

struct LineSizes {
    int length, start, end;

    int widest() const { return start > end ? start : end; }
    int longest() const { return length > widest() ? length : widest(); }  // in any direction
};
LineSizes LineSizesIn(const PainterSettings& settings, int documentWidth);

// The image's diagonal in pixels.
double ImageSizeIn(const MultiMarkSettings& mark, double multiScale, int documentWidth);
// Pixels for one of the image.
double ImageScale(const MultiMarkSettings& mark, double size);
