/*
 * Starts the viewer with nothing to do, and expects a clean exit and filled menus.
 */
#include "tarvek/testing/session.h"

using namespace Platform;

namespace {

using Start = ::Testing::Session;

TEST_F(Start, ProgramShowsItsMenusAndEndsWhenItIsToldTo) {
    runProgram([] {});
    EXPECT_TRUE(Menu::bar().findCommand("VUMO"_code));
}

}  // namespace
