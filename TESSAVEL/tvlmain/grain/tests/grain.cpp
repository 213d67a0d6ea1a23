#include "tvlmain/grain/grain.h"

#include "tvlmain/testing/coverall.h"

namespace {

using GrainOnPicture = StagesOnPicture;

TEST_F(GrainOnPicture, BrightnessOfThePictureLeavesPaint) {
    makePicture(64, 64, [](int x, int) {
        const auto grey = std::uint8_t(x < 20 ? 255 : x < 40 ? 102 : 0);
        return RgbaPixel{grey, grey, grey, std::uint8_t(x < 60 ? 255 : 0)};
    });
    GrainSettings settings;
    settings.type = GrainSettings::Rgb;
    SetCurrentGrainTool(MakeGrain(settings));
    cover();
    EXPECT_EQ(painted(5, 5).alpha, 255);
    EXPECT_EQ(painted(30, 5).alpha, 102);
    EXPECT_EQ(painted(50, 5).alpha, 0);

    settings.invert = true;
    useEmptyLayer();
    SetCurrentGrainTool(MakeGrain(settings));
    cover();
    EXPECT_EQ(painted(50, 5).alpha, 255);
    EXPECT_EQ(painted(62, 5).alpha, 0);
}

TEST_F(GrainOnPicture, NoiseGoesByTheBias) {
    for (float bias : {0.0f, 0.3f, 0.7f, 1.0f}) {
        makePicture(128, 128, [](int, int) { return RgbaPixel{255, 255, 255, 255}; });
        GrainSettings settings;
        settings.scale = 4;
        settings.bias = bias;
        SetCurrentGrainTool(MakeGrain(settings));
        cover();
        double sum = 0;
        for (int y = 0; y < 128; ++y)
            for (int x = 0; x < 128; ++x) sum += painted(x, y).alpha / 255.0;
        EXPECT_NEAR(sum / (128 * 128), bias, 0.1);
    }
}

}  // namespace
