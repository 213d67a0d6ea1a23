/*
 * Turns a sun's local clock time into a Julian date in universal time, and that date with a place
 * on the earth into a unit vector towards the sun.
 */
#include "dwg/reader/sunposition.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace Zuv {

double UniversalTime(const DWGTarget::Sun& sun) {
    // The zone holds hours times 1000 plus minutes times 10: 5300 gives 5 and (530 - 500) / 60, so
    // 5.5 hours.
    const int code = std::abs(std::clamp(sun.timeZone, -24000, 24000)), wholeHours = code / 1000;
    const double hours = wholeHours + (code / 10 - wholeHours * 100) / 60.0;
    // Zones ahead of universal time are subtracted, and daylight saving takes off one hour more.
    const double behind = (sun.timeZone < 0 ? hours : -hours) - (sun.daylightSaving ? 1 : 0);
    // Julian days begin at noon, so midnight lies half a day before the whole number.
    return (behind + sun.milliseconds / 3600000.0) / 24 + sun.julianDay - 0.5;
}

// The usual low-precision series, good to a fraction of a degree.
Vector<3> SunDirection(double date, Angle latitude, Angle longitude) {
    const auto degrees = [](double d) { return Angle::fromDegrees(d); };
    constexpr double epoch = 2444238.5;  // 1980 January 0
    const double mean = (date - epoch) * 0.9856473320990837;
    const Angle anomaly = degrees(mean + 278.83354 - 282.596403);
    const Angle onEcliptic = degrees(mean + 278.83354) + Angle::fromRadians(0.033436 * anomaly.sin());

    const double centuries = (date - epoch + 29218.5) / 36525;
    const Angle obliquity =
        degrees(23.452294 - centuries * (46.845 + centuries * (0.0059 - 0.00181 * centuries)) / 3600);
    const Angle ascension = Angle::fromXY(onEcliptic.cos(), onEcliptic.sin() * obliquity.cos());
    const double sine = obliquity.sin() * onEcliptic.sin();
    // Rounding may bring the difference just below zero, where the root would be NaN.
    const double cosine = std::sqrt(std::max(1 - sine * sine, 0.0));

    // For 2451545.25 this is 2451544.5, which leaves 0.75 of a day for the earth's turning.
    const double midnight = std::floor(date + 0.5) - 0.5, since2000 = (midnight - 2451545) / 36525;
    const Angle sidereal = degrees(
        100.46061837 + since2000 * (36000.770053608 + since2000 * (0.000387933 - since2000 / 38710000)) +
        (date - midnight) * 1.00273790935 * 360);
    const Angle hour = sidereal + longitude - ascension;
    return {-cosine * hour.sin(), latitude.cos() * sine - latitude.sin() * cosine * hour.cos(),
            sine * latitude.sin() + cosine * latitude.cos() * hour.cos()};
}

}  // namespace Zuv
