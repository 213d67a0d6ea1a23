#pragma once

#include <vector>

#include "zuvcore/handle.h"
#include "zuvtarve/cameras.h"
#include "zuvtarve/material.h"

namespace Zuv {

// One light of a scene. Like cameras, lights are asked from several threads at once.
class Light : public Handlable {
public:
    virtual Rgb colour(const Vector<3>& normal) const = 0;  // what a surface with this unit normal gets of it
    virtual bool shadows() const = 0;                       // casts them
    virtual Ray ray() const = 0;                            // its z axis is the way the light travels
    virtual bool directional() const = 0;                   // has such a way: comes from one side
};

// All light of a scene, as renderer and shadows see it. Lights that cast shadows are numbered among
// themselves, from 0.
class Lighting : public Handlable {
public:
    virtual Rgb colour(const Vector<3>& normal) const = 0;
    virtual int shadowCount() const = 0;
    virtual Ray shadowRay(int light) const = 0;
    virtual Rgb unshadowedColour(const Vector<3>& normal) const = 0;  // of the lights that cast no shadow
    virtual Rgb shadowColour(const Vector<3>& normal, int light) const = 0;
    // The way the brightest light travels, among those that cast shadows if there are any; else (0, 0, 0).
    virtual Vector<3> mainDirection() const = 0;
};

// Lights in a list. Empty places count for nothing.
class LightSet : public Lighting {
public:
    Handle<Light>& light(std::size_t index);  // grows the list

    Rgb colour(const Vector<3>& normal) const override;
    int shadowCount() const override;
    Ray shadowRay(int light) const override;
    Rgb unshadowedColour(const Vector<3>& normal) const override;
    Rgb shadowColour(const Vector<3>& normal, int light) const override;
    Vector<3> mainDirection() const override;

private:
    const Light* shadowLight(int number) const;  // or null

    std::vector<Handle<Light>> lights;
};

// Light from all around: one colour from above, one from below, and between them for whatever stands upright.
class AmbientLight : public Light {
public:
    AmbientLight(const Rgb& up, const Rgb& down) : down_(down), half((up + down * -1) * 0.5) {}

    Rgb colour(const Vector<3>& normal) const override { return down_ + half * (1 + normal.z); }
    bool shadows() const override { return false; }
    Ray ray() const override { return {0, 0}; }
    bool directional() const override { return false; }

private:
    Rgb down_, half;
};

// Light from far away, as the sun's. It travels the way a camera of these angles, in degrees, looks.
class ParallelLight : public Light {
public:
    ParallelLight(double azimuth, double elevation, const Rgb& colour, bool castsShadows)
        : frame(azimuth, elevation), colour_(colour), castsShadows_(castsShadows) {}

    Rgb colour(const Vector<3>& normal) const override {
        const double facing = -dot(normal, frame.zAxis);
        return facing > 0 ? colour_ * facing : Rgb{0, 0, 0};
    }
    bool shadows() const override { return castsShadows_; }
    Ray ray() const override { return frame; }
    bool directional() const override { return true; }

private:
    Ray frame;
    Rgb colour_;
    bool castsShadows_;
};

}  // namespace Zuv
