/*
 * Maps points and boxes through affine, perspective, sliced and compound transforms: preMultiply
 * maps forwards, preDivide goes through the inverse. Points are rows to the left of the matrix, so
 * the left factor of a product works first, and compose likewise puts its own transform before the
 * other. Affine with affine stays a matrix and an offset, affine with perspective becomes one
 * homogeneous matrix, and other pairs are kept as a compound of two clones. slice answers a
 * transform of one dimension fewer. Wrappers own their parts and clone copies these too, so a
 * result does not depend on its sources.
 */
#include "zuvcore/transform.h"

#include <ostream>

namespace Zuv {
namespace {

constexpr double Endless = std::numeric_limits<double>::max();

// For an affine map the corners suffice, as the image of a box lies between the images of its
// corners. The unit square turned by 45 degrees gives x from -0.71 to 0.71 and y from 0 to 1.41.
template <int N, class Map>
Extent<N> AroundCorners(const Extent<N>& e, Map map) {
    if (e.isEmpty()) return e;
    Extent<N> image;
    for (int i = 0; i < Extent<N>::Corners; ++i) image |= map(e.corner(i));
    return image;
}

template <int N>
std::unique_ptr<Transform<N>> InTurn(const Transform<N>& first, const Transform<N>& second) {
    return std::make_unique<CompoundTransform<N>>(first.clone(), second.clone());
}

Matrix<3> FromRows(const Vector<3>& r0, const Vector<3>& r1, const Vector<3>& r2) {
    return Matrix<3>({{r0.x, r0.y, r0.z}, {r1.x, r1.y, r1.z}, {r2.x, r2.y, r2.z}});
}

}  // namespace

// The offset goes into the last row, where the 1 that ends a homogeneous point picks it up: (5, 7)
// gives the row 5, 7, 1. The last column is left as a new Matrix has it and must be that of the
// identity, or the weight would not stay 1.
template <int N>
Matrix<N + 1> AffineTransform<N>::homogeneousMatrix() const {
    Matrix<N + 1> m;
    for (int j = 0; j < N; ++j) {
        for (int i = 0; i < N; ++i) m[i][j] = matrix[i][j];
        m[N][j] = offset[j];
    }
    return m;
}

template <int N>
std::unique_ptr<Transform<N - 1>> AffineTransform<N>::slice() const {
    if constexpr (N == 2) {
        throw "Not Implemented";
    } else {
        // A point with z = 0 gets nothing from the third row, and its new z is dropped, so two
        // rows and columns are enough. The result need not be uniform: a turn by 60 degrees about
        // x halves y but not x.
        return std::make_unique<NonUniformTransform<2>>(NonUniformTransform<2>::fromComponents(
            {Matrix<2>({{matrix[0][0], matrix[0][1]}, {matrix[1][0], matrix[1][1]}}), {offset.x, offset.y}}));
    }
}

template <int N>
std::unique_ptr<Transform<N>> AffineTransform<N>::compose(const Transform<N>& other) const {
    if (const auto* affine = dynamic_cast<const AffineTransform*>(&other)) return compose(*affine);
    if (const auto* perspective = dynamic_cast<const PerspectiveTransform<N>*>(&other)) {
        auto result = std::make_unique<PerspectiveTransform<N>>(*perspective);
        result->preMultiply(*this);
        return result;
    }
    return InTurn(*this, other);
}

template <int N>
Point<N> AffineTransform<N>::preDivide(const Point<N>& p) const {
    return ToPoint((ToVector(p) - offset) * matrix.inverse());
}

template <int N>
Extent<N> AffineTransform<N>::preMultiply(const Extent<N>& e) const {
    return AroundCorners(e, [this](const Point<N>& p) { return preMultiply(p); });
}

template <int N>
Extent<N> AffineTransform<N>::preDivide(const Extent<N>& e) const {
    const Matrix<N> inverse = matrix.inverse();
    return AroundCorners(e, [&](const Point<N>& p) { return ToPoint((ToVector(p) - offset) * inverse); });
}

template <int N>
AffineTransform<N>& AffineTransform<N>::postMultiply(const AffineTransform& other) {
    // (p * A + a) * B + b is p * AB + (a * B + b): scaling by 2 plus 3, then by 10 plus 1, gives
    // 20 and 31. The offset must come first in case other is this very object, whose matrix the
    // next line changes.
    offset = offset * other.matrix + other.offset;
    matrix = matrix * other.matrix;
    return *this;
}

template <int N>
AffineTransform<N>& AffineTransform<N>::postDivide(const AffineTransform& other) {
    const Matrix<N> inverse = other.matrix.inverse();
    offset = (offset - other.offset) * inverse;
    matrix = matrix * inverse;
    return *this;
}

template <int N>
UniformTransform<N> UniformTransform<N>::makeScaling(double s) {
    UniformTransform t;
    for (int i = 0; i < N; ++i) t.matrix[i][i] = s;
    return t;
}

template <int N>
UniformTransform<N> UniformTransform<N>::makeRotation(Angle angle) requires(N == 2) {
    return {Matrix<2>({{angle.cos(), angle.sin()}, {-angle.sin(), angle.cos()}}), {}};
}

template <int N>
UniformTransform<N> UniformTransform<N>::makeRotation(Angle angle, const Vector<N>& axis) requires(N == 3) {
    // The formula holds only for an axis of length 1. About z by 90 degrees, c is 0 and s and h
    // are 1, so the first row is 0, 1, 0: x turns to y.
    const auto [x, y, z] = axis.unit();
    const double c = angle.cos(), s = angle.sin(), h = 1 - c;
    return {Matrix<3>({{x * x + (1 - x * x) * c, x * y * h + z * s, x * z * h - y * s},
                       {x * y * h - z * s, y * y + (1 - y * y) * c, y * z * h + x * s},
                       {x * z * h + y * s, y * z * h - x * s, z * z + (1 - z * z) * c}}),
            {}};
}

// Keeps the direction and bends the hint, roughly the y axis, square to it. The direction (2, 0,
// 0) with the hint (1, 1, 0) gives z = (0, 0, 1) and y = (0, 1, 0). The two must not be parallel,
// or their cross product is zero and z has no direction.
template <int N>
UniformTransform<N> UniformTransform<N>::makeAxesFromX(const Vector<N>& direction,
                                                       const Vector<N>& hint) requires(N == 3) {
    const Vector<3> x = direction.unit(), z = x.cross(hint).unit();
    return {FromRows(x, z.cross(x), z), {}};
}

template <int N>
UniformTransform<N> UniformTransform<N>::makeAxesFromY(const Vector<N>& direction,
                                                       const Vector<N>& hint) requires(N == 3) {
    const Vector<3> y = direction.unit(), x = y.cross(hint).unit();
    return {FromRows(x, y, x.cross(y)), {}};
}

// Here the hint is roughly the x axis. The order of the factors in each cross product keeps the
// axes right-handed.
template <int N>
UniformTransform<N> UniformTransform<N>::makeAxesFromZ(const Vector<N>& direction,
                                                       const Vector<N>& hint) requires(N == 3) {
    const Vector<3> z = direction.unit(), y = z.cross(hint).unit();
    return {FromRows(y.cross(z), y, z), {}};
}

template <int N>
UniformTransform<N> UniformTransform<N>::makeReflection(const Plane& plane) requires(N == 3) {
    const Vector<3>& n = plane.normal();
    Matrix<3> m;
    // Takes twice the part along the normal away from the identity, which a new Matrix has to be;
    // the normal must have length 1.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) m[i][j] -= 2 * n[i] * n[j];
    const Vector<3> p = ToVector(plane.point());
    // Keeps the plane's own point in place. For the normal (0, 0, 1) and the point (0, 0, 5) the
    // offset is (0, 0, 10), and z = 7 goes to -7 + 10 = 3.
    return {m, p - p * m};
}

template <int N>
UniformTransform<N> UniformTransform<N>::inverse() const {
    const Matrix<N> m = this->matrix.inverse();
    // From q = p * matrix + offset follows p = q * m - offset * m: scaling by 2 plus 6 turns into
    // scaling by 0.5 minus 3.
    return {m, -this->offset * m};
}

template <int N>
double UniformTransform<N>::scale() const requires(N == 3) {
    // The determinant is the cube of the factor and shares its sign: scaling by -2 gives -8, and
    // so -2 again.
    return std::cbrt(this->matrix.determinant());
}

template <int N>
std::unique_ptr<Transform<N>> UniformTransform<N>::clone() const {
    return std::make_unique<UniformTransform>(*this);
}

template <int N>
std::unique_ptr<Transform<N>> UniformTransform<N>::pInverse() const {
    return std::make_unique<UniformTransform>(inverse());
}

template <int N>
std::unique_ptr<AffineTransform<N>> UniformTransform<N>::compose(const AffineTransform<N>& other) const {
    // Only two uniform transforms are sure to make a uniform one. If a UniformTransform took in a
    // scaling by (1, 1, 8), scale would answer 2, which is true of no axis.
    if (!dynamic_cast<const UniformTransform*>(&other)) return NonUniformTransform<N>(*this).compose(other);
    auto result = std::make_unique<UniformTransform>(*this);
    result->postMultiply(other);
    return result;
}

template <int N>
std::wostream& UniformTransform<N>::putOn(std::wostream& out) const {
    if constexpr (N == 2)
        return out << this->offset << '*' << std::sqrt(this->matrix.determinant()) << '~' << angle();
    else
        return out << "UniformTfm[" << this->matrix << " + " << this->offset << ']';
}

template <int N>
NonUniformTransform<N>::NonUniformTransform(const AffineTransform<N>& other) : AffineTransform<N>(other) {}

template <int N>
NonUniformTransform<N> NonUniformTransform<N>::makeScaling(double sx, double sy) requires(N == 2) {
    return makeFromRows({sx, 0}, {0, sy});
}

template <int N>
NonUniformTransform<N> NonUniformTransform<N>::makeScaling(double sx, double sy, double sz) requires(N == 3) {
    return makeFromRows({sx, 0, 0}, {0, sy, 0}, {0, 0, sz});
}

template <int N>
NonUniformTransform<N> NonUniformTransform<N>::makeFromRows(const Vector<N>& r0,
                                                            const Vector<N>& r1) requires(N == 2) {
    return {Matrix<2>({{r0.x, r0.y}, {r1.x, r1.y}}), {}};
}

template <int N>
NonUniformTransform<N> NonUniformTransform<N>::makeFromRows(const Vector<N>& r0, const Vector<N>& r1,
                                                            const Vector<N>& r2) requires(N == 3) {
    return {FromRows(r0, r1, r2), {}};
}

template <int N>
NonUniformTransform<N> NonUniformTransform<N>::inverse() const {
    const Matrix<N> m = this->matrix.inverse();
    return {m, -this->offset * m};
}

template <int N>
std::unique_ptr<Transform<N>> NonUniformTransform<N>::clone() const {
    return std::make_unique<NonUniformTransform>(*this);
}

template <int N>
std::unique_ptr<Transform<N>> NonUniformTransform<N>::pInverse() const {
    return std::make_unique<NonUniformTransform>(inverse());
}

template <int N>
std::unique_ptr<AffineTransform<N>> NonUniformTransform<N>::compose(const AffineTransform<N>& other) const {
    auto result = std::make_unique<NonUniformTransform>(*this);
    result->postMultiply(other);
    return result;
}

template <int N>
std::wostream& NonUniformTransform<N>::putOn(std::wostream& out) const {
    return out << this->offset << '+' << this->matrix;
}

// The bodies stand in this file, so other files can link with these dimensions only. Each line
// covers just the members defined above it.
template class AffineTransform<2>;
template class AffineTransform<3>;
template class UniformTransform<2>;
template class UniformTransform<3>;
template class NonUniformTransform<2>;
template class NonUniformTransform<3>;

// Takes (x, y, z) to (x, y, -1) / z: the third row moves z into the weight, the fourth puts -1 in
// its place. The eye is at the origin and sees negative z, so a visible point has a negative
// weight: (4, 2, -2) has -2 and goes to (-2, -1, 0.5).
template <int N>
PerspectiveTransform<N>::PerspectiveTransform() requires(N == 3)
    : matrix({{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, 1}, {0, 0, -1, 0}}) {}

template <int N>
PerspectiveTransform<N>& PerspectiveTransform<N>::preMultiply(const AffineTransform<N>& other) {
    matrix = other.homogeneousMatrix() * matrix;
    return *this;
}

template <int N>
PerspectiveTransform<N>& PerspectiveTransform<N>::postMultiply(const AffineTransform<N>& other) {
    matrix = matrix * other.homogeneousMatrix();
    return *this;
}

template <int N>
std::unique_ptr<Transform<N>> PerspectiveTransform<N>::clone() const {
    return std::make_unique<PerspectiveTransform>(*this);
}

template <int N>
std::unique_ptr<Transform<N>> PerspectiveTransform<N>::pInverse() const {
    return std::make_unique<PerspectiveTransform>(matrix.inverse());
}

template <int N>
std::unique_ptr<Transform<N - 1>> PerspectiveTransform<N>::slice() const {
    if constexpr (N == 2) {
        return std::make_unique<PerspectiveTransform<1>>();
    } else {
        Matrix<3> m;
        // Leaves out z: its row because z is 0 in the plane, its column because its image is
        // dropped. Index 3 is the weight and must stay for the division.
        constexpr int kept[] = {0, 1, 3};
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) m[i][j] = matrix[kept[i]][kept[j]];
        return std::make_unique<PerspectiveTransform<2>>(m);
    }
}

template <int N>
std::unique_ptr<Transform<N>> PerspectiveTransform<N>::compose(const Transform<N>& other) const {
    const auto* affine = dynamic_cast<const AffineTransform<N>*>(&other);
    // In a single matrix the weights of two perspectives would multiply, and two negative ones
    // make a positive, which Project takes for behind the eye.
    if (!affine) return InTurn<N>(*this, other);
    auto result = std::make_unique<PerspectiveTransform>(*this);
    result->postMultiply(*affine);
    return result;
}

namespace {

Point<2> Project(const Point<2>& p, const Matrix<3>& m, double& weight) {
    const Vector<3> v = Vector<3>{p.x, p.y, 1} * m;
    weight = v.z;
    return {v.x / weight, v.y / weight};
}

Point<3> Project(const Point<3>& p, const Matrix<4>& m, double& weight) {
    const HomogeneousRow v = HomogeneousRow{p.x, p.y, p.z, 1} * m;
    weight = v.w;
    return {v.x / weight, v.y / weight, v.z / weight};
}

// Sorts the corners by the sign of their weight, since they bound the image only while all lie on
// one side of the eye's plane. A box wholly behind gives an empty result. A matrix times -1 maps
// points alike but swaps the two sides.
template <int N>
Extent<N> Project(const Extent<N>& e, const Matrix<N + 1>& m) {
    if (e.isEmpty()) return {};
    Extent<N> visible, behind;
    for (int i = 0; i < Extent<N>::Corners; ++i) {
        double weight;
        const Point<N> p = Project(e.corner(i), m, weight);
        (weight < 0 ? visible : behind) |= p;
    }
    if (visible.isEmpty() || behind.isEmpty()) return visible;

    // It reaches through the plane of the eye, where the image runs off to infinity.
    for (int k = 0; k < N; ++k) {
        // On each axis the image runs off in the direction away from what is behind. With visible
        // at 3 and behind at -3, 3 > -3 adds Endless, while 3 < -3 fails and -Endless stays out.
        Point<N> far;
        far[k] = Endless;
        if (visible.max[k] > behind.min[k]) visible |= far;
        far[k] = -Endless;
        if (visible.min[k] < behind.max[k]) visible |= far;
    }
    return visible;
}

}  // namespace

template <int N>
Point<N> PerspectiveTransform<N>::preMultiply(const Point<N>& p) const {
    double weight;
    return Project(p, matrix, weight);
}

template <int N>
Point<N> PerspectiveTransform<N>::preDivide(const Point<N>& p) const {
    double weight;
    return Project(p, matrix.inverse(), weight);
}

template <int N>
Extent<N> PerspectiveTransform<N>::preMultiply(const Extent<N>& e) const {
    return Project(e, matrix);
}

template <int N>
Extent<N> PerspectiveTransform<N>::preDivide(const Extent<N>& e) const {
    return Project(e, matrix.inverse());
}

template <int N>
std::wostream& PerspectiveTransform<N>::putOn(std::wostream& out) const {
    return out << matrix;
}

template class PerspectiveTransform<2>;
template class PerspectiveTransform<3>;

// Works in the plane z = 0 of the whole transform: a point is raised to (x, y, 0), sent through
// and stripped of its z.
SlicedTransform<2>::SlicedTransform(std::unique_ptr<const Transform<3>> whole) : wrapped(std::move(whole)) {}

std::unique_ptr<Transform<2>> SlicedTransform<2>::clone() const {
    return std::make_unique<SlicedTransform>(wrapped->clone());
}

std::unique_ptr<Transform<2>> SlicedTransform<2>::pInverse() const {
    return std::make_unique<SlicedTransform>(wrapped->pInverse());
}

std::unique_ptr<Transform<1>> SlicedTransform<2>::slice() const {
    return std::make_unique<SlicedTransform<1>>(clone());
}

std::unique_ptr<Transform<2>> SlicedTransform<2>::compose(const Transform<2>& other) const {
    return InTurn<2>(*this, other);
}

namespace {

Point<3> Raised(const Point<2>& p) { return {p.x, p.y, 0}; }
Point<2> Dropped(const Point<3>& p) { return {p.x, p.y}; }

Extent<3> Raised(const Extent<2>& e) { return {Raised(e.min), Raised(e.max)}; }
// The wrapped transform can answer an empty box for a full one that lies behind the eye, so the
// test before raising is not enough.
Extent<2> Dropped(const Extent<3>& e) {
    return e.isEmpty() ? Extent<2>() : Extent<2>(Dropped(e.min), Dropped(e.max));
}

Extent<2> Raised(const Extent<1>& e) { return {{e.min.x, 0}, {e.max.x, 0}}; }
Extent<1> Dropped(const Extent<2>& e) { return e.isEmpty() ? Extent<1>() : Extent<1>(e.min.x, e.max.x); }

}  // namespace

Point<2> SlicedTransform<2>::preMultiply(const Point<2>& p) const {
    return Dropped(wrapped->preMultiply(Raised(p)));
}
Point<2> SlicedTransform<2>::preDivide(const Point<2>& p) const {
    return Dropped(wrapped->preDivide(Raised(p)));
}
Extent<2> SlicedTransform<2>::preMultiply(const Extent<2>& e) const {
    return e.isEmpty() ? Extent<2>() : Dropped(wrapped->preMultiply(Raised(e)));
}
Extent<2> SlicedTransform<2>::preDivide(const Extent<2>& e) const {
    return e.isEmpty() ? Extent<2>() : Dropped(wrapped->preDivide(Raised(e)));
}
std::wostream& SlicedTransform<2>::putOn(std::wostream& out) const { return wrapped->putOn(out); }

SlicedTransform<1>::SlicedTransform(std::unique_ptr<const Transform<2>> whole) : wrapped(std::move(whole)) {}

std::unique_ptr<Transform<1>> SlicedTransform<1>::clone() const {
    return std::make_unique<SlicedTransform>(wrapped->clone());
}
std::unique_ptr<Transform<1>> SlicedTransform<1>::pInverse() const {
    return std::make_unique<SlicedTransform>(wrapped->pInverse());
}
Point<1> SlicedTransform<1>::preMultiply(const Point<1>&) const { throw "Not implemented"; }
Point<1> SlicedTransform<1>::preDivide(const Point<1>&) const { throw "Not implemented"; }
Extent<1> SlicedTransform<1>::preMultiply(const Extent<1>& e) const {
    return e.isEmpty() ? Extent<1>() : Dropped(wrapped->preMultiply(Raised(e)));
}
Extent<1> SlicedTransform<1>::preDivide(const Extent<1>& e) const {
    return e.isEmpty() ? Extent<1>() : Dropped(wrapped->preDivide(Raised(e)));
}
std::wostream& SlicedTransform<1>::putOn(std::wostream& out) const { return wrapped->putOn(out); }

template <int N>
CompoundTransform<N>::CompoundTransform(std::unique_ptr<const Transform<N>> before,
                                        std::unique_ptr<const Transform<N>> after)
    : first(std::move(before)), second(std::move(after)) {}

template <int N>
std::unique_ptr<Transform<N>> CompoundTransform<N>::clone() const {
    return InTurn(*first, *second);
}

template <int N>
std::unique_ptr<Transform<N>> CompoundTransform<N>::pInverse() const {
    // The last step is undone first. Doubling, then adding 3, takes 1 to 5; the inverse subtracts
    // 3, then halves, and is back at 1.
    return std::make_unique<CompoundTransform>(second->pInverse(), first->pInverse());
}

template <int N>
std::unique_ptr<Transform<N - 1>> CompoundTransform<N>::slice() const {
    // Wraps both steps together instead of slicing each: the first may lift a point out of the
    // plane z = 0, and the second needs that z.
    return std::make_unique<SlicedTransform<N - 1>>(clone());
}

template <int N>
std::unique_ptr<Transform<N>> CompoundTransform<N>::compose(const Transform<N>& other) const {
    return InTurn<N>(*this, other);
}

template <int N>
Point<N> CompoundTransform<N>::preMultiply(const Point<N>& p) const {
    return second->preMultiply(first->preMultiply(p));
}

template <int N>
Point<N> CompoundTransform<N>::preDivide(const Point<N>& p) const {
    return first->preDivide(second->preDivide(p));
}

template <int N>
Extent<N> CompoundTransform<N>::preMultiply(const Extent<N>& e) const {
    // The second step boxes a box, so the result can be wider than the true image: two turns by 45
    // degrees make the unit square 2 wide, one by 90 leaves it 1 wide.
    return second->preMultiply(first->preMultiply(e));
}

template <int N>
Extent<N> CompoundTransform<N>::preDivide(const Extent<N>& e) const {
    return first->preDivide(second->preDivide(e));
}

template <int N>
std::wostream& CompoundTransform<N>::putOn(std::wostream& out) const {
    return second->putOn(first->putOn(out) << '*');
}

template class CompoundTransform<2>;
template class CompoundTransform<3>;

}  // namespace Zuv
