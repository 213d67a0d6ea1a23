#pragma once

#include <vector>

#include "zuvcore/point.h"
#include "zuvtarve/model.h"

inline constexpr int LongestSide = 30000;  // of a picture, in pixels

// A light that the user sets: far away, as the sun. Angles are in degrees; azimuths run clockwise from north.
struct ViewLight {
    double azimuth = 210, elevation = 60;
    double intensity = 1;  // 0 is off
    bool castsShadows = true;

    friend bool operator==(const ViewLight&, const ViewLight&) = default;
};

// How a model is seen: where from, through which lens, in what light. Points are normalised: the model's
// bounding sphere is the unit sphere around the origin.
struct ViewParameters {
    static constexpr double ParallelLens = 4.6;  // radii of the model, for a lens of 1 in a parallel view

    double ambientUp = 0.4, ambientDown = 0.1;  // the light from all around on what faces up, and down
    std::vector<ViewLight> lights{{210, 60, 1}, {0, 30, 0}, {180, 30, 0}, {90, 30, 0}, {270, 30, 0}};

    Zuv::Point<3> eye{-2, -2, 1.5}, target;
    double centreShiftX = 0, centreShiftY = 0;  // of the lens, in halves of the picture's width and height
    // From the picture's middle to its corner: at distance 1, or for a parallel view in units of
    // ParallelLens.
    double lens = 0.8;
    bool parallel = false;
    enum Perspective { Ordinary, UprightPicture, AxisPicture };  // the plane of the picture
    int perspectiveKind = Ordinary;

    bool smooth = false, shadows = false;

    Zuv::Vector<3> direction() const;  // from eye to target, or (0, 0, 1) when they are one

    // Where the eye stands as seen from the target, in degrees; azimuth 0 is to the north. 0 and 0 when eye
    // and target are one.
    struct Orbit {
        double azimuth = 0, elevation = 0;
    };
    Orbit orbitAngles() const;
    void orbitTo(Orbit angles);  // keeps the distance, and centres the picture

    // Takes the place and the lens of a view that the model names. The size is that of the picture; it
    // changes its shape to that of the view if it adopts that.
    void setFromNamedView(const Zuv::Point<3>& modelCentre, double modelSize, const Zuv::NamedView& named,
                          int& width, int& height, bool adoptAspect);

    // Whether a user would call it the same view; the centre doesn't count.
    bool looksLike(const ViewParameters& other) const;
};
