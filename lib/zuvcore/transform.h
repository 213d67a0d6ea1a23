#pragma once

#include <iosfwd>
#include <memory>

#include "zuvcore/extent.h"
#include "zuvcore/geometry.h"

namespace Zuv {

// Maps points from one coordinate system to another and back: model to world, world to eye, eye to view.
// Callers hold a Transform<N> and needn't know its kind. No kind tests for a singular matrix: mapping back
// through one gives infinities or no numbers.
template <int N>
class Transform {
public:
    virtual ~Transform() = default;

    virtual std::unique_ptr<Transform> clone() const = 0;
    virtual std::unique_ptr<Transform> pInverse() const = 0;
    // On the first N-1 coordinates alone: the last one is 0 going in and dropped coming out.
    virtual std::unique_ptr<Transform<N - 1>> slice() const = 0;
    // This followed by the other, as the most specific kind that holds both exactly.
    virtual std::unique_ptr<Transform> compose(const Transform& other) const = 0;

    virtual Point<N> preMultiply(const Point<N>& p) const = 0;  // forwards
    virtual Point<N> preDivide(const Point<N>& p) const = 0;    // backwards
    // An extent that holds the image of the box.
    virtual Extent<N> preMultiply(const Extent<N>& e) const = 0;
    virtual Extent<N> preDivide(const Extent<N>& e) const = 0;

    virtual std::wostream& putOn(std::wostream& out) const = 0;  // a readable form
};

// What is left of a two-dimensional transform after slicing.
template <>
class Transform<1> {
public:
    virtual ~Transform() = default;
};

template <int N>
std::wostream& operator<<(std::wostream& out, const Transform<N>& t) {
    return t.putOn(out);
}

template <int N>
struct AffineComponents {
    Matrix<N> matrix;
    Vector<N> translation;
};

// p becomes p * matrix + translation, where row r of the matrix is the image of the unit vector along axis r.
// N = 2, 3.
template <int N>
class AffineTransform : public Transform<N> {
public:
    using Transform<N>::compose;

    void getComponents(AffineComponents<N>& out) const { out = {matrix, offset}; }
    Vector<N> translation() const { return offset; }
    Matrix<N + 1> homogeneousMatrix() const;
    bool isReflection() const { return matrix.determinant() < 0; }

    std::unique_ptr<Transform<N - 1>> slice() const override;  // in two dimensions throws "Not Implemented"
    std::unique_ptr<Transform<N>> compose(const Transform<N>& other) const override;
    virtual std::unique_ptr<AffineTransform> compose(const AffineTransform& other) const = 0;

    Point<N> preMultiply(const Point<N>& p) const override { return ToPoint(ToVector(p) * matrix + offset); }
    Point<N> preDivide(const Point<N>& p) const override;
    Extent<N> preMultiply(const Extent<N>& e) const override;
    Extent<N> preDivide(const Extent<N>& e) const override;
    Vector<N> preMultiply(const Vector<N>& v) const { return v * matrix; }  // directions aren't translated
    Vector<N> preDivide(const Vector<N>& v) const { return v * matrix.inverse(); }

    AffineTransform& postMultiply(const AffineTransform& other);  // becomes this followed by the other
    AffineTransform& postDivide(const AffineTransform& other);    // … by the other's inverse

protected:
    AffineTransform() = default;
    AffineTransform(const Matrix<N>& m, const Vector<N>& t) : matrix(m), offset(t) {}

    Matrix<N> matrix;
    Vector<N> offset;
};

// Turns, mirrors, moves and scales alike in all directions. That is a promise of whoever makes one, not
// tested.
template <int N>
class UniformTransform final : public AffineTransform<N> {
public:
    using AffineTransform<N>::compose;

    UniformTransform() = default;  // the identity
    static UniformTransform fromComponents(const AffineComponents<N>& c) { return {c.matrix, c.translation}; }
    static UniformTransform makeScaling(double s);
    static UniformTransform makeTranslation(const Vector<N>& v) { return {{}, v}; }
    static UniformTransform makeRotation(Angle angle)  // counter-clockwise
        requires(N == 2);
    static UniformTransform makeRotation(Angle angle, const Vector<N>& axis)  // right-handed about the axis
        requires(N == 3);
    // A rotation that carries one local axis onto the direction. The hint settles the turn about it and must
    // not be parallel to it.
    static UniformTransform makeAxesFromX(const Vector<N>& direction, const Vector<N>& hint) requires(N == 3);
    static UniformTransform makeAxesFromY(const Vector<N>& direction, const Vector<N>& hint) requires(N == 3);
    static UniformTransform makeAxesFromZ(const Vector<N>& direction, const Vector<N>& hint) requires(N == 3);
    static UniformTransform makeReflection(const Plane& plane) requires(N == 3);

    UniformTransform inverse() const;
    double scale() const  // negative for a mirror image
        requires(N == 3);
    Angle angle() const  // of the first local axis
        requires(N == 2) {
        return Angle::fromXY(this->matrix[0][0], this->matrix[0][1]);
    }

    std::unique_ptr<Transform<N>> clone() const override;
    std::unique_ptr<Transform<N>> pInverse() const override;
    std::unique_ptr<AffineTransform<N>> compose(const AffineTransform<N>& other) const override;
    std::wostream& putOn(std::wostream& out) const override;

private:
    UniformTransform(const Matrix<N>& m, const Vector<N>& t) : AffineTransform<N>(m, t) {}
};

// Any other affine one: scales that differ by axis, shears.
template <int N>
class NonUniformTransform final : public AffineTransform<N> {
public:
    using AffineTransform<N>::compose;

    NonUniformTransform() = default;  // the identity
    explicit NonUniformTransform(const AffineTransform<N>& other);
    static NonUniformTransform fromComponents(const AffineComponents<N>& c) {
        return {c.matrix, c.translation};
    }
    static NonUniformTransform makeScaling(double sx, double sy) requires(N == 2);
    static NonUniformTransform makeScaling(double sx, double sy, double sz) requires(N == 3);
    static NonUniformTransform makeFromRows(const Vector<N>& r0, const Vector<N>& r1) requires(N == 2);
    static NonUniformTransform makeFromRows(const Vector<N>& r0, const Vector<N>& r1,
                                            const Vector<N>& r2) requires(N == 3);

    NonUniformTransform inverse() const;

    std::unique_ptr<Transform<N>> clone() const override;
    std::unique_ptr<Transform<N>> pInverse() const override;
    std::unique_ptr<AffineTransform<N>> compose(const AffineTransform<N>& other) const override;
    std::wostream& putOn(std::wostream& out) const override;

private:
    NonUniformTransform(const Matrix<N>& m, const Vector<N>& t) : AffineTransform<N>(m, t) {}
};

// A homogeneous matrix, and a division by the weight that comes out of it: negative for what the eye sees.
// N = 2, 3.
template <int N>
class PerspectiveTransform final : public Transform<N> {
public:
    PerspectiveTransform()  // (x/z, y/z, -1/z): the eye at the origin looks along -z
        requires(N == 3);
    explicit PerspectiveTransform(const Matrix<N + 1>& m) : matrix(m) {}

    Matrix<N + 1> getMatrix() const { return matrix; }
    PerspectiveTransform& preMultiply(const AffineTransform<N>& other);   // the other comes first
    PerspectiveTransform& postMultiply(const AffineTransform<N>& other);  // the other comes after

    std::unique_ptr<Transform<N>> clone() const override;
    std::unique_ptr<Transform<N>> pInverse() const override;
    std::unique_ptr<Transform<N - 1>> slice() const override;
    std::unique_ptr<Transform<N>> compose(const Transform<N>& other) const override;
    Point<N> preMultiply(const Point<N>& p) const override;
    Point<N> preDivide(const Point<N>& p) const override;
    // Only what the eye sees of the box; endless where the box reaches through the plane of the eye.
    Extent<N> preMultiply(const Extent<N>& e) const override;
    Extent<N> preDivide(const Extent<N>& e) const override;
    std::wostream& putOn(std::wostream& out) const override;

private:
    Matrix<N + 1> matrix;
};

template <>
class PerspectiveTransform<1> final : public Transform<1> {};

// A transform of one dimension more, used on its plane (or line) at 0.
template <int N>
class SlicedTransform;

template <>
class SlicedTransform<2> final : public Transform<2> {
public:
    explicit SlicedTransform(std::unique_ptr<const Transform<3>> whole);

    std::unique_ptr<Transform<2>> clone() const override;
    std::unique_ptr<Transform<2>> pInverse() const override;
    std::unique_ptr<Transform<1>> slice() const override;
    std::unique_ptr<Transform<2>> compose(const Transform<2>& other) const override;
    Point<2> preMultiply(const Point<2>& p) const override;
    Point<2> preDivide(const Point<2>& p) const override;
    Extent<2> preMultiply(const Extent<2>& e) const override;
    Extent<2> preDivide(const Extent<2>& e) const override;
    std::wostream& putOn(std::wostream& out) const override;

private:
    std::unique_ptr<const Transform<3>> wrapped;
};

template <>
class SlicedTransform<1> final : public Transform<1> {
public:
    explicit SlicedTransform(std::unique_ptr<const Transform<2>> whole);

    std::unique_ptr<Transform<1>> clone() const;
    std::unique_ptr<Transform<1>> pInverse() const;
    Point<1> preMultiply(const Point<1>& p) const;  // throws "Not implemented"
    Point<1> preDivide(const Point<1>& p) const;    // throws "Not implemented"
    Extent<1> preMultiply(const Extent<1>& e) const;
    Extent<1> preDivide(const Extent<1>& e) const;
    std::wostream& putOn(std::wostream& out) const;

private:
    std::unique_ptr<const Transform<2>> wrapped;
};

// One transform after another, where no single kind holds both. N = 2, 3.
template <int N>
class CompoundTransform final : public Transform<N> {
public:
    CompoundTransform(std::unique_ptr<const Transform<N>> before, std::unique_ptr<const Transform<N>> after);

    std::unique_ptr<Transform<N>> clone() const override;
    std::unique_ptr<Transform<N>> pInverse() const override;
    std::unique_ptr<Transform<N - 1>> slice() const override;
    std::unique_ptr<Transform<N>> compose(const Transform<N>& other) const override;
    Point<N> preMultiply(const Point<N>& p) const override;
    Point<N> preDivide(const Point<N>& p) const override;
    Extent<N> preMultiply(const Extent<N>& e) const override;
    Extent<N> preDivide(const Extent<N>& e) const override;
    std::wostream& putOn(std::wostream& out) const override;

private:
    std::unique_ptr<const Transform<N>> first, second;
};

}  // namespace Zuv
