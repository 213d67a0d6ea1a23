#pragma once

#include <cstdint>
#include <vector>

#include "kstnkr/lines/krline.h"
#include "solids/surface.h"

// Sweeps a line into a surface, or into a solid when it is closed:
//
//     const Extrudable profile(line, chordsPerTurn, false, 0.01);
//     const ExtrudeDisplace upwards({0, 0, height});
//     ExtrusionList sweep(profile, upwards, material);
//     sweep.extrude(upwards, false);
//     model.add(sweep.surface());
namespace Zuv {

// Where a sweep takes the points of a profile.
class Extruder {
public:
    virtual ~Extruder() = default;
    virtual Point<3> startPoint(const Point<3>& p) const = 0;
    virtual Point<3> endPoint(const Point<3>& p) const = 0;
    virtual Vector<3> direction() const = 0;
    virtual bool doReverse() const { return false; }  // the profile is built at the end, and swept back
};

// Straight on.
class ExtrudeDisplace final : public Extruder {
public:
    explicit ExtrudeDisplace(const Vector<3>& displacement);  // GeometryError 1210 for less than one unit

    Point<3> startPoint(const Point<3>& p) const override { return p; }
    Point<3> endPoint(const Point<3>& p) const override { return p + displacement_; }
    Vector<3> direction() const override { return displacement_.unit(); }

private:
    Vector<3> displacement_;
};

// A line as the profile of a sweep. The first point of a closed one stands at its end again.
struct Extrudable {
    std::vector<Point<3>> points;
    std::vector<bool> creases;  // at each point, whether there is a corner
    bool closed = false;

    // Arcs get so many chords for a full turn. A corner turns by more than the angle, in radians.
    Extrudable(const KRLineLike& line, unsigned chordsPerTurn, bool forceOpen, double creaseAngle);

    void reverse();
    void transform(const Transform<3>& transform);
};

class ExtrusionList {
public:
    ExtrusionList(const Extrudable& profile, const Extruder& extruder, Quark matstyle);

    // One step of the sweep: a face for each edge of the profile and, at first, what closes both ends. Smooth
    // is for the edges along the profile; those along the sweep are smooth where the profile has no corner.
    void extrude(const Extruder& extruder, bool smoothBase);
    void moveProfile(const Extruder& extruder);  // to where the extruder starts

    const Handle<KSTNSurface>& surface() const { return surface_; }

private:
    struct EdgeExtrusion {
        Clump::PointRef from, to;
        Clump::EdgeRef capEdge = nullptr;  // of the far end, along this piece
        Clump::EdgeRef partner = nullptr;  // waits for the next face here
        bool smooth = false;               // at `from`
        std::uint32_t tag = 0;
    };

    void closeNearEnd(const std::vector<Clump::PointRef>& points);

    Handle<KSTNSurface> surface_ = KSTNSurface::create();
    std::vector<EdgeExtrusion> run_;
    Clump::FaceRef cap_ = nullptr;
    bool capPending_ = false;
};

}  // namespace Zuv
