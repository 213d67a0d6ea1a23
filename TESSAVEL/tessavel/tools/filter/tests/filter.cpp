/*
 * Checks that filter settings survive a trip through a style, that old or odd styles load within
 * the limits, and that the line of contrast and brightness agrees with its ends. The style tests
 * point the global settings store at a fresh style and then save or load through a settings object
 * of their own. The line tests need no session and work on bare values.
 */
#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/menu.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/shownview.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/filter/transferline.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbox.h"
#include "tvlmain/testing/teststyle.h"
#include "zuvvumo/histogram.h"

namespace {

class FilterTool : public testing::Test, protected ::Testing::Session, protected TestStyle {
protected:
    // A new style that settings are written to, and read from.
    void useStyle(int version = 4) {
        // The counter gives each call a category of its own, C1, then C2, so nothing written
        // earlier in the test is found again.
        style = library->addCategory(nullptr, L"C" + std::to_wstring(++styles))->addStyle(L"S");
        style->setVersion(version);
        // From here on the tool loads from and saves to the new style.
        GlobalSettingsStore() = SettingsStore(style);
    }
    int styles = 0;
    // As a member it goes before the base classes do, so its save on destruction still finds them
    // there.
    CSetFilter tool;
};

TEST_F(FilterTool, EveryFilterIsInTheMenu) {
    runProgram([] {
        ChooseEffect(EffectType::Filter);
        const auto toolbar = TheApp().lasting<CToolbarContainer>().window().contentView();
        // A kind added to the settings without an item in this menu fails here.
        EXPECT_EQ(Platform::Control(::Testing::shownControl(toolbar, 1)).menu().itemCount(),
                  FilterSettings::KindCount);
    });
}

TEST_F(FilterTool, EveryFilterComesBackFromAStyleWithItsOwnValuesAlone) {
    for (int kind = 0; kind < FilterSettings::KindCount; ++kind) {
        useStyle();
        // Each round starts from the defaults, then sets values that belong to four different
        // kinds, whichever kind is chosen.
        tool.reset(true);
        tool.filter.kind = kind;
        tool.filter.levels = 7;
        tool.filter.halfType = FilterSettings::HalftoneCount - 1;
        tool.filter.weights[3][2] = -1.5;
        tool.filter.edgeType = EdgeSettings::Material;
        tool.save();
        // Only the values of the chosen kind may reach the style.
        EXPECT_EQ(style->hasKey(L"Filter\\Levels"), kind == FilterSettings::Posterise);
        EXPECT_FALSE(style->hasKey(L"Filter\\RGBstep"));
        // Wipes the values in memory, so what is found after loading comes from the style or is a
        // default: levels are 7 for Posterise and 30 for the others.
        tool.reset(true);
        tool.load();
        EXPECT_EQ(tool.filter.kind, kind);
        EXPECT_EQ(tool.filter.levels, kind == FilterSettings::Posterise ? 7 : 30);
        EXPECT_EQ(tool.filter.halfType,
                  kind == FilterSettings::Halftone ? FilterSettings::HalftoneCount - 1 : 0);
        EXPECT_EQ(tool.filter.weights[3][2], kind == FilterSettings::Custom ? -1.5 : 0);
        EXPECT_EQ(tool.filter.edgeType,
                  kind == FilterSettings::Edges ? EdgeSettings::Material : EdgeSettings::Depth);
    }
}

TEST_F(FilterTool, OlderAndStrangeStylesLoadWithinTheLimits) {
    // In a style of version 2 the stored KeepEdge is passed over, while a Range of 100000 comes
    // down to 100.
    useStyle(2);
    tool.putInt(L"KeepEdge", 1);
    tool.putInt(L"Range", 100000);
    tool.load();
    EXPECT_FALSE(tool.filter.keepEdge);
    EXPECT_EQ(tool.filter.range, 100);

    // The same stored type, 5, loads as Brightness while there is no Hue value, and as Hue once
    // there is one.
    useStyle(1);  // brightness and hue were one filter
    tool.putInt(L"SetType", 5);
    tool.load();
    EXPECT_EQ(tool.filter.kind, FilterSettings::Brightness);
    tool.putDouble(L"Hue", 12);
    tool.load();
    EXPECT_EQ(tool.filter.kind, FilterSettings::Hue);
    EXPECT_EQ(tool.filter.hue, 12);

    useStyle();
    tool.putInt(L"SetType", 3);
    tool.putDouble(L"Scale", 0);
    // One unreadable number discards the whole row, which becomes 0, 0, 1, 0, 0 and doesn't keep
    // the 1, 2, 4 and 5.
    tool.putString(L"Weights2", L"1/2/nan/4/5");
    tool.load();
    EXPECT_EQ(tool.filter.scale, 1);
    EXPECT_EQ(tool.filter.weights[2], (std::array<double, 5>{0, 0, 1, 0, 0}));
}

TEST(TransferLine, EndsFollowContrastAndBrightnessAndBack) {
    const struct {
        TransferLine line;
        Zuv::Point<2> low, high;
    } cases[] = {
        {{0, 0}, {0, 0}, {1, 1}},
        {{0, 100}, {0, 1}, {0, 1}},
        {{0, 50}, {0, 0.5}, {0.5, 1}},
        {{-100, 0}, {0, 0.5}, {1, 0.5}},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(c.line.lowEnd().x, c.low.x, 1e-6);
        EXPECT_NEAR(c.line.lowEnd().y, c.low.y, 1e-6);
        EXPECT_NEAR(c.line.highEnd().x, c.high.x, 1e-6);
        EXPECT_NEAR(c.line.highEnd().y, c.high.y, 1e-6);
    }
    TransferLine line;
    // The larger distance is sideways, so the end goes to the lower side and the -0.1 is dropped.
    line.dragLowEnd({0.25, -0.1});
    EXPECT_NEAR(line.lowEnd().x, 0.25, 1e-5);
    EXPECT_NEAR(line.highEnd().x, 1, 1e-5);
    // The brightness needed here is far below -100, so it stops there and the contrast stays at
    // about 18. The lower end then lies at 0.875.
    line.dragLowEnd({5, 0});  // never past the other end
    EXPECT_LT(line.lowEnd().x, line.highEnd().x);

    // The first drag can't part the ends sideways, so it makes the line upright. The second starts
    // from a lower end at 0.5 and gets a slope of about 255.
    TransferLine corner{0, 100};  // both ends lie in it
    corner.dragLowEnd({0.5, 0});
    corner.dragHighEnd({0.5, 1});
    EXPECT_TRUE(std::isfinite(corner.contrast) && std::isfinite(corner.brightness));
}

TEST(TransferLine, FitSpreadsTheShadesThatThereAre) {
    Histogram shades;
    for (int i = 10; i <= 245; ++i) shades.bins[std::size_t(i)] = 100;
    // Half a percent of 23600 is 118. One bin of 100 is within that and two are not, so the line
    // begins at 11 and ends at 244.
    shades.total = 23600;
    const TransferLine line = TransferLine::fitted(shades);
    EXPECT_NEAR(line.lowEnd().x * 255, 11, 0.01);
    EXPECT_NEAR(line.highEnd().x * 255, 244, 0.01);
    // With a single shade both ends meet at 40, which gives the steepest line.
    Histogram one;
    one.bins[40] = one.total = one.largestBin = 5;
    EXPECT_EQ(TransferLine::fitted(one).contrast, 100);
}

}  // namespace
