#pragma once

#include <functional>

#include "platform/textblock.h"
#include "platform/window.h"

namespace Platform {

// Has the user choose a font, in a sheet of the window that starts with the given one. The function is called
// only when the user agrees.
Status showFontDialog(Window parent, const FontChoice& initial,
                      std::function<void(const FontChoice&)> chosen);

}  // namespace Platform
