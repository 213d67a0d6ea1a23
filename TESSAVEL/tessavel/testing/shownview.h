#pragma once

#include "platform/view.h"

namespace Testing {

// The control with that number which the user sees: the tools' panels share windows, and numbers.
inline Platform::View shownControl(Platform::View in, int id) {
    if (!in.isVisible()) return {};
    if (in.controlId().id == id) return in;
    for (const Platform::View view : in.subviews())
        if (const Platform::View found = shownControl(view, id); found.exists()) return found;
    return {};
}

}  // namespace Testing
