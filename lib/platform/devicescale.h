#pragma once

namespace Platform {

class Context;

// How many pixels of the screen, or of whatever the context draws into, lie along one of its units: 2 on a
// screen at scale 2.
double deviceScale(const Context& context);

}  // namespace Platform
