/*
 * Counts seconds on a steady clock, and splits a time counted from 2001 into the fields of a local
 * date.
 */
#include "platform/clock.h"

#include <chrono>
#include <cmath>
#include <ctime>

namespace Platform {

namespace {

const auto start = std::chrono::steady_clock::now();

// From 1970, where the system counts from, to 2001.
constexpr double Epoch = 978307200;

}  // namespace

double eventTime() { return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count(); }

GregorianDate localDate(double time) {
    // Rounding down keeps the fraction positive before 2001 too: -0.25 becomes second -1 plus
    // 0.75.
    const double whole = std::floor(time);
    const std::time_t seconds = static_cast<std::time_t>(whole + Epoch);
    std::tm parts = {};
    if (!localtime_r(&seconds, &parts)) return {};
    return {parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday,
            parts.tm_hour,        parts.tm_min,     parts.tm_sec + (time - whole)};
}

}  // namespace Platform
