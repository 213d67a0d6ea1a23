/*
 * Tests how a Brush3DTexture averages coverage and colour over boxes, and when masks share a
 * texture. The averaging tests put a single box into element 0 of the Boxes arrays and compare the
 * result with a mean worked out by hand or, for the photo, by a plain loop over its texels. The
 * last test goes by handle counts, so the order in which handles are taken and dropped matters
 * there.
 */
#include "tvlmain/penmask/brushtexture.h"

#include <gtest/gtest.h>

#include "dab.h"
#include "tvlmain/penmask/markshape.h"
#include "tvlmain/penmask/maskprofile.h"

namespace {

// x and y are the box's middle, and texels have theirs at whole numbers: x = 0 with width 1
// reaches from -0.5 to 0.5, just texel 0. Only element 0 is filled, so ask for a count of 1.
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
    // The sum is divided by the box's whole area, and what lies outside the texture counts as 0.
    // The six texels add up to 3: 3 / 6 = 0.5 for the box around them, 3 / 600 = 0.005 for the one
    // of 30 by 20.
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
        // Coverage is multiplied into the row, so 1 brings out the average itself. The 7 lies
        // beyond the count and must survive.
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

// Photos are put together for small marks, and stay sharp for large ones.
TEST(BrushTexture, AveragesTheSameOfAPhoto) {
    constexpr int Width = 2101, Height = 1203;
    const auto valueAt = [](int x, int y) { return std::uint8_t(x * 7 + y / 5 * 40); };
    const auto image = Zuv::MakeHandle<RasterArray>();
    image->width = Width, image->height = Height;
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x) {
            image->colour.push_back({valueAt(x, y), 0, 255});
            image->alpha.push_back(x % 2 ? 255 : 0);
        }
    const auto texture = Zuv::MakeHandle<Brush3DTexture>(MakeTexture(*image, TextureKind::AsStored));
    const struct {
        int left, top, size;
        float tolerance;
    } cases[] = {
        {101, 50, 1, 0}, {1000, 600, 3, 1}, {1400, 700, 40, 2}, {2060, 1162, 40, 2}, {0, 0, 1000, 1}};
    for (const auto& c : cases) {
        double covered = 0, red = 0;
        for (int y = c.top; y < c.top + c.size; ++y)
            for (int x = c.left; x < c.left + c.size; ++x)
                if (x % 2) ++covered, red += valueAt(x, y);
        // The middle of the texels, not of their number: 40 texels from 1400 on are centred at
        // 1400 + 19.5.
        const float middle = float(c.size - 1) / 2;
        const auto box = boxOf(float(c.left) + middle, float(c.top) + middle, float(c.size), float(c.size));
        float coverage = 1;
        texture->scaleCoverage(box, &coverage, 1);
        EXPECT_NEAR(coverage, covered / (c.size * c.size), 0.01) << c.size;
        RgbPixel colour;
        texture->readColours(box, &colour, 1);
        EXPECT_NEAR(colour.red, red / covered, c.tolerance) << c.size;
        EXPECT_EQ(colour.blue, 255) << c.size;
    }
}

TEST(BrushTexture, IsSharedByTheMasksOfItsImageOrLook) {
    const auto first = TwoColouredImage(4, 3), second = TwoColouredImage(4, 3);
    auto texture = SharedImageTexture(first);
    {
        const auto other = SharedImageTexture(second);
        EXPECT_NE(other, texture);
        EXPECT_EQ(SharedImageTexture(first), texture) << "they take turns";
        EXPECT_EQ(SharedImageTexture(second), other);
    }
    // Unheld textures are forgotten only while another is made, so this handle has to go before
    // the third image is asked for.
    texture = nullptr;
    texture = SharedImageTexture(TwoColouredImage(4, 3));
    EXPECT_EQ(first->refCount() + second->refCount(), 2) << "nobody needs them any more";

    Zuv::Point<2> hook;
    const auto soft = MarkTexture(SoftMaskProfile(1), {}, hook),
               hard = MarkTexture(SoftMaskProfile(0), {}, hook);
    EXPECT_NE(soft, hard);
    EXPECT_EQ(MarkTexture(SoftMaskProfile(1), {}, hook), soft);
    EXPECT_NE(MarkTexture(PlateauMaskProfile(1), {}, hook), soft);
    EXPECT_NE(MarkTexture(SoftMaskProfile(1), {.round = false}, hook), soft);
}
