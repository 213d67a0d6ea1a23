#pragma once

#include <functional>

#include "platform/event.h"
#include "platform/view.h"

// A view that scrolls up and down, with its scroll bar. The first subview added to it is what scrolls: it
// answers Events::ScrollableGetInfo and follows ScrollableScrollTo, and sends its parent
// ScrollableInfoChanged when it has another length or has scrolled by itself. The wheel scrolls it too.
Platform::View CreateScrollView();
inline constexpr double ScrollBarWidth = 12;

// For the content's event handler: tells the scroll view how long all of it is, how far an arrow scrolls and
// how far it is scrolled down, and scrolls when it is asked to or has another size. Content that hears
// Events::ControlGetPartRegion, too, is taken to draw all of its view. EventNotHandled: the event goes on.
struct ScrolledLength {
    double length, line, origin;
};
Platform::Status FollowScrollView(const Platform::Event& event, Platform::View content,
                                  const ScrolledLength& now, const std::function<void(double y)>& scrollTo);

namespace ScrollViewData {
using namespace Platform;
inline constexpr Code TopInset = "sVti"_code;  // int: so much lower the scroll bar begins
inline constexpr Code AutoHide = "aHid"_code;  // bool: no scroll bar while all is in view
}  // namespace ScrollViewData
