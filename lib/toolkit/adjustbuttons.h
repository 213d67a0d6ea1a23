#pragma once

#include "toolkit/anycontrol.h"

// Previews of changes to colours: a ramp above, and what the change makes of it below.
class ColourAdjustButton : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

protected:
    // The colour at a place of the ramp, 0 to 1.
    virtual Platform::Colour mapColour(double place, bool before) const = 0;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
};

// Fewer shades.
class AdjustLevelsButton : public ColourAdjustButton {
public:
    void setLevels(int count);  // 2 to 256

private:
    Platform::Colour mapColour(double place, bool before) const override;
    int levels = 2;
};

class AdjustHueButton : public ColourAdjustButton {
public:
    void setHue(double degrees);

private:
    Platform::Colour mapColour(double place, bool before) const override;
    double shift = 0;
};

class AdjustSaturationButton : public ColourAdjustButton {
public:
    void setSaturation(double percent);  // -100 to 100

private:
    Platform::Colour mapColour(double place, bool before) const override;
    double change = 0;
};

class AdjustContrastButton : public ColourAdjustButton {
public:
    void setContrast(double contrastPercent, double brightnessPercent);  // both -100 to 100

private:
    Platform::Colour mapColour(double place, bool before) const override;
    double factor = 0, brightness = 0;
};
