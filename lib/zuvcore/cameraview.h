#pragma once

#include <cstdint>

#include "zuvcore/point.h"

namespace Zuv {

// A camera as depth images keep it, in this order. Cameras fill it in.
struct CameraViewRecord {
    std::int32_t projection = 1;  // 0 perspective, 1 parallel
    Point<3> origin;              // the eye; of a parallel view, where pixel (0, 0) lies beside it
    Vector<3> right{1, 0, 0}, up{0, 0, 1}, direction{0, 1, 0};
    Vector<3> spareAxis{0, 0, 1};
    Vector<3> firstPixel{0, 1, 0}, lastPixel{1, 0, 0};  // where the corner pixels lie, in axes of the camera
    double nearDepth = 0, farDepth = 1;
    double unitFactor = 1;
    std::int32_t unit = 0;  // a LengthUnit

    friend bool operator==(const CameraViewRecord&, const CameraViewRecord&) = default;
};

}  // namespace Zuv
