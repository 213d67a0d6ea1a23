#pragma once

#include "toolkit/anycontrol.h"

// The arrow beside a field for numbers. Pressed, it opens the field's slider and leads it to the mouse until
// the button is let go; after a mere click the slider stays until the next press beside it or the next key,
// which go on to what they are for.
class PopupArrowControl : public AnyControl {
public:
    PopupArrowControl(CSliderButton& itsSlider, AnyControl& itsField);

    void place();  // beside the field, where that is now

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void followMouse(Platform::Point pressed);

    CSliderButton& sliderButton;
    AnyControl& field;
    bool fieldHadFocus = false;
};
