#pragma once

#include <optional>

#include "tessavel/identity.h"
#include "tessavel/tessavelapp.h"
#include "toolkit/texts.h"

namespace Testing {

// The program as it is between start and event loop, for tests of its windows. Base of a test's class:
//
//     class LayerManagerTest : public testing::Test, protected Testing::Session { … };
class Session {
protected:
    Session() : app((prepare(), object.emplace())) {}
    void endSession() { object.reset(); }

private:
    static void prepare() {
        Platform::setProgram(TessavelIdentity());
        LoadTexts();
    }
    std::optional<CTessavelApp> object;

protected:
    CTessavelApp& app;
};

}  // namespace Testing
