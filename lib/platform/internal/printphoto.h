#pragma once

#include "platform/imagefile.h"

namespace Platform::Internal {

// The inks of a JPEG photo that is made for print and says for which, as the camera was held. No image for
// all others, or when the user gives up.
Image readInks(const std::string& photo, const KeepsGoing& keepsGoing);

}  // namespace Platform::Internal
