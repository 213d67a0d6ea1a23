#pragma once

#include <algorithm>
#include <iterator>
#include <optional>

#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/worldplane.h"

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
        HorizontalVertical = 0,  // a row or a column of the picture
        Axis = 1,                // along the given axis of the world
        WorldAxes = 2,           // along x, y or z of the world, whichever is nearest
    };

    // With a plane, lines stay on it and end where it goes out of sight. With lockDirection the line is
    // chosen once, until reset; without it, by each point anew.
    Constraint(Type type, const Zuv::Vector<3>& axis, VumoDocument& document,
               const std::optional<WorldPlane>& plane, bool lockDirection);
    ~Constraint() override;

    // Whether it is to be applied now: the Shift key decides, or what is set here.
    bool isActive() const;
    void setActivationCallback(bool (*callback)()) { activationCallback = callback; }

    void start(PixelPoint pixel);  // else the first apply starts it
    void startAtPoint(const Zuv::Point<3>& world);
    void reset();

    // Where the mouse counts as being. Without commit it is only a look ahead, which settles nothing.
    PixelPoint apply(PixelPoint mouse, bool commit);
    // The world point of the last result. False as long as no line is settled, and where there is nothing.
    bool worldPoint(Zuv::Point<3>& world) const;
    // Pulls both ends of a line to where the plane shows.
    void clipSegment(PixelPoint& a, PixelPoint& b) const;

    bool isFor(const VumoDocument& shown) const { return &document == &shown; }

    // Whether it was started there and has no line yet.
    bool isUndecidedAt(PixelPoint pixel) const { return line.kind == Line::Undecided && startPixel == pixel; }

private:
    struct Line {
        enum Kind { NotStarted, Undecided, Column, Row, InPicture, AroundEye, Nowhere } kind = NotStarted;
        Zuv::Vector<3> axis;       // in the world; not of a row or column
        Zuv::Vector<2> direction;  // InPicture: of unit length
        Zuv::Plane viewPlane;      // AroundEye: in projection space
    };

    Line chooseLine(PixelPoint mouse) const;
    Line chooseRowOrColumn(PixelPoint mouse) const;
    std::optional<Line> lineAlong(const Zuv::Vector<3>& direction) const;
    Line lineAroundEye(const Zuv::Vector<3>& normal) const;
    double distance(const Line& from, PixelPoint mouse) const;
    PixelPoint nearestOn(const Line& line, PixelPoint mouse) const;
    Zuv::Vector<3> lookingAt(PixelPoint pixel) const;
    bool pointOnAxis(Zuv::Point<3>& world) const;

    const Type type;
    const Zuv::Vector<3> axis;
    VumoDocument& document;
    const Zuv::Handle<ViewProj> viewProj;
    const std::optional<WorldPlane> worldPlane;
    const bool lockDirection;
    bool (*activationCallback)() = nullptr;

    PixelPoint startPixel;
    Zuv::Point<3> startPoint;
    bool startHidden = false;  // the plane doesn't show there
    Line line;                 // the settled one
    PixelPoint result;         // of the last apply, and the line it lies on
    Line resultLine;
};

// In the order of lists and files.
inline constexpr Constraint::Type ListedConstraints[] = {Constraint::HorizontalVertical,
                                                         Constraint::WorldAxes, Constraint::Axis};
inline int PlaceOfConstraint(int type) {
    return int(std::ranges::find(ListedConstraints, type) - std::begin(ListedConstraints));
}
