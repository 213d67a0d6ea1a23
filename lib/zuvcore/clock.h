#pragma once

namespace Zuv {

// Seconds since some fixed moment, for measuring how long something takes. No change of the date disturbs it.
double CurrentTimeSeconds();

}  // namespace Zuv
