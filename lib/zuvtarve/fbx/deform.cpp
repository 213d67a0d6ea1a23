/*
 * Moves a mesh's points in place to where they stand at time 0. Deform tries the point cache
 * first; where that gives nothing, it adds the shapes and then bends the result by the bones.
 * Shapes hang on the mesh through deformers and their channels, or lie in the mesh's own element;
 * bones come in through the clusters of a skin. BendSkin gathers one placement per point from all
 * clusters before it moves the points in a last pass. In a product of placements the left one acts
 * first.
 */
#include "zuvtarve/fbx/deform.h"

#include <algorithm>
#include <cmath>

#include "zuvtarve/fbx/mesh.h"
#include "zuvtarve/fbx/pointcache.h"

namespace Zuv::Fbx {

namespace {

// Passes over parts without an element, so what it visits may use element without asking.
template <class Visit>
void EachDeformer(const Object& owner, std::string_view variant, Visit visit) {
    for (const Link& part : owner.parts)
        if (part.object->variant == variant && part.object->element) visit(*part.object);
}

// ---- Shapes: each says by how much some of the points move at full weight.

void AddShape(std::vector<Point<3>>& points, const Element& shape, double weight,
              const Checkpoint& checkpoint) {
    // A weight that isn't finite would spoil each point it touches.
    if (weight == 0 || !std::isfinite(weight)) return;
    const std::vector<std::int32_t> indices = IntegersOf(shape, "Indexes", checkpoint);
    const std::vector<Point<3>> moves = ToPoints(RealsOf(shape, "Vertices", checkpoint), checkpoint);
    // The lists may differ in length, so the shorter one decides. A point listed twice moves
    // twice.
    for (std::size_t i = 0; i < std::min(indices.size(), moves.size()); ++i)
        if (indices[i] >= 0 && indices[i] < std::ssize(points))
            points[indices[i]] += ToVector(moves[i]) * weight;
}

// A channel leads through one shape or several, each of which is reached at a percentage of its own.
void AddChannel(std::vector<Point<3>>& points, const Object& channel, double percent,
                const Checkpoint& checkpoint) {
    std::vector<const Element*> shapes;
    for (const Link& part : channel.parts)
        if (part.object->kind == "Geometry" && part.object->element) shapes.push_back(part.object->element);
    const std::vector<double> full = RealsOf(*channel.element, "FullWeights", checkpoint);
    // Without a percentage for each shape there is nothing to blend between: the first shape alone
    // follows the channel, full at 100.
    if (shapes.size() < 2 || full.size() < shapes.size()) {
        if (!shapes.empty()) AddShape(points, *shapes[0], percent / 100, checkpoint);
        return;
    }
    // Finds the first shape whose full weight isn't passed yet, or else the last. With full
    // weights 50 and 100, 75 percent lies halfway between them and gives each shape 0.5; 25
    // percent gives the first one 0.5. Beyond the last the line goes on: 120 gives -0.4 and 1.4.
    std::size_t next = 0;
    while (next + 1 < shapes.size() && percent > full[next]) ++next;
    const double from = next > 0 ? full[next - 1] : 0;
    // Two equal full weights would divide by zero, so the later shape then counts in full.
    const double way = full[next] != from ? (percent - from) / (full[next] - from) : 1;
    if (next > 0) AddShape(points, *shapes[next - 1], 1 - way, checkpoint);
    AddShape(points, *shapes[next], way, checkpoint);
}

void AddShapes(std::vector<Point<3>>& points, const Object& mesh, const Evaluator& evaluator,
               const Checkpoint& checkpoint) {
    EachDeformer(mesh, "BlendShape", [&](const Object& deformer) {
        EachDeformer(deformer, "BlendShapeChannel", [&](const Object& channel) {
            // The number in the channel's element stands in where neither a property nor an
            // animation has one.
            const Element* const still = channel.element->find("DeformPercent");
            const double percent = still ? still->value(0).real() : 0;
            AddChannel(points, channel, evaluator.real(channel, "DeformPercent", percent), checkpoint);
        });
    });
    // Files of version 6 have them in the mesh, and their weights among the properties of the node.
    for (const Element& child : mesh.element->children)
        if (child.name == "Shape")
            AddShape(points, child, evaluator.real(mesh, child.value(0).text(), 0) / 100, checkpoint);
}

// ---- Skin: each bone carries the points along that hang on it.

enum class Share { Normalise, Additive, Total };

// A cluster without a mode, or with an unknown one, normalises. Any text that begins with "Total"
// counts as that mode.
Share ShareOf(const Element& cluster) {
    const Element* const mode = cluster.find("Mode");
    const std::string_view text = mode ? mode->value(0).text() : std::string_view();
    return text == "Additive" ? Share::Additive : text.starts_with("Total") ? Share::Total : Share::Normalise;
}

// Placements are added up, so one with nothing in it isn't the identity.
constexpr double Nothing[3][3] = {};

// Adds number by number, which blends: a point moved by the sum of weighted placements lands on
// the weighted sum of where each would take it.
Placement operator+(Placement a, const Placement& b) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) a.axes[i][j] += b.axes[i][j];
    a.offset += b.offset;
    return a;
}

// Scales the numbers themselves, the offset too. This isn't the product of two placements, and
// makes sense only as a term of a sum.
Placement operator*(Placement a, double s) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) a.axes[i][j] *= s;
    a.offset *= s;
    return a;
}

// False where the file has none.
bool ReadPlacement(const Element& cluster, std::string_view name, Placement& placement) {
    const std::vector<double> m = RealsOf(cluster, name);
    if (m.size() < 16 || !std::all_of(m.begin(), m.end(), [](double v) { return std::isfinite(v); }))
        return false;
    // Four rows of four numbers, with the offset in the last row. The fourth column isn't used.
    placement = {Matrix<3>({{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}}),
                 {m[12], m[13], m[14]}};
    return true;
}

std::vector<Matrix<3>> BendSkin(std::vector<Point<3>>& points, const Seat& seat, Evaluator& evaluator,
                                const Checkpoint& checkpoint) {
    std::vector<const Object*> clusters;
    EachDeformer(seat.shape, "Skin", [&](const Object& skin) {
        EachDeformer(skin, "Cluster", [&](const Object& cluster) { clusters.push_back(&cluster); });
    });
    if (clusters.empty()) return {};

    // The first cluster decides for all of them, as a point's sum can't mix the ways.
    const Share share = ShareOf(*clusters[0]->element);
    // Additive moves are multiplied together and must start from the identity; the others are
    // summed and must start from zero.
    const Placement start = share == Share::Additive ? Placement() : Placement{Matrix<3>(Nothing), {}};
    std::vector<Placement> moves(points.size(), start);
    std::vector<double> weights(points.size(), 0);
    for (const Object* cluster : clusters) {
        const Object* const bone = cluster->firstPart("Model");
        Placement toBone;  // the mesh as seen from the bone when it was tied to it
        if (!bone || !ReadPlacement(*cluster->element, "Transform", toBone)) continue;
        // From the shape to the node, to the bone as it was when tied, out to the scene with the
        // bone as it stands now, and back into the shape's coordinates. While mesh and bone stand
        // to each other as they did when tied, these cancel out.
        const Placement move = seat.offset * toBone * evaluator.placement(*bone) * seat.placement.inverse();
        const std::vector<std::int32_t> indices = IntegersOf(*cluster->element, "Indexes", checkpoint);
        const std::vector<double> shares = RealsOf(*cluster->element, "Weights", checkpoint);
        for (std::size_t i = 0; i < std::min(indices.size(), shares.size()); ++i) {
            const std::int32_t point = indices[i];
            const double weight = shares[i];
            if (point < 0 || point >= std::ssize(points) || weight == 0 || !std::isfinite(weight)) continue;
            if (share == Share::Additive) {
                // Goes the given part of the way from the identity to the bone's move, on top of
                // the clusters before it, so their order counts. The weight merely marks the point
                // as touched.
                moves[point] = moves[point] * (move * weight + Placement() * (1 - weight));
                weights[point] = 1;
            } else {
                moves[point] = moves[point] + move * weight;
                weights[point] += weight;
            }
        }
    }
    std::vector<Matrix<3>> turns(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Points that no bone holds stay where they are, and nothing is divided by zero below.
        if (weights[i] == 0) continue;
        // Weights of 0.5 and 0.3 add up to 0.8; divided by that, they count as 0.625 and 0.375.
        if (share == Share::Normalise) moves[i] = moves[i] * (1 / weights[i]);
        // What the weights leave open holds the point in place: with a sum of 0.8, the identity
        // gets 0.2.
        if (share == Share::Total) moves[i] = moves[i] + Placement() * (1 - weights[i]);
        points[i] = moves[i](points[i]);
        turns[i] = moves[i].axes;
    }
    return turns;
}

}  // namespace

std::vector<Matrix<3>> Deform(std::vector<Point<3>>& points, const Seat& seat, Evaluator& evaluator,
                              const std::filesystem::path& folder, const Checkpoint& checkpoint) {
    if (ReadCachedPoints(points, seat.shape, folder, checkpoint)) return {};
    // Shapes give their moves in the unbent mesh, so they must come before the bones, which then
    // turn them along.
    AddShapes(points, seat.shape, evaluator, checkpoint);
    return BendSkin(points, seat, evaluator, checkpoint);
}

}  // namespace Zuv::Fbx
