#pragma once

#include <vector>

#include "tvlmain/tweak/tweakdrag.h"

class VumoViewBase;

// Lets the user change one placed cutout by its handles. It shows them, and follows the mouse; the cutout
// itself it leaves alone. Each change wants a new one.
class CTweakCursor : public Zuv::Handlable {
public:
    // Others that are changed with it have marks where they stand: the user may go on with one of them.
    static Zuv::Handle<CTweakCursor> create(const Zuv::Handle<CFloatingCutoutItemImp>& cutout,
                                            const std::vector<Zuv::Handle<CFloatingCutoutItemImp>>& others);

    virtual void setKeys(const TweakKeys& keys) = 0;  // that are held, before the mouse does something

    // The mouse has moved: finds its cursor and tells what the handle there does.
    virtual void feedback(VumoViewBase& view, PixelPoint pixel) = 0;
    // The mouse was pressed. Returns what is there: a TweakHandle, which the mouse drags from now on, or -1
    // for the first of the others, -2 for the next.
    virtual int grab(VumoViewBase& view, PixelPoint pixel) = 0;
    virtual bool isDragging() const = 0;
    virtual void setIsClick(bool isClick) = 0;  // whether the drag counts as one so far
    virtual bool staysInPlace() const = 0;      // what is dragged
    // While the mouse drags the cutout itself, and not an outline, that isn't in the picture. Now it is
    // again.
    virtual void putBack() = 0;
    // What a drag to there makes of the cutout.
    virtual CutoutChange placementAt(PixelPoint pixel) = 0;
};
