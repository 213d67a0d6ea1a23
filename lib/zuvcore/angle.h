#pragma once

#include <cmath>
#include <iosfwd>

namespace Zuv {

// A direction in the plane, held as its cosine and sine. Sums and differences wrap by themselves and aren't
// brought back to unit length.
class Angle {
public:
    constexpr Angle() = default;  // 0
    static Angle fromRadians(double r) { return {std::cos(r), std::sin(r)}; }
    static Angle fromDegrees(double d) { return fromRadians(d * RadiansPerDegree); }
    // The direction of (x, y). That of (0, 0) isn't a number.
    static Angle fromXY(double x, double y) {
        const double h = std::sqrt(x * x + y * y);
        return {x / h, y / h};
    }

    double radians() const { return std::atan2(sine, cosine); }  // -π to π
    double degrees() const { return radians() / RadiansPerDegree; }
    constexpr double cos() const { return cosine; }
    constexpr double sin() const { return sine; }
    constexpr double tan() const { return sine / cosine; }

    constexpr Angle operator-() const { return {cosine, -sine}; }
    constexpr Angle& operator+=(Angle b) { return *this = *this + b; }
    constexpr Angle& operator-=(Angle b) { return *this = *this - b; }
    friend constexpr Angle operator+(Angle a, Angle b) {
        return {a.cosine * b.cosine - a.sine * b.sine, a.sine * b.cosine + a.cosine * b.sine};
    }
    friend constexpr Angle operator-(Angle a, Angle b) {
        return {a.cosine * b.cosine + a.sine * b.sine, a.sine * b.cosine - a.cosine * b.sine};
    }

    // Whether less than the tolerance, in radians, lies between them, the short way round.
    bool nearlyEqual(Angle b, double tolerance) const { return tolerance > std::abs((*this - b).radians()); }

private:
    static constexpr double RadiansPerDegree = 0.017453292519943295;
    constexpr Angle(double c, double s) : cosine(c), sine(s) {}

    double cosine = 1, sine = 0;
};

std::wostream& operator<<(std::wostream& out, Angle angle);  // in degrees

}  // namespace Zuv
