#pragma once

#include "platform/view.h"

// A view that scrolls up and down, with its scroll bar. The first subview added to it is what scrolls: it
// answers Events::ScrollableGetInfo and follows ScrollableScrollTo, and sends its parent
// ScrollableInfoChanged when it has another length or has scrolled by itself. The wheel scrolls it too.
Platform::View CreateScrollView();

namespace ScrollViewData {
using namespace Platform;
inline constexpr Code TopInset = "sVti"_code;  // int: so much lower the scroll bar begins
inline constexpr Code AutoHide = "aHid"_code;  // bool: no scroll bar while all is in view
}  // namespace ScrollViewData
