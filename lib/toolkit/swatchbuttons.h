#pragma once

#include <cstdint>
#include <functional>

#include "toolkit/anycontrol.h"

// A button that shows what it stands for. It reports clicks, double ones too, and the space key: its window
// then lets the user choose something else.
class SwatchButton : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

protected:
    // Over the button's standard look.
    virtual void drawSwatch(Platform::Context& context, const Platform::Rect& in) = 0;
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

    Platform::Rect swatchRect() const;
};

class ColourButton : public SwatchButton {
public:
    void setColour(std::uint8_t newRed, std::uint8_t newGreen, std::uint8_t newBlue);
    void enablePaletteMenu();  // a right click can add the colour to the user's palette

private:
    void drawSwatch(Platform::Context& context, const Platform::Rect& in) override;
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void showPaletteMenu(Platform::Point where) const;

    std::uint8_t red = 0, green = 0, blue = 0;
};

// The colours that the user keeps, if the program has a place for them.
struct UserPalette {
    std::function<bool(std::uint8_t red, std::uint8_t green, std::uint8_t blue)> has;
    std::function<void(std::uint8_t red, std::uint8_t green, std::uint8_t blue)> add;
};
UserPalette& userPalette();
