#pragma once

namespace Zuv {

// Seconds since some fixed moment, for measuring how long something takes. No change of the date disturbs it.
double CurrentTimeSeconds();

// The date: seconds since 1 January 2001, 00:00 UTC.
double AbsoluteTimeNow();

}  // namespace Zuv
