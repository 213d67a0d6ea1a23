#pragma once

#include <optional>

#include "tvlmain/shape/shapesettings.h"
#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/viewproj.h"
#include "zuvvumo/worldplane.h"

class VumoDocument;

// A rectangle somewhere in the world or on the picture, or the ellipse in it. Its outline and its paint are
// made from the same figure, so that they lie in the same place.
struct ShapeFigure {
    int kind = ShapeSettings::Rectangle;
    bool isInWorld = false;       // else in pixels, with z = 0
    Zuv::Point<3> corner;         // at which the drag began
    Zuv::Vector<3> across, down;  // its sides from there
    Zuv::Vector<2> rim;           // of a frame: how much of each side it takes at either end; 0: filled

    bool isEmpty() const;  // without width or height
    Zuv::Point<3> at(double partAcross, double partDown) const {
        return corner + across * partAcross + down * partDown;
    }
    std::optional<ShapeFigure> hole() const;  // none when it is filled, or too small for one
};

// The place at which the user begins to draw a shape: the surface there or, for flat ones, the picture. In
// panoramas flat ones face the eye.
class ShapePlace {
public:
    ShapePlace() = default;
    ShapePlace(VumoDocument& document, const ShapeSettings& settings, PixelPoint start);

    PixelPoint start() const { return start_; }
    ShapeFigure figureTo(PixelPoint end, const ShapeSettings& settings, bool hasEqualSides) const;

private:
    struct Axes {
        Zuv::Point<3> origin;
        Zuv::Vector<3> x{1, 0, 0}, y{0, 1, 0};
    };
    static Axes axesInPlane(const Zuv::Point<3>& origin, const Zuv::Vector<3>& normal);  // x is level
    Zuv::Point<3> onSurface(PixelPoint pixel) const;
    Zuv::Point<3> around(PixelPoint pixel) const;

    PixelPoint start_;
    bool isOnSurface_ = false;
    Zuv::Handle<ViewProj> projection_;  // null for flat pictures
    WorldPlane surface_;
    Axes axes_;
    double millimetres_ = 1;  // of a world unit
};
