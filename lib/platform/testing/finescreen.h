#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/imagefile.h"
#include "platform/testing/driver.h"

namespace Platform::Testing {

// Runs the present test again in a program of its own, on a screen with two pixels for each point. True only
// there:
//
//     if (!isOnFineScreen()) return;
inline bool isOnFineScreen() {
    if (const char* scale = std::getenv("QT_SCALE_FACTOR"); scale && std::string(scale) == "2") return true;
    const ::testing::TestInfo& test = *::testing::UnitTest::GetInstance()->current_test_info();
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").string();
    const std::string command = "env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX QT_SCALE_FACTOR=2 '" +
                                program + "' --gtest_filter=" + test.test_suite_name() + '.' + test.name();
    EXPECT_EQ(std::system(command.c_str()), 0);
    return false;
}

// The workspace with all those pixels.
inline Image fineScreen() {
    const std::filesystem::path file = std::filesystem::temp_directory_path() / "fine.png";
    ImageFile picture;
    EXPECT_TRUE(savePicture(file));
    EXPECT_EQ(readImageFile(file, picture), NoError);
    return picture.image;
}

}  // namespace Platform::Testing
