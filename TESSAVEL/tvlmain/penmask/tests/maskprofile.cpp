/*
 * Tests the curves that give a mark's coverage between its centre, 0, and its edge, 1. One test
 * evaluates them at fixed places, one lets pressure change their parameter and peak, and one goes
 * the other way, from a place to the parameter.
 */
#include "tvlmain/penmask/maskprofile.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

TEST(MaskProfile, FallsOffFromTheCentreToTheEdge) {
    std::vector<std::pair<std::unique_ptr<MaskProfile>, float>> profiles;  // and the value half way
    profiles.emplace_back(std::make_unique<SoftMaskProfile>(1), 0.5f);
    profiles.emplace_back(std::make_unique<SoftMaskProfile>(0), 1.0f);
    // The square root of 0.5. Two lines on, NegInvSoftMaskProfile has 1 minus that root.
    profiles.emplace_back(std::make_unique<SoftMaskProfile>(0.5), 0.70710678f);
    profiles.emplace_back(std::make_unique<NegInvSoftMaskProfile>(1), 0.5f);
    profiles.emplace_back(std::make_unique<NegInvSoftMaskProfile>(0.5), 0.29289322f);
    profiles.emplace_back(std::make_unique<PlateauMaskProfile>(0), 0.5f);
    // 0.5 / 0.75: the slope runs from 0.25 to 1, and half way 0.5 of its 0.75 is still ahead.
    profiles.emplace_back(std::make_unique<PlateauMaskProfile>(0.25), 0.6666667f);
    profiles.emplace_back(std::make_unique<PlateauMaskProfile>(1), 1.0f);
    for (const auto& [profile, half] : profiles) {
        // Set after construction, so that clone has to carry it along.
        profile->peak = 0.8f;
        EXPECT_FLOAT_EQ(profile->clone()->evaluate(0.5), 0.8f * half);
        EXPECT_EQ(profile->evaluate(0), 0.8f);
        EXPECT_EQ(profile->evaluate(-1), 0.8f);
        EXPECT_EQ(profile->evaluate(1), 0);
    }
}

TEST(MaskProfile, PressureSetsWhatItIsTiedTo) {
    const auto pressed = [](auto profile, float pressure, bool both) {
        profile.pressureSetsParameter = profile.pressureSetsPeak = both;
        // Pressure works on the profile's own parameter, not on the last result. Otherwise
        // PlateauMaskProfile(0.5) would come to 0.5 · 0.3 · 0.5 = 0.075 below, not to 0.25.
        profile.setPressure(0.3f);  // is forgotten
        profile.setPressure(pressure);
        return std::pair<double, float>(profile.current, profile.peak);
    };
    using Result = std::pair<double, float>;
    EXPECT_EQ(pressed(SoftMaskProfile(0.2), 1, true), Result(0.2, 1));
    EXPECT_EQ(pressed(SoftMaskProfile(0.2), 0, true), Result(1, 0));
    EXPECT_EQ(pressed(SoftMaskProfile(1), 0.5f, true), Result(1, 0.5f));
    EXPECT_EQ(pressed(NegInvSoftMaskProfile(0.2), 0.5f, false), Result(0.2, 1));
    EXPECT_EQ(pressed(PlateauMaskProfile(0.5), 0.5f, true), Result(0.25, 0.5f));
    EXPECT_EQ(pressed(PlateauMaskProfile(0.5), -1, true), Result(0, 0));
}

TEST(MaskProfile, PassesOneHalfWhereItIsTold) {
    // The parameter that belongs to a place brings the curve there to the place's own distance from the edge.
    for (const double x : {0.55, 0.7, 0.9}) {
        EXPECT_NEAR(SoftMaskProfile(SoftMaskProfile(1).parameterFor(x)).evaluate(x), x, 1e-6);
        EXPECT_NEAR(NegInvSoftMaskProfile(NegInvSoftMaskProfile(1).parameterFor(1 - x)).evaluate(1 - x),
                    1 - x, 1e-6);
    }
}
