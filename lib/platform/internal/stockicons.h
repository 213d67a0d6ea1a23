#pragma once

#include <string>

#include "platform/code.h"

namespace Platform::Internal {

// The drawing as SVG, or nothing.
std::string stockDrawing(Code code);

}  // namespace Platform::Internal
