#include "zuvtarve/fbx/evaluator.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace Zuv::Fbx {

namespace {

constexpr double TicksPerSecond = 46186158000.0;

// The file says which of its axes point right, to the front and up. Ours are x, -y and z.
Placement Upright(const Object& settings) {
    const struct {
        const char *axis, *sign;
        int usual;
    } named[3] = {
        {"CoordAxis", "CoordAxisSign", 0}, {"FrontAxis", "FrontAxisSign", 2}, {"UpAxis", "UpAxisSign", 1}};
    int axes[3];
    double signs[3];
    for (int i = 0; i < 3; ++i) {
        axes[i] = settings.integer(named[i].axis, named[i].usual);
        signs[i] = settings.integer(named[i].sign, 1) < 0 ? -1 : 1;
    }
    const bool sound = std::all_of(axes, axes + 3, [](int a) { return a >= 0 && a < 3; }) &&
                       axes[0] != axes[1] && axes[0] != axes[2] && axes[1] != axes[2];
    Matrix<3> m({{0, 0, 0}, {0, 0, 0}, {0, 0, 0}});
    for (int i = 0; i < 3; ++i) {
        const double sign = (sound ? signs[i] : 1) * (i == 1 ? -1 : 1);
        m[sound ? axes[i] : named[i].usual][i] = sign;
    }
    return {m, {}};
}

bool OwnedBy(const Object& object, const Object& owner) {
    return std::any_of(object.owners.begin(), object.owners.end(),
                       [&](const Link& link) { return link.object == &owner; });
}

const Element* Channel(const Element* parent, std::string_view name) {
    if (parent)
        for (const Element& child : parent->children)
            if (child.name == "Channel" && child.value(0).text() == name) return &child;
    return nullptr;
}

// Of a channel in a take of version 6, or the value otherwise. Its keys are lists of time, value and
// how to go on, which differ in length: only a first key from time 0 on is sure to tell the value there.
double ValueInTake(const Element* channels, std::string_view name, double otherwise) {
    const Element* const channel = Channel(channels, name);
    if (!channel) return otherwise;
    const Element* const keys = channel->find("Key");
    if (keys && keys->values.size() > 1)
        return keys->value(0).integer() >= 0 ? keys->value(1).real() : otherwise;
    const Element* const fixed = channel->find("Default");
    return fixed ? fixed->value(0).real() : otherwise;
}

// Text files have the slopes' bits, written as whole numbers, which are far too large for slopes.
double Slope(double stored) {
    constexpr double steepest = 1e7, largest = 4294967296.0;
    if (std::abs(stored) < steepest) return stored;
    if (!(std::abs(stored) < largest)) return 0;
    const double slope = std::bit_cast<float>(static_cast<std::uint32_t>(static_cast<std::int64_t>(stored)));
    return std::isfinite(slope) ? slope : 0;
}

}  // namespace

double ValueAtStart(const Element& curve) {
    const Element* const times = curve.find("KeyTime");
    const Element* const keyValues = curve.find("KeyValueFloat");
    const std::vector<std::int64_t> time = times ? times->longs() : std::vector<std::int64_t>();
    const std::vector<double> value = keyValues ? keyValues->reals() : std::vector<double>();
    const std::size_t count = std::min(time.size(), value.size());
    if (count == 0) {
        const Element* const fixed = curve.find("Default");
        return fixed ? fixed->value(0).real() : 0;
    }
    // The last key at or before time 0. Before the first key and after the last one the value stays.
    const auto later = std::upper_bound(time.begin(), time.begin() + count, 0);
    const std::size_t next = later - time.begin();
    if (next == 0) return value[0];
    const std::size_t key = next - 1;
    if (next == count || time[key] == 0) return value[key];

    // Keys share their attributes with those after them: each set says for how many it holds.
    const std::vector<std::int32_t> flags = IntegersOf(curve, "KeyAttrFlags");
    const std::vector<std::int32_t> uses = IntegersOf(curve, "KeyAttrRefCount");
    const std::vector<double> data = RealsOf(curve, "KeyAttrDataFloat");
    std::size_t set = 0;
    for (std::size_t passed = 0; set < uses.size(); ++set) {
        passed += static_cast<std::size_t>(std::max(uses[set], 0));
        if (passed > key) break;
    }
    constexpr int constant = 2, cubic = 8, takesNext = 0x100;
    const int flag = set < flags.size() ? flags[set] : 0;
    if (flag & constant) return value[flag & takesNext ? next : key];

    const double length = static_cast<double>(time[next]) - static_cast<double>(time[key]);
    const double s = -static_cast<double>(time[key]) / length;
    const double straight = value[key] + (value[next] - value[key]) * s;
    if (!(flag & cubic) || data.size() < set * 4 + 2) return straight;
    const double leaving = Slope(data[set * 4]), arriving = Slope(data[set * 4 + 1]);
    const double seconds = length / TicksPerSecond, r = 1 - s;
    return r * r * (1 + 2 * s) * value[key] + s * s * (3 - 2 * s) * value[next] +
           s * r * seconds * (r * leaving - s * arriving);
}

Evaluator::Evaluator(const Scene& scene) : upright_(Upright(scene.settings())) {
    // Files with an animation for each object name none: the nodes say themselves where they stand.
    if (!scene.animation().empty())
        for (const Object& object : scene.objects())
            if (object.kind == "AnimationStack" && (!stack_ || object.name() == scene.animation()))
                stack_ = &object;
    globals_[&scene.root()] = {upright_, upright_.axes, {}, {1, 1, 1}};
}

const Object* Evaluator::curveNode(const Object& object, std::string_view property) const {
    if (!stack_) return nullptr;
    for (const Link& part : object.parts) {
        if (part.property != property || part.object->kind != "AnimationCurveNode") continue;
        const bool shown =
            std::any_of(part.object->owners.begin(), part.object->owners.end(), [&](const Link& owner) {
                return owner.object->kind == "AnimationLayer" && OwnedBy(*owner.object, *stack_);
            });
        if (shown) return part.object;
    }
    return nullptr;
}

Vector<3> Evaluator::vector(const Object& object, std::string_view property,
                            const Vector<3>& otherwise) const {
    Vector<3> result = object.vector(property, otherwise);
    const Object* const animated = curveNode(object, property);
    if (!animated && !object.take) return result;
    // "Lcl Translation" is the channel "T".
    const Element* const channels =
        animated ? nullptr : Channel(Channel(object.take, "Transform"), property.substr(4, 1));
    static constexpr std::string_view names[] = {"d|X", "d|Y", "d|Z"};
    for (int i = 0; i < 3; ++i) {
        const Object* const curve = animated ? animated->partAt(names[i]) : nullptr;
        const double value = curve      ? ValueAtStart(*curve->element)
                             : animated ? animated->real(names[i], result[i])
                                        : ValueInTake(channels, names[i].substr(2), result[i]);
        if (std::isfinite(value)) result[i] = value;
    }
    return result;
}

double Evaluator::real(const Object& object, std::string_view property, double otherwise) const {
    const double still = object.real(property, otherwise);
    const Object* const animated = curveNode(object, property);
    if (!animated) return ValueInTake(object.take, property, still);
    if (animated->parts.empty()) return still;
    const double value = ValueAtStart(*animated->parts[0].object->element);
    return std::isfinite(value) ? value : still;
}

const Placement& Evaluator::placement(const Object& node) { return global(node).whole; }

// From the node up to the first ancestor whose place is known, and back down: files may nest nodes deeper
// than the stack goes, and even in a circle.
const Evaluator::Global& Evaluator::global(const Object& node) {
    std::vector<const Object*> way;
    const Object* known = &node;
    while (known && !globals_.count(known)) {
        globals_[known] = {upright_, upright_.axes, {}, {1, 1, 1}};  // stands until the way down gets here
        way.push_back(known);
        const Object* parent = nullptr;
        for (const Link& owner : known->owners)
            if (owner.object->kind == "Model" && owner.property.empty() && !parent) parent = owner.object;
        known = parent;
    }
    Global above = known ? globals_[known] : Global{upright_, upright_.axes, {}, {1, 1, 1}};
    for (; !way.empty(); way.pop_back()) globals_[way.back()] = above = place(*way.back(), above);
    return globals_[&node];
}

Evaluator::Global Evaluator::place(const Object& node, const Global& parent) const {
    const auto property = [&](std::string_view name) { return node.vector(name, {}); };
    const Vector<3> size = vector(node, "Lcl Scaling", {1, 1, 1});
    const Vector<3> degrees = vector(node, "Lcl Rotation", {});
    const Vector<3> place = vector(node, "Lcl Translation", {});

    Placement turn = Placement::turn(degrees);
    // Without this switch the orders and additional turns that a node has don't count.
    if (node.integer("RotationActive", 0) != 0)
        turn = Placement::turn(property("PostRotation")).inverse() *
               Placement::turn(degrees, node.integer("RotationOrder", 0)) *
               Placement::turn(property("PreRotation"));
    const Placement scaling = Placement::scale(size);
    const Vector<3> turnPivot = property("RotationPivot"), scalePivot = property("ScalingPivot");
    const Placement local = Placement::move(-scalePivot) * scaling *
                            Placement::move(scalePivot + property("ScalingOffset") - turnPivot) * turn *
                            Placement::move(turnPivot + property("RotationOffset") + place);

    Global result;
    result.ownScale = size;
    result.turn = turn.axes * parent.turn;
    result.whole.offset = local.offset * parent.whole.axes + parent.whole.offset;
    // How a node takes part in the scaling of its parents.
    enum { ScaleBeforeTurn, AsPlaced, WithoutThatOfParent };
    switch (node.integer("InheritType", ScaleBeforeTurn)) {
        case AsPlaced:
            result.whole.axes = local.axes * parent.whole.axes;
            break;
        case WithoutThatOfParent:
            result.scaling = scaling.axes * Placement::scale(parent.ownScale).inverse().axes * parent.scaling;
            result.whole.axes = result.scaling * result.turn;
            return result;
        default:
            result.whole.axes = scaling.axes * parent.scaling * result.turn;
    }
    result.scaling = result.whole.axes * result.turn.transposed();
    return result;
}

Placement Evaluator::geometricOffset(const Object& node) {
    return Placement::scale(node.vector("GeometricScaling", {1, 1, 1})) *
           Placement::turn(node.vector("GeometricRotation", {})) *
           Placement::move(node.vector("GeometricTranslation", {}));
}

}  // namespace Zuv::Fbx
