#pragma once

#include <algorithm>
#include <cstdint>
#include <iosfwd>
#include <limits>

#include "zuvcore/point.h"

namespace Zuv {

// An axis-aligned box, bounds included; N = 1, 2, 3. The empty one is inverted, its minima the largest and
// its maxima the lowest number, so that growing it needs no special case. A flat box or a single point isn't
// empty.
template <int N>
class Extent {
public:
    Point<N> min = filled(Largest), max = filled(-Largest);

    static const Extent emptyExtent;
    static const Extent wholeSpace;

    constexpr Extent() = default;  // empty
    constexpr Extent(const Point<N>& a, const Point<N>& b) {
        for (int k = 0; k < N; ++k) {
            min[k] = std::min(a[k], b[k]);
            max[k] = std::max(a[k], b[k]);
        }
    }

    constexpr bool isEmpty() const {
        for (int k = 0; k < N; ++k)
            if (min[k] > max[k]) return true;
        return false;
    }
    friend constexpr bool operator==(const Extent&, const Extent&) = default;

    constexpr bool isInside(const Extent& other) const {
        for (int k = 0; k < N; ++k)
            if (!(other.min[k] <= min[k] && max[k] <= other.max[k])) return false;
        return true;
    }
    constexpr bool contains(const Point<N>& p) const {
        for (int k = 0; k < N; ++k)
            if (!(min[k] <= p[k] && p[k] <= max[k])) return false;
        return true;
    }

    constexpr const Point<N>& lower() const { return min; }
    constexpr const Point<N>& upper() const { return max; }
    // Bit k of i, from 0 to 2^N - 1, chooses the maximum on axis k.
    constexpr Point<N> corner(int i) const {
        Point<N> p;
        for (int k = 0; k < N; ++k) p[k] = (i >> k & 1) ? max[k] : min[k];
        return p;
    }
    static constexpr int Corners = 1 << N;

    constexpr Extent& operator|=(const Point<N>& p) {  // grows to hold p
        for (int k = 0; k < N; ++k) {
            min[k] = std::min(min[k], p[k]);
            max[k] = std::max(max[k], p[k]);
        }
        return *this;
    }
    constexpr Extent& operator|=(const Extent& b) {
        for (int k = 0; k < N; ++k) {
            min[k] = std::min(min[k], b.min[k]);
            max[k] = std::max(max[k], b.max[k]);
        }
        return *this;
    }
    constexpr Extent& operator&=(const Extent& b) {
        for (int k = 0; k < N; ++k) {
            min[k] = std::max(min[k], b.min[k]);
            max[k] = std::min(max[k], b.max[k]);
            if (min[k] > max[k]) return *this = Extent();
        }
        return *this;
    }
    friend constexpr Extent operator|(Extent a, const Extent& b) { return a |= b; }
    friend constexpr Extent operator|(Extent a, const Point<N>& p) { return a |= p; }
    friend constexpr Extent operator&(Extent a, const Extent& b) { return a &= b; }

    // Moved outwards on every side; a negative margin can leave nothing.
    constexpr Extent expanded(double margin) const {
        Extent e = *this;
        for (int k = 0; k < N; ++k) {
            e.min[k] -= margin;
            e.max[k] += margin;
            if (e.min[k] > e.max[k]) return Extent();
        }
        return e;
    }

    // For the union of several members, one of which is replaced: grows to hold the added one. False when the
    // removed one may have reached a bound alone, so that the union has to be made anew to be exact.
    constexpr bool growReplacing(const Extent& removed, const Extent& added) {
        bool exact = true;
        for (int k = 0; k < N; ++k) {
            if (added.min[k] <= min[k])
                min[k] = added.min[k];
            else if (!(min[k] < removed.min[k]))
                exact = false;
            if (added.max[k] >= max[k])
                max[k] = added.max[k];
            else if (!(removed.max[k] < max[k]))
                exact = false;
        }
        return exact;
    }

private:
    static constexpr double Largest = std::numeric_limits<double>::max();
    static constexpr Point<N> filled(double value) {
        Point<N> p;
        for (int k = 0; k < N; ++k) p[k] = value;
        return p;
    }
};

template <int N>
inline constexpr Extent<N> Extent<N>::emptyExtent{};
template <int N>
inline constexpr Extent<N> Extent<N>::wholeSpace{filled(-Largest), filled(Largest)};

std::wostream& operator<<(std::wostream& out, const Extent<3>& e);  // (0,0,0):(1,2,3) or degenerate

// A rectangle of whole pixels, corners included. Empty when a maximum lies below its minimum.
class IntExtent {
public:
    IntPoint min{std::numeric_limits<std::int32_t>::max(), std::numeric_limits<std::int32_t>::max()};
    IntPoint max{std::numeric_limits<std::int32_t>::min(), std::numeric_limits<std::int32_t>::min()};

    static const IntExtent emptyExtent;
    static const IntExtent wholeSpace;

    constexpr IntExtent() = default;  // empty
    constexpr IntExtent(IntPoint a, IntPoint b)
        : min{std::min(a.x, b.x), std::min(a.y, b.y)}, max{std::max(a.x, b.x), std::max(a.y, b.y)} {}

    constexpr bool isEmpty() const { return max.x < min.x || max.y < min.y; }
    friend constexpr bool operator==(const IntExtent&, const IntExtent&) = default;

    constexpr bool isInside(const IntExtent& other) const {
        return other.min.x <= min.x && max.x <= other.max.x && other.min.y <= min.y && max.y <= other.max.y;
    }
    constexpr bool isProperlyInside(const IntExtent& other) const {
        return isInside(other) && *this != other;
    }

    constexpr IntPoint lower() const { return min; }
    constexpr IntPoint upper() const { return max; }

    constexpr void include(IntPoint p) { *this |= IntExtent(p, p); }
    constexpr IntExtent& operator|=(const IntExtent& b) {
        min = {std::min(min.x, b.min.x), std::min(min.y, b.min.y)};
        max = {std::max(max.x, b.max.x), std::max(max.y, b.max.y)};
        return *this;
    }
    constexpr IntExtent& operator&=(const IntExtent& b) {
        min = {std::max(min.x, b.min.x), std::max(min.y, b.min.y)};
        max = {std::min(max.x, b.max.x), std::min(max.y, b.max.y)};
        if (isEmpty()) *this = IntExtent();
        return *this;
    }
    friend constexpr IntExtent operator&(IntExtent a, const IntExtent& b) { return a &= b; }
};

inline constexpr IntExtent IntExtent::emptyExtent{};
inline constexpr IntExtent IntExtent::wholeSpace{
    {std::numeric_limits<std::int32_t>::min(), std::numeric_limits<std::int32_t>::min()},
    {std::numeric_limits<std::int32_t>::max(), std::numeric_limits<std::int32_t>::max()}};

}  // namespace Zuv
