/*
 * Tests the water effect in the running program, and its settings with a style library. The first
 * test paints with the mouse and compares one pixel before the stroke, after it and when it is
 * undone. The second writes keys into a fresh style for each case, loads them with CSetWater and
 * compares four fields of the record.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/water/setwater.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class WaterTool : public testing::Test, protected ::Testing::Session {};

TEST_F(WaterTool, SmearsWhereTheMouseGoesAndUndoTakesItBack) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        // The stroke runs 60 pixels across from a quarter into the picture, and the pixel compared
        // lies 30 along it, away from both ends.
        const PixelPoint from{room->width() / 4, room->height() / 4}, to{from.x + 60, from.y};
        const PixelPoint middle{from.x + 30, from.y};
        const RgbaPixel before = room->compositeColourAt(middle.x, middle.y);
        key('w');
        ASSERT_EQ(Toolbox().effectType, EffectType::Water);
        drag(::Testing::onWorkspace(view, from.x, from.y), ::Testing::onWorkspace(view, to.x, to.y));
        EXPECT_NE(room->compositeColourAt(middle.x, middle.y), before);
        key('z', CommandKey);
        EXPECT_EQ(room->compositeColourAt(middle.x, middle.y), before);
    });
}

TEST_F(WaterTool, StylesKeepWhatTheyHold) {
    const auto file = std::filesystem::temp_directory_path() / "water.xml";
    const auto library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
    const struct {
        void (*store)(CSetWater&);
        // Fields that a case doesn't name have their defaults, so the cases also check that a
        // missing key changes nothing.
        WaterSettings loaded;
    } cases[] = {
        {[](CSetWater& t) { t.putInt(L"Distance", 9); }, {.smear = 90}},  // of older styles
        {[](CSetWater& t) { t.putInt(L"Distance", 0); }, {.smear = 0}},
        {[](CSetWater&) {}, {}},
        {[](CSetWater& t) { t.putDouble(L"Wetness", 120); }, {.wetness = 120}},
        {[](CSetWater& t) { t.putDouble(L"Pigment", 1e300); }, {.pigment = 1e6f}},
        {[](CSetWater& t) { t.putInt(L"PigmentRestore", 1); }, {.pigmentRestore = true}},
    };
    int number = 0;
    for (const auto& c : cases) {
        SCOPED_TRACE(number);
        TsvStyle* style = library->addCategory(nullptr, L"C" + std::to_wstring(++number))->addStyle(L"S");
        GlobalSettingsStore() = SettingsStore(style);
        // Destroyed at the end of each round, when its destructor saves into the style of that
        // round.
        CSetWater tool;
        c.store(tool);
        tool.load();
        EXPECT_FLOAT_EQ(tool.water.smear, c.loaded.smear);
        EXPECT_FLOAT_EQ(tool.water.wetness, c.loaded.wetness);
        EXPECT_FLOAT_EQ(tool.water.pigment, c.loaded.pigment);
        EXPECT_EQ(tool.water.pigmentRestore, c.loaded.pigmentRestore);
    }
    // Takes the global store off the last style before the library's file is removed.
    GlobalSettingsStore() = SettingsStore();
    std::filesystem::remove(file);
}

}  // namespace
