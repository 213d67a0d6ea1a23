#pragma once

#include <functional>

#include "tvlmain/program.h"

// How a window's content lies in the world: its directions there, and the world's point behind one of the
// window's at a depth code.
struct WindowAxes {
    Zuv::Vector<3> ahead, right, up;
};
VumoViewBase::Camera CameraOfWindow(
    const VumoDocument& document, double width, double height, const WindowAxes& axes,
    const std::function<Zuv::Point<3>(const Zuv::Point<2>& where, double code)>& behind);
