/*
 * Checks that the style browser's toolbar starts with the right items and that changes in the
 * state of commands reach them later, in a single round of questions. A handler on the test's
 * window counts the questions and decides the answer for sDel, while the body waits and compares
 * the count.
 */
#include "tessavel/toolbars.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/testing/soon.h"
#include "tessavel/testing/session.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class Toolbars : public testing::Test, protected ::Testing::Session {};

TEST_F(Toolbars, FollowTheStateOfTheProgramABitLater) {
    runProgram([&] {
        const Window window =
            Window::create(WindowClass::Utility, {.closeBox = true, .resizable = true}, {100, 150, 800, 400});
        int asked = 0;
        bool canDelete = false;
        Handler::install(window, {Events::CommandUpdateStatus}, [&](HandlerCall&, const Event& event) {
            const CommandStatus status(event);
            asked++;
            return status.enable(status.id() != "sDel"_code || canDelete);
        });
        TessavelBrowserToolbar* const browser = CommandToolbar::create<TessavelBrowserToolbar>(window);
        ASSERT_TRUE(browser);
        window.show();
        const std::vector<ToolbarItem> items = browser->toolbar().items();
        // Nine commands, three separators, the flexible space and Customize make 14. The
        // separators before it move sDel from row 7 of the table to index 10 here.
        ASSERT_EQ(items.size(), 14u);
        EXPECT_EQ(items[0].label(), L"Web Page");
        EXPECT_EQ(items.back().identifier(), ToolbarItems::Customize);
        const ToolbarItem remove = items[10];
        ASSERT_EQ(remove.command(), "sDel"_code);
        EXPECT_TRUE(soon([&] { return asked == 9; }));
        EXPECT_FALSE(remove.isEnabled());
        EXPECT_TRUE(items[0].isEnabled());

        canDelete = true;
        for (int i = 0; i < 3; i++) BroadcastUpdateEvent();
        EXPECT_EQ(asked, 9);
        // The first wait ends as soon as the count reaches 18, so only the pause after it would
        // let a surplus round show.
        EXPECT_TRUE(soon([&] { return asked >= 18; }));
        pass(0.3);
        EXPECT_EQ(asked, 18) << "one refresh for several changes";
        EXPECT_TRUE(remove.isEnabled());
        if (const char* folder = std::getenv("PICTURES"))
            savePicture(std::filesystem::path(folder) / "toolbar.png");
        const Object made = browser->hiObject();
        window.dispose();
        made.dispose();
    });
}

}  // namespace
