/*
 * Turns contrast and brightness into the two ends of a line across the unit square, and dragged
 * ends back into the two numbers. Contrast is the angle of the line and brightness its height in
 * the middle, so only these two are stored and the ends are worked out on each call.
 */
#include "tessavel/tools/filter/transferline.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "zuvvumo/histogram.h"

using Zuv::Point;

namespace {

constexpr double QuarterTurn = std::numbers::pi / 4;  // from a level line to the plain diagonal
// One step of 255, the least distance kept between the ends in a drag.
constexpr double Apart = 1 / 255.0;

// Contrast -100 gives slope 0, 0 gives 1, and 100 is all but upright.
double slopeOf(const TransferLine& line) { return std::tan((line.contrast / 100 + 1) * QuarterTurn); }
// Twice the height of the line in the middle of the square: 1 at brightness 0, 3 at 100.
double raiseOf(const TransferLine& line) { return 1 + line.brightness / 50; }
float contrastOf(double slope) { return float((std::atan(slope) / QuarterTurn - 1) * 100); }

double within(double value) { return std::clamp(value, 0.0, 1.0); }

}  // namespace

Point<2> TransferLine::lowEnd() const {
    const double slope = slopeOf(*this), raise = raiseOf(*this);
    // The height at the left border is half of raise less slope. From 0 up the end lies on that
    // side; below 0 the line enters through the bottom. Contrast 0 with brightness 50 gives 1 and
    // 2, so the end is at 0, 0.5.
    if (raise >= slope) return {0, within((raise - slope) / 2)};
    return {within(0.5 - raise / (2 * slope)), 0};
}

Point<2> TransferLine::highEnd() const {
    const double slope = slopeOf(*this), raise = raiseOf(*this);
    if (slope + raise > 2) return {within(0.5 + (1 - raise / 2) / slope), 1};
    return {1, within((slope + raise) / 2)};
}

void TransferLine::dragLowEnd(const Point<2>& to) {
    const Point<2> high = highEnd();
    const auto below = [](double value, double end) {
        // When the other end is at 0 the inner maximum keeps the upper bound from falling below
        // the lower one, which clamp doesn't allow.
        return std::clamp(value, 0.0, std::max(0.0, end - Apart));
    };
    // The end goes to the side along which the point lies further from the corner.
    if (std::abs(to.x) > std::abs(to.y))
        runThrough({below(to.x, high.x), 0}, high);
    else
        runThrough({0, below(to.y, high.y)}, high);
}

void TransferLine::dragHighEnd(const Point<2>& to) {
    const Point<2> low = lowEnd();
    const auto above = [](double value, double end) {
        return std::clamp(value, std::min(1.0, end + Apart), 1.0);
    };
    if (std::abs(1 - to.x) > std::abs(1 - to.y))
        runThrough(low, {above(to.x, low.x), 1});
    else
        runThrough(low, {1, above(to.y, low.y)});
}

void TransferLine::runThrough(const Point<2>& low, const Point<2>& high) {
    // An upright line has no finite slope, so the contrast takes its limit and the brightness is
    // left alone.
    if (low.x == high.x) {
        contrast = 100;
        return;
    }
    const double slope = (high.y - low.y) / (high.x - low.x);
    // Takes the height of the line at 0.5 and undoes raiseOf.
    const double wanted = (2 * (low.y - slope * (low.x - 0.5)) - 1) * 50;
    brightness = float(std::clamp(wanted, -100.0, 100.0));
    // Once the brightness is cut off, a new slope would no longer lead through both points, so the
    // old contrast stays.
    if (brightness == float(wanted)) contrast = contrastOf(slope);
}

TransferLine TransferLine::fitted(const Histogram& histogram) {
    const int ignored = histogram.total / 200;
    int low = 0, high = 255;
    // Passes shades from the dark end while their sum is within the ignored part, and stops at the
    // first that exceeds it.
    for (int sum = histogram.bins[0]; low < 255 && sum <= ignored;) sum += histogram.bins[++low];
    for (int sum = histogram.bins[255]; high > 0 && sum <= ignored;) sum += histogram.bins[--high];
    if (high <= low) return {100, 0};
    const double slope = 255.0 / (high - low);
    // For shades 0 to 127 the slope is about 2.01 and the brightness about 50.
    return {contrastOf(slope), float((-slope * (low - 127.5) / 127.5 - 1) * 50)};
}
