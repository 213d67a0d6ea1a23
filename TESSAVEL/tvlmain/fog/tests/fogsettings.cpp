/*
 * Sends fog settings through a store on a test style, to check which fields a style carries, how
 * impossible values are limited and how older entries are read.
 */
#include "tvlmain/fog/fogsettings.h"

#include <gtest/gtest.h>

#include "tvlmain/testing/teststyle.h"

namespace {

struct FogStyles : testing::Test, TestStyle {};

TEST_F(FogStyles, HoldWhatTheirTypeNeedsAndNothingThatCantBe) {
    const SettingsStore store(style);
    FogSettings saved;
    saved.fogType = saved.twoD = FogSettings::FogImageLine;
    saved.full2D = {30, -4};
    saved.range2D = 35;
    saved.full = 7;
    saved.colour = {10, 20, 30};
    SaveFogSettings(store, saved);

    // Still has the defaults, apart from linearMode, so a field that wasn't loaded can be told
    // from one that was: full stays 10000 although 7 was saved from.
    FogSettings loaded;
    loaded.linearMode = FogSettings::FogElevation;
    LoadFogSettings(store, loaded, nullptr);
    EXPECT_EQ(loaded.fogType, FogSettings::FogImageLine);
    EXPECT_EQ(loaded.linearMode, FogSettings::FogElevation) << "of the other family";
    EXPECT_EQ(loaded.full2D, saved.full2D);
    EXPECT_EQ(loaded.range2D, 35);
    EXPECT_EQ(loaded.colour, saved.colour);
    EXPECT_EQ(loaded.full, 10000) << "not of this type";

    // Both lie outside their ranges and come back as the nearest limit.
    store.putDouble(L"Fog", L"Amount", 1.7);
    store.putDouble(L"Fog", L"Range2D", -5);
    LoadFogSettings(store, loaded, nullptr);
    EXPECT_EQ(loaded.amount, 1);
    EXPECT_EQ(loaded.range2D, 0);

    store.putInt(L"Fog", L"FogType", 2);  // light, once
    store.putDouble(L"Fog", L"Amount", 0.5);
    LoadFogSettings(store, loaded, nullptr);
    // The stored 0.5 isn't taken over: amount is 1, as after the load before.
    EXPECT_EQ(loaded.amount, 1);
}

TEST_F(FogStyles, OfTheFirstVersionFadeWithHeightWhateverTheToolDidBefore) {
    const SettingsStore store(style);
    style->setVersion(1);
    store.putInt(L"Fog", L"Mode", 2);
    store.putDouble(L"Fog", L"FrontZ", 250);
    FogSettings loaded;
    // Starts in the other family, so that FogHeight can't be left over from the tool.
    loaded.selectFamily(1);
    LoadFogSettings(store, loaded, nullptr);
    EXPECT_EQ(loaded.fogType, FogSettings::FogHeight);
    EXPECT_EQ(loaded.none, 250);
}

}  // namespace
