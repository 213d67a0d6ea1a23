/*
 * Tests that noise computed by rows equals noise computed point by point, that it keeps its detail
 * far from the origin, and that bands without noise have the expected profile. The comparisons of
 * noise are exact, so both ways have to round alike.
 */
#include <gtest/gtest.h>

#include <array>

#include "tvlmain/texture/noisetexture.h"

TEST(Noise, RowsAreWhatSinglePointsAre) {
    const auto noise = Zuv::MakeHandle<SimpleNoise>(0.5f, 0.37f, 0.5f, false);
    std::array<float, 40> row;
    for (const double size : {0.0, 0.7, 2.0, 100.0}) {
        noise->values(-17, 5.5, 0.25, size, row);
        for (int i = 0; i < 40; ++i) EXPECT_EQ(row[i], noise->value(-17 + i, 5.5, 0.25, size));
    }
}

TEST(Noise, IsAsFineFarFromTheOrigin) {
    const auto noise = Zuv::MakeHandle<SimpleNoise>(0.5f, 1.0f, 0.5f, false);
    // A multiple of 256, so the same noise is due there. A float has steps of 256 at this size and
    // would lose the fraction; the parts are sums of powers of two, which a double keeps exactly.
    constexpr double far = 256 * 1e7;  // the lattice repeats after 256
    std::array<float, 64> here, there;
    for (const double part : {0.125, 0.625}) {
        noise->values(part, 5.5, 0.25, 0.01, here);
        noise->values(far + part, far + 5.5, 0.25 - far, 0.01, there);
        EXPECT_EQ(here, there);
    }
    const auto dense = Zuv::MakeHandle<SimpleNoise>(0.5f, 1e4f, 0.5f, false);  // the row's ends are far
    dense->values(-32, 0, 0, 0, there);
    for (int i = 0; i < 64; ++i) EXPECT_EQ(there[i], dense->value(i - 32, 0, 0, 0));
}

TEST(Noise, BandsWithoutNoise) {
    const Zuv::Plane plane({0, 1, 0}, {0, 0, 0});
    const auto bands = [&](bool triangle, float bias, double y, double size) {
        return Zuv::MakeHandle<PlaneNoise>(1.0f, 0.0f, bias, 1.0f, plane, triangle, false)
            ->alpha(3, y, 8, size);
    };
    // Rising bands give the fraction of y, counted upwards also below 0: -0.25 gives 0.75.
    // Triangles peak at one half: 0.125 gives 0.25.
    const struct {
        double y;
        float rising, triangle;
    } cases[] = {{0.25, 0.25f, 0.5f},
                 {0.75, 0.75f, 0.5f},
                 {0.5, 0.5f, 1},
                 {-0.25, 0.75f, 0.5f},
                 {7.125, 0.125f, 0.25f}};
    for (const auto& c : cases) {
        EXPECT_NEAR(bands(false, 0.5f, c.y, 1e-6), c.rising, 1e-4) << c.y;
        EXPECT_NEAR(bands(true, 0.5f, c.y, 1e-6), c.triangle, 1e-4) << c.y;
        // A sample that covers many bands sees their mean.
        EXPECT_NEAR(bands(false, 0.3f, c.y, 1000), 0.3f, 0.01) << c.y;
        EXPECT_NEAR(bands(true, 0.3f, c.y, 1000), 0.3f, 0.01) << c.y;
    }
}
