/*
 * Checks row blending and SetMeanBrightness against worked results, and the different ways of
 * blending against each other. Several tests use blended, which sends a single pixel through
 * BlendRgbaRow at document pixel (0, 0); whole rows and other places come in where the length of a
 * row or the pattern of Dissolve matters. The tests of BlendPaintRow keep two pixels apart: the
 * one that is written, and the one under it as it was when the run began, which must stay
 * unchanged from call to call.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stages/meanbrightness.h"
#include "zuvvumo/cubemap.h"

// GoogleTest finds this through the type of its argument, which is why it stands outside the
// unnamed namespace. The unary plus turns the bytes into ints; without it they would be printed as
// characters.
static void PrintTo(const RgbaPixel& p, std::ostream* out) {
    *out << "(" << +p.red << ", " << +p.green << ", " << +p.blue << ", " << +p.alpha << ")";
}

namespace {

using enum BlendType;

// The pixel below comes by value, so the blend writes into a copy and the caller can use its own
// again.
RgbaPixel blended(RgbaPixel under, RgbaPixel source, BlendType type, float opacity = 1) {
    BlendRgbaRow(&under, &source, static_cast<int>(type), opacity, 0, 1, 0, 0);
    return under;
}

TEST(BlendRgbaRow, GivesTheColoursOfEachType) {
    // Two half-opaque reds show the weights: alpha is 0.502 + 0.502 * 0.498 = 0.752, or 192, and
    // red (200 * 0.502 + 100 * 0.25) / 0.752 = 167. Saturation takes the red's colourfulness away
    // but keeps its lightness, (255 + 0) / 2, hence 128. Type 18 equals BlendType::Count, the
    // first number that is no blend type, so the pixel must stay as it was.
    const struct {
        BlendType type;
        RgbaPixel under, source;
        float opacity;
        RgbaPixel expected;
    } cases[] = {
        {Normal, {10, 20, 30, 40}, {1, 2, 3, 255}, 1, {1, 2, 3, 255}},
        {Normal, {100, 100, 100, 255}, {200, 0, 101, 255}, 0.5f, {150, 50, 101, 255}},
        {Normal, {100, 100, 100, 200}, {1, 2, 3, 0}, 1, {100, 100, 100, 200}},
        {Normal, {0, 0, 0, 0}, {1, 2, 3, 0}, 1, {1, 2, 3, 0}},            // the colour comes, the alpha stays
        {Difference, {0, 0, 0, 0}, {9, 8, 7, 101}, 0.5f, {9, 8, 7, 50}},  // an exact half rounds down
        {Normal, {100, 0, 0, 128}, {200, 0, 0, 128}, 1, {167, 0, 0, 192}},
        {Multiply, {200, 100, 50, 255}, {255, 0, 51, 255}, 1, {200, 0, 10, 255}},
        {Screen, {200, 100, 50, 255}, {0, 255, 51, 255}, 1, {200, 255, 91, 255}},
        {Difference, {200, 100, 50, 255}, {50, 100, 200, 255}, 1, {150, 0, 150, 255}},
        {Exclusion, {255, 0, 100, 255}, {255, 255, 0, 255}, 1, {0, 255, 100, 255}},
        // The whole pixel's brightness decides, not that of its channels.
        {Lighten, {100, 100, 100, 255}, {255, 255, 0, 255}, 1, {255, 255, 0, 255}},
        {Lighten, {100, 100, 100, 255}, {255, 0, 0, 255}, 1, {100, 100, 100, 255}},
        {Darken, {100, 100, 100, 255}, {255, 0, 0, 255}, 1, {255, 0, 0, 255}},
        {HardLight, {100, 100, 100, 255}, {255, 0, 128, 255}, 1, {255, 0, 100, 255}},
        {Overlay, {255, 0, 128, 255}, {0, 200, 128, 255}, 1, {255, 0, 128, 255}},
        {ColourDodge, {1, 0, 100, 255}, {255, 255, 128, 255}, 1, {255, 0, 200, 255}},
        {ColourBurn, {254, 255, 200, 255}, {0, 0, 128, 255}, 1, {0, 255, 146, 255}},
        {SoftLight, {77, 133, 200, 255}, {127, 128, 127, 255}, 0.7f, {77, 133, 200, 255}},
        {Luminosity, {255, 0, 0, 255}, {255, 255, 255, 255}, 1, {255, 255, 255, 255}},
        {Saturation, {255, 0, 0, 255}, {90, 90, 90, 255}, 1, {128, 128, 128, 255}},
        {static_cast<BlendType>(18), {1, 2, 3, 4}, {5, 6, 7, 255}, 1, {1, 2, 3, 4}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(blended(c.under, c.source, c.type, c.opacity), c.expected)
            << "type " << static_cast<int>(c.type);
}

// Long rows take another way through the processor than single pixels.
TEST(BlendRgbaRow, MixesAllPixelsOfARowAlike) {
    // With i as the source's alpha, one row holds each alpha from 0 to 255 once. The steps of 15
    // for the alpha below meet both ends exactly, as 17 * 15 = 255.
    constexpr int size = 256;
    for (const float opacity : {1.0f, 0.37f, 0.0f})
        for (int underAlpha = 0; underAlpha < 256; underAlpha += 15) {
            std::vector<RgbaPixel> source, row;
            for (int i = 0; i < size; ++i) {
                // Keeps the low eight bits, so the channels wrap round and vary along the row: i =
                // 37 gives 259 for red, stored as 3.
                const auto byte = [&](int v) { return static_cast<std::uint8_t>(v); };
                source.push_back({byte(i * 7), byte(255 - i), byte(i * 3), byte(i)});
                row.push_back({byte(i * 5), byte(i), byte(200 - i), byte(underAlpha)});
            }
            // Worked out before the whole row is blended, because that call overwrites the pixels
            // that are needed here. Each single pixel is blended at (0, 0), which makes no
            // difference to Normal.
            std::vector<RgbaPixel> expected;
            for (int i = 0; i < size; ++i)
                expected.push_back(blended(row[i], source[i], BlendType::Normal, opacity));
            BlendRgbaRow(row.data(), source.data(), static_cast<int>(BlendType::Normal), opacity, 0, size, 0,
                         0);
            EXPECT_EQ(row, expected) << opacity << ", " << underAlpha;
        }
}

TEST(BlendRgbaRow, MixesHuesTheShorterWayRound) {
    // 350° and 10°: half way lies red, not cyan.
    const RgbaPixel mix = blended({255, 43, 0, 255}, {255, 0, 43, 255}, Hue, 0.5f);
    // A plain mean of the angles, (350 + 10) / 2 = 180, would give cyan: no red, but full green
    // and blue. The bounds leave a little room for rounding.
    EXPECT_GT(mix.red, 250);
    EXPECT_LT(std::max(mix.green, mix.blue), 4);
}

TEST(BlendRgbaRow, ShowsTheColourAsItIsOverNothing) {
    // Black has neither hue nor brightness, which makes it an edge case for the types that work
    // with these.
    const RgbaPixel red{200, 10, 30, 255}, black{0, 0, 0, 255};
    const RgbPixel paint{200, 10, 30};
    const float coverage = 1;
    // Dissolve can take part because an opaque source at full opacity is laid at every place of
    // its pattern.
    for (int type = 0; type < BlendTypeCount; ++type) {
        EXPECT_EQ(blended({}, red, BlendType(type)), red) << type;
        EXPECT_EQ(blended({}, black, BlendType(type)), black) << type;
        RgbaPixel pixel;
        const RgbaPixel under;
        BlendPaintRow(&pixel, &paint, &under, type, 1, &coverage, 0, 1, 0, 0);
        EXPECT_EQ(pixel, red) << type;
    }
}

// Half-transparent ink looks halfway between opaque ink and none, whatever lies on it.
TEST(BlendRgbaRow, ActsAsFarAsThereIsSomethingUnderTheSource) {
    // Colours of different alphas can't be compared channel by channel, so all three are first
    // laid over white. For an ink of alpha 128, values of 200 on opaque ink and 100 on none give
    // (200 * 128 + 100 * 127) / 255 = 150. The tolerance of 3 takes up the rounding of the
    // separate blends and of this division.
    const auto expectBetween = [](RgbaPixel mix, RgbaPixel onOpaque, RgbaPixel onClear, int alpha) {
        const RgbPixel seen = OverWhite(mix), opaque = OverWhite(onOpaque), clear = OverWhite(onClear);
        const auto between = [&](int a, int b) { return (a * alpha + b * (255 - alpha)) / 255; };
        EXPECT_NEAR(seen.red, between(opaque.red, clear.red), 3);
        EXPECT_NEAR(seen.green, between(opaque.green, clear.green), 3);
        EXPECT_NEAR(seen.blue, between(opaque.blue, clear.blue), 3);
    };
    const RgbPixel colours[] = {{200, 30, 20}, {20, 60, 190}, {130, 130, 130}, {250, 240, 90}, {0, 0, 0}};
    for (int type = 0; type < BlendTypeCount; ++type)
        for (const RgbPixel& ink : colours)
            for (const RgbPixel& paint : colours)
                for (const int alpha : {50, 128, 230})
                    for (const int strength : {60, 255}) {
                        // The checks sit in a lambda that all combinations share, so a failure
                        // there wouldn't tell by itself which type, alpha and strength it belongs
                        // to.
                        SCOPED_TRACE(testing::Message()
                                     << "type " << type << ", " << alpha << ", " << strength);
                        const auto inkOf = [&](int a) {
                            return RgbaPixel{ink.red, ink.green, ink.blue, std::uint8_t(a)};
                        };
                        // The three results that are compared all come from document pixel (0, 0),
                        // so Dissolve meets the same place of its pattern in each.
                        const auto layerOn = [&](RgbaPixel under) {
                            return blended(under,
                                           {paint.red, paint.green, paint.blue, std::uint8_t(strength)},
                                           BlendType(type));
                        };
                        // The strength comes as coverage here instead of as the source's alpha,
                        // and the same rule must hold. The written pixel starts as a copy of the
                        // one below, as at the beginning of a run.
                        const auto paintOn = [&](RgbaPixel under) {
                            const float coverage = float(strength) / 255;
                            RgbaPixel pixel = under;
                            BlendPaintRow(&pixel, &paint, &under, type, 1, &coverage, 0, 1, 0, 0);
                            return pixel;
                        };
                        expectBetween(layerOn(inkOf(alpha)), layerOn(inkOf(255)), layerOn({}), alpha);
                        expectBetween(paintOn(inkOf(alpha)), paintOn(inkOf(255)), paintOn({}), alpha);
                    }
}

TEST(BlendRgbaRow, DissolvesInAsManyPixelsAsTheSourceCovers) {
    const int size = 200;
    const auto covered = [&](std::uint8_t alpha) {
        int count = 0;
        const std::vector<RgbaPixel> source(size, {9, 9, 9, alpha});
        for (int y = 0; y < size; ++y) {
            std::vector<RgbaPixel> row(size);
            // Passing y on makes the count run over 200 * 200 different places of the pattern;
            // with a fixed y it would count one row 200 times.
            BlendRgbaRow(row.data(), source.data(), static_cast<int>(Dissolve), 1, 0, size, 0, y);
            for (const RgbaPixel& p : row) {
                // Dissolve decides for the whole pixel: it stays clear or becomes opaque, and
                // never takes the alpha of the source.
                EXPECT_TRUE(p == RgbaPixel() || p == (RgbaPixel{9, 9, 9, 255}));
                count += p.alpha == 255;
            }
        }
        return count;
    };
    // The two ends must be exact, without a stray pixel. Between them 0.01 allows for 400 of the
    // 40000 pixels: alpha 128 should cover about 20078.
    EXPECT_EQ(covered(0), 0);
    EXPECT_EQ(covered(255), size * size);
    for (const int alpha : {5, 13, 26, 128, 230})
        EXPECT_NEAR(double(covered(std::uint8_t(alpha))) / (size * size), alpha / 255.0, 0.01);
}

TEST(BlendRgbaRow, DissolvesAllCopiesOfAPanoramasPixelAlike) {
    const int face = 64;
    // At about half coverage a pixel is as likely to be laid as not, so copies that went by
    // different places of the pattern would soon disagree.
    const RgbaPixel half{9, 9, 9, 128};
    for (int x = 0; x < 6 * face; ++x)
        for (const int y : {0, 20, face - 1}) {
            const auto at = [&](PixelPoint place) {
                RgbaPixel pixel;
                BlendRgbaRow(&pixel, &half, int(Dissolve), 1, 0, 1, place.x, place.y, face);
                return pixel;
            };
            PixelPoint copy;
            for (int other = 0; other < 6; ++other) {
                // A pixel without a copy on that face is passed over; copy is read only after the
                // call has returned true.
                if (!CubePixelCopy(face, {x, y}, other, copy)) continue;
                EXPECT_EQ(at({x, y}), at(copy)) << x << " " << y;
            }
        }
}

TEST(BlendPaintRow, ReplacesWhatTheRunHasLaidBefore) {
    const RgbaPixel under{100, 100, 100, 255};
    const RgbPixel paint{200, 200, 200};
    RgbaPixel pixel = under;
    // The pixel carries the result of one call into the next, while the one under it stays at 100.
    // The second call must give 100 + 100 * 0.75 = 175; mixed into the 150 it would be 187.5.
    const auto lay = [&](float coverage) {
        BlendPaintRow(&pixel, &paint, &under, static_cast<int>(Normal), 1, &coverage, 0, 1, 0, 0);
        return pixel;
    };
    EXPECT_EQ(lay(0.5f), (RgbaPixel{150, 150, 150, 255}));
    EXPECT_EQ(lay(0.75f), (RgbaPixel{175, 175, 175, 255}));  // from the layer below the run, not from the 150
    EXPECT_EQ(lay(1.0f), (RgbaPixel{200, 200, 200, 255}));
}

TEST(BlendPaintRow, GivesTheSameInOneMarkAsInSeveral) {
    const RgbaPixel under{200, 0, 0, 128};
    const RgbPixel blue{0, 0, 255};
    // Each number is the whole coverage reached so far, not what one mark adds, so only the last
    // may count. As the pixel below is half transparent, marks that piled up would show in the
    // alpha as well as in the colour.
    const auto laid = [&](std::initializer_list<float> marks) {
        RgbaPixel pixel = under;
        for (const float coverage : marks)
            BlendPaintRow(&pixel, &blue, &under, int(Normal), 1, &coverage, 0, 1, 0, 0);
        return pixel;
    };
    EXPECT_EQ(laid({0.2f, 0.4f, 0.6f, 0.75f}), laid({0.75f}));
}

TEST(BlendPaintRow, FillsTransparentPixelsWithTheUnmixedColour) {
    const RgbaPixel under;
    const RgbPixel paint{200, 10, 30};
    const float coverage = 0.25f;
    RgbaPixel pixel = under;
    // Over a clear pixel the coverage goes into the alpha alone, 0.25 * 255 = 63.75, rounded to
    // 64. The colour must be neither multiplied nor thinned.
    BlendPaintRow(&pixel, &paint, &under, static_cast<int>(Multiply), 1, &coverage, 0, 1, 0, 0);
    EXPECT_EQ(pixel, (RgbaPixel{200, 10, 30, 64}));
}

TEST(SetMeanBrightness, ChangesAllChannelsEquallyAsFarAsTheyGo) {
    // Brightness is given as the sum of the channels, at most 3 * 255 = 765. In the third case 205
    // are missing: the first round adds 5 to each and fills red, the second shares the remaining
    // 190 between the other two, 95 each, which makes 200.
    const struct {
        RgbPixel from;
        int sum;
        RgbPixel to;
    } cases[] = {
        {{100, 110, 120}, 300, {90, 100, 110}},
        {{10, 100, 100}, 60, {0, 30, 30}},
        {{250, 100, 100}, 655, {255, 200, 200}},
        {{0, 0, 0}, 765, {255, 255, 255}},
    };
    for (const auto& c : cases) {
        RgbPixel colour = c.from;
        SetMeanBrightness(colour, static_cast<float>(c.sum) / 765);
        EXPECT_EQ(colour, c.to) << c.sum;
    }
}

}  // namespace
