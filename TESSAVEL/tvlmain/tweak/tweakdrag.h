#pragma once

#include "tvlmain/tweak/tweakedcutout.h"
#include "zuvvumo/worldplane.h"

// Keys that are held. Each changes what a handle does.
struct TweakKeys {
    bool option = false, control = false, shift = false;
};

// A handle that the user drags. All that the drag does to the cutout follows from this and the mouse's pixel.
struct TweakDrag {
    TweakDrag(const TweakedCutout& cutout, int handle, PixelPoint start, const TweakKeys& keys = {},
              const CutoutSet& others = {});

    const TweakedCutout& cutout;
    const CutoutSet moving;  // that one and the others that go with it: none of them is ground to stand on
    const int handle;
    const PixelPoint start;
    TweakKeys keys;
    bool isClick = false;  // so far: a hand that trembles has hardly moved the mouse

    // Else the place by which the cutout hangs would leap to the mouse.
    bool staysInPlace() const {
        return isClick && handle == TweakHandle::Inside && !keys.option && !keys.control;
    }

    WorldPlane plane, controlPlane;  // on which the mouse goes; the second one with Control
    Zuv::Point<3> grabbed;           // the place inside the cutout that was taken hold of, in the world

    // With Shift the cutout slides over the plane of the surface on which that began.
    struct Slide {
        PixelPoint from;
        WorldPlane surface;
    };
    std::optional<Slide> slide;
};

// What the drag makes of the cutout when the mouse is at the pixel. crops: it changes the part that shows.
CutoutChange SolveTweakTransform(TweakDrag& drag, PixelPoint pixel, bool& crops);

// Leaves the cutout where the change puts it, but with scales of 1 and axes of unit length in the frame: the
// settings tell its size, and whether it is mirrored.
void SettleInSettings(CutoutChange& change, const CutoutSource& source, double millimetresPerWorldUnit);
