#pragma once

#include "platform/control.h"
#include "tessavel/colourpicker/hueimage.h"
#include "toolkit/zuvhiobject.h"
#include "tvlmain/colour/colourex.h"

// The view in which the user chooses a colour with the mouse: its hue on the ring, its lightness and
// saturation in the triangle. Reports each step to the control it stands for.
class ColourPickerObject final : public ZuvHIObject {
public:
    static constexpr const char* ClassId = "tessavel.colourpicker";
    explicit ColourPickerObject(Platform::Object made);

    const ColourEx& colour() const { return current; }
    void setColour(const ColourEx& colour);  // reports nothing

private:
    enum Part : int { Nowhere = 0, InTriangle = 1, OnRing = 2 };

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void draw(Platform::Context& context);
    int side() const;
    Part partAt(Platform::Point p) const;
    void pickAt(Part part, Platform::Point p);
    void track(Part part, Platform::Point p);
    void report() const;

    ColourEx current;
    Zuv::Handle<ColourPickerImage> picture;  // of the size that the view had
    int pictureSize = 0;
};
