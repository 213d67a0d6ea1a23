/*
 * These tests write views and read them back, and also read handwritten texts of older and damaged
 * files, to pin down the format and how gaps in it are treated. They share one path in the
 * temporary directory, so each writes the file before reading it.
 */
#include "tarvek/view/viewparameterfile.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace {

const std::filesystem::path file = std::filesystem::temp_directory_path() / "tarvek-view.tvp";
const ModelPlace place{{10, 20, 30}, 2, 2};

void write(const std::string& contents) { std::ofstream(file) << contents; }

TEST(ViewParameterFile, HoldsTheViewInTheModelsCoordinates) {
    // The default ModelPlace leaves coordinates as they are. Lights are written as 180 - azimuth,
    // so 210 becomes -30.
    ASSERT_TRUE(WriteViewParameters({}, file, ModelPlace{}));
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    EXPECT_EQ(text.str(),
              "Tarvek View Parameters 6.0\n-2 -2 1.5\n0 0 0\n0.8\n0 0\n0 0\n0\n0\n0.4\n0.1\n"
              "-30 60 1 1\n180 30 0 1\n0 30 0 1\n90 30 0 1\n-90 30 0 1\n");

    ViewParameters view;
    view.eye = {1, 2, 3};
    view.lens = 0.5;
    view.perspectiveKind = 2;
    view.centreShiftX = 0.25;
    view.shadows = true;
    view.lights[3] = {45, 10, 0.5, false};
    ASSERT_TRUE(WriteViewParameters(view, file, place));
    ViewParameters read;
    ASSERT_TRUE(ReadViewParameters(read, file, place));
    // looksLike passes over the shift of the centre, which is therefore compared by itself below.
    EXPECT_TRUE(read.looksLike(view));
    EXPECT_EQ(read.lights, view.lights);
    EXPECT_EQ(read.centreShiftX, 0.25);
    std::filesystem::remove(file);
}

TEST(ViewParameterFile, IsExactInSurveyCoordinates) {
    const ModelPlace site{{3456789, 5412345, 412}, 5, 5};
    ViewParameters view, read;
    // From above, the azimuth hangs on a tiny sideways step: 1e-6 of the distance of 3.2, or
    // 0.000016 in the file at a size of 5, next to coordinates with seven digits before the point.
    view.orbitTo({30, 90});  // turned, and straight from above
    ASSERT_TRUE(WriteViewParameters(view, file, site));
    ASSERT_TRUE(ReadViewParameters(read, file, site));
    EXPECT_LT(read.eye.distance(view.eye), 1e-6);
    EXPECT_NEAR(read.orbitAngles().azimuth, 30, 0.5);
    std::filesystem::remove(file);
}

TEST(ViewParameterFile, OlderVersionsLackSomeSettings) {
    ViewParameters view;
    view.shadows = view.smooth = true;
    // Without perspective, shift or shadows in this version, 0.7 0.2 follows the parallel flag
    // directly. The eye's x becomes (12 - 10) / 2 = 1.
    write("Tarvek View Parameters 1.0\n12 20 30\n10 20 30\n0.5\n1\n0.7 0.2\n0 45 2\n90 10 1\n");
    ASSERT_TRUE(ReadViewParameters(view, file, place));
    EXPECT_EQ(view.eye, (Zuv::Point<3>{1, 0, 0}));
    EXPECT_TRUE(view.parallel);
    EXPECT_FALSE(view.shadows || view.smooth);
    ASSERT_EQ(view.lights.size(), 5u);
    EXPECT_EQ(view.lights[0], (ViewLight{180, 45, 2, true}));
    EXPECT_EQ(view.lights[1], (ViewLight{90, 10, 1, true}));
    EXPECT_EQ(view.lights[2], (ViewLight{180, 30, 0, true}));  // off

    write("Tarvek View Parameters 2.0\n12 20 30\n10 20 30\n0.5\n0 1\n1 0\n0.7 0.2\n0 45 2 0\n");
    ASSERT_TRUE(ReadViewParameters(view, file, place));
    EXPECT_EQ(view.perspectiveKind, 1);
    EXPECT_TRUE(view.shadows && !view.smooth);
    EXPECT_FALSE(view.lights[0].castsShadows);
    std::filesystem::remove(file);
}

TEST(ViewParameterFile, DamagedFilesGiveNoViewThatCantBeDrawn) {
    // The carriage return stays in the header that getline reads, so the second text matches no
    // version.
    for (const char* other : {"", "Tarvek View Parameters 6.0\r\n1 1 1\n", "Tarvek View Parameters 7.0\n"}) {
        write(other);
        ViewParameters view;
        EXPECT_FALSE(ReadViewParameters(view, file, place)) << other;
        EXPECT_TRUE(view.looksLike({}));
    }
    // The lens of -4 is refused, the kind 77 becomes 0, and the x stops all further reading, so
    // the ambient light keeps its 0.4.
    write("Tarvek View Parameters 6.0\n12 20 30\n10 20 30\n-4\n0 77\n0 x");
    ViewParameters view;
    ASSERT_TRUE(ReadViewParameters(view, file, place));
    EXPECT_EQ(view.lens, 0.8);
    EXPECT_EQ(view.perspectiveKind, 0);
    EXPECT_EQ(view.ambientUp, 0.4);
    std::filesystem::remove(file);
}

}  // namespace
