#pragma once

#include "toolkit/anycontrol.h"

// Reports each step while it is dragged.
class IntSliderControl : public AnyControl {
public:
    IntSliderControl(int lowest, int highest) : minimum(lowest), maximum(highest) {}
    Platform::Status attach(Platform::Window window, int controlId) override;

    void setRange(int lowest, int highest);
    void setValue(int value);  // brought into the range; reports nothing

private:
    int minimum, maximum;
};

class ProgressControl : public AnyControl {
public:
    void setPercent(int percent);
};
