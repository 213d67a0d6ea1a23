#pragma once

#include <string_view>
#include <unordered_map>

#include "zuvtarve/fbx/placement.h"
#include "zuvtarve/fbx/scene.h"

namespace Zuv::Fbx {

// How the scene stands at time 0 of the animation that is on show, or else as its nodes say, with z upwards
// and y away from who looks from the front.
class Evaluator {
public:
    explicit Evaluator(const Scene& scene);

    // Of a node, from its own coordinates to the scene's.
    const Placement& placement(const Object& node);
    // The additional placement of what hangs on a node, which its children don't share.
    static Placement geometricOffset(const Object& node);

    // A property's value at time 0, whether it is animated or not.
    double real(const Object& object, std::string_view property, double otherwise) const;

private:
    struct Global {
        Placement whole;
        Matrix<3> turn, scaling;  // whole.axes = scaling * turn
        Vector<3> ownScale;
    };

    const Global& global(const Object& node);
    Global place(const Object& node, const Global& parent) const;
    Vector<3> vector(const Object& object, std::string_view property, const Vector<3>& otherwise) const;
    const Object* curveNode(const Object& object, std::string_view property) const;

    const Object* stack_ = nullptr;  // the animation that is on show, or none
    Placement upright_;              // from the file's axes to ours
    std::unordered_map<const Object*, Global> globals_;
};

// An animation curve's value at time 0.
double ValueAtStart(const Element& curve);

}  // namespace Zuv::Fbx
