/*
 * Checks that brush settings survive being stored in a style, and that a style of an older version
 * is read with the meaning its values had then. Tests fill the store with SaveBrushSettings or
 * with single keys, then load sets the style's version and reads back. Keys stay in the fixture's
 * one style, so later loads in a test still see them.
 */
#include "tvlmain/brush/brushstorage.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/imagefile.h"
#include "tvlmain/brush/brushimage.h"
#include "tvlmain/testing/teststyle.h"

namespace {

struct StoredBrush : testing::Test, TestStyle {
    BrushSettings load(int version, BrushSettings brush = {}) {
        style->setVersion(version);
        // The version has to be set before this, as it decides how keys are read. Values without a
        // key stay as they were in the brush passed in.
        LoadBrushSettings(store, L"Brush", brush);
        return brush;
    }

    SettingsStore store{style};
};

TEST_F(StoredBrush, ComesBackFromAStyle) {
    BrushSettings brush;
    brush.type = RectangularBrush3d;
    brush.modelSize = 123.5;
    brush.aspect = 0.42;
    brush.profileType = 2;
    brush.constraintType = 1;
    brush.constraintAxis = {0, 1, 0};
    brush.twist = 90;
    brush.spacing = 20;
    SaveBrushSettings(store, L"Brush", brush);
    EXPECT_FALSE(style->hasKey(L"Brush\\Size"));
    EXPECT_EQ(store.getInt(L"Brush", L"ConstraintType", 0), 2) << "files have the two the other way round";
    const BrushSettings back = load(4);
    EXPECT_EQ(back.type, RectangularBrush3d);
    EXPECT_EQ(back.modelSize, 123.5);
    EXPECT_EQ(back.aspect, 0.42);
    EXPECT_EQ(back.profileType, 2);
    EXPECT_EQ(back.constraintType, 1);
    EXPECT_EQ(back.constraintAxis, (Zuv::Vector<3>{0, 1, 0}));
    EXPECT_EQ(back.twist, 90);
    EXPECT_EQ(back.withinLimits().spacing, 20) << "farther apart than can be set";
}

TEST_F(StoredBrush, OfAnOlderVersionMeansWhatItMeantThen) {
    BrushSettings now;
    now.hardness = 20;
    now.aspect = 0.5;
    now.ramp = now.vertical = now.useDynamics = true;
    // Only the type is stored, so the rest comes from now. In version 1, type 0 forces hardness
    // from 20 to 100 and type 1 forces aspect from 0.5 to 1.
    store.putInt(L"Brush", L"Type", 0);
    EXPECT_EQ(load(1, now).hardness, 100);
    EXPECT_EQ(load(1, now).aspect, 0.5);
    store.putInt(L"Brush", L"Type", 1);
    const BrushSettings round = load(1, now);
    EXPECT_EQ(round.hardness, 20);
    EXPECT_EQ(round.aspect, 1);
    EXPECT_FALSE(round.ramp);
    EXPECT_FALSE(load(3, now).useDynamics);
    EXPECT_EQ(load(3, now).dynamicOpacity, 0);
    EXPECT_TRUE(load(4, now).useDynamics);
    store.putInt(L"Brush", L"Type", 3);
    store.putInt(L"Brush", L"Vertical", 1);
    // The stored 1 counts from version 3 on; version 2 turns it off, even though now has it set.
    EXPECT_FALSE(load(2, now).vertical);
    EXPECT_TRUE(load(3).vertical);
}

TEST_F(StoredBrush, KeepsItsImageAndThePointOnTheStroke) {
    const std::filesystem::path picture = std::filesystem::temp_directory_path() / "brushes.png";
    std::vector<std::uint8_t> pixels(4 * 6 * 2, 0);
    const auto image = Platform::Image::owning(pixels, {.width = 6, .height = 2});
    ASSERT_EQ(Platform::ImageExporter(Platform::exportFormats()[0].code, picture).write(image),
              Platform::NoError);
    BrushSettings brush;
    brush.type = ImageBrush;
    LoadBrushImage(brush, picture.wstring(), true);
    ASSERT_TRUE(brush.image);
    EXPECT_EQ(brush.hookX, 3);
    // Differs from 3, the middle of the 6 pixel wide image, so a load that merely centred the
    // point again would fail.
    brush.hookX = 5;
    SaveBrushSettings(store, L"Brush", brush);
    const BrushSettings back = load(4);
    EXPECT_TRUE(back.image);
    EXPECT_EQ(back.hookX, 5);

    std::filesystem::remove(picture);
    const BrushSettings without = load(4);
    EXPECT_FALSE(without.image);
    EXPECT_EQ(without.filename, picture.wstring()) << "it may come back";
}

TEST_F(StoredBrush, OfTheStampChangesNothing) {
    store.putInt(L"Brush", L"Type", 6);
    store.putInt(L"Brush", L"Size", 300);
    EXPECT_EQ(load(4).size, 40);
}

}  // namespace
