/*
 * Checks how the settings of a stamp brush are written to a style's store and read back. One test
 * makes a round trip through SaveStampSettings and LoadStampSettings; the others put single values
 * into the store by hand and look at what loading makes of them. Numbers out of range are brought
 * within limits, while images that can't be used are left out.
 */
#include "tvlmain/brush/stampstorage.h"

#include <gtest/gtest.h>

#include "tvlmain/brush/marklist.h"
#include "tvlmain/testing/teststyle.h"

namespace {

// The store is built from the style of TestStyle, which exists by then because bases are
// constructed before members.
struct StoredStamp : testing::Test, TestStyle {
    BrushSettings load() {
        BrushSettings stamp;
        LoadStampSettings(store, stamp);
        return stamp;
    }
    static MultiMarkSettings mark(const wchar_t* name) {
        MultiMarkSettings mark;
        mark.filename = name;
        return mark;
    }

    SettingsStore store{style};
};

TEST_F(StoredStamp, ComesBackWithAllThatEachImageHas) {
    BrushSettings stamp;
    stamp.type = MultiImageBrush3d;
    // The second has no file and isn't kept, so those behind it move up: what is set on
    // stamp.marks[2] comes back in back.marks[1].
    stamp.marks = {mark(L"/a.png"), mark(L""), mark(L"/b.png"), mark(L"/c.png")};
    stamp.marks[2].forceAlpha = false;
    stamp.marks[2].modelSize = 250;
    stamp.marks[2].angle = Zuv::Angle::fromDegrees(-30);
    stamp.marks[2].hookX = 7;
    stamp.constraintType = 2;
    stamp.multiScale = 1.5;
    SaveStampSettings(store, stamp);
    BrushSettings back = load();
    EXPECT_EQ(back.type, MultiImageBrush3d);
    ASSERT_EQ(back.marks.size(), 3u) << "without the one that has no file";
    EXPECT_EQ(back.marks[1].filename, L"/b.png") << "it may come back";
    EXPECT_FALSE(back.marks[1].forceAlpha);
    EXPECT_EQ(back.marks[1].modelSize, 250);
    EXPECT_NEAR(back.marks[1].angle.degrees(), -30, 1e-9);
    EXPECT_EQ(back.marks[1].hookX, 7);
    EXPECT_EQ(back.constraintType, 2);
    EXPECT_EQ(back.multiScale, 1.5);

    // Saved over the three images that the store already holds. The two left over from them
    // mustn't be read again.
    back.marks.resize(1);
    SaveStampSettings(store, back);
    EXPECT_EQ(load().marks.size(), 1u);
}

// Each case starts from a stamp with one good image and overwrites or adds a few values. A scale
// of 50 comes back as 10 and one of 0 as 1, but an image with no size or with an angle of 1000 is
// dropped whole.
TEST_F(StoredStamp, BrokenOneLoadsWithinTheLimits) {
    struct Value {
        const wchar_t* key;
        double number;
    };
    const struct {
        const wchar_t* what;
        std::vector<Value> values;
        // The setting that the case looks at; the number of marks and the axis are checked for
        // every case.
        double BrushSettings::*member;
        double expected;
        std::size_t marks;
    } cases[] = {
        {L"whole", {}, &BrushSettings::multiScale, 1, 1},
        {L"too large", {{L"MultiScale", 50}}, &BrushSettings::multiScale, 10, 1},
        {L"no scale", {{L"MultiScale", 0}}, &BrushSettings::multiScale, 1, 1},
        {L"far apart", {{L"Spacing", 20}}, &BrushSettings::spacing, 20, 1},
        {L"no distance", {{L"Spacing", 0}}, &BrushSettings::spacing, 0.01, 1},
        {L"no direction", {{L"ConstraintType", 2}, {L"ConstraintAxis", 0}}, &BrushSettings::spacing, 0.25, 1},
        {L"no size", {{L"MultiSize0", 0}}, &BrushSettings::multiScale, 1, 0},
        {L"no angle", {{L"MultiAngle0", 1000}}, &BrushSettings::multiScale, 1, 0},
        {L"no size on surfaces", {{L"Type", 2}}, &BrushSettings::multiScale, 1, 0},
        {L"sized on surfaces",
         {{L"Type", 2}, {L"MultiModelSize0", 9}, {L"MultiSize0", 0}},
         &BrushSettings::multiScale,
         1,
         1},
    };
    for (const auto& c : cases) {
        // A new style for each case, or values put by an earlier one would still be there.
        style = library->addCategory(nullptr, c.what)->addStyle(L"S");
        store = SettingsStore(style);
        store.putInt(L"Stamp", L"Type", 1);
        store.putPath(L"Stamp", L"MultiFilename0", L"/a.png");
        store.putInt(L"Stamp", L"MultiSize0", 20);
        store.putInt(L"Stamp", L"MultiAngle0", 0);
        for (const auto& [key, number] : c.values) {
            // Made a string so that == compares the letters; between two wide character pointers
            // it would compare addresses.
            const std::wstring name = key;
            // Each key is put with its own type. The axis ignores the number of the case and is
            // always zero.
            if (name == L"ConstraintAxis")
                store.putVector(L"Stamp", key, {0, 0, 0});
            else if (name == L"MultiScale" || name == L"Spacing" || name == L"MultiModelSize0")
                store.putDouble(L"Stamp", key, number);
            else
                store.putInt(L"Stamp", key, int(number));
        }
        const BrushSettings stamp = load();
        EXPECT_EQ(stamp.*c.member, c.expected) << c.what;
        EXPECT_EQ(stamp.marks.size(), c.marks) << c.what;
        EXPECT_EQ(stamp.constraintAxis, (Zuv::Vector<3>{0, 0, 1})) << c.what;
    }
}

// Else choosing the tool asks for more memory than there is.
TEST_F(StoredStamp, HasNoMarkLargerThanTheDocument) {
    store.putInt(L"Stamp", L"Type", 1);
    store.putPath(L"Stamp", L"MultiFilename0", L"/a.png");
    store.putInt(L"Stamp", L"MultiAngle0", 0);
    // Still fits a 32-bit int, so it is the loader that brings it down to 1000, as it brings the
    // percentage down to 100.
    store.putInt(L"Stamp", L"MultiSize0", 2'000'000'000);
    store.putDouble(L"Stamp", L"MultiDocPercent0", 1e9);
    const BrushSettings stamp = load();
    ASSERT_EQ(stamp.marks.size(), 1u);
    EXPECT_EQ(stamp.marks[0].size, 1000);
    EXPECT_EQ(stamp.marks[0].docPercent, 100);
}

TEST_F(StoredStamp, HoldsNoMoreImagesThanCanBeChosen) {
    // Every image has a file, a size and an angle that are fine, so nothing but the limit can
    // reduce their number.
    for (int i = 0; i < 3 * MostMarks; ++i) {
        const std::wstring number = std::to_wstring(i);
        store.putPath(L"Stamp", L"MultiFilename" + number, L"/a.png");
        store.putInt(L"Stamp", L"MultiSize" + number, 20);
        store.putInt(L"Stamp", L"MultiAngle" + number, 0);
    }
    store.putInt(L"Stamp", L"Type", 1);
    EXPECT_EQ(load().marks.size(), std::size_t(MostMarks));
}

}  // namespace
