/*
 * Finds the transform that takes a mesh's vertices from the file into the model. If any node has a
 * key, vertices go back into the mesh's own axes, the node's pivot moves to the origin, and then
 * the node's own motion applies, followed by those of its parents. Without any keys the frame
 * alone places the mesh. Motions are kept once worked out, so the nodes must stay unchanged
 * meanwhile.
 */
#include "zuvtarve/3ds/placement.h"

#include <algorithm>
#include <cmath>

namespace Zuv::Studio {

namespace {

Vector<3> ToVector(const Triple& t) { return {t.x, t.y, t.z}; }

// Scales, then turns, then moves. A missing key leaves its step out, and so does an axis that has
// no finite unit vector.
NonUniformTransform<3> OwnMotion(const Node& node) {
    NonUniformTransform<3> result;
    if (const auto& scale = node.scale.first)
        result = NonUniformTransform<3>::makeScaling(scale->x, scale->y, scale->z);
    if (const auto& turn = node.rotation.first; turn && turn->angle != 0)
        if (const Vector<3> axis = ToVector(turn->axis).unit(); std::isfinite(axis.length()))
            result.postMultiply(
                UniformTransform<3>::makeRotation(Angle::fromRadians(-double(turn->angle)), axis));
    if (const auto& position = node.position.first)
        result.postMultiply(UniformTransform<3>::makeTranslation(ToVector(*position)));
    return result;
}

bool HasKeys(const Node& node) { return node.position.first || node.rotation.first || node.scale.first; }

NonUniformTransform<3> FromOwnAxes(const Vector<3>& x, const Vector<3>& y, const Vector<3>& z,
                                   const Triple& origin) {
    NonUniformTransform<3> result = NonUniformTransform<3>::makeFromRows(x, y, z);
    result.postMultiply(UniformTransform<3>::makeTranslation(ToVector(origin)));
    return result;
}

NonUniformTransform<3> ToOwnAxes(const Frame& frame) {
    const Vector<3> x = ToVector(frame.x), y = ToVector(frame.y), z = ToVector(frame.z);
    // Negative when the frame is mirrored. With x = (-1, 0, 0) and y and z as usual it is -1; x is
    // then turned round, so the way back mirrors nothing.
    const double volume = dot(x.cross(y), z);
    if (volume == 0 || !std::isfinite(volume)) return {};  // flat: nothing leads back from there
    return FromOwnAxes(volume < 0 ? -x : x, y, z, frame.origin).inverse();
}

}  // namespace

Placement::Placement(const std::vector<Node>& nodes)
    : nodes_(nodes),
      framesPlace(std::ranges::none_of(nodes, HasKeys)),
      visited(nodes.size()),
      motions(nodes.size()) {
    // The first of several nodes with one number keeps it.
    for (std::size_t i = 0; i < nodes.size(); ++i)
        byNumber.try_emplace(nodes[i].number.value_or(static_cast<std::uint16_t>(i)), i);
}

NonUniformTransform<3> Placement::of(const Node& node, const Mesh& mesh) {
    const Frame frame = mesh.frame.value_or(Frame());
    if (framesPlace) {
        const auto& [x, y, z, origin] = frame;
        return FromOwnAxes({x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}, origin);
    }
    NonUniformTransform<3> result = ToOwnAxes(frame);
    result.postMultiply(UniformTransform<3>::makeTranslation(-ToVector(node.pivot)));
    // The index comes from the address, so node must be an element of the vector given to the
    // constructor.
    result.postMultiply(motion(static_cast<std::size_t>(&node - nodes_.data())));
    return result;
}

const NonUniformTransform<3>& Placement::motion(std::size_t node) {
    // Up to a node that is known or has no parent. A damaged file may lead round in a circle, which ends
    // where it began.
    std::vector<std::size_t> way;
    std::size_t at = node;
    while (!visited[at]) {
        visited[at] = true;
        way.push_back(at);
        const std::uint16_t parent = nodes_[at].header.parent;
        const auto found = parent == NodeHeader::NoParent ? byNumber.end() : byNumber.find(parent);
        if (found == byNumber.end()) break;
        at = found->second;
    }
    // Empty when the way ended at a node without a parent or ran into itself; then nothing lies
    // above. Asked for 0 in a circle of 0, 1 and 2, the way is unwound from 2 to 0, so 0 gets all
    // three motions and 2 just its own.
    NonUniformTransform<3> above = motions[at].value_or(NonUniformTransform<3>());
    while (!way.empty()) {
        NonUniformTransform<3> here = OwnMotion(nodes_[way.back()]);
        here.postMultiply(above);
        above = here;
        motions[way.back()] = here;
        way.pop_back();
    }
    return *motions[node];
}

}  // namespace Zuv::Studio
