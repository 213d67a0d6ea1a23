/*
 * Fills sets of lights by hand and checks which light gives the main direction and how the light
 * is shared out between shadowed and unshadowed parts. Sums are chosen so that each light's part
 * can be told from the total.
 */
#include "zuvtarve/lights.h"

#include <gtest/gtest.h>

using namespace Zuv;

namespace {

Handle<Light> Sun(double azimuth, double brightness, bool castsShadows) {
    return new ParallelLight(azimuth, 0, {brightness, brightness, brightness}, castsShadows);
}

}  // namespace

TEST(LightSet, PrefersTheBrightestLightThatCastsShadows) {
    const Vector<3> none, alongY = Ray(0, 0).zAxis, alongX = Ray(90, 0).zAxis;
    const struct {
        const char* name;
        std::vector<Handle<Light>> lights;
        Vector<3> direction;
    } cases[] = {
        {"no light", {}, none},
        {"only from all around", {new AmbientLight({1, 1, 1}, {1, 1, 1})}, none},
        {"dim with shadows after bright without", {Sun(0, 1, false), Sun(90, 0.1, true)}, alongX},
        {"bright without shadows after dim with", {Sun(90, 0.1, true), Sun(0, 1, false)}, alongX},
        {"two with shadows", {Sun(90, 0.1, true), Sun(0, 0.2, true)}, alongY},
        {"two without", {Sun(90, 0.3, false), Sun(0, 0.2, false)}, alongX},
    };
    for (const auto& c : cases) {
        LightSet set;
        // Places 1, 3 and so on, so empty ones must be passed over.
        for (std::size_t i = 0; i < c.lights.size(); ++i) set.light(2 * i + 1) = c.lights[i];  // with gaps
        EXPECT_EQ(set.mainDirection(), c.direction) << c.name;
    }
}

TEST(LightSet, CountsTheLightsWithShadowsAlone) {
    LightSet set;
    // Sideways the two colours are mixed evenly: (0.4 + 0.1) / 2 = 0.25. With the 0.25 of the
    // light without shadows that makes 0.5, and 0.5 + 1 from the others brings it to 2.
    set.light(1) = new AmbientLight({0.4, 0.4, 0.4}, {0.1, 0.1, 0.1});
    set.light(2) = Sun(0, 0.5, true);
    set.light(4) = Sun(0, 0.25, false);
    set.light(5) = Sun(0, 1, true);
    const Vector<3> lit{0, 1, 0}, away{0, -1, 0};
    EXPECT_EQ(set.shadowCount(), 2);
    EXPECT_EQ(set.shadowColour(lit, 1).red, 1);
    EXPECT_EQ(set.shadowColour(lit, 2), (Rgb{0, 0, 0}));
    EXPECT_DOUBLE_EQ(set.unshadowedColour(lit).green, 0.5);
    EXPECT_DOUBLE_EQ(set.colour(lit).blue, 2);
    EXPECT_DOUBLE_EQ(set.colour(away).blue, 0.25);
    EXPECT_DOUBLE_EQ(set.colour({0, 0, 1}).red, 0.4);
    // A number beyond the two shadows gives a plain default ray.
    EXPECT_EQ(set.shadowRay(7), Ray(0, 0));
}
