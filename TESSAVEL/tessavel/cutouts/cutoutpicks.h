#pragma once

#include "tessavel/documentwindow/pointpick.h"
#include "tvlmain/cutout/floatingcutout.h"

// What the cutouts' palette lets the user point at in the picture.

// The light that casts the shadows: a drag from a point to where its shadow is to fall, or a click on a
// surface that faces the light.
class ShadowDirectionPicker final : public PointPicker {
public:
    void start();

private:
    void pressed(const PickPlace& place) override;
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;
    Zuv::Vector<3> directionFrom(bool dragged) const;

    bool isPressed = false;
    Zuv::Point<3> top;
    Zuv::Vector<3> facing;  // away from the surface
};

class ShadowColourPicker final : public PointPicker {
public:
    void start();

private:
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;
};

// Selects what the user clicks, one after the other until he ends it: with Shift besides the others.
class CutoutSelector final : public PointPicker {
public:
    void start();
    void stepBehind();  // to the next one under the mouse

private:
    void moved(const PickPlace& place) override;
    void ended(const PickPlace& place, Pick how) override;
    void aimAt(const Zuv::Handle<CFloatingCutoutItem>& cutout);

    Zuv::Handle<CFloatingCutoutItem> target;
    PickPlace where;
    unsigned behind = 0;
};

struct CutoutPicks {
    ShadowDirectionPicker light;
    ShadowColourPicker colour;
    CutoutSelector selection;
};
