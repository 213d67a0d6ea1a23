/*
 * Works out how much light each pixel of a row gets and multiplies its coverage by that.
 * processRow runs the base paint first, then picks the lamp for the light's mode and hands it to
 * shine. The lamps turn millimetres into world units when they are made, so their strength
 * functions work in world units throughout. A strength may come out negative or as no number;
 * shine turns both into darkness.
 */
#include "tvlmain/light/lighteffect.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "zuvvumo/viewproj.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

// Each kind of lamp says how much of its light a place of the world gets, from 0 to 1 and maybe beyond. The
// surface's normal points away from the eye: where the light travels the same way, it is lit.

// What the distance leaves of the light.
class Falloff {
public:
    // rangeIntensity is the percentage left at dirRange, and the straight line through it gives
    // the end. With a range of 100 units and 50 percent, the end is at 200: half the light is left
    // at 100, none at 200. From 100 percent on nothing fades, which also avoids a division by
    // zero.
    Falloff(const LightParameters& light, double unit)
        : fades(light.rangeIntensity < 100),
          end(fades ? light.dirRange / unit / (1 - light.rangeIntensity / 100.0) : 0) {}

    // With an end of 0 the comparison fails even at distance 0, so nothing is divided by it.
    double at(double distance) const { return !fades ? 1 : distance < end ? 1 - distance / end : 0; }

private:
    bool fades;
    double end;  // where it is dark
};

class PointLamp {
public:
    PointLamp(const LightParameters& light, double unit)
        : centre(ToPoint(ToVector(light.dirCentre) / unit)), falloff(light, unit) {}

    double strength(const Point<3>& place, const Vector<3>& normal) const {
        const Vector<3> way = place - centre;
        const double distance = way.length();
        // The first part is the cosine between the light's way and the normal, negative on a
        // surface turned away. At the lamp itself it is no number.
        return dot(normal, way) / distance * falloff.at(distance);
    }

protected:
    Point<3> centre;
    Falloff falloff;
};

class ConeLamp : PointLamp {
public:
    ConeLamp(const LightParameters& light, double unit)
        : PointLamp(light, unit), axis(light.normal), edge(light.coneAngle.cos()) {}

    double strength(const Point<3>& place, const Vector<3>& normal) const {
        // 1 on the axis and 0 at the edge, where the angle from the axis reaches coneAngle. With
        // 60 degrees the edge is 0.5; a place whose cosine is 0.75 is halfway inside and keeps 1 -
        // 0.25 = 0.75 of the light.
        const double inside = (dot((place - centre).unit(), axis) - edge) / (1 - edge);
        // Written so that a place at the lamp's centre, where inside is no number, is dark too. A
        // cone of 0 degrees has an edge of 1 and lights nothing.
        if (!(inside > 0) || edge >= 1) return 0;
        return (1 - (1 - inside) * (1 - inside)) * PointLamp::strength(place, normal);
    }

private:
    Vector<3> axis;
    double edge;
};

// Shines from the side of the surface on which it lies: that part of the line counts.
class LineLamp {
public:
    // Positions along the line are counted from its midpoint, and an infinite half marks the
    // endless line.
    LineLamp(const LightParameters& light, double unit)
        : line{light.alongLine(),
               ToPoint(ToVector(Point<3>::midPoint(light.nonePoint, light.fullPoint)) / unit)},
          half(light.infiniteLine ? INFINITY : light.fullPoint.distance(light.nonePoint) / unit / 2),
          falloff(light, unit) {}

    double strength(const Point<3>& place, const Vector<3>& normal) const {
        return std::isinf(half) ? ofEndless(place, normal) : ofSegment(place, normal);
    }

private:
    Point<3> at(double along) const { return line.point + line.direction * along; }

    double ofSegment(const Point<3>& place, const Vector<3>& normal) const {
        double from = -half, to = half;
        // Negative where that end lies on the eye's side of the surface, as the normal points away
        // from the eye.
        const double first = dot(at(from) - place, normal), second = dot(at(to) - place, normal);
        if (first >= 0 && second >= 0) return 0;
        // Where the line passes through the surface. With a half of 10, first 3 and second -1 it
        // is -10 + 20 * 3 / 4 = 5, so the part from 5 to 10 shines. It is used only when the ends
        // lie on different sides; for a parallel line it may be infinite.
        const double crossing = from + (to - from) * first / (first - second);
        if (first > 0) from = crossing;
        if (second > 0) to = crossing;

        const double foot = dot(place - line.point, line.direction);
        // The fading goes by the nearest point of the part that shines, not of the whole line.
        const double fade = falloff.at(place.distance(at(std::clamp(foot, from, to))));
        // The light is taken to come from the middle of the angle under which the place sees that
        // part.
        return -dot(normal, ((at(from) - place).unit() + (at(to) - place).unit()).unit()) * fade;
    }

    double ofEndless(const Point<3>& place, const Vector<3>& normal) const {
        const double foot = dot(place - line.point, line.direction);
        const double slope = dot(line.direction, normal);
        const double crossing = dot(place - line.point, normal) / slope;
        // A line parallel to the surface has no crossing: all of it lies on one side, and its
        // light comes straight from the foot.
        if (!std::isfinite(crossing)) {
            const Vector<3> way = place - at(foot);
            return dot(normal, way.unit()) * falloff.at(way.length());
        }
        const double side = slope > 0 ? -1 : 1;  // along which the line gets ever farther from the surface
        // The foot counts if it lies on the shining side; otherwise the crossing is the nearest
        // point that shines.
        const double nearest = side * (foot - crossing) >= 0 ? foot : crossing;
        // The endless end is seen in the direction of the line itself, so this is the same middle
        // of the angle as for a segment.
        const Vector<3> middle = (line.direction * side + (at(crossing) - place).unit()).unit();
        return -dot(normal, middle) * falloff.at(place.distance(at(nearest)));
    }

    Zuv::Line<3> line;
    double half;
    Falloff falloff;
};

class Sunlight {
public:
    // The light's normal points to where the light comes from, hence the sign.
    explicit Sunlight(const LightParameters& light) : travels(-light.normal) {}
    double strength(const Point<3>&, const Vector<3>& normal) const { return dot(normal, travels); }

private:
    Vector<3> travels;
};

template <class Lamp>
void shine(const Lamp& lamp, double intensity, StageRow& row, int first, int end) {
    constexpr int widestTile = 256;
    // Indexed like the row's coverage, so end must not exceed widestTile.
    std::array<Zuv::Plane, widestTile> surface;
    FittedPlanesWhenStrokeBegan(*row.document, row.x + first, row.y,
                                std::span(surface).subspan(first, end - first));
    for (int i = first; i < end; ++i) {
        if (row.coverage[i] == 0) continue;
        double share = 0;
        if (row.depth[i] != NoDepth) {
            const Vector<3> normal = surface[i].normal();
            const Point<3> place = row.document->pixelToWorld(row.x + i, row.y, row.depth[i]);
            share = lamp.strength(place, normal) * intensity;
        }
        row.coverage[i] *= share > 0 ? float(std::min(share, 1.0)) : 0;  // nor where it is no number
    }
}

}  // namespace

void LightEffect::processRow(StageRow& row, int first, int end) {
    Paint::processRow(row, first, end);
    const double unit = MillimetresPerWorldUnit(row.document->camera), intensity = light.intensity / 100.0;
    switch (light.dirMode) {
        case LightParameters::Directional:
            return shine(Sunlight(light), intensity, row, first, end);
        case LightParameters::Point:
            return shine(PointLamp(light, unit), intensity, row, first, end);
        case LightParameters::Cone:
            return shine(ConeLamp(light, unit), intensity, row, first, end);
        case LightParameters::Line:
            return shine(LineLamp(light, unit), intensity, row, first, end);
    }
}
