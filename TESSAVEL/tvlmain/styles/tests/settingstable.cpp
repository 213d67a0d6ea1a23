/*
 * Tests the tables that tie the members of a record to keys of a store. LoadSettings and
 * SaveSettings walk the same table, and each entry carries its limits, its default for a missing
 * key or the condition under which it applies.
 */
#include "tvlmain/styles/settingstable.h"

#include <gtest/gtest.h>

#include "tvlmain/testing/teststyle.h"

namespace {

struct Wash {
    bool onSurface = false;
    int size = 40, twist = 0, kind = 2;
    std::uint8_t tolerance = 32;
    double spacing = 0.25, height = 10;
    Zuv::Angle angle = Zuv::Angle::fromDegrees(30.4);
};

bool LiesOnSurface(const Wash& wash) { return wash.onSurface; }

// Surface must come before Height, whose condition asks for the member that loading has just
// filled.
constexpr Setting<Wash> table[] = {
    {L"Surface", &Wash::onSurface},
    {L"Size", &Wash::size, 1, 1000},
    {L"Twist", &Wash::twist, 0, 180},
    Setting<Wash>{L"Kind", &Wash::kind}.oneOf(5),
    {L"Tolerance", &Wash::tolerance},
    Setting<Wash>{L"Spacing", &Wash::spacing, 0.01, 10}.ifMissing(0.5),
    {L"Height", &Wash::height, LiesOnSurface},
    {L"Angle", &Wash::angle},
};

struct SettingsTable : testing::Test, TestStyle {
    SettingsStore store{style};
};

TEST_F(SettingsTable, KeepsWhatAStrangersFileSaysWithinItsLimits) {
    store.putInt(L"Wash", L"Size", 2'000'000'000);
    store.putInt(L"Wash", L"Twist", -20);
    store.putInt(L"Wash", L"Kind", 9);
    store.putInt(L"Wash", L"Tolerance", 300);
    store.putInt(L"Wash", L"Surface", 5);
    store.putDouble(L"Wash", L"Height", std::nan(""));
    Wash wash;
    LoadSettings(store, L"Wash", table, wash);
    // Numbers beyond a range move to its nearer end, and 300 to the 255 that a byte can hold. A
    // kind outside 0 to 4 and a height that is no number are dropped, leaving the record's own
    // values.
    EXPECT_EQ(wash.size, 1000);
    EXPECT_EQ(wash.twist, 0);
    EXPECT_EQ(wash.kind, 2);
    EXPECT_EQ(wash.tolerance, 255);
    EXPECT_TRUE(wash.onSurface);
    EXPECT_EQ(wash.height, 10);
    EXPECT_EQ(wash.spacing, 0.5) << "what a missing key means";
    EXPECT_NEAR(wash.angle.degrees(), 30.4, 1e-9) << "not rounded by loading nothing";
}

TEST_F(SettingsTable, StylesHoldOnlyWhatApplies) {
    Wash wash;
    wash.height = 700;
    SaveSettings(store, L"Wash", table, wash);
    EXPECT_FALSE(style->hasKey(L"Wash\\Height"));
    wash.onSurface = true;
    SaveSettings(store, L"Wash", table, wash);
    Wash other;
    LoadSettings(store, L"Wash", table, other);
    EXPECT_EQ(other.height, 700) << "its condition is read before it";
    // Angles are stored in whole degrees, 30.4 as 30.
    EXPECT_EQ(store.getInt(L"Wash", L"Angle", 0), 30);
}

}  // namespace
