#pragma once

#include <array>
#include <optional>

#include "tvlmain/light/lightoutline.h"
#include "tvlmain/light/lightplacing.h"
#include "tvlmain/pseudocursor/pseudocursor.h"

// The outline of the light that was set last. Its parts can be dragged: that changes the light that it holds,
// not the picture.
class TweakLightPC final : public PseudoCursor {
public:
    explicit TweakLightPC(const LightParameters& itsLight) : light_(itsLight) {}
    const LightParameters& light() const { return light_; }

    // Says what a drag from there changes. When the mouse is pressed there, that part is grabbed.
    void hitTest(bool pressed, PixelPoint mouse, const VumoViewBase& view);
    // Moves the grabbed part to what the mouse points at, and says where it is now. False where it can't go:
    // then it stays. A click on a handle leaves it where it is, too.
    bool dragUpdate(const VumoViewBase& view, bool showReadout);
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

private:
    enum Part { Nothing, Centre, Apex, FullEnd, NoneEnd, WholeLine, Axis, Range, Angle };
    struct Texts;
    static const Texts& textsOf(Part part);

    std::optional<Part> partAt(const VumoViewBase& view, PixelPoint mouse) const;  // none: leave all as it is
    Part conePartAt(const LightOutline& outline, const VumoViewBase& view, PixelPoint mouse) const;
    std::optional<Part> linePartAt(const LightOutline& outline, const VumoViewBase& view,
                                   PixelPoint mouse) const;
    bool movePoint(const LitPlace& to);
    bool moveOnPlane(const VumoDocument& document, PixelPoint mouse);
    std::wstring readOut(const VumoDocument& document) const;

    LightParameters light_;
    Part grabbed = Nothing;
    PixelPoint pressedAt;
    std::array<Zuv::Vector<3>, 2> grabOffsets;  // from where a line was grabbed to its ends
};

// Null for a light that is nowhere.
Zuv::Handle<TweakLightPC> CreateLightTweakCursor(const LightParameters& light);
