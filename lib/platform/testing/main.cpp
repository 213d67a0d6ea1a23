#include <gtest/gtest.h>

#include "platform/application.h"
#include "platform/internal/workspace.h"

// Tests run inside the layer, as programs do. Nothing is shown until a test shows a window.
int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
    const Platform::Application application(argc, argv, Platform::Starts::Freely);
    Platform::Internal::setFirstSize({1200, 800});  // whatever the screen
    return RUN_ALL_TESTS();
}
