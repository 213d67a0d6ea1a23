/*
 * Drives the whole program as its user would, through menus, mouse and windows, to see that
 * nothing falls over. The first test takes the commands of the menus one after the other in three
 * situations, without a document, with a flat room and with a cube map, and tidies up after each
 * command so that the next finds a similar state. The second closes the visible windows from front
 * to back, then from back to front. Both work inside runProgram, so events and dialogs go through
 * the real event loop.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "platform/eventkinds.h"
#include "platform/input.h"
#include "platform/menu.h"
#include "platform/testing/anything.h"
#include "platform/testing/driver.h"
#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/palettes.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"

// What a user may do at any time, in any order, without the program falling over.

using namespace Platform;
using namespace Platform::Testing;

namespace {

// Takes the four bytes from the highest down: shift 24 gives the 'a' of "abou"_code, shift 0 its
// 'u'.
std::string nameOf(Code command) {
    std::string name;
    for (int shift = 24; shift >= 0; shift -= 8) name += static_cast<char>(command >> shift);
    return name;
}

class Survival : public testing::Test, protected ::Testing::Session {
protected:
    // As the menu bar or the item's key does it; those that are hidden have nothing but their key.
    bool choose(Code command) {
        if (!Menu::bar().findCommand(command).isHidden()) return chooseFromMenuBar(command);
        const MenuItem item = Menu::bar().findCommand(command);
        const Command chosen{.id = command, .menu = item.menu(), .item = item.index(), .fromMenu = true};
        // Asking for the status comes first, because whoever answers it sets whether the item is
        // enabled, which is read right after.
        send(Event(Events::CommandUpdateStatus).set(Params::Command, chosen), EventTarget::userFocus());
        // A disabled item is never sent. A status other than zero counts as not chosen, too.
        return item.isEnabled() &&
               !send(Event(Events::CommandProcess).set(Params::Command, chosen), EventTarget::userFocus());
    }
};

TEST_F(Survival, EveryCommandOfTheMenus) {
    const struct {
        const char* name;
        std::optional<RoomCamera> room;
    } cases[] = {{"no document", {}},
                 {"flat", RoomCamera{.width = 320, .height = 240}},
                 {"panorama", RoomCamera{.kind = CameraKind::CubeMap, .height = 96}}};
    // Without a desktop, no web browser opens the help.
    const std::string path = std::getenv("PATH");
    // The old value was copied into a string before, since setenv may invalidate what getenv has
    // returned. A failing ASSERT leaves just the lambda below, so the last line still restores it.
    setenv("PATH", "/nowhere", 1);
    runProgram([&] {
        AnyAnswer answers;
        std::vector<Code> commands = menuBarCommands();
        // Quitting would end the loop before the other commands had their turn.
        std::erase(commands, "quit"_code);
        ASSERT_GT(commands.size(), 80u);
        for (const auto& c : cases) {
            std::string chosen;
            for (const Code command : commands) {
                SCOPED_TRACE(std::string(c.name) + ": " + nameOf(command));
                // The command before may have closed the document.
                if (c.room && app.documents().empty()) ::Testing::openRoom(*c.room);
                if (!choose(command)) continue;  // greyed out
                chosen += nameOf(command) + ' ';
                answers.leaveDialogs();
                if (VumoView* view = app.frontDocumentView()) {
                    const Point middle = middleOf(view->contentView());
                    // Twenty points across the middle, to use whatever tool or mode the command
                    // has left behind.
                    drag({middle.x - 10, middle.y}, {middle.x + 10, middle.y});
                    SetViewScreenMode(view, VumoView::Normal);
                    // Otherwise a later command that closes the document would ask about its
                    // changes.
                    view->document().setModified(false);
                }
                // Goes through a copy of the list, as closing takes documents out of the
                // application's own.
                if (!c.room)
                    for (const auto& document : CTessavelApp::Documents(app.documents()))
                        document->closeWindows();
            }
            EXPECT_TRUE(chosen.ends_with("abou ")) << c.name << ": the menus still work at the end";
        }
    });
    setenv("PATH", path.c_str(), 1);
}

TEST_F(Survival, ClosingAllWindowsInAnyOrder) {
    runProgram([&] {
        for (const bool backToFront : {false, true}) {
            const auto one = ::Testing::openRoom({.width = 320, .height = 240});
            const auto two = ::Testing::openRoom({.kind = CameraKind::CubeMap, .height = 96});
            one->openView();
            for (const Palette& palette : Palettes())
                if (!palette.window.isVisible()) palette.toggle();
            // Collected beforehand, because closing a window changes the chain that next()
            // follows.
            std::vector<Window> windows;
            for (Window window = Window::first(); window; window = window.next())
                if (window.isVisible() && window.windowClass() != WindowClass::Overlay)
                    windows.push_back(window);
            // Two windows of the first document, one of the second and at least one palette.
            ASSERT_GE(windows.size(), 4u);
            if (backToFront) std::ranges::reverse(windows);
            for (const Window window : windows) {
                window.close();
                // Lets what the closing has set off run before the next window goes.
                settle();
            }
            EXPECT_TRUE(app.documents().empty());
        }
    });
}

}  // namespace
