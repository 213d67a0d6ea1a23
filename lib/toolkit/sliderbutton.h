#pragma once

#include <memory>

#include "toolkit/anycontrol.h"
#include "toolkit/sliderrange.h"

class DoubleControl;
class IntegerControl;
class PopupArrowControl;

// The slider that pops up beside a field for numbers. An arrow beside the field opens it under the mouse, and
// the field follows it; the arrow keys step the value on the same scale. All fields share one window.
class CSliderButton : public EventHandler {
public:
    // For fields that are attached already.
    CSliderButton(IntegerControl& field, int minimum, int maximum);
    CSliderButton(DoubleControl& field, const SliderRange& range, int decimals);
    ~CSliderButton() override;

    void setIntegerRange(int minimum, int maximum);
    void setValueRange(double minimum, double maximum, int decimals);
    void setVisible(bool visible);
    void setEnabled(bool enabled);

    void nudge(bool up, bool large);  // one step, as an arrow key asks for it

    // While the mouse is followed, from the arrow on. Points are the workspace's.
    void open(Platform::Point mouse);
    void dragTo(Platform::Point mouse);
    void close();
    Platform::Window window() const;  // with the slider

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    CSliderButton(AnyControl& anyField, const SliderRange& itsRange, int itsDecimals);
    double fieldValue() const;
    void setField(double value);

    AnyControl& field;
    IntegerControl* integerField = nullptr;  // the field is one of these two
    DoubleControl* realField = nullptr;
    SliderRange range;
    int decimals;
    std::unique_ptr<PopupArrowControl> arrow;
};
