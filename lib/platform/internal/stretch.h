#pragma once

#include <QImage>
#include <QRect>

#include "platform/context.h"
#include "platform/internal/imagedata.h"

namespace Platform::Internal {

// Where an image lies on the pixels of a device, and which way round.
struct Placement {
    QRectF on;
    bool mirrored = false;  // left and right changed places
    bool upsideDown = false;
};

// The device pixels `part` of the stretched image, premultiplied. Each comes out the same whichever part is
// asked for, so that a view can be redrawn piece by piece without seams. With high interpolation a reduced
// image shows the average of what each pixel covers.
QImage stretched(const ImageReader& image, const Placement& placement, const QRect& part,
                 Interpolation interpolation);

}  // namespace Platform::Internal
