#pragma once

#include <limits>
#include <vector>

#include "zuvtarve/cameras.h"
#include "zuvtarve/drawing/shadows.h"
#include "zuvtarve/lights.h"
#include "zuvtarve/model.h"

namespace Zuv {

// The greatest component of light that any surface of the model can get, on either side.
double GreatestBrightness(const Collection<Vector<3>>& normals, const Collection<Triangle>& triangles,
                          const Lighting& lighting, const std::function<void(double)>& progress);

// Gives hit pixels their colours. Each thread has its own.
class Shading {
public:
    struct Scene {
        const Camera& camera;
        const Lighting& lighting;
        const ModelShadows* shadows;  // or null
        double brightness;            // that comes out as full
        bool smooth, white;
    };

    explicit Shading(const Scene& scene);

    // For `count` pixels of a row from column x on, all of which show one triangle. Colours are red, green,
    // blue and alpha.
    void colourRun(const Triangle& triangle, int x, int row, int count, const double* depths,
                   std::uint8_t* colours);

private:
    struct ShadowLight {
        Rgb colour;
        bool isDark = true;
        ShadowTree::Hint hint = 0;
    };

    void turnTo(const Vector<3>& normal);  // what follows has this normal
    Rgb lightAt(const Point<3>& point);

    const Scene scene;
    const double exposure;
    Vector<3> lastNormal{std::numeric_limits<double>::quiet_NaN()};  // none yet
    Rgb steadyLight;                                                 // that no shadow takes away
    std::vector<ShadowLight> shadowLights;
};

}  // namespace Zuv
