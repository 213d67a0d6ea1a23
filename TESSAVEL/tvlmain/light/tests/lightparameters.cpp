/*
 * Saves a light to a style and loads it back, then writes impossible values and the old fog
 * entries by hand to see what a load makes of them. Loading writes over a light that exists
 * already, so what it leaves alone is checked as well as what it sets.
 */
#include "tvlmain/light/lightparameters.h"

#include <gtest/gtest.h>

#include "tvlmain/testing/teststyle.h"

namespace {

using Light = LightParameters;

struct LightStyles : testing::Test, TestStyle {};

TEST_F(LightStyles, HoldWhatTheirKindNeedsAndNothingThatCantBe) {
    const SettingsStore store(style);
    Light saved;
    saved.dirMode = Light::Cone;
    saved.dirCentre = {1, 2, 3};
    saved.normal = {0, -1, 0};
    saved.coneAngle = Zuv::Angle::fromDegrees(12.5);
    saved.fixedRange = true;
    saved.intensity = 0;
    // Set against the kind on purpose: a cone has no use for it, so it must not come back.
    saved.infiniteLine = true;
    SaveLightParameters(store, saved);

    Light loaded;
    LoadLightParameters(store, loaded);
    EXPECT_EQ(loaded.dirMode, Light::Cone);
    EXPECT_EQ(loaded.dirCentre, saved.dirCentre);
    EXPECT_NEAR(loaded.normal.y, -1, 1e-6);
    EXPECT_NEAR(loaded.coneAngle.degrees(), 12.5, 1e-6);
    EXPECT_TRUE(loaded.fixedRange);
    EXPECT_EQ(loaded.intensity, 0);
    EXPECT_FALSE(loaded.infiniteLine) << "not of this kind";

    // The light isn't made anew before this load, so a refused value shows as the one from the
    // load before: still a cone of 12.5 degrees with the same normal. The range alone is not
    // refused but raised to 0.
    store.putInt(L"Light", L"DirMode", 7);
    store.putDouble(L"Light", L"DirRange", -5);
    store.putDouble(L"Light", L"ConeAngle", 500);
    store.putVector(L"Light", L"Normal", {});
    LoadLightParameters(store, loaded);
    EXPECT_EQ(loaded.dirMode, Light::Cone);
    EXPECT_EQ(loaded.dirRange, 0);
    EXPECT_NEAR(loaded.coneAngle.degrees(), 12.5, 1e-6);
    EXPECT_NEAR(loaded.normal.y, -1, 1e-6);
}

TEST_F(LightStyles, FirstKeptLightAsFog) {
    const SettingsStore store(style);
    Light light;
    EXPECT_FALSE(LoadLightOfFog(store, light));
    store.putInt(L"Fog", L"FogType", 2);
    store.putInt(L"Fog", L"DirMode", Light::Line);
    store.putVector(L"Fog", L"FullPoint", {1, 2, 3});
    store.putInt(L"Fog", L"DynamicCentre", 0);
    store.putDouble(L"Fog", L"DirRange", 250);
    // Neither the default nor what fog stores, so the 0 below proves that the load sets it.
    light.rangeIntensity = 50;
    ASSERT_TRUE(LoadLightOfFog(store, light));
    EXPECT_EQ(light.dirMode, Light::Line);
    // The fog's FullPoint arrives at the other end of the line, and the full end lies at the
    // origin.
    EXPECT_EQ(light.nonePoint, (Zuv::Point<3>{1, 2, 3}));
    EXPECT_EQ(light.fullPoint, Zuv::Point<3>());
    EXPECT_FALSE(light.dynamicPosition);
    EXPECT_TRUE(light.fixedRange);
    EXPECT_EQ(light.dirRange, 250);
    EXPECT_EQ(light.rangeIntensity, 0);
}

}  // namespace
