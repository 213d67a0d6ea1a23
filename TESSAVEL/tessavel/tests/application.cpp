/*
 * Tests the application object without running its event loop: how it matches shortcuts, numbers
 * untitled documents, reports slow work and ends its parts. Each test gets an application of its
 * own from Session.
 */
#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/menu.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "toolkit/progresswindow.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class Application : public testing::Test, protected ::Testing::Session {};

TEST_F(Application, KnowsKeysByTheirModifiersOnEitherSide) {
    // The shifted letter arrives as a capital and the Shift key is the right one, yet both must
    // match a shortcut kept as 'z' with Shift.
    EXPECT_TRUE(app.matchesShortcut('Z', CommandKey | RightShiftKey, app.RedoKey));
    EXPECT_FALSE(app.matchesShortcut('z', CommandKey | ShiftKey, app.UndoKey));
    EXPECT_TRUE(app.matchesShortcut('z', CommandKey | CapsLock, app.UndoKey));
}

TEST_F(Application, ClosedDocumentsGiveTheirNumbersBack) {
    EXPECT_EQ(app.nextUntitledNumber(), 1);
    std::vector<Zuv::Handle<MacVumoDocument>> opened;
    for (int number = 1; number <= 3; ++number) {
        opened.push_back(::Testing::openRoom({.width = 64, .height = 48}));
        EXPECT_EQ(opened.back()->untitledNumber(), number);
    }
    // Frees the number in the middle: 1 and 3 remain taken, so 2 is the next.
    opened[1]->close();
    EXPECT_EQ(app.nextUntitledNumber(), 2);
}

TEST_F(Application, TellsOfSlowWorkAloneHowFarItIs) {
    ProgressWindow window({0.1, 1, 1});
    const auto shown = [] {
        const Window front = Window::firstOfClass(WindowClass::Floating);
        return Control(front.findControl({program().signature, ProgressWindow::controlIds[1]})).text();
    };
    {
        const ProgressLevel level(11159, L"100 %");
        EXPECT_TRUE(SetProgress(0.1));
        EXPECT_EQ(shown(), L"");
        pass(0.15);
        // 0.15 seconds are longer than the first delay of 0.1, but that alone doesn't bring up the
        // text when so much is done.
        EXPECT_TRUE(SetProgress(0.6));  // more than half: there is time yet
        EXPECT_EQ(shown(), L"");
        pass(1);
        EXPECT_TRUE(SetProgress(0.7));
        EXPECT_EQ(shown(), L"Reading the cutouts of “100 %”: 70%");
        pass(0.25);
        // Waits in the queue until SetProgress looks for it, which then returns false to stop the
        // work.
        keyAhead(KeyChar::Escape);
        EXPECT_FALSE(SetProgress(0.8));
    }
    EXPECT_EQ(shown(), L"");
}

struct Part {
    explicit Part(std::string& itsLog, char itsName) : log(itsLog), name(itsName) {}
    ~Part() { log += name; }
    std::string& log;
    char name;
};
// Lives outside the application, because the parts write into it while that is ending.
std::string ended;
struct First : Part {
    First() : Part(ended, '1') {}
};
struct Second : Part {
    // First is complete before Second's constructor returns, which makes it the one to end later.
    Second() : Part(ended, '2') { TheApp().lasting<First>(); }
};

TEST_F(Application, EndsItsPartsBeforeThoseThatTheyUse) {
    {
        EXPECT_EQ(app.ifMade<First>(), nullptr);
        Second& second = app.lasting<Second>();
        EXPECT_EQ(&second, &app.lasting<Second>());
    }
    // Destroys the application, so app must not be used from here on.
    endSession();
    EXPECT_EQ(ended, "21");
}

}  // namespace
