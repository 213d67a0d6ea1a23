/*
 * Checks textures that MakeTexture builds from small pixel arrays: how their covered parts are
 * outlined, what the kinds leave clear, how mirrored tiles join and where hooks land. Drawn turns
 * a picture typed as text into a SingleMask for the outline and hook tests, while the other tests
 * fill a RasterArray themselves, without alpha. Coordinates run from the upper left corner of the
 * image, so pixel 0 spans 0 to 1 and has its centre at 0.5.
 */
#include "tvlmain/texture/rastertexture.h"

#include <gtest/gtest.h>

#include <functional>
#include <string_view>

#include "tvlmain/import/rasterimport.h"
#include "zuvcore/random.h"

namespace {

using Outline = std::vector<PixelPoint>;

// '#' covers, '.' doesn't, '+' covers a quarter.
Zuv::Handle<RasterTexture> Drawn(int width, std::string_view picture) {
    auto image = Zuv::MakeHandle<RasterArray>();
    image->width = width;
    // The picture has no line breaks, so its length must be a multiple of the width: 9 characters
    // at width 3 make 3 rows.
    image->height = int(picture.size()) / width;
    image->colour.resize(picture.size());
    for (const char c : picture) image->alpha.push_back(c == '#' ? 255 : c == '+' ? 64 : 0);
    return MakeTexture(*image, TextureKind::SingleMask);
}

}  // namespace

// Points are corners of pixels, and an outline is closed by repeating its first point. Covered
// parts are followed rightwards along their upper edge, holes the other way round. A quarter of
// coverage still counts here, and an image that covers nothing yields its whole rectangle.
TEST(RasterTexture, OutlinesGoAroundWhatIsCovered) {
    const struct {
        int width;
        std::string_view picture;
        std::vector<Outline> outlines;
    } cases[] = {
        {3, "...##....", {{{0, 1}, {2, 1}, {2, 2}, {0, 2}, {0, 1}}}},
        // Touching at a corner makes no bridge.
        {2, "#..#", {{{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}}, {{1, 1}, {2, 1}, {2, 2}, {1, 2}, {1, 1}}}},
        // A hole has an outline of its own.
        {3,
         "####.####",
         {{{0, 0}, {3, 0}, {3, 3}, {0, 3}, {0, 0}}, {{1, 2}, {2, 2}, {2, 1}, {1, 1}, {1, 2}}}},
        {2, "#+", {{{0, 0}, {2, 0}, {2, 1}, {0, 1}, {0, 0}}}},
        {2, "....", {{{0, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0}}}},
    };
    for (const auto& c : cases) EXPECT_EQ(Drawn(c.width, c.picture)->outline(false), c.outlines) << c.picture;

    const auto texture = Drawn(2, "#+");
    texture->reflectX = true;
    // Here the quarter pixel no longer counts, which leaves the square from x 0 to 1, and the
    // reflection turns x into 2 - x, so it spans 1 to 2.
    EXPECT_EQ(texture->outline(true), (std::vector<Outline>{{{2, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 0}}}));
}

TEST(RasterTexture, KindsDifferInWhatIsClear) {
    RasterArray image;
    image.width = image.height = 4;
    for (int i = 0; i < 16; ++i)
        image.colour.push_back(i % 4 < 3 ? RgbPixel{0, 0, 0} : RgbPixel{255, 255, 255});
    // Columns 0 to 2 are black and column 3 is white. The point beside, at 4.5, is past the right
    // edge: tiled kinds repeat column 0 there, so beside equals first, and the others are clear.
    const struct {
        TextureKind kind;
        unsigned channels;
        float first, second, beside;
    } cases[] = {
        {TextureKind::Tiled, 1, 1, 1, 1},     {TextureKind::Single, 7, 0, 1, 0},
        {TextureKind::TiledMask, 6, 1, 0, 1}, {TextureKind::SingleMask, 6, 1, 0, 0},
        {TextureKind::AsStored, 7, 1, 1, 0},
    };
    for (const auto& c : cases) {
        const auto texture = MakeTexture(image, c.kind);
        EXPECT_EQ(texture->channels(), c.channels) << int(c.kind);
        const auto alphaAt = [&](double x) {
            RgbPixel colour;
            // No coverage is negative, so a sample that left alpha unwritten would show.
            float alpha = -1;
            texture->sample(colour, alpha, x, 0.5, 0);
            return alpha;
        };
        EXPECT_EQ(alphaAt(0.5), c.first) << int(c.kind);
        EXPECT_EQ(alphaAt(3.5), c.second) << int(c.kind);
        EXPECT_EQ(alphaAt(4.5), c.beside) << int(c.kind);
    }
}

TEST(RasterTexture, OnlyAPaintedGroundIsClear) {
    constexpr int size = 32;
    constexpr RgbPixel white{255, 255, 255};
    Zuv::RandomGenerator random(1);
    // Only red varies, and the cast drops the fraction: the sky's row 5 gives 100 + 1.25, hence
    // 101.
    const auto level = [](double value) { return RgbPixel{std::uint8_t(value), 90, 60}; };
    const struct {
        const char* what;
        std::function<RgbPixel(int x, int y)> colourAt;
        bool hasGround;
    } cases[] = {
        // With gaps of one pixel, and a soft edge.
        {"a thing",
         [&](int x, int y) {
             return x < 12 || (x == 20 && y == 20) ? white : x == 12 ? RgbPixel{250, 250, 250} : level(x * 5);
         },
         true},
        {"a white plate",
         [&](int x, int y) {
             return x < 14 || (x == 20 && y == 20) ? white : x < 29 ? RgbPixel{250, 250, 249} : level(x * 5);
         },
         true},
        {"noise", [&](int, int) { return level(100 + 4 * random.unit()); }, false},
        {"a smooth sky", [&](int, int y) { return level(100 + y / 4.0); }, false},
        {"a frame",
         [&](int x, int y) { return x % (size - 1) == 0 || y % (size - 1) == 0 ? white : level(x * 5); },
         false},
        {"threads", [&](int x, int y) { return x % 2 == y % 2 ? white : level(0); }, false},
        {"one colour", [&](int, int) { return white; }, false},
    };
    for (const auto& c : cases) {
        RasterArray image;
        image.width = image.height = size;
        for (int i = 0; i < size * size; ++i) image.colour.push_back(c.colourAt(i % size, i / size));
        const auto texture = MakeTexture(image, TextureKind::Single);
        RgbPixel colour;
        // These are pixels (0, 0) and (20, 20). In the first two images the second is a lone white
        // pixel amid other colours, which must become clear along with the ground at the left. The
        // frame is white at the first only, the threads at both, and still neither may be clear.
        for (const double at : {0.5, 20.5}) {
            float alpha = -1;
            texture->sample(colour, alpha, at, at, 0);
            EXPECT_EQ(alpha, c.hasGround ? 0 : 1) << c.what << ' ' << at;
        }
    }
}

TEST(RasterTexture, MirrorTilesJoin) {
    RasterArray image;
    image.width = 3;
    image.height = 1;
    image.colour = {{10, 0, 0}, {20, 0, 0}, {30, 0, 0}};
    const auto texture = MakeTexture(image, TextureKind::Tiled);
    texture->setMirrorTiling(true);
    // Mirroring doubles the period both ways, even for a single row: 3 by 1 pixels count as 6 by
    // 2.
    EXPECT_EQ(texture->width(), 6);
    EXPECT_EQ(texture->height(), 2);
    std::vector<int> reds;
    for (int x = 0; x < 7; ++x) {
        RgbPixel colour;
        float alpha;
        texture->sample(colour, alpha, x + 0.5, 0.5, 1);
        reds.push_back(colour.red);
    }
    // The last pixel shows twice where the image turns back, and the seventh sample starts the
    // next period with the first pixel.
    EXPECT_EQ(reds, (std::vector<int>{10, 20, 30, 30, 20, 10, 10}));
    texture->setMirrorTiling(false);
    EXPECT_EQ(texture->width(), 3);
}

// The covered box runs from 1 to 5 both ways. Without wholeBox, Top goes to the middle of what the
// highest covered row holds, column 2 and so 2.5; with it, to the middle of the box at 3. ByHand
// must leave the hook at the 7, 7 it came with, a point outside the picture.
TEST(RasterTexture, HooksLieOnWhatIsCovered) {
    const auto texture = Drawn(6,
                               "......"
                               "..#..."
                               "..#..."
                               "..#..."
                               ".####.");
    const struct {
        HookType type;
        bool wholeBox;
        double x, y;
    } cases[] = {
        {HookType::TopLeft, false, 1, 1}, {HookType::BottomRight, false, 5, 5},
        {HookType::Centre, false, 3, 3},  {HookType::Top, false, 2.5, 1},
        {HookType::Top, true, 3, 1},      {HookType::Right, false, 5, 3},
        {HookType::ByHand, false, 7, 7},
    };
    for (const auto& c : cases) {
        Zuv::Point<3> hook{7, 7, 0};
        texture->hookPoint(c.type, hook, c.wholeBox);
        EXPECT_EQ(hook, (Zuv::Point<3>{c.x, c.y, 0})) << int(c.type);
    }
}
