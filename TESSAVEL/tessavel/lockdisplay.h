#pragma once

#include "platform/image.h"
#include "tvlmain/document/pixel.h"
#include "zuvcore/extent.h"

class VumoViewBase;

// Shows where the locks let a stroke paint that would begin at the pixel. There are no locks yet, so it is
// empty.
class LockDisplay {
public:
    LockDisplay(PixelPoint, VumoViewBase&) {}

    Zuv::IntExtent extent() const { return {}; }  // of the marked pixels
    Platform::Image image() const { return {}; }  // as large as the document
};
