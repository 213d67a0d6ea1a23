/*
 * Checks two calculations that need no drawing file: the direction of the sun at a given time and
 * place, and the recovery of arcs from a run of points. Expected values come from geometry, with
 * tolerances for what is approximated.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "dwg/reader/fitarcs.h"
#include "dwg/reader/sunposition.h"
#include "zuvcore/bulgesegment.h"

using namespace Zuv;

namespace {

constexpr int hour = 3600000;

DWGTarget::Sun midsummer(int localHour, int timeZone, bool daylightSaving) {
    return {.julianDay = 2460482,
            .milliseconds = localHour * hour,
            .timeZone = timeZone,
            .daylightSaving = daylightSaving};
}

}  // namespace

// 20 June 2024 in London: highest in the south, in the west towards evening.
TEST(SunPosition, IsWhereTheAlmanacHasIt) {
    const Angle london = Angle::fromDegrees(51.5);
    // At noon the sun stands about 90 - 51.5 + 23.4 = 61.9 degrees high. x points east and y
    // north, so south is a negative y.
    const Vector<3> noon = SunDirection(UniversalTime(midsummer(12, 0, false)), london, {});
    EXPECT_NEAR(noon.elevation().degrees(), 61.9, 0.2);
    EXPECT_NEAR(noon.x, 0, 0.02);
    EXPECT_LT(noon.y, 0);
    const Vector<3> evening = SunDirection(UniversalTime(midsummer(18, 0, false)), london, {});
    EXPECT_NEAR(evening.elevation().degrees(), 18.1, 0.5);
    EXPECT_LT(evening.x, -0.9);
}

TEST(SunPosition, ClocksDifferByZoneAndSeason) {
    const double noon = UniversalTime(midsummer(12, 0, false));
    // Each row is noon in universal time: 5 o'clock at zone -8 with daylight saving is 5 - 1 + 8 =
    // 12.
    const struct {
        int hour, zone;
        bool daylightSaving;
    } sameTime[] = {{13, 0, true}, {4, -8000, false}, {5, -8000, true}, {14, 2000, false}};
    for (const auto& c : sameTime)
        EXPECT_NEAR(UniversalTime(midsummer(c.hour, c.zone, c.daylightSaving)), noon, 1e-9) << c.zone;
    // The last three digits of a zone hold minutes times ten: 5450 is 5 hours and 45 minutes, or
    // 5.75 hours.
    EXPECT_NEAR(UniversalTime(midsummer(12, 5450, false)), noon - 5.75 / 24, 1e-9);
}

TEST(FitArcs, FindsTheArcsInManyPoints) {
    // A straight run, a quarter circle and a straight run, 43 points in all, should shrink to
    // four. Each bulge belongs to the stretch that begins at its point, so only the second may be
    // curved.
    std::vector<Point<3>> points{{-5, -1, 0}};
    for (int i = 0; i <= 40; ++i) {  // a quarter of a circle that stands upright
        const double angle = std::numbers::pi / 2 * i / 40;
        points.push_back({std::sin(angle), -1, 1 - std::cos(angle)});
    }
    points.push_back({1, -1, 7});
    const std::vector<FittedPoint> fitted = FitArcs(points, 1e-4);
    ASSERT_EQ(fitted.size(), 4u);
    EXPECT_EQ(fitted[0].bulge, 0);
    EXPECT_EQ(fitted[2].bulge, 0);
    // The arc lies in the plane y = -1, so its bulge means nothing without the normal that was
    // fitted with it.
    const BulgeSegment arc(fitted[1].position, fitted[1].bulge, fitted[1].normal, fitted[2].position);
    EXPECT_LT(arc.arcCentre().distance({0, -1, 1}), 1e-3);
    EXPECT_NEAR(arc.includedAngle(), std::numbers::pi / 2, 1e-3);
    EXPECT_EQ(fitted[3].position, points.back());
}
