/*
 * Turns the outlines of letters into solids with a front, a back and a strip of sides. Each
 * glyph's curves are traced into rings of points, which are sorted by size to find out which are
 * holes in which. Every outer ring is then extruded together with its holes, after all of them
 * have been turned the way the extruder needs. The faces of all glyphs gather in one surface,
 * whose edges are paired at the end.
 */
#include "solids/glyphsolids.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Zuv {

namespace {

using Ring = std::vector<Point<2>>;  // y upwards, in units of the solids; the last joins the first

struct Contour {
    Ring ring;
    double area;  // twice; positive when it runs counter-clockwise
    int parent = -1;

    // Ring and area change together, so that the sign of the area keeps telling the direction.
    void turn(bool counterClockwise) {
        if ((area > 0) == counterClockwise) return;
        std::ranges::reverse(ring);
        area = -area;
    }
};

double squaredDistance(const Point<2>& a, const Point<2>& b) {
    const Vector<2> between = b - a;
    return between.x * between.x + between.y * between.y;
}
Point<2> middle(const Point<2>& a, const Point<2>& b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }
double crossed(const Vector<2>& a, const Vector<2>& b) { return a.x * b.y - a.y * b.x; }

class Tracer {
public:
    // The tolerance is in units of the glyph. Its lower bound of 1500 / scale comes to 1500 units
    // of the solids, or 0.15 of the caller's, so small text gets fewer corners.
    Tracer(const GlyphOutline& itsGlyph, double itsScale)
        : glyph(itsGlyph), scale(itsScale), tolerance(std::max(itsGlyph.diagonal / 2000, 1500 / itsScale)) {}

    Ring trace(const GlyphOutline::Contour& contour) {
        ring.clear();
        add(contour.start);
        Point<2> from = contour.start;
        for (const GlyphOutline::Curve& curve : contour.curves) {
            flatten(from, curve.control, curve.end, 0);
            from = curve.end;
        }
        while (ring.size() > 2 && squaredDistance(ring.back(), ring.front()) < 1) ring.pop_back();
        return std::move(ring);
    }

private:
    void add(const Point<2>& p) {
        // The outline has y downwards, so the sign changes here. That also reverses the direction
        // of the ring, which is why areas are taken from the traced points.
        const Point<2> at{(p.x + glyph.origin.x) * scale, -(p.y + glyph.origin.y) * scale};
        if (ring.empty() || squaredDistance(ring.back(), at) >= 1) ring.push_back(at);
    }

    // Halves a quadratic curve until each piece is close to its chord. The point at half way lies
    // on the curve and is where both halves meet. Only end points are added, so the start must be
    // in the ring already.
    void flatten(const Point<2>& from, const Point<2>& control, const Point<2>& to, int depth) {
        constexpr int deepest = 16;  // a curve that is no number would never end
        const Vector<2> chord = to - from;
        const double length = std::hypot(chord.x, chord.y);
        const Point<2> half1 = middle(from, control), half2 = middle(control, to), at = middle(half1, half2);
        const auto along = [&](const Vector<2>& v) { return v.x * chord.x + v.y * chord.y; };
        // The control point has to lie between the ends, or the curve would reach beyond its
        // chord. The cross product is the distance from the chord times its length: from (0,0)
        // over (5,2) to (10,0) the middle is (5,1), which gives 10 against tolerance * 10, so a
        // tolerance of 1 is just enough.
        const bool isFlat = along(control - from) >= 0 && along(control - to) <= 0 &&
                            std::abs(crossed(chord, at - from)) <= tolerance * length;
        if (!(length > 0) || isFlat || depth == deepest) return add(to);
        flatten(from, half1, at, depth + 1);
        flatten(at, half2, to, depth + 1);
    }

    const GlyphOutline& glyph;
    const double scale, tolerance;
    Ring ring;
};

// How often the ring runs around the point, in half turns; no number when the point is one of its corners.
double halfTurns(const Ring& ring, const Point<2>& p) {
    double sum = 0;
    // The side from the last corner to the first is left out. Its share is less than one half turn
    // for a point off that side, so a point within a simple ring still gets more than 1 and one
    // outside less than 1. In a square, the centre gets 3 * 0.5 = 1.5.
    for (std::size_t i = 0; i + 1 < ring.size(); ++i) {
        const Vector<2> a = ring[i] - p, b = ring[i + 1] - p;
        if (squaredDistance(ring[i], p) == 0 || squaredDistance(ring[i + 1], p) == 0) return std::nan("");
        sum += std::atan2(crossed(a, b), a.x * b.x + a.y * b.y);
    }
    return sum / std::numbers::pi;
}

// The first corner that is not shared with the other ring decides, which holds as long as the
// contours don't cross. If all are shared, the answer is no.
bool isInside(const Contour& contour, const Contour& other) {
    for (const Point<2>& p : contour.ring)
        if (const double turns = halfTurns(other.ring, p); std::isfinite(turns))
            return std::trunc(turns) != 0;
    return false;
}

// The smallest first. A contour inside a hole is a letter's part of its own again.
std::vector<Contour> contoursOf(const GlyphOutline& glyph, double scale) {
    std::vector<Contour> contours;
    Tracer tracer(glyph, scale);
    for (const GlyphOutline::Contour& contour : glyph.contours) {
        Ring ring = tracer.trace(contour);
        if (ring.size() < 3) continue;
        double area = 0;
        for (std::size_t i = 0; i < ring.size(); ++i) {
            const Point<2>&a = ring[i], &b = ring[(i + 1) % ring.size()];
            area += a.x * b.y - a.y * b.x;
        }
        contours.push_back({std::move(ring), area});
    }
    // A contour can only lie in a larger one, so parents have higher indices and the first match
    // is the closest one around it.
    std::ranges::sort(contours, {}, [](const Contour& c) { return std::abs(c.area); });
    const int count = int(contours.size());
    for (int i = 0; i < count; ++i)
        for (int k = i + 1; k < count && contours[i].parent < 0; ++k)
            if (isInside(contours[i], contours[k])) contours[i].parent = k;
    // Goes from large to small, so that a parent is settled before its children are looked at.
    // With three nested contours the parents 1, 2, -1 become -1, 2, -1: the innermost is an outer
    // ring again. Afterwards no parent has a parent.
    for (int i = count - 1; i >= 0; --i)
        if (const int parent = contours[i].parent; parent >= 0 && contours[parent].parent >= 0)
            contours[i].parent = -1;
    return contours;
}

class Extruder {
public:
    Extruder(Quark front, Quark side, double itsDepth)
        : frontMaterial(front), sideMaterial(side), depth(itsDepth) {}

    // The outer ring runs counter-clockwise, those of holes clockwise.
    void add(std::span<const Ring* const> rings) {
        const auto front = surface->addFace(frontMaterial, surface->newTag());
        for (const Ring* ring : rings) addLoop(front, *ring, depth);
        const auto back = surface->addFace(frontMaterial, surface->newTag());
        // Reversed, so that the back looks away from the front.
        for (const Ring* ring : rings) addLoop(back, Ring(ring->rbegin(), ring->rend()), 0);
        const std::uint32_t sides = surface->newTag();
        for (const Ring* ring : rings) {
            Point<2> last = ring->back();
            for (const Point<2>& p : *ring) {
                // This order runs along the back and the front against the direction of their own
                // rings, so each edge is used once each way. Around a hole the ring is clockwise
                // and the sides look into the opening.
                const Point<3> corners[] = {upright(last, 0), upright(p, 0), upright(p, depth),
                                            upright(last, depth)};
                surface->addLoopByPoints(surface->addFace(sideMaterial, sides), corners, points);
                last = p;
            }
        }
    }

    const Handle<KSTNSurface> surface = KSTNSurface::create();

private:
    // The height goes towards negative y: the front at `depth` is nearest to a reader who looks
    // along y, and the back stands at y = 0.
    static Point<3> upright(const Point<2>& p, double height) { return {p.x, -height, p.y}; }
    void addLoop(Clump::FaceRef face, const Ring& ring, double height) {
        std::vector<Point<3>> corners;
        corners.reserve(ring.size());
        for (const Point<2>& p : ring) corners.push_back(upright(p, height));
        surface->addLoopByPoints(face, corners, points);
    }

    const Quark frontMaterial, sideMaterial;
    const double depth;
    PointLocator points;
};

}  // namespace

Handle<KSTNSurface> GlyphOutlinesToPolygons(Quark frontMaterial, Quark sideMaterial, double scale,
                                            double depth, std::span<const GlyphOutline> glyphs,
                                            const std::function<void()>& checkpoint) {
    Extruder extruder(frontMaterial, sideMaterial, depth / GlyphSolidUnit);
    KSTNSurface& surface = *extruder.surface;
    surface.clump().checkpoint = checkpoint;
    for (const GlyphOutline& glyph : glyphs) {
        surface.clump().countStep(0x40);  // a letter has some dozen faces
        // With a scale of 0.01, one unit of the glyph becomes 100 units of the solids.
        std::vector<Contour> contours = contoursOf(glyph, scale / GlyphSolidUnit);
        for (int i = 0; i < int(contours.size()); ++i) {
            // Holes are added along with their outer ring.
            if (contours[i].parent >= 0) continue;
            contours[i].turn(true);
            std::vector<const Ring*> rings{&contours[i].ring};
            for (Contour& hole : contours)
                if (hole.parent == i) {
                    hole.turn(false);
                    rings.push_back(&hole.ring);
                }
            extruder.add(rings);
        }
    }
    surface.consolidate();
    surface.pairEdges();
    surface.setSmoothingAngle(std::numbers::pi / 6);
    // The surface outlives this call, and what the checkpoint refers to may not.
    surface.clump().checkpoint = {};
    return extruder.surface;
}

}  // namespace Zuv
