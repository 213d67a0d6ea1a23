#pragma once

#include <functional>
#include <optional>

#include "platform/runloop.h"
#include "tessavel/identity.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/texts.h"
#include "tvlmain/toolboxstate.h"

namespace Testing {

// The program as it is between start and event loop, for tests of its windows. Base of a test's class:
//
//     class LayerManagerTest : public testing::Test, protected Testing::Session { … };
class Session {
protected:
    Session() : app((prepare(), object.emplace())) {}
    void endSession() { object.reset(); }

    // Runs the whole program, with menus and keys, once for each test. When its start is done, the function
    // works it as its user does (platform/testing/driver.h); then it ends, unless the function has ended it.
    int runProgram(std::function<void()> user) {
        Platform::Timer whenStarted([&] {
            if (!app.hasStarted()) return whenStarted.fireIn(0);
            user();
            Platform::quitApplicationLoop();
        });
        whenStarted.fireIn(0);
        return app.run();
    }

private:
    static void prepare() {
        Platform::setProgram(TessavelIdentity());
        LoadTexts();
        Toolbox() = {};
    }
    std::optional<CTessavelApp> object;

protected:
    CTessavelApp& app;
};

}  // namespace Testing
