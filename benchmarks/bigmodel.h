/*
 * Builds a bumpy ball from a formula, once as index lists and once as a model made from the same
 * lists, so that different ways of drawing can work on equal geometry. The constructor fills
 * points and normals first, then the triangles that refer to them, then the model and the lights.
 * After that, turnSun and draw can be called repeatedly; colour gives other drawing code a simple
 * shading for one pixel.
 */
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

#include "zuvtarve/lights.h"
#include "zuvtarve/smoothmodel.h"
#include "zuvtarve/testing/picture.h"

// A dented ball of a million triangles that fills the picture, as a model and as plain lists, with a camera,
// a sky and a sun.
struct BigModel {
    static constexpr int Width = 1920, Height = 1080, Rings = 708;
    // The surface reaches at most 1 + 0.05 + 0.004 = 1.054 from the middle, so the eye is outside.
    static constexpr double Eye = 1.7;  // along y, from the ball's middle

    std::vector<Zuv::Point<3>> points;
    std::vector<Zuv::Vector<3>> normals;  // one for each point
    std::vector<std::array<std::uint32_t, 3>> triangles;
    Zuv::Handle<Zuv::SmoothModel> model = Zuv::NewSmoothModel();

    Zuv::Handle<Zuv::PerspectiveCamera> camera = new Zuv::PerspectiveCamera(
        {Width, Height, 16.0 / 9, 1, Width / 2.0, Height / 2.0}, {0, Eye, 0}, 0, 0, 0, 4);
    Zuv::Handle<Zuv::LightSet> lights = new Zuv::LightSet;
    Zuv::Handle<Zuv::Picture> picture = new Zuv::Picture(Width, Height);
    Zuv::SilentReporter silent;

    BigModel() {
        using namespace Zuv;
        // A point at azimuth a and elevation e. The factors of a are whole numbers, so the surface
        // closes after a full turn.
        const auto place = [](double a, double e) -> Point<3> {
            const double r =
                1 + 0.05 * std::sin(9 * a) * std::sin(11 * e) + 0.004 * std::sin(90 * a) * std::cos(70 * e);
            return {r * std::cos(a) * std::cos(e), r * std::sin(a) * std::cos(e), r * std::sin(e)};
        };
        constexpr double Step = M_PI / Rings;
        // Both poles have a ring of their own, hence one ring more than Rings. Around, the point
        // at the full turn is not repeated.
        for (int j = 0; j <= Rings; ++j)
            for (int i = 0; i < Rings; ++i) {
                const double a = 2 * i * Step, e = j * Step - M_PI / 2;
                points.push_back(place(a, e));
                // Tangents from differences of the formula itself, not of the mesh. Along cross up
                // points outwards.
                const Vector<3> along = place(a + 1e-5, e) - place(a - 1e-5, e),
                                up = place(a, e + 1e-5) - place(a, e - 1e-5);
                Vector<3> normal = along.cross(up);
                // At the equator the product is about 4e-10 long. Where it nearly vanishes its
                // direction means nothing, and the one from the middle serves instead.
                normals.push_back(normal.length() > 1e-14 ? normal.unit() : ToVector(points.back()).unit());
            }
        for (std::uint32_t j = 0; j < Rings; ++j)
            for (std::uint32_t i = 0; i < Rings; ++i) {
                // The last column joins the first: for i = 707 in the lowest ring the triangles
                // are 707, 0, 708 and 707, 708, 1415. Both wind counterclockwise seen from
                // outside, in line with the normals.
                const std::uint32_t next = (i + 1) % Rings, low = j * Rings, high = low + Rings;
                triangles.push_back({low + i, low + next, high + next});
                triangles.push_back({low + i, high + next, high + i});
            }
        // The normals are complete by now; adding more could move them and leave the addresses
        // dangling.
        for (const auto& [a, b, c] : triangles)
            model->addTriangle({points[a], points[b], points[c]}, {&normals[a], &normals[b], &normals[c]},
                               L"clay");
        model->finishModel();
        lights->light(0) = new AmbientLight({0.4, 0.4, 0.4}, {0.1, 0.1, 0.1});
        turnSun(-40);
    }

    // Replaces the light in slot 1, so there is one sun however often this is called. The ambient
    // light in slot 0 stays.
    void turnSun(double azimuth) {
        lights->light(1) = new Zuv::ParallelLight(azimuth, -35, {0.6, 0.6, 0.6}, true);
    }

    void draw(bool shadows) {
        Zuv::RenderOptions options;
        options.shadows = shadows;
        picture->rows = 0;
        model->render(*camera, *lights, *picture, silent, options);
    }

    // What every way of drawing does for a pixel in the end.
    void colour(std::uint8_t* pixel, const Zuv::Vector<3>& normal, const Zuv::Vector<3>& sun,
                bool sunlit) const {
        // The sky gives 0.1 to a normal that points down and 0.4 to one that points up. The sun's
        // vector is the way its light travels, hence the minus. A level normal in shadow gets
        // 0.25, which is grey 64; full light would be 256 and is held at 255.
        const double sky = 0.1 + 0.15 * (1 + normal.z), facing = sunlit ? -dot(normal, sun) : 0;
        const double light = sky + (facing > 0 ? 0.6 * facing : 0);
        for (int k = 0; k < 3; ++k) pixel[k] = static_cast<std::uint8_t>(std::min(light * 256, 255.0));
    }
};
