#pragma once

#include <vector>

#include "zuvcore/reporter.h"
#include "zuvtarve/drawing/shadowtree.h"
#include "zuvtarve/lights.h"

namespace Zuv {

// The shadows of a model in parallel light, one after the other for each light that casts them.
class ModelShadows {
public:
    // The model's bounding sphere, and how exact its points are.
    struct Bounds {
        Point<3> centre;
        double radius;
        double precision;
    };

    // progress hears the fraction done.
    ModelShadows(const Collection<Triangle>& triangles, const Bounds& bounds, const Lighting& lighting,
                 const std::function<void(double)>& progress);

    bool isFor(const Lighting& lighting) const;  // has the shadows of just these lights
    // Of the world; what they cut away throws no shadow.
    void setSections(const std::vector<Plane>& sections);
    void setWhite(bool white) { hasTextures = !white; }  // without textures all triangles are opaque

    // The hint is one that this thread alone uses, for this light alone.
    bool covers(const Point<3>& point, int light, ShadowTree::Hint& hint) const;

private:
    struct OneLight {
        Ray ray;
        ParallelCamera camera;
        ShadowTree tree;
        std::vector<Plane> sections;
    };

    std::vector<OneLight> lights;
    bool hasTextures = true;
};

}  // namespace Zuv
