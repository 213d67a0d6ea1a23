/*
 * Builds one tree of shadow casters for each light that casts shadows, and asks these trees
 * whether a point is shaded. A point of the world is first brought into the light's view, where
 * the sections are kept as well. The trees are built anew only when they are stale or the lights
 * differ. Sections and the white look are set again after each such check, since they need no new
 * trees.
 */
#include "zuvtarve/drawing/shadows.h"

#include <algorithm>

#include "zuvtarve/drawing/sections.h"
#include "zuvtarve/smoothmodelimp.h"

namespace Zuv {

// Each light sees the whole model in a square of this side.
static constexpr int ViewSize = 100;

ModelShadows::ModelShadows(const Collection<Triangle>& triangles, const Bounds& bounds,
                           const Lighting& lighting, const std::function<void(double)>& progress) {
    const int count = bounds.radius > 0 ? lighting.shadowCount() : 0;
    // A length of the world grows by ViewSize / size in the light's view. With radius 50 and
    // precision 0.01 the tolerance is 1.5 * 0.01 * 100 / 100 = 0.015, well above the least,
    // 0.00001.
    const double size = 2 * bounds.radius;
    // Nearer than this to a triangle a point may as well lie on it. The least is what rounding may do.
    const double tolerance = std::max(1.5 * bounds.precision * ViewSize / size, 1e-7 * ViewSize);
    for (int i = 0; i < count; ++i) {
        const Ray ray = lighting.shadowRay(i);
        const ParallelCamera camera(ViewSize, ViewSize, bounds.centre, ray, size, size, bounds.centre,
                                    bounds.radius);
        // The second of two trees, when half done, reports (1 + 0.5) / 2 = 0.75.
        ShadowTree tree(triangles, camera, tolerance,
                        [&](double fraction) { progress((i + fraction) / count); });
        lights.push_back({ray, camera, std::move(tree), {}});
    }
}

bool ModelShadows::isFor(const Lighting& lighting) const {
    if (lighting.shadowCount() != static_cast<int>(lights.size())) return false;
    // The order counts too, because callers name a light by its place in this list.
    for (std::size_t i = 0; i < lights.size(); ++i)
        if (lights[i].ray != lighting.shadowRay(static_cast<int>(i))) return false;
    return true;
}

void ModelShadows::setSections(const std::vector<Plane>& sections) {
    for (OneLight& light : lights) {
        light.sections.clear();
        for (const Plane& section : sections) light.sections.push_back(light.camera.planeToView(section));
    }
}

bool ModelShadows::covers(const Point<3>& point, int light, ShadowTree::Hint& hint) const {
    if (light < 0 || light >= static_cast<int>(lights.size())) return false;
    const OneLight& one = lights[light];
    const Point<3> p = one.camera.toView(point);
    constexpr double first = -0.5, last = ViewSize - 0.5;  // whole numbers are the pixels' middles
    // Outside the square a point is beside the model's bounding sphere, so nothing can shade it.
    // The negated form also turns away NaN.
    if (!(p.x >= first && p.x <= last && p.y >= first && p.y <= last)) return false;
    return one.tree.covers(p, {one.camera, one.sections, hasTextures}, hint);
}

void SmoothModelImp::buildShadows(const Lighting& lighting, Reporter& reporter, const Extent<3>& section,
                                  bool white) {
    prepareShadows(lighting, SectionPlanes(extent_, section), white,
                   [&](double fraction) { reporter.report(2, 0, 0.75 + fraction / 4); });
}

// Triangles that have changed their material, or whose material now hides them, need no new shadows.
void SmoothModelImp::prepareShadows(const Lighting& lighting, const std::vector<Plane>& sections, bool white,
                                    const std::function<void(double)>& progress) {
    if (shadowsStale || !shadows || !shadows->isFor(lighting)) {
        // The old trees go before the new ones take memory. The flag stays set during the
        // building, so that after an exception the next call starts over.
        shadows.reset();
        shadowsStale = true;
        shadows = std::make_shared<ModelShadows>(
            triangles_, ModelShadows::Bounds{centre, radius_, smallestScale}, lighting, progress);
        shadowsStale = false;
    }
    shadows->setSections(sections);
    shadows->setWhite(white);
}

bool SmoothModelImp::shadowed(const Point<3>& point, int light) const {
    ShadowTree::Hint hint = 0;
    return shadows && shadows->covers(point, light, hint);
}

}  // namespace Zuv
