/*
 * Turns NURBS surfaces and patches into meshes by evaluating them on a grid. A reader takes the
 * control points and either knots or patch types from the element and builds one curve for each
 * direction. A curve tells which control points share in the place at a parameter and how much,
 * and the surface multiplies the weights of both directions. ToMesh samples points, normals and
 * texture coordinates and joins neighbours to quadrangles. The curves check nothing themselves, so
 * the readers refuse unfit orders, counts and knots before they build them.
 */
#include "zuvtarve/fbx/surface.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace Zuv::Fbx {

namespace {

constexpr int HighestOrder = 16;  // control points that share in one place

// One direction of a surface: which control points make up the place at a parameter, and how much each.
class Curve {
public:
    struct Weights {
        int first = 0;  // may reach over the last control point, and goes on with the first one then
        double of[HighestOrder] = {};
    };

    virtual ~Curve() = default;
    virtual Weights at(double parameter) const = 0;

    int order = 0;             // the number of weights
    std::vector<double> ends;  // parameters where one piece of the curve ends and the next begins
};

class SplineCurve final : public Curve {
public:
    // Needs sorted knots, as many as control points and order together, and no fewer points than
    // the order. The curve lies only between knots[order - 1] and knots[last]. A repeated knot
    // adds no end: 0,0,0,1,1,1 with order 3 gives the ends 0 and 1.
    SplineCurve(int itsOrder, std::vector<double> itsKnots) : knots(std::move(itsKnots)) {
        order = itsOrder;
        const std::size_t last = knots.size() - order;
        for (std::size_t i = order - 1; i <= last; ++i)
            if (ends.empty() || knots[i] > ends.back()) ends.push_back(knots[i]);
    }

    Weights at(double t) const override {
        // The last piece that begins at or before t and has some length.
        const auto first = knots.begin() + order - 1, last = knots.end() - order;
        // The search leaves out the knot at which the curve ends, so a t there still falls into
        // the last piece. For a t before the first piece it gives order - 2, which the next line
        // lifts.
        int span = static_cast<int>(std::upper_bound(first, last, t) - knots.begin()) - 1;
        span = std::max(span, order - 1);
        while (span > order - 1 && knots[span] == knots[span + 1]) --span;
        Weights result;
        result.first = span - order + 1;
        result.of[0] = 1;
        // The recursion of B-splines: round k makes k + 1 weights out of k, and their sum stays 1.
        // With order 2, a piece from 1 to 2 and t = 1.25, the weights become 0.75 and 0.25.
        for (int k = 1; k < order; ++k) {
            double carried = 0;
            for (int i = 0; i < k; ++i) {
                const double right = knots[span + i + 1], left = knots[span + i + 1 - k];
                const double part = right > left ? result.of[i] / (right - left) : 0;
                result.of[i] = carried + (right - t) * part;
                carried = (t - left) * part;
            }
            result.of[k] = carried;
        }
        return result;
    }

private:
    std::vector<double> knots;
};

// Runs through its control points.
class CardinalCurve final : public Curve {
public:
    explicit CardinalCurve(int pieces) {
        order = 4;
        for (int i = 0; i <= pieces; ++i) ends.push_back(i);
    }

    // A piece runs from the second to the third of its four control points; the outer two only
    // bend it. The last parameter belongs to the last piece: with one piece, 1 gives piece 0 and t
    // = 1, where the weights are 0, 0, 1, 0.
    Weights at(double parameter) const override {
        const double piece = std::min(std::floor(parameter), ends.back() - 1), t = parameter - piece;
        return {static_cast<int>(piece),
                {(-t + 2 * t * t - t * t * t) / 2, (2 - 5 * t * t + 3 * t * t * t) / 2,
                 (t + 4 * t * t - 3 * t * t * t) / 2, (t * t * t - t * t) / 2}};
    }
};

struct Surface {
    std::unique_ptr<Curve> curves[2];
    int counts[2] = {};            // of control points
    std::vector<double> controls;  // x, y, z, weight: the first direction runs faster

    Point<3> at(double u, double v) const {
        const Curve::Weights a = curves[0]->at(u), b = curves[1]->at(v);
        Vector<3> sum;
        double weight = 0;
        for (int j = 0; j < curves[1]->order; ++j)
            for (int i = 0; i < curves[0]->order; ++i) {
                // Closed and periodic curves reach over the last control point: of 4 columns,
                // first = 3 and i = 1 give column 0.
                const std::size_t column = (a.first + i) % counts[0], row = (b.first + j) % counts[1];
                const double* const control = &controls[(row * counts[0] + column) * 4];
                const double share = a.of[i] * b.of[j] * control[3];
                sum += Vector<3>{control[0], control[1], control[2]} * share;
                weight += share;
            }
        return ToPoint(weight != 0 ? sum / weight : sum);
    }
};

std::vector<double> Parameters(const Curve& curve, int steps) {
    std::vector<double> result;
    for (std::size_t i = 0; i + 1 < curve.ends.size(); ++i)
        for (int k = 0; k < steps; ++k)
            result.push_back(curve.ends[i] + (curve.ends[i + 1] - curve.ends[i]) * k / steps);
    result.push_back(curve.ends.back());
    return result;
}

Mesh ToMesh(const Surface& surface, std::vector<std::int32_t> steps, bool inwards,
            const Checkpoint& checkpoint) {
    Mesh mesh;
    constexpr std::size_t most = 4000000;
    steps.resize(2, 4);
    for (int i = 0; i < 2; ++i) {
        if (surface.curves[i]->ends.size() < 2) return mesh;
        steps[i] = std::clamp(steps[i], 1, 64);
    }
    // Halves the steps of both directions until the grid is small enough. With 100 ends each way
    // and 64 steps, 6400 by 6400 is too many; 16 steps with 1600 by 1600 will do. When single
    // steps are still too many, the mesh stays empty.
    while (surface.curves[0]->ends.size() * steps[0] * surface.curves[1]->ends.size() * steps[1] > most) {
        if (steps[0] == 1 && steps[1] == 1) return mesh;
        for (int& step : steps) step = std::max(step / 2, 1);
    }
    const std::vector<double> us = Parameters(*surface.curves[0], steps[0]),
                              vs = Parameters(*surface.curves[1], steps[1]);
    // Slopes are taken a little inside: at a pole one of them has no length.
    const double du = (us.back() - us.front()) * 1e-5, dv = (vs.back() - vs.front()) * 1e-5;
    for (double v : vs) {
        for (double u : us) {
            if (checkpoint && mesh.points.size() % 1024 == 0) checkpoint();
            mesh.points.push_back(surface.at(u, v));
            // Moved inwards by du, so that iu - du and iu + du stay within the curve at its edges.
            const double iu = std::clamp(u, us.front() + du, us.back() - du);
            const double iv = std::clamp(v, vs.front() + dv, vs.back() - dv);
            const Vector<3> alongU = surface.at(iu + du, iv) - surface.at(iu - du, iv);
            const Vector<3> alongV = surface.at(iu, iv + dv) - surface.at(iu, iv - dv);
            const Vector<3> normal = alongU.cross(alongV).unit() * (inwards ? -1 : 1);
            mesh.normals.insert(mesh.normals.end(), {normal.x, normal.y, normal.z});
            mesh.uvs.insert(mesh.uvs.end(), {(u - us.front()) / (us.back() - us.front()),
                                             (v - vs.front()) / (vs.back() - vs.front())});
        }
    }
    const int width = static_cast<int>(us.size()), height = static_cast<int>(vs.size());
    for (int y = 0; y + 1 < height; ++y)
        for (int x = 0; x + 1 < width; ++x) {
            const int a = y * width + x, b = a + 1, c = b + width, d = a + width;
            // The order of the corners has to turn together with the sign of the normals above. A
            // polygon's last index is stored as -1 minus itself, so 5 becomes -6.
            if (inwards) {
                mesh.corners.insert(mesh.corners.end(), {a, d, c, -1 - b});
            } else {
                mesh.corners.insert(mesh.corners.end(), {a, b, c, -1 - d});
            }
        }
    mesh.normalIndex.mapping = mesh.uvIndex.mapping = LayerIndex::ByPoint;
    return mesh;
}

// The control points and how many there are in each direction. False when they don't fit together.
bool ReadControls(const Element& element, Surface& surface, const Checkpoint& checkpoint) {
    const std::vector<std::int32_t> counts = IntegersOf(element, "Dimensions", checkpoint);
    surface.controls = RealsOf(element, "Points", checkpoint);
    if (counts.size() < 2 || counts[0] < 2 || counts[1] < 2) return false;
    surface.counts[0] = counts[0];
    surface.counts[1] = counts[1];
    return surface.controls.size() / 4 >= std::size_t(counts[0]) * std::size_t(counts[1]);
}

}  // namespace

Mesh ReadNurbsSurface(const Element& element, const Checkpoint& checkpoint) {
    Surface surface;
    if (!ReadControls(element, surface, checkpoint)) return {};
    std::vector<std::int32_t> orders = IntegersOf(element, "NurbsSurfaceOrder", checkpoint);
    if (orders.empty()) orders = IntegersOf(element, "NurbOrder", checkpoint);
    const Element* const form = element.find("Form");
    if (orders.size() < 2) return {};
    for (int i = 0; i < 2; ++i) {
        const int order = orders[i];
        if (order < 2 || order > HighestOrder || order > surface.counts[i]) return {};
        std::vector<double> knots = RealsOf(element, i == 0 ? "KnotVectorU" : "KnotVectorV", checkpoint);
        // After the last control point, a periodic surface goes on with the first ones, and a closed one ends
        // at the first, unless the file has that a second time.
        const std::string_view way = form ? form->value(i).text() : std::string_view();
        // The control points as the knots count them, with repeated ones. Of 4 points, a periodic
        // direction of order 4 makes 7 and needs 11 knots; a closed one of order 2 makes 5 when
        // there are 7 knots, and stays at 4 when there are 6.
        std::size_t controls = std::size_t(surface.counts[i]);
        if (way == "Periodic") controls += order - 1;
        if (way == "Closed" && knots.size() > controls + order) ++controls;
        if (knots.size() < controls + order || !std::is_sorted(knots.begin(), knots.end())) return {};
        // SplineCurve finds the end of the curve by counting back from the last knot, so surplus
        // knots have to go.
        knots.resize(controls + order);
        surface.curves[i] = std::make_unique<SplineCurve>(order, std::move(knots));
    }
    const Element* const flip = element.find("FlipNormals");
    return ToMesh(surface, IntegersOf(element, "Step", checkpoint), flip && flip->value(0).integer() != 0,
                  checkpoint);
}

Mesh ReadPatch(const Element& element, const Checkpoint& checkpoint) {
    Surface surface;
    if (!ReadControls(element, surface, checkpoint)) return {};
    const Element* const types = element.find("PatchType");
    const std::vector<std::int32_t> closed = IntegersOf(element, "Closed", checkpoint);
    for (int i = 0; i < 2; ++i) {
        const std::string_view type =
            types ? types->value(std::min<std::size_t>(i, types->values.size() - 1)).text()
                  : std::string_view("Bezier");
        const bool isClosed = i < std::ssize(closed) && closed[i] != 0;
        const int count = surface.counts[i];
        const bool isBezier = type.starts_with("Bezier");
        const int order = type == "Linear" ? 2 : type.starts_with("BezierQ") ? 3 : 4;
        // Between two corners of a Bézier curve lie further points; in the others each point begins a piece.
        const int stride = isBezier ? order - 1 : 1;
        // A closed Bézier curve needs only its first corner again, the others their first order -
        // 1 points. Six points of a cubic Bézier curve make (6 + 1 - 4) / 3 + 1 = 2 pieces when
        // closed. Four points of a B-spline make 4 pieces when closed and 1 when open.
        const int pieces = ((isClosed ? count + (isBezier ? 1 : order - 1) : count) - order) / stride + 1;
        if (count < order || pieces < 1) return {};
        if (type == "Cardinal") {
            surface.curves[i] = std::make_unique<CardinalCurve>(pieces);
            continue;
        }
        std::vector<double> knots;
        const int controls = (pieces - 1) * stride + order;
        // Knots that occur order - 1 times make the spline run through the corners. One cubic
        // Bézier piece gets -1,0,0,0,1,1,1,2, and its curve lies between the fourth and the fifth
        // of them, from 0 to 1.
        for (int k = 0; k < controls + order; ++k)
            knots.push_back(isBezier ? std::floor((k - 1) / double(order - 1)) : k);
        surface.curves[i] = std::make_unique<SplineCurve>(order, std::move(knots));
    }
    return ToMesh(surface, IntegersOf(element, "Step", checkpoint), false, checkpoint);
}

}  // namespace Zuv::Fbx
