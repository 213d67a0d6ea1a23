#include "tvlmain/penmask/brushtexture.h"

#include <gtest/gtest.h>

#include "dab.h"

namespace {

Brush3DTexture::Boxes boxOf(float x, float y, float width, float height) {
    Brush3DTexture::Boxes boxes{};
    boxes.x[0] = x, boxes.y[0] = y, boxes.width[0] = width, boxes.height[0] = height;
    return boxes;
}

}  // namespace

TEST(BrushTexture, AveragesOverBoxes) {
    const float values[] = {1, 0, 0.5f,  //
                            0, 1, 0.5f};
    const auto texture = Zuv::MakeHandle<Brush3DTexture>(values, 3, 2);
    const struct {
        float x, y, width, height, average;
    } cases[] = {
        {0, 0, 1, 1, 1},            // a texel
        {2, 1, 1, 1, 0.5f},         //
        {0.25f, 0, 1, 1, 0.75f},    // between two
        {1, 0.5f, 3, 2, 0.5f},      // all
        {1, 0.5f, 30, 20, 0.005f},  // and much around it
        {-0.5f, 0, 1, 1, 0.5f},     // half outside
        {-3, 0, 1, 1, 0},           //
        {1, 1e9f, 1e9f, 1, 0},      //
    };
    for (const auto& c : cases) {
        float row[] = {1, 7};
        texture->scaleCoverage(boxOf(c.x, c.y, c.width, c.height), row, 1);
        EXPECT_NEAR(row[0], c.average, 1e-6) << c.x << ' ' << c.y;
        EXPECT_EQ(row[1], 7);
    }
}

TEST(BrushTexture, ColoursCountByWhatTheyCover) {
    const auto texture = Zuv::MakeHandle<Brush3DTexture>(TwoColouredImage(4, 3));
    const struct {
        float x, y, size;
        RgbPixel colour;
    } cases[] = {{0, 1, 1, {255, 0, 0}},      {3, 1, 1, {0, 0, 255}},
                 {1.5f, 1, 2, {128, 0, 128}}, {0, 0.5f, 2, {255, 0, 0}},  // half of it is transparent
                 {0, 0, 1, {0, 0, 0}},        {9, 9, 1, {0, 0, 0}}};
    for (const auto& c : cases) {
        RgbPixel row[1];
        texture->readColours(boxOf(c.x, c.y, c.size, c.size), row, 1);
        EXPECT_EQ(row[0], c.colour) << c.x << ' ' << c.y;
    }
}

TEST(BrushTexture, OfAnImageIsSharedUntilAnotherComes) {
    const auto image = TwoColouredImage(4, 3);
    const auto texture = SharedImageTexture(image);
    EXPECT_EQ(SharedImageTexture(image), texture);
    EXPECT_NE(SharedImageTexture(TwoColouredImage(4, 3)), texture);
}
