#pragma once

namespace Platform {

// Seconds since the program started; never goes back. What events and timers count in.
double eventTime();

// A moment on a wall clock in the user's time zone.
struct GregorianDate {
    int year = 2001, month = 1, day = 1;
    int hour = 0, minute = 0;
    double second = 0;
};
GregorianDate localDate(double time);  // as zuvcore/clock.h has it

}  // namespace Platform
