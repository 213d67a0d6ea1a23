#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <vector>

#include "zuvcore/collection.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/triangle.h"

namespace Zuv {

// The triangles of a model as a parallel light sees them, in a tree of boxes: what lies between a point and
// the light is found by looking only into boxes that hold the point's column and begin before it. Points and
// planes here are in the light's view.
class ShadowTree {
public:
    // A triangle's shadow begins `tolerance` behind its plane, so that none falls on the triangle itself.
    // progress hears the fraction done, from this thread; what it throws ends the building.
    ShadowTree(const Collection<Triangle>& triangles, const Camera& light, double tolerance,
               const std::function<void(double)>& progress);

    // Where the last search ended: the next point is often in the shadow of the same triangle. Starts at 0.
    using Hint = std::uint32_t;

    struct View {
        const Camera& light;
        std::span<const Plane> sections;  // what is behind one of them throws no shadow
        bool hasTextures;                 // light falls through their clear parts
    };
    // Whether the point lies in shadow.
    bool covers(const Point<3>& point, const View& view, Hint& hint) const;

private:
    static constexpr float Largest = std::numeric_limits<float>::max();

    // Seen from the light, and endless away from it, as shadows are. Single precision will do: rounding keeps
    // the order of numbers.
    struct Box {
        float minX, minY, maxX, maxY, minZ;

        void add(const Box& other);
        std::array<float, 3> place() const { return {minX + maxX, minY + maxY, 2 * minZ}; }  // for sorting
        bool holds(float x, float y, float z) const {
            return minX <= x && x <= maxX && minY <= y && y <= maxY && minZ <= z;
        }
    };
    struct Node {
        Box box;
        std::uint32_t first;  // of its triangles, or of its two children, which are neighbours
        std::uint32_t count;  // of its triangles; 0 when it has children
    };
    struct Entry {  // a triangle on its way into the tree
        Box box;
        std::uint32_t triangle;
    };
    struct Places {  // of several entries, on each axis
        std::array<float, 3> low{Largest, Largest, Largest}, high{-Largest, -Largest, -Largest};
    };
    struct Caster {
        double x[3], y[3];
        double normal[3];  // away from the light
        double offset;     // along the normal, to where the shadow begins
        const TriFace* face;
        const TextureReference* texture;  // only one that has clear parts
    };

    void build(std::span<Entry> entries, const std::function<void(double)>& progress);
    static void buildBelow(std::vector<Node>& nodes, std::size_t node, std::span<Entry> entries,
                           std::uint32_t first, int depth);
    static std::size_t divide(std::span<Entry> entries, int depth);
    static std::size_t divideByCost(std::span<Entry> entries, const Places& places);
    static std::size_t halve(std::span<Entry> entries, const Places& places);
    bool covers(const Caster& caster, const Point<3>& point, const View& view) const;

    std::vector<Node> nodes;
    std::unique_ptr<Caster[]> casters;  // filled by several threads at once
    double tolerance;
};

}  // namespace Zuv
