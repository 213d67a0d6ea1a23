/*
 * Tests the construct settings by themselves and then through the panel in a running program. The
 * first test writes raw values into styles of several versions and checks what load() and save()
 * make of them. The others click and type as a user would and then look at the panel's settings
 * record, which shows whether a pick or a typed name has arrived.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/construct/setconstruct.h"
#include "tessavel/tools/settingswindows.h"
#include "tvlmain/styles/settingsstore.h"
#include "tvlmain/styles/stylelib.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class ConstructTool : public testing::Test, protected ::Testing::Session {};

TEST_F(ConstructTool, StylesOfAllVersionsLoadAndPlanesKeepTheirPlace) {
    const auto file = std::filesystem::temp_directory_path() / "construct.xml";
    {
        const auto library = Zuv::MakeHandle<StyleLib>(file, StyleLib::Create | StyleLib::Quiet);
        const struct {
            int version;
            bool fixed;
            // All three styles store the same values, so the differences come from the version
            // alone: 4 keeps everything, 2 replaces the base name, and 1 ignores the fixed flag as
            // well.
            std::wstring baseName;
        } cases[] = {{4, true, L"Brick"}, {2, true, L"New material"}, {1, false, L"New material"}};
        for (const auto& c : cases) {
            TsvStyle* style =
                library->addCategory(nullptr, L"C" + std::to_wstring(c.version))->addStyle(L"S");
            style->setVersion(c.version);
            GlobalSettingsStore() = SettingsStore(style);
            CSetConstruct tool;
            tool.putString(L"Mode", L"Near");
            tool.putInt(L"Fixed", 1);
            tool.putString(L"MaterialBaseName", L"Brick");
            // The direction has length 2, so the offset becomes 10 / 2 = 5.
            tool.putString(L"Plane", L"0/0/2/10");
            tool.load();
            EXPECT_EQ(tool.construct.mode, ConstructSettings::Near);
            EXPECT_EQ(tool.construct.fixed, c.fixed);
            EXPECT_EQ(tool.construct.materialBaseName, c.baseName);
            EXPECT_DOUBLE_EQ(tool.construct.plane.offset(), 5);
            tool.save();
            // Saved with the unit normal, so loading it again divides by 1 and the plane doesn't
            // wander.
            EXPECT_EQ(tool.getString(L"Plane", L""), L"0.000000/0.000000/1.000000/5.000000");

            // The plane is rejected and the 5 from the first load must survive.
            tool.putString(L"Plane", L"0/0/0/3");  // no direction
            tool.load();
            EXPECT_DOUBLE_EQ(tool.construct.plane.offset(), 5);
        }
        // The global store must let go of the style before the library goes at the end of this
        // block.
        GlobalSettingsStore() = SettingsStore();
    }
    endSession();
    std::filesystem::remove(file);
}

// What is taken from the picture is what the effect then builds.
TEST_F(ConstructTool, TakesPlaneAndMaterialFromThePictureUnlessThePickIsCancelled) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        ChooseEffect(EffectType::Construct);
        SetConstruct& panel = *ConstructPanel();
        ConstructSettings& now = panel.settings.construct;
        const PixelPoint wall{room->width() / 4, room->height() / 4};
        const auto clickWall = [&] { click(::Testing::onWorkspace(view, wall.x, wall.y)); };

        now.mode = ConstructSettings::All;
        now.materialAtMouse = false;  // a new one
        panel.apply();
        clickWall();
        // Kept to compare with the material that the pick finds at the same place.
        const std::uint16_t built = room->compositeMaterialAt(wall.x, wall.y);
        EXPECT_NE(built, 0);
        // Set so that both outcomes can be told apart: a cancelled pick leaves it on, a finished
        // one turns it off.
        now.materialAtMouse = true;

        panel.togglePick(SetConstruct::Sample::Material);
        key(KeyChar::Escape);
        EXPECT_FALSE(panel.isPicking());
        EXPECT_TRUE(now.materialAtMouse);

        panel.togglePick(SetConstruct::Sample::Material);
        clickWall();
        EXPECT_FALSE(panel.isPicking());
        EXPECT_FALSE(now.materialAtMouse);
        // The name is looked up again, which proves that it belongs to the material just built.
        EXPECT_EQ(room->findMaterialByName(now.materialName), built);

        // Without this canPick() refuses the plane command.
        now.fixed = true;
        EXPECT_TRUE(panel.beginPick("PlPk"_code));
        clickWall();
        const Zuv::Plane surface = room->surfacePlaneAt(wall.x, wall.y);
        // The plane taken faces against the surface, so the dot product of the unit normals is -1.
        // The offset changes its sign for the same reason, and is converted from world units to
        // millimetres.
        EXPECT_NEAR(dot(now.plane.normal(), surface.normal()), -1, 1e-9);
        EXPECT_NEAR(now.plane.offset(), -surface.offset() * MillimetresPerWorldUnit(room->camera), 1e-3);
    });
}

// Who names a material wants to build with it. Who passes the fields with Tab doesn't name one.
TEST_F(ConstructTool, BuildsWithTheMaterialThatWasNamedLast) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        ChooseEffect(EffectType::Construct);
        ShowAdvancedSettings();
        ConstructSettings& now = ConstructPanel()->settings.construct;
        now = {};
        ConstructPanel()->apply();
        constexpr int offset = 109, baseName = 203, name = 206;
        const auto field = [](int id) {
            return TheApp().lasting<AdvancedSettings>().window().findControl({program().signature, id});
        };
        click(field(offset), 2);
        type(L"20");
        // The first Tab leaves the offset field, the others pass through further fields. None of
        // them may count as naming a material, which would turn materialAtMouse off.
        for (int i = 0; i < 6; ++i) key(KeyChar::Tab);
        EXPECT_TRUE(now.materialAtMouse);
        EXPECT_EQ(now.offset, 20);
        // The name comes first and the base name second, so newMaterial has to go from false to
        // true.
        for (const int id : {name, baseName}) {
            click(field(id), 2);
            type(L"Brick");
            key(KeyChar::Tab);
            EXPECT_FALSE(now.materialAtMouse);
            EXPECT_EQ(now.newMaterial, id == baseName);
        }
    });
}

}  // namespace
