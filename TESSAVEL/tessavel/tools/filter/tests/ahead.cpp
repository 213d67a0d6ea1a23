// What the filter tool looks for in a picture before a stroke.
#include <gtest/gtest.h>

#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/colourpicker/pickerpalette.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/tools/filter/setfilter.h"
#include "tessavel/tools/settingswindows.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Drives the real panel and its advanced window in a running session, so each test puts its body
// into runProgram.
class FilterAhead : public testing::Test, protected ::Testing::Session {
protected:
    // Writes the kind straight into the settings, past the controls, which is why apply has to
    // follow. The type of posterising is written for other kinds too.
    void choose(int kind, int posteriseType = FilterSettings::Channels) {
        ChooseEffect(EffectType::Filter);
        ShowAdvancedSettings();
        panel().settings.filter.kind = kind;
        panel().settings.filter.posteriseType = posteriseType;
        panel().apply();
        settle();
    }
    static SetFilter& panel() { return *FilterPanel(); }
    // Looks in the advanced window, so choose has to open that first.
    static Control button(int id) {
        return Control(TheApp().lasting<AdvancedSettings>().window().findControl({program().signature, id}));
    }
};

TEST_F(FilterAhead, FindsTheRegionsOfTheClickedPictureUntilTheSettingsChange) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        VumoView& view = *app.frontDocumentView();
        const Point where = ::Testing::onWorkspace(view, room->width() / 4, room->height() / 4);
        choose(FilterSettings::Classify);
        constexpr int find = 1605, save = 1606;
        ASSERT_TRUE(button(find));
        EXPECT_FALSE(button(save).isEnabled());

        // Escape ends the search before a picture is clicked, and no regions may be left behind.
        click(button(find));
        key(KeyChar::Escape);
        EXPECT_FALSE(panel().hasRegionsOfFrontDocument());

        // The same button starts a new search, and this time the click in the picture completes
        // it.
        click(button(find));
        click(where);
        EXPECT_TRUE(panel().hasRegionsOfFrontDocument());
        EXPECT_TRUE(button(save).isEnabled());

        // Regions belong to the settings they were found with, so after apply there is nothing to
        // save, though no control was touched.
        panel().settings.filter.classify.colourLevels = 5;
        panel().apply();
        EXPECT_FALSE(button(save).isEnabled());
    });
}

TEST_F(FilterAhead, LendsThePaletteOfThePictureToTheColourPicker) {
    runProgram([&] {
        const auto room = ::Testing::openRoom();
        choose(FilterSettings::Posterise, FilterSettings::PaletteOfSize);
        const auto kept = [&] { return app.lasting<PickerPalette>().colours.entries.size(); };
        constexpr int copy = 1309;
        const std::size_t before = kept();
        enum Answer { Replace = 1, Cancel = 2, Add = 3 };
        std::size_t found = 0;
        // The order matters: adding tells how many colours were found, and replacing must then
        // leave just that many. With 10 kept and 16 found, the counts run 10, 26, 16.
        for (const Answer answered : {Cancel, Add, Replace}) {
            // The answer is set up before the click that brings up the question.
            whenAsked([&] { answer(answered); });
            click(button(copy));
            if (answered == Add) found = kept() - before;
            EXPECT_EQ(kept(), answered == Cancel ? before : answered == Add ? before + found : found);
        }
        // Without this, a picture that yields no colours would pass the loop as well.
        EXPECT_GT(found, 0u);
    });
}

}  // namespace
