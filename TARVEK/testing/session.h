#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <optional>

#include "platform/program.h"
#include "platform/runloop.h"
#include "tarvek/app/tarvekapp.h"
#include "tarvek/identity.h"
#include "toolkit/texts.h"

namespace Testing {

// The viewer, for a test that works it from start to end.
class Session : public testing::Test {
protected:
    Session() {
        Platform::setProgram(TarvekIdentity());
        EXPECT_FALSE(LoadTexts());
        app.emplace();
    }

    void runProgram(std::function<void()> user) {
        Platform::Timer whenStarted([&] {
            user();
            Platform::quitApplicationLoop();
        });
        whenStarted.fireIn(0);
        EXPECT_EQ(app->run(), 0);
    }

    std::optional<CTarvekApp> app;
};

}  // namespace Testing
