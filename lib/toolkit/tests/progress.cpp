/*
 * Tests how far a cancel by the Escape key reaches: progress steps inside a CancellableWork scope
 * report failure until the cancel is cleared or the scope ends, and steps after it succeed again.
 */
#include "toolkit/progress.h"

#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/testing/driver.h"
#include "platform/window.h"
#include "toolkit/cancellablework.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

TEST(Progress, ACancelEndsAllWorkAroundItButNoneThatComesLater) {
    const Window window = Window::create(WindowClass::Document, {}, {100, 100, 300, 200});
    window.show();
    const auto isDone = [] {
        const ProgressLevel part(1);
        return SetProgress(0.5);
    };
    {
        const CancellableWork all;
        EXPECT_TRUE(isDone());
        pass(0.25);  // the key is looked for five times a second
        keyAhead(KeyChar::Escape);
        PollUserCancel();  // by a part that doesn't tell
        EXPECT_FALSE(isDone());
        EXPECT_TRUE(::UserCancelled());
        ClearUserCancel();
        EXPECT_TRUE(isDone());
        pass(0.25);
        keyAhead(KeyChar::Escape);
        EXPECT_FALSE(isDone());
    }
    // The second Escape was not cleared by hand. Only the end of the block, which destroys all,
    // lets this work go on.
    EXPECT_TRUE(isDone());
    window.dispose();
}

}  // namespace
