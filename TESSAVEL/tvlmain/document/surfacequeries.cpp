/*
 * Finds the surface that a pixel shows, as a plane in the world, from the depths and materials
 * around it. A small plane through the pixel and two neighbours comes first; surfacePlaneAt then
 * refines it by least-squares fits over more pixels, while the other plane queries stop at the
 * small one. Two readers hide which set of planes is read: one asks the document each time, the
 * other holds tiles and must not be shared between threads. Frames for things set on a surface
 * build on these planes, or on that of a cutout showing at the pixel.
 */
#include "tvlmain/document/surfacequeries.h"

#include <array>
#include <cmath>
#include <cstdlib>

#include "tvlmain/compositing/depthtolerance.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/cutout/withoutcutouts.h"
#include "tvlmain/document/document.h"
#include "zuvcore/matrix.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/surfaceframe.h"

using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;

namespace {

// So many pixels to each side of one help to find its surface, if their world points lie this close to it (as
// a sine).
constexpr int FitRadius = 7;
constexpr double FitTolerance = 0.001;

// planesFor answers only with the first two. The queries about the picture in which the stroke
// began name the third themselves, and it reads the document's working planes.
enum class Planes { Composite, Base, WhenStrokeBegan };
Planes planesFor(bool useBase) { return useBase ? Planes::Base : Planes::Composite; }

// Depths and materials of one set of planes.
class SurfaceReader {
public:
    SurfaceReader(VumoDocument& document, Planes planes) : document_(document), planes_(planes) {}

    // A value added to Planes would fall under default, here and in material(), and be read as the
    // composite.
    std::uint32_t depth(PixelPoint p) const {
        switch (planes_) {
            case Planes::Base:
                return document_.baseDepthAt(p.x, p.y);
            case Planes::WhenStrokeBegan:
                return document_.workingDepthAt(p.x, p.y);
            default:
                return document_.compositeDepthAt(p.x, p.y);
        }
    }
    std::uint16_t material(PixelPoint p) const {
        switch (planes_) {
            case Planes::Base:
                return document_.baseMaterialAt(p.x, p.y);
            case Planes::WhenStrokeBegan:
                return document_.workingMaterialAt(p.x, p.y);
            default:
                return document_.compositeMaterialAt(p.x, p.y);
        }
    }
    Point<3> world(PixelPoint p, std::uint32_t depth) const {
        return document_.pixelToWorld(p.x, p.y, depth);
    }

private:
    VumoDocument& document_;
    Planes planes_;
};

}  // namespace

// The same for one pixel after the other along a row: keeps the tiles of that row, and of those above and
// below, at hand. Composes nothing of the present composite.
class RowSurfaceReader {
public:
    RowSurfaceReader(VumoDocument& document, Planes planes) : document_(document), planes_(planes) {}

    // Not const, unlike SurfaceReader's: a read may replace a tile that is held.
    std::uint32_t depth(PixelPoint p) {
        return read(depths_, p, [this](int x, int y, TileHandle& tile) {
            return planes_ == Planes::Base              ? document_.baseDepthPixel(x, y, tile)
                   : planes_ == Planes::WhenStrokeBegan ? document_.workingDepthPixel(x, y, tile)
                                                        : document_.compositeDepth->pixelForRead(x, y, tile);
        });
    }
    std::uint16_t material(PixelPoint p) {
        return read(materials_, p, [this](int x, int y, TileHandle& tile) {
            return planes_ == Planes::Base ? document_.baseMaterialPixel(x, y, tile)
                   : planes_ == Planes::WhenStrokeBegan
                       ? document_.workingMaterialPixel(x, y, tile)
                       : document_.compositeMaterial->pixelForRead(x, y, tile);
        });
    }
    Point<3> world(PixelPoint p, std::uint32_t depth) const {
        return document_.pixelToWorld(p.x, p.y, depth);
    }

private:
    // An area of the document and its pixels, area.width to a row. The members belong together:
    // read() replaces them at once and goes by area alone to tell whether pixels will do.
    template <class T>
    struct Tile {
        TileArea area;
        const T* pixels = nullptr;
        TileHandle holder;
    };

    template <class T, class Open>
    T read(std::array<Tile<T>, 3>& tiles, PixelPoint p, Open open) {
        // Rows y - 1, y and y + 1 differ modulo 3, so neighbours above and below do not push out
        // the tile of the row itself: row 63 uses slot 0, 64 slot 1 and 65 slot 2.
        Tile<T>& tile = tiles[unsigned(p.y) % tiles.size()];
        const TileArea& area = tile.area;
        // As unsigned, a pixel left of or above the area becomes huge, so one comparison tests
        // both ends: with area.x = 64, pixel 63 gives -1, which turns into 4294967295.
        if (unsigned(p.x - area.x) >= unsigned(area.width) ||
            unsigned(p.y - area.y) >= unsigned(area.height)) {
            if (!document_.tiles.contains(p.x, p.y)) return 0;
            // The reference area sees this change, so open gets the new area's corner and the
            // index below counts from it.
            tile.area = document_.tiles.areaAt(p.x, p.y);
            tile.pixels = open(area.x, area.y, tile.holder);
        }
        return tile.pixels[(p.y - area.y) * area.width + p.x - area.x];
    }

    VumoDocument& document_;
    const Planes planes_;
    std::array<Tile<std::uint32_t>, 3> depths_;
    std::array<Tile<std::uint16_t>, 3> materials_;
};

namespace {

// The pixels beside one: left, right, upper, lower. On a flat document some may lie outside.
using Neighbours = std::array<PixelPoint, 4>;

}  // namespace

// The six faces lie side by side, each s wide and high, and the pixel must lie on one of them.
// Plain neighbours come first; one that would cross a border is replaced from a table with an
// entry for each face. With s = 100, (0, 30) on face 0 has (398, 30) to its left: column 98 of
// face 3, since column 99 there shows the same as column 0 here.
Neighbours CubeNeighbours(int s, PixelPoint p) {
    const int x = p.x, y = p.y, face = x / s, column = x - face * s;
    Neighbours beside = {{{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}}};
    if (column == 0) {
        const PixelPoint left[6] = {{4 * s - 2, y}, {x - 2, y},     {x - 2, y},
                                    {x - 2, y},     {3 * s + y, 1}, {4 * s - 1 - y, s - 2}};
        beside[0] = left[face];
    }
    if (column == s - 1) {
        const PixelPoint right[6] = {{x + 2, y}, {x + 2, y},         {x + 2, y},
                                     {1, y},     {2 * s - 1 - y, 1}, {s + y, s - 2}};
        beside[1] = right[face];
    }
    // Where a row of one face meets a column of another, x turns into y: with s = 100, (330, 0) on
    // face 3 has (401, 30) above it, on face 4.
    if (y == 0) {
        const PixelPoint upper[6] = {{4 * s + x, s - 2},     {5 * s - 2, 2 * s - 1 - x}, {7 * s - 1 - x, 1},
                                     {4 * s + 1, x - 3 * s}, {7 * s - 1 - x, 1},         {x - 5 * s, s - 2}};
        beside[2] = upper[face];
    }
    if (y == s - 1) {
        const PixelPoint lower[6] = {{x + 5 * s, 1},         {6 * s - 2, x - s},
                                     {8 * s - 1 - x, s - 2}, {5 * s + 1, 4 * s - 1 - x},
                                     {x - 4 * s, 1},         {8 * s - 1 - x, s - 2}};
        beside[3] = lower[face];
    }
    return beside;
}

namespace {

// The depth is the one to reckon with, which may be borrowed from the pixel in between.
struct Choice {
    PixelPoint pixel;
    std::uint32_t depth = 0;
    bool before = false;  // the left or upper one
};

// Of two pixels on either side, the one that more likely lies on the same surface as the pixel between them.
// One without a depth counts as lying as deep as that pixel.
template <class Reader>
class NeighbourChooser {
public:
    NeighbourChooser(const VumoDocument& document, Reader& reader, PixelPoint pixel, std::uint32_t depth)
        : document_(document), reader_(reader), depth_(depth), material_(reader.material(pixel)) {}

    // With 1000 in the middle, 990 before and 1020 after, the one before is nearer, but is taken
    // only if it has the middle's material. Otherwise the one after is taken, whatever its own
    // material, as it is when both are equally near. With neither in the document, the one after
    // is still returned, at the middle's depth.
    Choice choose(PixelPoint before, PixelPoint after) const {
        const bool hasBefore = document_.tiles.contains(before.x, before.y);
        const bool hasAfter = document_.tiles.contains(after.x, after.y);
        const std::uint32_t depthBefore = hasBefore ? reader_.depth(before) : NoDepth;
        const std::uint32_t depthAfter = hasAfter ? reader_.depth(after) : NoDepth;
        bool takeBefore = false;
        if (!hasAfter)
            takeBefore = hasBefore;
        else if (depthAfter == NoDepth)
            takeBefore = depthBefore != NoDepth;
        else if (depthBefore != NoDepth)
            takeBefore =
                distance(depthBefore) < distance(depthAfter) && reader_.material(before) == material_;
        return takeBefore ? take(before, depthBefore, true) : take(after, depthAfter, false);
    }
    Choice take(PixelPoint pixel, std::uint32_t depth, bool before) const {
        return {pixel, depth == NoDepth ? depth_ : depth, before};
    }

private:
    // In 32 unsigned bits 990 - 1000 would wrap round to 4294967286; 64 signed bits hold every
    // difference.
    std::int64_t distance(std::uint32_t depth) const {
        return std::abs(std::int64_t(depth) - std::int64_t(depth_));
    }

    const VumoDocument& document_;
    Reader& reader_;
    std::uint32_t depth_;
    std::uint16_t material_;
};

// Fits value = a·x + b·y + c to samples.
class PlaneFit {
public:
    void add(double x, double y, double value) {
        ++n_;
        sx_ += x, sy_ += y, sxx_ += x * x, syy_ += y * y, sxy_ += x * y;
        s_ += value, svx_ += value * x, svy_ += value * y;
    }
    int count() const { return n_; }

    // False when the samples lie on one line, or are too few.
    bool solve(double& a, double& b, double& c) const {
        // Solves the normal equations by the inverse of their matrix, whose rows are (sxx, sxy,
        // sx), (sxy, syy, sy) and (sx, sy, n). It is symmetric, so six cofactors do for nine.
        const double n = n_;
        const double c00 = syy_ * n - sy_ * sy_, c01 = sy_ * sx_ - sxy_ * n, c02 = sxy_ * sy_ - syy_ * sx_;
        const double determinant = sxx_ * c00 + sxy_ * c01 + sx_ * c02;
        // WideFit passes whole numbers from -56 to 56 as x and y. The sums and the determinant are
        // exact for these, so equality with 0 is a usable test. Samples at (-1, 0), (0, 0) and (1,
        // 0) give 0, as does having none.
        if (determinant == 0) return false;
        const double c11 = sxx_ * n - sx_ * sx_, c12 = sxy_ * sx_ - sxx_ * sy_,
                     c22 = sxx_ * syy_ - sxy_ * sxy_;
        a = (c00 * svx_ + c01 * svy_ + c02 * s_) / determinant;
        b = (c01 * svx_ + c11 * svy_ + c12 * s_) / determinant;
        c = (c02 * svx_ + c12 * svy_ + c22 * s_) / determinant;
        return true;
    }

private:
    int n_ = 0;
    double sx_ = 0, sy_ = 0, sxx_ = 0, syy_ = 0, sxy_ = 0, s_ = 0, svx_ = 0, svy_ = 0;
};

// A division by 0 on the way to a normal leaves NaN or infinity in it, which would spread to
// whatever is made from it.
bool isFinite(const Vector<3>& v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

// The plane through the pixel's world point and those of two neighbours, one to the side and one
// above or below, as NeighbourChooser picks them. Being a template, it serves single pixels and
// whole rows alike.
template <class Reader>
Plane fittedPlane(VumoDocument& document, int x, int y, Reader&& reader) {
    PixelPoint pixel{x, y};
    // A place on the border between faces has a pixel on each of them. Going to one agreed pixel
    // first gives them all the same plane. The background plane below still goes by the x asked
    // for, and so by its face.
    if (document.isCubeMap() && document.tiles.contains(x, y))
        pixel = CanonicalCubePixel(document.cameraProjection->faceSize(), pixel);
    const std::uint32_t depth = reader.depth(pixel);
    if (depth == NoDepth) return document.backgroundPlaneAt(x);

    Neighbours beside = {
        {{pixel.x - 1, pixel.y}, {pixel.x + 1, pixel.y}, {pixel.x, pixel.y - 1}, {pixel.x, pixel.y + 1}}};
    if (document.isCubeMap() && document.tiles.contains(x, y))
        beside = CubeNeighbours(document.cameraProjection->faceSize(), pixel);

    const NeighbourChooser chooser(document, reader, pixel, depth);
    Choice horizontal = chooser.choose(beside[0], beside[1]);
    const Choice vertical = chooser.choose(beside[2], beside[3]);
    if (document.isCubeMap()) {
        // At a corner of the cube the ways to the side and up or down can lead to the same pixel.
        const int s = document.cameraProjection->faceSize();
        // Two equal points would leave no plane to span. With s = 100 at (0, 0), left is (398, 0)
        // and upper is (400, 98), the same place on the border of faces 3 and 4. The way to the
        // side then switches to (1, 0), whatever its depth.
        if (CanonicalCubePixel(s, horizontal.pixel) == CanonicalCubePixel(s, vertical.pixel)) {
            const PixelPoint other = beside[horizontal.before ? 1 : 0];
            horizontal = chooser.take(other, reader.depth(other), !horizontal.before);
        }
    }

    // Taking the opposite neighbour reverses the sense in which the three points turn, and the
    // order of h and v makes up for it: right and lower go in as v, h, but left and lower as h, v.
    const Point<3> centre = reader.world(pixel, depth);
    const Point<3> h = reader.world(horizontal.pixel, horizontal.depth);
    const Point<3> v = reader.world(vertical.pixel, vertical.depth);
    // The normal must not depend on the side from which the neighbours came.
    return horizontal.before != vertical.before ? Plane(centre, h, v) : Plane(centre, v, h);
}

// The surface at a pixel by many around it that lie on it too, which evens out what single depths are off.
class WideFit {
public:
    // Needs a document with a camera, which is dereferenced here, and a pixel in it that has a
    // depth; surfacePlaneAt checks this first. Document and reader are kept by reference and must
    // outlive the object.
    WideFit(const VumoDocument& document, const SurfaceReader& reader, PixelPoint pixel)
        : document_(document),
          camera_(*document.cameraProjection),
          reader_(reader),
          pixel_(pixel),
          depth_(reader.depth(pixel)),
          centre_(reader.world(pixel, depth_)),
          material_(reader.material(pixel)),
          linearHere_(linear(depth_)),
          depthStep_(centre_.distance(camera_.pixelToWorld(pixel.x, pixel.y, depth_ + 1.0))) {}

    // fitted: by the pixel's neighbours. It tells which others count, and stands in where they are too few.
    Plane surface(const Plane& fitted) const {
        // Each round chooses its pixels by the plane of the round before. The narrow one has to
        // come first, as an error in tilt puts a pixel farther off the plane the farther away it
        // lies.
        int onSurface = 0;
        Plane found = refined(fitted, 1, onSurface);
        // In large pictures that reach far, a depth step is long beside a pixel: rounded depths tilt the
        // plane the more, the closer they lie together.
        constexpr double fineStep = 1e-4;  // in widths of a pixel
        if (fineStep * camera_.pixelWidthAt(depth_) >= 1) return found;
        // The grid has 15 by 15 places, and a quarter of them, 225 / 4 = 56 in whole numbers, must
        // lie on the surface. At 8 apart it reaches 7 · 8 = 56 pixels to each side. A round with
        // too few ends the search, and its plane is dropped for the one before.
        constexpr int farthestApart = 8, enough = (2 * FitRadius + 1) * (2 * FitRadius + 1) / 4;
        for (int apart = 2; apart <= farthestApart; apart *= 2) {
            const Plane wider = refined(found, apart, onSurface);
            if (onSurface < enough) break;
            found = wider;
        }
        return found;
    }

private:
    // By pixels that lie so far apart, those on the plane that is known already.
    Plane refined(const Plane& known, int apart, int& onSurface) const {
        // fit() adds to the count, because a panorama calls it for each face, so it must start
        // from 0 here.
        onSurface = 0;
        return camera_.isCubeMap() ? inPanorama(known, apart, onSurface) : inPicture(known, apart, onSurface);
    }

    Plane inPicture(const Plane& known, int apart, int& onSurface) const {
        const auto [x, y] = pixel_;
        double a = 0, b = 0, c = 0;
        if (!fit(known, 0, pixel_, apart, onSurface).solve(a, b, c)) return known;
        // In perspective the fit makes the reciprocal depth a·X + b·Y + k in picture coordinates,
        // and (a, b, k) is the plane's normal in projection space. k is the fit's value at (0, 0):
        // x = 10, a = 0.001, b = c = 0 and linearHere_ = 0.5 give 0.49. All signs are reversed
        // here, which toWorld evens out. With parallel rays the fit is the depth itself, hence the
        // 1.
        const Vector<3> normal =
            toWorld({-a, -b, isParallel() ? 1.0 : a * x + b * y - c - linearHere_}, known);
        // Only the tilt comes from the fit; the plane still passes through the pixel's own point.
        return isFinite(normal) ? Plane(normal, centre_) : known;
    }

    // Each face near the pixel sees its part of the surface, and counts by the pixels that it has of it.
    Plane inPanorama(const Plane& known, int apart, int& onSurface) const {
        const int s = camera_.faceSize();
        Vector<3> sum;
        for (int face = 0; face < 6; ++face) {
            const PixelPoint origin = CubeFaceCoords(s, pixel_.x, pixel_.y, face);
            const PlaneFit part = fit(known, face, origin, apart, onSurface);
            double a = 0, b = 0, c = 0;
            if (!part.solve(a, b, c)) continue;

            // A pixel's direction is forward + u·right + v·up, with u and v from -1 to 1 over the face. In
            // these, the fit is a·half·u - b·half·v + constant.
            const Vector<3> topLeft = CubePixelToDirection(s, PixelPoint{face * s, 0});
            const Vector<3> topRight = CubePixelToDirection(s, PixelPoint{face * s + s - 1, 0});
            const Vector<3> bottomLeft = CubePixelToDirection(s, PixelPoint{face * s, s - 1});
            const Vector<3> right = (topRight - topLeft) * 0.5, up = (topLeft - bottomLeft) * 0.5;
            const Vector<3> forward = (topRight + bottomLeft) * 0.5;
            // Pixels 0 and s - 1 stand for -1 and 1. The constant is the fit's value in the middle
            // of the face: with s = 101, face 2 and origin.x = 232, the middle lies 50 + 202 - 232
            // = 20 pixels right of the origin, which adds 20·a.
            const double half = (s - 1) * 0.5;
            const double constant =
                a * (half + face * s - origin.x) + b * (half - origin.y) + c + linearHere_;
            const Vector<3> normal =
                toWorld(right * (a * half) - up * (b * half) + forward * constant, known).unit();
            // toWorld has turned each normal to the known plane's side, so they add up rather than
            // cancel. One from 200 pixels weighs eight times as much as one from 25.
            if (isFinite(normal)) sum += normal * double(part.count());
        }
        // Next to nothing in the sum means that no face gave a usable normal.
        return dot(sum, sum) < 0.0001 ? known : Plane(sum, centre_);
    }

    bool isParallel() const { return camera_.kind() == ViewProj::Kind::Parallel; }
    // What is linear in x and y on a plane: the depth when rays are parallel, else its reciprocal.
    double linear(std::uint32_t code) const {
        return isParallel() ? double(code) : 1 / (camera_.depthOffset() + code);
    }

    // Those on one face, by their places relative to the origin: the pixel's own as that face counts.
    PlaneFit fit(const Plane& known, int face, PixelPoint origin, int apart, int& onSurface) const {
        // An s of 0 means a picture without faces, and is tested before the division by s.
        const auto isOnFace = [&, s = camera_.faceSize()](PixelPoint p) {
            return document_.tiles.contains(p.x, p.y) && (s == 0 || p.x / s == face);
        };
        PlaneFit result;
        for (int down = -FitRadius * apart; down <= FitRadius * apart; down += apart)
            for (int right = -FitRadius * apart; right <= FitRadius * apart; right += apart) {
                const PixelPoint p{origin.x + right, origin.y + down};
                if (!isOnFace(p)) continue;
                const std::uint32_t code = reader_.depth(p);
                if (code == NoDepth || reader_.material(p) != material_) continue;
                // The known plane passes through centre_, so the dot product is the pixel's
                // distance from it. A pixel 5 away in the world may be 0.005 off, plus two depth
                // steps for rounding. The test is written as a negation so that NaN is turned away
                // too.
                const Vector<3> way = reader_.world(p, code) - centre_;
                const double rounding = 2 * depthStep_;
                if (!(std::abs(dot(known.normal(), way)) <= FitTolerance * way.length() + rounding)) continue;
                result.add(right, down, linear(code) - linearHere_);
            }
        onSurface += result.count();
        return result;
    }

    // From a normal in projection space to the world, facing as the known plane does.
    Vector<3> toWorld(const Vector<3>& viewNormal, const Plane& known) const {
        // Where k·(M·p) is constant over a plane, so is (M transposed·k)·p. Each component is
        // therefore k times a projected axis, and no inverse is needed.
        const Vector<3> k = viewNormal.unit();
        const auto& project = camera_.toProjection();
        const Vector<3> normal{dot(k, project.preMultiply(Vector<3>{1, 0, 0})),
                               dot(k, project.preMultiply(Vector<3>{0, 1, 0})),
                               dot(k, project.preMultiply(Vector<3>{0, 0, 1}))};
        return dot(normal, known.normal()) < 0 ? -normal : normal;
    }

    const VumoDocument& document_;
    const ViewProj& camera_;
    const SurfaceReader& reader_;
    const PixelPoint pixel_;
    // Members are set in the order of their declaration: centre_ needs depth_, and depthStep_
    // needs centre_, depth_ and camera_. Reordering them would read some before they are set.
    const std::uint32_t depth_;
    const Point<3> centre_;
    const std::uint16_t material_;
    const double linearHere_, depthStep_;  // the second in the world
};

}  // namespace

// Without a camera all pixels give the same point, so that computeDepthTolerance, for one, comes
// to 0.
Point<3> VumoDocument::pixelToWorld(int x, int y, std::uint32_t depth) const {
    return cameraProjection ? cameraProjection->pixelToWorld(x, y, depth) : Point<3>{};
}

Plane VumoDocument::backgroundPlaneAt(int x) const {
    // With a width of 600, x = 250 lies on the face of columns 200 to 299, and the plane goes
    // through three points at NoDepth along that face. The test for 0 guards the division by face.
    const int face = width() / 6;
    if (!isCubeMap() || face == 0) return picturePlane;
    const int x0 = face * (x / face), x1 = x0 + face - 1;
    return {pixelToWorld(x0, 0, NoDepth), pixelToWorld(x0, height(), NoDepth), pixelToWorld(x1, 0, NoDepth)};
}

Plane VumoDocument::fittedPlaneAt(int x, int y, bool useBase) {
    return fittedPlane(*this, x, y, SurfaceReader(*this, planesFor(useBase)));
}

Plane FittedPlaneWhenStrokeBegan(VumoDocument& document, int x, int y) {
    return fittedPlane(document, x, y, SurfaceReader(document, Planes::WhenStrokeBegan));
}

void FittedPlanesWhenStrokeBegan(VumoDocument& document, int x, int y, std::span<Plane> planes,
                                 bool useBase) {
    // One reader serves the whole row, so a tile opened for one pixel is at hand for the next. It
    // is local to the call, which keeps threads from sharing it.
    RowSurfaceReader reader(document, useBase ? Planes::Base : Planes::WhenStrokeBegan);
    for (Plane& plane : planes) plane = fittedPlane(document, x++, y, reader);
}

ComposedSurfaces::ComposedSurfaces(VumoDocument& itsDocument)
    : document(itsDocument), reader(std::make_unique<RowSurfaceReader>(itsDocument, Planes::Composite)) {}
// Defined here because unique_ptr needs the complete RowSurfaceReader to delete it, and the header
// only declares that class.
ComposedSurfaces::~ComposedSurfaces() = default;
std::uint32_t ComposedSurfaces::depthAt(int x, int y) { return reader->depth({x, y}); }
Plane ComposedSurfaces::fittedPlaneAt(int x, int y) { return fittedPlane(document, x, y, *reader); }

Plane VumoDocument::surfacePlaneAt(int x, int y, bool* noDepth, bool useBase) {
    const SurfaceReader reader(*this, planesFor(useBase));
    const std::uint32_t depth = reader.depth({x, y});
    if (noDepth) *noDepth = depth == NoDepth;
    if (depth == NoDepth) return backgroundPlaneAt(x);

    const Plane fitted = fittedPlaneAt(x, y, useBase);
    // WideFit needs a working camera and a pixel inside the document; failing that, the plane by
    // the direct neighbours is the answer.
    if (!cameraProjection || cameraProjection->kind() == ViewProj::Kind::Invalid || !tiles.contains(x, y))
        return fitted;
    return WideFit(*this, reader, {x, y}).surface(fitted);
}

namespace {

// That one, if it shows.
CutoutSet onlyThat(const VumoDocument& document, const CFloatingCutoutItem* which) {
    // Stays empty for null, and ends up empty for a cutout that is not among the visible ones.
    CutoutSet visible;
    if (which && document.floatingCutouts) document.floatingCutouts->visibleCutouts(visible);
    std::erase_if(visible, [which](const auto& cutout) { return cutout.get() != which; });
    return visible;
}

}  // namespace

Zuv::Handle<CFloatingCutoutItem> CutoutShownAt(VumoDocument& document, PixelPoint pixel) {
    Zuv::Handle<CFloatingCutoutItem> nearest;
    if (document.floatingCutouts) document.floatingCutouts->cutoutAt(nearest, pixel, 0, true);
    // A cutout can stand at the pixel and yet be covered by the picture, which counts as none. The
    // tolerance allows for depths that differ slightly.
    if (nearest && LiesBehind(nearest->data().depthAt(pixel.x, pixel.y),
                              document.compositeDepthAt(pixel.x, pixel.y), DepthTolerance(document)))
        return {};
    return nearest;
}

FaceRects SurroundingsOf(const VumoDocument& document, PixelPoint pixel) {
    FaceRects around(document);
    if (!document.tiles.contains(pixel.x, pixel.y)) return around;
    if (!document.isCubeMap())
        return around.addRect(
            {{pixel.x - FitRadius, pixel.y - FitRadius}, {pixel.x + FitRadius, pixel.y + FitRadius}});
    for (int face = 0; face < around.count(); ++face)
        around.addRect(CubeFaceRect(document.height(), pixel.x, pixel.y, FitRadius, face));
    return around;
}

Plane VumoDocument::surfacePlaneWithCutouts(PixelPoint pixel, const CFloatingCutoutItem* skip,
                                            bool& noDepth) {
    // Has a name so that it lasts until the return: both the search for a cutout and the surface
    // query have to run while it exists.
    const WithoutCutouts others(*this, onlyThat(*this, skip), pixel);
    if (const auto item = CutoutShownAt(*this, pixel)) {
        noDepth = false;
        return item->data().planeAt(pixel.x, pixel.y);
    }
    return surfacePlaneAt(pixel.x, pixel.y, &noDepth);
}

SurfaceFrame VumoDocument::surfaceFrameAt(PixelPoint pixel, const SurfaceFrameOptions& options,
                                          bool keepVInSurface, const CFloatingCutoutItem* skip) {
    const WithoutCutouts others(*this, onlyThat(*this, skip), pixel);
    SurfaceFrame frame;
    if (const auto item = CutoutShownAt(*this, pixel)) {
        frame.origin = pixelToWorld(pixel.x, pixel.y, item->data().depthAt(pixel.x, pixel.y));
        frame.normal = item->data().planeAt(pixel.x, pixel.y).normal();
    } else {
        // Outside the document the origin stays as SurfaceFrame sets it; the normal is still asked
        // for.
        if (tiles.contains(pixel.x, pixel.y))
            frame.origin = pixelToWorld(pixel.x, pixel.y, compositeDepthAt(pixel.x, pixel.y));
        frame.normal = surfacePlaneAt(pixel.x, pixel.y).normal();
    }
    TurnFrameOnSurface(frame, *this, pixel, options, keepVInSurface);
    return frame;
}

void TurnFrameOnSurface(SurfaceFrame& frame, const VumoDocument& document, PixelPoint pixel,
                        const SurfaceFrameOptions& options, bool keepVInSurface) {
    // A vector like this has next to no horizontal part from which a level direction could be
    // taken.
    const auto isVertical = [](const Vector<3>& v) {
        return std::abs(v.x) <= LevelSlope && std::abs(v.y) <= LevelSlope;
    };
    const auto towardsView = [&] {
        if (!document.isCubeMap()) return document.backgroundPlaneAt(pixel.x).normal();
        // In a panorama the view direction changes from pixel to pixel, so it is taken along the
        // pixel's own ray.
        return (document.pixelToWorld(pixel.x, pixel.y, NoDepth) - document.pixelToWorld(pixel.x, pixel.y, 0))
            .unit();
    };

    if (options.fixedAxes && options.normalAsV) {
        frame.u = {1, 0, 0};
        frame.v = {0, 0, -1};
    } else {
        Vector<3> reference = options.viewFacing ? towardsView() : frame.normal;
        // The normal of a floor or ceiling names no level direction, so the view supplies one. If
        // that is vertical too, the fixed axes below take over.
        if (!options.viewFacing && options.level && isVertical(reference)) reference = towardsView();

        if (options.level) {
            if (!isVertical(reference)) {
                // Level and square to the reference. For (0, -1, 0) u is (-1, 0, 0), and with v
                // straight down w becomes (0, -1, 0), the reference again.
                frame.u = Vector<3>{reference.y, -reference.x, 0}.unit();
                frame.v = {0, 0, -1};
            } else {
                // The sign of u follows the reference so that, with v = (0, -1, 0), w points the
                // same way: (0, 0, 1) for a reference facing up, (0, 0, -1) for one facing down.
                frame.u = {reference.z > 0 ? -1.0 : 1.0, 0, 0};
                frame.v = options.normalAsV ? Vector<3>{0, 0, -1} : Vector<3>{0, -1, 0};
            }
        } else {
            frame.u = AcrossSurface(reference);
            // keepVInSurface matters only here. Otherwise v is square to both the reference and u,
            // and so lies in the surface when the reference is its normal.
            const bool alongNormal = options.normalAsV && !options.viewFacing && !keepVInSurface;
            frame.v = alongNormal ? reference : reference.cross(frame.u).unit();
        }
    }
    frame.w = frame.u.cross(frame.v);
}

std::uint32_t VumoDocument::computeDepthTolerance() const {
    // A twentieth of the pixel's diagonal where it is largest, in depth codes.
    constexpr std::uint32_t farthest = 4294967294;
    const double diagonal = pixelToWorld(0, 0, farthest).distance(pixelToWorld(1, 1, farthest));
    // With a depth unit of 0.001 and a diagonal of 0.4 this gives 0.05 / 0.001 · 0.4 = 20 codes.
    const double tolerance = 0.05 / DepthUnit(camera) * diagonal;
    // Written as a negation so that NaN gives 0 as well. The upper limit below is needed because
    // converting a double beyond the integer's range is undefined.
    if (!(tolerance > 0)) return 0;
    return tolerance < 4294967295.0 ? std::uint32_t(tolerance) : 4294967295u;
}
