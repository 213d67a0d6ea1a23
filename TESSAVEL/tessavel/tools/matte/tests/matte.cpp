/*
 * Checks the lock settings from two sides. One test works the real palette in a running program,
 * picks a material by clicking in a document and then fills to see where paint lands. The others
 * use CSetMatte directly with a style as its store, and check limits, broken texts and which keys
 * are written for which locks. The lock mask is shared through the toolbox, so the tests set it
 * before they load or save.
 */
#include "tessavel/tools/matte/setmatte.h"

#include <gtest/gtest.h>

#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/palettes.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/matte/lockpalette.h"
#include "tvlmain/testing/teststyle.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class LockSettings : public testing::Test, protected ::Testing::Session {
protected:
    static Control inPalette(int id) {
        return Control(TheApp().lasting<LockPalette>().window().findControl({program().signature, id}));
    }
};

TEST_F(LockSettings, ListOfMaterialsKeepsPaintOnWhatWasPicked) {
    runProgram([&] {
        const auto room = Zuv::MakeHandle<MacVumoDocument>();
        MakeRoom(*room, {});
        // The id must not be 0, which the picker reads as background.
        const std::uint16_t brick = room->createMaterial(L"Brick", {200, 80, 40}, false, false);
        ASSERT_NE(brick, 0);
        {
            TileBitmapAccess<std::uint16_t> materials(room->baseMaterial);
            // Brick covers columns 0 to 319: clicks at x 100 and 120 fall on it, the one at 500
            // beside it.
            for (int y = 0; y < room->height(); ++y)
                for (int x = 0; x < 320; ++x) materials.write(x, y, brick);
        }
        room->layers.clear();
        room->prepareForEditing();
        ::Testing::openInWindow(room);
        VumoView& view = *app.frontDocumentView();
        const auto at = [&](int x, int y) { return ::Testing::onWorkspace(view, x, y); };
        const auto colourAt = [&](int x, int y) {
            TileHandle tile;
            return *room->compositeColourPixel(x, y, tile);
        };
        ToggleLock(MaterialLock);
        FindPalette("sLse"_code)->window.show();
        // The material lock is on, but its list is not yet in use, so nothing can be picked until
        // check box 14 is clicked.
        EXPECT_FALSE(inPalette(19).isEnabled());
        click(inPalette(14));
        click(inPalette(19));
        click(at(100, 100));
        click(at(120, 100));  // the next one: it is there
        // Each pick starts another, so without this the clicks of the fill tool would still go to
        // the picker.
        key(KeyChar::Escape);
        const MatteSettings& matte = MattePanel()->settings.matte;
        EXPECT_EQ(matte.materialPatterns, std::vector<std::wstring>{L"Brick"});
        EXPECT_FALSE(matte.includeBackground);

        FindPalette("sLse"_code)->window.hide();
        ChooseTool(ToolMode::Fill);
        const RgbaPixel before = colourAt(500, 100);
        click(at(500, 100));  // another material: the list counts, not the first pixel
        click(at(100, 100));
        EXPECT_NE(colourAt(100, 100), before);
        EXPECT_EQ(colourAt(500, 100), before);
    });
}

class LockStyle : public LockSettings, protected TestStyle {
protected:
    // The mask outlives the test. This body also runs before locks is destroyed, so the save in
    // its destructor sees no lock.
    ~LockStyle() override { Toolbox().lockMask = 0; }

    CSetMatte locks;
};

TEST_F(LockStyle, ColoursLoadWithinTheirLimits) {
    GlobalSettingsStore() = SettingsStore(style);
    // Without a lock, load would return at once for a style.
    Toolbox().lockMask = ColourLock;
    // Mode, three switches, three tolerances: red is on with 300, held to 255; green is off; blue
    // is on with -5, raised to 0.
    locks.putString(L"ColourTolerances", L"1,1,0,1,300,20,-5");
    locks.load();
    EXPECT_EQ(locks.matte.colourMode, MatteSettings::EachChannel);
    EXPECT_EQ(locks.matte.red.tolerance, 255);
    EXPECT_FALSE(locks.matte.green.enabled);
    EXPECT_TRUE(locks.matte.blue.enabled);
    EXPECT_EQ(locks.matte.blue.tolerance, 0);

    locks.putString(L"ColourTolerances", L"2,1,1,0,400,150,50");
    locks.load();
    EXPECT_EQ(locks.matte.colourMode, MatteSettings::HueLightnessSaturation);
    EXPECT_EQ(locks.matte.hueTolerance, 359);
    EXPECT_EQ(locks.matte.lightnessTolerance, 100);
    EXPECT_FALSE(locks.matte.saturationEnabled);

    // An unknown mode, six numbers, an empty seventh and no number at all: each must leave what
    // the text before the loop set.
    for (const wchar_t* broken : {L"3,1,1,1,1,1,1", L"1,1,1,1,1,1", L"1,1,1,1,1,1,", L"one"}) {
        locks.putString(L"ColourTolerances", broken);
        locks.load();
        EXPECT_EQ(locks.matte.colourMode, MatteSettings::HueLightnessSaturation);
        EXPECT_EQ(locks.matte.saturationTolerance, 50);
    }
}

TEST_F(LockStyle, HoldsOnlyWhatItsLocksUse) {
    GlobalSettingsStore() = SettingsStore(style);
    Toolbox().lockMask = PlaneLock | MaterialLock;
    EXPECT_TRUE(locks.addMaterial(L"Oak"));
    EXPECT_FALSE(locks.addMaterial(L"Oak"));
    EXPECT_TRUE(locks.addMaterial(L"oak"));
    locks.save();
    // Two names are in the record, but a style whose list is off stores none.
    EXPECT_EQ(locks.getInt(L"MaterialCount", -1), 0);
    EXPECT_TRUE(style->hasKey(L"Matte\\PlaneTolerance"));
    EXPECT_FALSE(style->hasKey(L"Matte\\Angle"));
    EXPECT_FALSE(style->hasKey(L"Matte\\ColourTolerances"));

    locks.matte.useMaterialList = true;
    locks.save();
    locks.putInt(L"MaterialCount", 2000000000);  // no more than there are
    locks.putInt(L"PlaneTolerance", 250);
    // Empties the record, so the names found below can only come from the store.
    locks.reset();
    locks.load();
    EXPECT_EQ(locks.matte.materialPatterns, (std::vector<std::wstring>{L"Oak", L"oak"}));
    EXPECT_EQ(locks.matte.planeTolerance, 100);
}

}  // namespace
