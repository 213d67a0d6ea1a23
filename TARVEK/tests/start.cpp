#include <gtest/gtest.h>

#include "platform/runloop.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/identity.h"
#include "toolkit/texts.h"

using namespace Platform;

namespace {

TEST(Start, ProgramShowsItsMenusAndEndsWhenItIsToldTo) {
    setProgram(TarvekIdentity());
    ASSERT_FALSE(LoadTexts());
    CTarvekApp app;
    Timer whenStarted([] { quitApplicationLoop(); });
    whenStarted.fireIn(0);
    EXPECT_EQ(app.run(), 0);
    EXPECT_TRUE(Menu::bar().findCommand("VUMO"_code));
}

}  // namespace
