#pragma once

#include <functional>

#include "platform/geometry.h"

namespace Platform {

class Context;

// The context's current path as straight lines; curves come as many short ones.
void eachPathLine(const Context& context, const std::function<void(Point from, Point to)>& take);

}  // namespace Platform
