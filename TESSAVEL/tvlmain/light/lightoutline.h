#pragma once

#include "tvlmain/light/lightparameters.h"
#include "tvlmain/pseudocursor/handlespace.h"
#include "tvlmain/pseudocursor/worldoutline.h"

// A lamp as wires in the picture: where it is, how far it reaches and where it shines. All in the units of
// the document's world. The directional light has none: it is nowhere.
class LightOutline {
public:
    LightOutline(const LightParameters& light, const VumoDocument& document);

    void draw(Platform::Context& context, VumoViewBase& view) const;
    // The same before it is set: lines that have no end go on beyond the picture.
    void drawPreview(Platform::Context& context, VumoViewBase& view) const;

    // Faces the viewer, and holds the centre, the cone's axis or the line.
    Zuv::Plane facingPlane() const;
    Zuv::Point<3> coneEnd() const { return centre + axis * range; }

    const LightParameters& light;
    const HandleSpace space;
    const double unit;  // millimetres
    const Zuv::Point<3> centre, full, none;
    const double range;
    const Zuv::Vector<3> axis;  // of the cone, or from one end of the line to the other

private:
    void drawCone(Platform::Context& context, VumoViewBase& view, double sides) const;
    void drawTube(Platform::Context& context, VumoViewBase& view, double beyond) const;
    void drawMarker(Platform::Context& context, VumoViewBase& view, const Zuv::Point<3>& place) const;

    const Zuv::Vector<3> sight;
    const FacingAxes axes;  // around the axis
};

// How long a line in the world is that takes so many pixels there.
double WorldLength(const VumoDocument& document, const Zuv::Point<3>& place, double pixels);
// So long that it leaves every picture.
double EndlessLength(const VumoDocument& document, const Zuv::Point<3>& from);
