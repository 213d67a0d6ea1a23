#pragma once

#include <optional>

#include "tvlmain/document/pixel.h"
#include "tvlmain/document/worldplane.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"

class ViewProj;
class VumoDocument;

// Holds the mouse to a straight line through the point where a stroke began, while Shift is down. The line is
// chosen by where the mouse goes first, and is straight in the world: in a cube map it looks bent.
//
//     Constraint constraint(type, axis, document, plane, true);
//     for (each point) at = shift ? constraint.apply(at, true) : (constraint.reset(), at);
class Constraint : public Zuv::Handlable {
public:
    enum Type : int {
        HorizontalVertical = 0,  // a row or column of the picture
        Axis = 1,                // along the given axis of the world
        WorldAxes = 2,           // along x, y or z of the world, whichever is nearest
    };

    // With a plane, lines stay on it and end where it goes out of sight. With lockDirection the line is
    // chosen once, until reset; without it, with each point.
    Constraint(Type type, const Zuv::Vector<3>& axis, VumoDocument& document,
               const std::optional<WorldPlane>& plane, bool lockDirection);
    ~Constraint() override;

    // Whether it is to be applied now: by the Shift key, or by what is set here.
    bool isActive() const;
    void setActivationCallback(bool (*callback)()) { activationCallback = callback; }

    void start(PixelPoint pixel);  // else the first apply starts it
    void startAtPoint(const Zuv::Point<3>& world);
    void reset();

    // Where the mouse counts as being. Without commit it is only a look ahead, and the line isn't settled.
    PixelPoint apply(PixelPoint mouse, bool commit);
    // The world point of the last result. False as long as no line is settled, and where nothing is.
    bool worldPoint(Zuv::Point<3>& world) const;
    // Pulls both ends to where the plane shows.
    void clipSegment(PixelPoint& a, PixelPoint& b) const;

    // Started at this pixel, but not far enough from it to have chosen a line.
    bool isUndecidedAt(PixelPoint pixel) const;

private:
    enum class State {
        NotStarted,
        Undecided,
        VerticalLine,
        HorizontalLine,
        ImageLine,
        ViewPlane,
        FixedPoint
    };

    const Type type;
    const Zuv::Vector<3> axis;
    VumoDocument& document;
    const Zuv::Handle<ViewProj> viewProj;
    const std::optional<WorldPlane> worldPlane;
    const bool lockDirection;
    bool (*activationCallback)() = nullptr;

    State state = State::NotStarted;
    PixelPoint startPixel, result;
    Zuv::Point<3> startPoint;
};
