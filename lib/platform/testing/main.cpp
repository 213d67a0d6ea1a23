#include <gtest/gtest.h>

#include "platform/application.h"

// Tests run inside the layer, as programs do. Nothing is shown until a test shows a window.
int main(int argc, char** argv) {
    ::testing::InitGoogleTest(&argc, argv);
    const Platform::Application application(argc, argv, Platform::Starts::Freely);
    return RUN_ALL_TESTS();
}
