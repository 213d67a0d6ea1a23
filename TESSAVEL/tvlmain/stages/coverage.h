#pragma once

#include <algorithm>
#include <cstdint>

// Coverage rows: floats from 0 (untouched) to 1 (covered), worked on over the half-open range [first, end).
// An empty range changes nothing.

inline void FillCoverageSpan(float* row, int first, int end, float value) {
    if (first < end) std::fill(row + first, row + end, value);
}

inline void CopyCoverageSpan(float* to, int first, int end, const float* from) {
    if (first < end) std::copy(from + first, from + end, to + first);
}

inline void ScaleCoverageSpan(float* row, int first, int end, float factor) {
    for (int i = first; i < end; ++i) row[i] *= factor;
}

inline void MultiplyCoverageSpan(float* row, int first, int end, const float* by) {
    for (int i = first; i < end; ++i) row[i] *= by[i];
}

inline void HighestCoverageSpan(float* row, int first, int end, const float* other) {
    for (int i = first; i < end; ++i) row[i] = std::max(row[i], other[i]);
}

// Coverage of two marks that lie on each other: a + (1 - a) * b.
inline void UnionCoverageSpan(float* to, int first, int end, const float* a, const float* b) {
    for (int i = first; i < end; ++i) to[i] = a[i] + (1.0f - a[i]) * b[i];
}

inline void UnionCoverageSpanValue(float* to, int first, int end, const float* from, float value) {
    for (int i = first; i < end; ++i) to[i] = value + (1.0f - value) * from[i];
}

// Where the run of pixels ends, from the first on, for which the test holds. It is made for many at once,
// some of them behind that end.
template <class Test>
int CoverageRunEnd(int first, int end, const Test& holds) {
    constexpr int Block = 32;
    for (; first + Block <= end; first += Block) {
        int all = 1;
        for (int i = 0; i < Block; ++i) all &= int(holds(first + i));
        if (!all) break;
    }
    while (first < end && holds(first)) ++first;
    return first;
}

namespace CoverageDetail {
template <typename T>
bool trim(const T* row, int& first, int& end) {
    if (first >= end) return false;
    while (first < end && row[first] == T(0)) ++first;
    while (first < end && row[end - 1] == T(0)) --end;
    return first < end;
}
}  // namespace CoverageDetail

// Narrows the range to what lies between its first and last value that isn't zero. False when nothing is
// left.
inline bool TrimCoverageSpan(const float* row, int& first, int& end) {
    return CoverageDetail::trim(row, first, end);
}
inline bool TrimByteSpan(const std::uint8_t* row, int& first, int& end) {
    return CoverageDetail::trim(row, first, end);
}
