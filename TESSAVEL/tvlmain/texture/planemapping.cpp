/*
 * Turns pixels into positions on a textured plane and averages the texture over what each pixel,
 * or a strip around it, covers. The constructors reduce the plane to linear forms of the pixel
 * position, and across and down divided by the weight give the texel. An evenFootprint_ above zero
 * means that one position and one footprint do for a pixel. Otherwise sample and sampleRow map
 * four corners and pass them to samplePixel, which takes one box, several slices or the part
 * before the horizon. setSampleQuad comes after construction, as it replaces pixels by strips and
 * switches the even way off.
 */
#include "tvlmain/texture/planemapping.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/preferences/preferences.h"
#include "zuvcore/extent.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr double MostStretched = 2;  // a pixel's view of the texture that one sample is enough for

int samplesByPreference() {
    // Read once, at the first call, so a preference changed later has no effect while the program
    // runs.
    static const int most = [] {
        std::int32_t stored = 1;
        GetPrefMaxTextureSamples(stored);
        return std::clamp(int(stored), 1, 64);
    }();
    return most;
}

// A function of points in projection space as one of the world's would be there.
Vector<3> gradientInView(const Vector<3>& world, const ViewProj& projection) {
    // A gradient is carried over by its products with the world's images of the three axes. The
    // constant part is lost here, and the constructor gets it from the frame's value at the
    // projection's origin.
    const auto& toWorld = projection.toWorld();
    return {dot(world, toWorld.preMultiply(Vector<3>{1, 0, 0})),
            dot(world, toWorld.preMultiply(Vector<3>{0, 1, 0})),
            dot(world, toWorld.preMultiply(Vector<3>{0, 0, 1}))};
}

double largerSide(const Zuv::Extent<2>& box) {
    return std::max(box.max.x - box.min.x, box.max.y - box.min.y);
}

// The footprint is half the larger side, which is also how setEven measures it. A box from 10 to
// 14 across and 3 to 5 down is sampled at (12, 4) with a footprint of 2.
TextureSample sampleBox(const Texture2d& texture, const Zuv::Extent<2>& box) {
    TextureSample sample;
    texture.sample(sample.colour, sample.alpha, (box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2,
                   largerSide(box) / 2);
    return sample;
}

// Has an image begin where a pixel does, by moving it half a pixel at most. Pixels then show whole texels,
// wherever it hangs: the texels themselves in its own size, and their mean at half of it. That needs a side
// that runs along the pixels, and texels that are no larger than they; else it stays where it is. The texel
// is a function of x, y and 1.
bool beginAtPixel(Vector<3>& texel) {
    constexpr double rounding = 1e-6;
    // Images hang on the middle of a pixel or between two, and rounding must not part those that hang alike.
    constexpr double nearby = 0.01;
    const bool runsDown = std::abs(texel.y) > std::abs(texel.x);
    double &step = runsDown ? texel.y : texel.x, &aside = runsDown ? texel.x : texel.y;
    // Written as a negation so that a step that is not a number is turned down too. On false the
    // texel is left untouched, which the callers rely on.
    if (!(std::abs(step) >= 1 - rounding) || std::abs(aside) > rounding * std::abs(step)) return false;
    aside = 0;
    // With a step of 1 and z at -3, the image begins at 3, ceil(2.99) is 3 and z becomes -2.5, so
    // pixel 3 reads 0.5, the middle of the first texel. A start of 3.005 gives the same, where
    // without the tolerance it would jump to 4.
    texel.z = step * (0.5 - std::ceil(-texel.z / step - nearby));
    return true;
}

// Whether the plane has one depth all over the picture. Its normal is one in projection space.
bool facesEye(const Vector<3>& normal, const ViewProj& projection) {
    constexpr double even = 1e-5;
    const auto length = [&](const Vector<3>& way) { return projection.toWorld().preMultiply(way).length(); };
    // Compares how far the depth moves per pixel with the width of a pixel, both as lengths in the
    // world because depth and pixels may be scaled differently. Multiplying by the normal's z
    // instead of dividing keeps a plane seen edge on from dividing by zero.
    return length({0, 0, std::hypot(normal.x, normal.y)}) <= even * std::abs(normal.z) * length({1, 0, 0});
}

}  // namespace

FlatFrame::FlatFrame(double texelWidth, double texelHeight, Zuv::Angle angle, const Point<2>& hook,
                     const Point<2>& origin) {
    // Builds the linear function that has the value hooked at the origin. With texels 2 pixels
    // wide, no angle, a hook of 5 and an origin at 10, it is 0.5 x + 0, which gives 5 at 10. The
    // texel sizes must not be zero.
    const auto from = [&](double right, double below, double hooked) -> Vector<3> {
        return {right, below, hooked - right * origin.x - below * origin.y};
    };
    across = from(angle.cos() / texelWidth, angle.sin() / texelWidth, hook.x);
    down = from(-angle.sin() / texelHeight, angle.cos() / texelHeight, hook.y);
}

PlaneMapping::PlaneMapping(const FlatFrame& frame) : mostSamples_(samplesByPreference()) {
    const auto atPixels = [](Vector<3> texel) {
        if (!beginAtPixel(texel)) texel.z += (texel.x + texel.y) / 2;  // at their middles
        return texel;
    };
    setEven(atPixels(frame.across), atPixels(frame.down));
}

// Each pixel covers the same part of the texture.
void PlaneMapping::setEven(const Vector<3>& across, const Vector<3>& down) {
    // The weight is 1 at every pixel, so sampleEven can do without the division.
    forms_[0] = {{0, 0, 1}, across, down};
    const double right = std::hypot(across.x, down.x), below = std::hypot(across.y, down.y);
    // A more stretched pixel leaves the footprint unset, and samplePixel then cuts it into slices.
    // Steps of 2 and 1 texels still pass, with a footprint of 1; steps of 3 and 1 don't.
    if (std::max(right, below) <= MostStretched * std::min(right, below))
        evenFootprint_ =
            std::max(std::abs(across.x) + std::abs(across.y), std::abs(down.x) + std::abs(down.y)) / 2;
}

PlaneMapping::PlaneMapping(const Zuv::Plane& surface, const TextureFrame& frame, const ViewProj& projection)
    : faceSize_(projection.faceSize()), mostSamples_(samplesByPreference()) {
    double scale;
    const Zuv::Plane plane = projection.toViewPlane(surface, scale);
    const Vector<3> across = gradientInView(frame.across, projection);
    const Vector<3> down = gradientInView(frame.down, projection);
    const Point<2> offset = frame.at(projection.toWorld().preMultiply(Point<3>{}));
    Vector<3> n = plane.normal();
    double distance = plane.offset();

    if (projection.kind() == ViewProj::Kind::Parallel) {
        // The depth at a pixel is found by dividing by n.z, which a plane along the line of sight
        // doesn't allow.
        if (n.z == 0) return;
        const auto form = [&](const Vector<3>& g, double constant) -> Vector<3> {
            // Puts the plane's depth, (distance - n.x x - n.y y) / n.z, into the gradient, which
            // leaves a function of x and y alone.
            return {g.x - g.z * n.x / n.z, g.y - g.z * n.y / n.z, g.z * distance / n.z + constant};
        };
        Vector<3> u = form(across, offset.x), v = form(down, offset.y);
        if (facesEye(n, projection)) beginAtPixel(u), beginAtPixel(v);
        setEven(u, v);
        return;
    }
    if (distance == 0 || projection.kind() == ViewProj::Kind::Invalid) return;
    // With a positive distance, a positive weight means that the plane lies in front of the eye,
    // which all later tests of the weight count on. The turn must come before u and v, as they are
    // made of both values.
    if (distance < 0) n = -n, distance = -distance;
    // The plane's point on a ray r is r·distance / (n · r).
    const Vector<3> u = n * offset.x + across * distance, v = n * offset.y + down * distance;
    if (!projection.isCubeMap()) {
        forms_[0] = {n, u, v};
        return;
    }
    // The faces lie side by side, so face 2 of size 256 begins at x = 512. Each gets forms that
    // take the x of the whole picture, which is why the origin is moved back by the face's left
    // side. The direction is taken to change linearly over a face.
    for (int face = 0; face < 6; ++face) {
        const int left = face * faceSize_, last = std::max(faceSize_ - 1, 1);
        const Vector<3> corner = CubePixelToDirection(faceSize_, PixelPoint{left, 0});
        const Vector<3> right =
            (CubePixelToDirection(faceSize_, PixelPoint{left + faceSize_ - 1, 0}) - corner) / last;
        const Vector<3> below =
            (CubePixelToDirection(faceSize_, PixelPoint{left, faceSize_ - 1}) - corner) / last;
        const Vector<3> origin = corner - right * left;
        const auto form = [&](const Vector<3>& g) -> Vector<3> {
            return {dot(g, right), dot(g, below), dot(g, origin)};
        };
        forms_[std::size_t(face)] = {form(n), form(u), form(v)};
    }
}

// The steps are in homogeneous coordinates, one for each face, and the strip reaches count of them
// to either side. A long strip may take more slices than the preference allows: a count of 40
// permits at least 20.
void PlaneMapping::setSampleQuad(const std::array<Vector<3>, 6>& steps, int count) {
    isPixel_ = false;
    evenFootprint_ = 0;
    for (std::size_t face = 0; face < steps.size(); ++face) strips_[face] = steps[face] * count;
    mostSamples_ = std::max(samplesByPreference(), count / 2);
}

PlaneMapping::Homogeneous PlaneMapping::map(const Form& form, double x, double y, double z) {
    const Vector<3> at{x, y, z};
    return {dot(form.weight, at), dot(form.across, at), dot(form.down, at)};
}

int PlaneMapping::faceAt(double x) const {
    // A pixel reaches half its width to each side of its whole number, hence the 0.5. With faces
    // of 256, x = 255.4 is still on face 0 and 255.5 on face 1. Places beyond the ends use the
    // nearest face.
    return faceSize_ == 0 ? 0 : int(std::clamp((x + 0.5) / faceSize_, 0.0, 5.0));
}

Point<2> PlaneMapping::textureAt(double x, double y) const {
    const Homogeneous p = map(forms_[std::size_t(faceAt(x))], x, y);
    // Where the plane isn't seen the result is (0, 0), which callers can't tell from a real
    // position there.
    return p.weight > 0 ? Point<2>{p.across / p.weight, p.down / p.weight} : Point<2>{};
}

PlaneMapping::Corners PlaneMapping::cornersAt(int face, double x, double y) const {
    const Form& form = forms_[std::size_t(face)];
    if (isPixel_) {
        const auto corner = [&](double dx, double dy) { return cornerOf(map(form, x + dx, y + dy)); };
        return {corner(-0.5, -0.5), corner(0.5, -0.5), corner(0.5, 0.5), corner(-0.5, 0.5)};
    }
    // The strip is as wide as a pixel, and half a pixel longer than the way to each side.
    const Vector<3>& strip = strips_[std::size_t(face)];
    // The direction in which the pixel moves in the picture as the strip sets out: the derivative
    // of (x + t strip.x) / (1 + t strip.z) at t = 0, and likewise for y.
    const Vector<2> way{strip.x - x * strip.z, strip.y - y * strip.z};
    const double length = way.length();
    // Without any movement this gives the plain square of the pixel.
    const Vector<2> along = length > 0 ? way * (0.5 / length) : Vector<2>{0.5, 0}, beside{-along.y, along.x};
    const auto corner = [&](double end, double side) {
        const Vector<2> off = along * end + beside * side;
        const double z = 1 + end * strip.z;
        // The offset is in pixels, so it is multiplied by z to survive the later division by it.
        return cornerOf(map(form, x + end * strip.x + off.x * z, y + end * strip.y + off.y * z, z));
    };
    return {corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)};
}

TextureSample PlaneMapping::sampleEven(const Texture2d& texture, double x, double y) const {
    const Vector<3> at{x, y, 1};
    TextureSample sample;
    texture.sample(sample.colour, sample.alpha, dot(forms_[0].across, at), dot(forms_[0].down, at),
                   evenFootprint_);
    return sample;
}

TextureSample PlaneMapping::sample(const Texture2d& texture, double x, double y) const {
    if (evenFootprint_ > 0) return sampleEven(texture, x, y);
    return samplePixel(texture, cornersAt(faceAt(x), x, y));
}

void PlaneMapping::sampleRow(const Texture2d& texture, int x, int y, std::span<TextureSample> row) const {
    if (evenFootprint_ > 0) {
        for (TextureSample& sample : row) sample = sampleEven(texture, x++, y);
        return;
    }
    int before = -1;
    Corners corners;
    for (TextureSample& sample : row) {
        const int face = faceAt(x);
        if (isPixel_ && before == face) {  // a pixel's right side is the next one's left
            const Form& form = forms_[std::size_t(face)];
            // The old right corners must be moved over before they are replaced. Strips can't
            // share corners like this, since their direction changes with x, and neither can
            // pixels on two faces, whose forms differ.
            corners[0] = corners[1];
            corners[3] = corners[2];
            corners[1] = cornerOf(map(form, x + 0.5, y - 0.5));
            corners[2] = cornerOf(map(form, x + 0.5, y + 0.5));
        } else {
            corners = cornersAt(face, x, y);
        }
        sample = samplePixel(texture, corners);
        before = face;
        ++x;
    }
}

TextureSample PlaneMapping::samplePixel(const Texture2d& texture, const Corners& corners) const {
    const int visible =
        int(std::ranges::count_if(corners, [](const Corner& c) { return c.seen.weight > 0; }));
    if (visible == 0) return {{}, 0};
    const Quad quad{corners[0].seen, corners[1].seen, corners[2].seen, corners[3].seen};
    if (visible < 4) return sampleVisible(texture, quad);

    const auto squared = [&](std::size_t a, std::size_t b) {
        const Vector<2> way = corners[b].at - corners[a].at;
        return dot(way, way);
    };
    const double first = std::max(squared(0, 1), squared(3, 2)),
                 second = std::max(squared(1, 2), squared(0, 3));
    const double longer = std::max(first, second), shorter = std::min(first, second);
    // Both are squares of lengths, so the limit is squared as well. Two sides of zero length pass
    // here too and don't reach the division below.
    if (longer <= MostStretched * MostStretched * shorter) {
        Zuv::Extent<2> box;
        for (const Corner& corner : corners) box |= corner.at;
        return sampleBox(texture, box);
    }

    // Long and thin: slices across its length.
    const int count = longer > double(mostSamples_) * mostSamples_ * shorter
                          ? mostSamples_
                          : int(std::sqrt(longer / shorter));
    // From 0 to 1 along the longer sides.
    const std::array<std::size_t, 4> order =
        first >= second ? std::array<std::size_t, 4>{0, 1, 3, 2} : std::array<std::size_t, 4>{0, 3, 1, 2};
    // Mixes before dividing by the weight, so the slices are even in the picture and follow the
    // perspective in the texture. All four weights are positive here, and so are those in between,
    // which sampleWhole needs for its division.
    const auto between = [&](std::size_t from, std::size_t to, double part) -> Homogeneous {
        const Homogeneous &a = quad[order[from]], &b = quad[order[to]];
        return {a.weight + (b.weight - a.weight) * part, a.across + (b.across - a.across) * part,
                a.down + (b.down - a.down) * part};
    };
    double alpha = 0, red = 0, green = 0, blue = 0;
    for (int i = 0; i < count; ++i) {
        const double from = double(i) / count, to = double(i + 1) / count;
        const TextureSample slice = sampleWhole(
            texture, {between(0, 1, from), between(0, 1, to), between(2, 3, to), between(2, 3, from)});
        // Colours count by their coverage: a full slice with a red of 200 and a clear one give a
        // red of 200 at an alpha of 0.5, not a darkened 100.
        alpha += slice.alpha;
        red += slice.alpha * slice.colour.red;
        green += slice.alpha * slice.colour.green;
        blue += slice.alpha * slice.colour.blue;
    }
    if (!(alpha > 0)) return {{}, 0};
    const auto channel = [alpha](double c) { return std::uint8_t(c / alpha + 0.5); };
    return {{channel(red), channel(green), channel(blue)}, float(alpha / count)};
}

TextureSample PlaneMapping::sampleWhole(const Texture2d& texture, const Quad& quad) {
    Zuv::Extent<2> box;
    for (const Homogeneous& p : quad) box |= Point<2>{p.across / p.weight, p.down / p.weight};
    return sampleBox(texture, box);
}

// The plane's horizon goes through the pixel.
TextureSample PlaneMapping::sampleVisible(const Texture2d& texture, const Quad& quad) {
    // Hidden corners stay out of the box, for dividing by their weight would give places behind
    // the eye.
    Zuv::Extent<2> box;
    int visible = 0;
    std::size_t lone = 0;  // the only corner that is seen, or that isn't
    for (const Homogeneous& p : quad)
        if (p.weight > 0) {
            box |= Point<2>{p.across / p.weight, p.down / p.weight};
            ++visible;
        }
    for (std::size_t i = 0; i < 4; ++i)
        if ((quad[i].weight > 0) == (visible == 1)) lone = i;

    // How much of the side from one corner to the next is seen.
    const auto seen = [&](std::size_t a, std::size_t b) {
        const double from = quad[a % 4].weight, to = quad[b % 4].weight;
        if ((from > 0) == (to > 0)) return from > 0 ? 1.0 : 0.0;
        // The weight runs linearly along the side and is zero at the horizon, so weights of 3 and
        // -1 leave 3/4 seen. The signs differ here, so the divisor isn't zero.
        return std::max(from, to) / std::abs(from - to);
    };
    double part = 0;
    if (visible == 1) {
        // A lone seen corner cuts off a triangle: with half of both its sides seen, it is 0.125 of
        // the pixel. A lone hidden corner takes away such a triangle and leaves 0.875.
        part = 0.5 * seen(lone, lone + 1) * seen(lone, lone + 3);
    } else if (visible == 3) {
        part = 1 - 0.5 * (1 - seen(lone, lone + 1)) * (1 - seen(lone, lone + 3));
    } else {  // those between a seen and a hidden corner lie opposite
        const bool firstSides = (quad[0].weight > 0) != (quad[1].weight > 0);
        part = firstSides ? (seen(0, 1) + seen(2, 3)) / 2 : (seen(1, 2) + seen(3, 0)) / 2;
    }
    TextureSample sample = sampleBox(texture, box);
    sample.alpha *= float(part);
    return sample;
}
