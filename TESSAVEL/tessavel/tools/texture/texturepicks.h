#pragma once

#include <optional>

#include "tessavel/documentwindow/viewtools.h"
#include "tessavel/tools/axispicker.h"
#include "tessavel/tools/planepicker.h"
#include "tvlmain/texture/texturesheet.h"

class SetTexture;

// A texture as it was laid on a document.
struct LaidTexture {
    TextureSettings texture;
    TexturePlacement placement;
    const VumoDocument* document;
    PixelPoint start;
};

// The outline of an image, with its handles until one is dragged.
class SheetOutline final : public PseudoCursor {
public:
    SheetOutline(const TextureSheet& itsSheet, const VumoDocument& itsDocument)
        : sheet(itsSheet), document(&itsDocument) {}

    TextureSheet shown(PixelPoint mouse) const;  // as Shift and Option want it
    void draw(Platform::Context& context, PixelPoint mouse, VumoViewBase& view) override;

    const TextureSheet sheet;
    const VumoDocument* const document;  // the pick ends when it closes
    std::optional<TextureGrip> grip;
};

// What the texture's panel takes from the picture: a plane, a direction, a brightness; and the handles by
// which an image is moved that has been painted already.
class TexturePicks final : public TextureHandles {
public:
    explicit TexturePicks(SetTexture& itsPanel);

    enum class Sample { Plane, Axis, Dark, Light, Handles };
    void toggle(Sample what);  // the same again ends it
    bool isPicking(Sample what) const;
    bool isPicking() const;
    bool canShowHandles() const;
    void placementForgotten();  // there is nothing left to move

    bool areShown() override { return handles.isPicking(); }
    bool canUndo() override { return before.has_value(); }
    void undo() override;
    void toolsChange() override;

private:
    class BrightnessPicker final : public PointPicker {
    public:
        explicit BrightnessPicker(SetTexture& itsPanel) : panel(itsPanel) {}
        void start(bool dark);
        void turnTo(bool dark);  // goes on for the other level
        bool isDark = true;

    private:
        void pressed(const PickPlace& place) override;
        void moved(const PickPlace& place) override;
        void ended(const PickPlace& place, Pick how) override;

        SetTexture& panel;
        std::optional<double> pressedBrightness;
    };

    // Goes on from drag to drag until the user ends it. The stroke follows each.
    class HandlePicker final : public PointPicker {
    public:
        explicit HandlePicker(TexturePicks& itsPicks) : picks(itsPicks) {}
        void start();

    private:
        void pressed(const PickPlace& place) override;
        void moved(const PickPlace& place) override;
        void ended(const PickPlace& place, Pick how) override;
        bool arrowKey(char32_t key, std::uint32_t modifiers) override;

        TexturePicks& picks;
        Zuv::Handle<SheetOutline> outline;
        bool isPressed = false, isGoingOn = false;
        std::uint32_t keys = 0;  // held at the last step
    };

    void lay(const TextureSheet& from, const TextureSheet& to);
    void repaint();

    SetTexture& panel;
    PlanePicker planePicker;
    AxisPicker axisPicker;
    BrightnessPicker brightnessPicker;
    HandlePicker handles{*this};
    std::optional<LaidTexture> before;  // the handles showed, once they have changed it
};
