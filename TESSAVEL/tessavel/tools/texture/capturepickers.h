#pragma once

#include "tessavel/documentwindow/pointpick.h"

class SetTexture;

// Takes a texture from where the user points in the picture.
class CapturePicker : public PointPicker {
public:
    void toggle();  // the second click on its button ends it

protected:
    CapturePicker(SetTexture& itsPanel, int itsCursor, std::uint32_t itsPrompt)
        : panel(itsPanel), cursor(itsCursor), prompt(itsPrompt) {}

    virtual void take(const PickPlace& place, Pick how) = 0;

    SetTexture& panel;

private:
    void moved(const PickPlace& place) final;
    void ended(const PickPlace& place, Pick how) final;

    const int cursor;
    const std::uint32_t prompt;
};

// What a surface reflects.
class ReflectionPicker final : public CapturePicker {
public:
    explicit ReflectionPicker(SetTexture& itsPanel) : CapturePicker(itsPanel, 732, 10682) {}

private:
    void take(const PickPlace& place, Pick how) override;
};

// A rectangle that is dragged out on a surface, as it is seen from straight ahead.
class ClonePicker final : public CapturePicker {
public:
    explicit ClonePicker(SetTexture& itsPanel) : CapturePicker(itsPanel, 523, 10732) {}

private:
    void pressed(const PickPlace& place) override;
    void take(const PickPlace& place, Pick how) override;
};
