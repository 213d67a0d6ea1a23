#pragma once

#include <memory>
#include <optional>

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

    // While the mouse is followed, from the arrow on. Points are the workspace's. At the workspace's edge the
    // slider opens beside the mouse: dragging takes the thumb along from where the mouse reaches it.
    void open(Platform::Point mouse);
    void dragTo(Platform::Point mouse);
    void pressAt(Platform::Point mouse);  // the thumb goes there at once
    void close();
    Platform::Window window() const;  // with the slider

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    CSliderButton(AnyControl& anyField, const SliderRange& itsRange, int itsDecimals);
    double fieldValue() const;
    void setField(double value);
    void takeThumb(Platform::Point mouse);
    void moveThumb(double middle);

    AnyControl& field;
    IntegerControl* integerField = nullptr;  // the field is one of these two
    DoubleControl* realField = nullptr;
    SliderRange range;
    int decimals;
    std::unique_ptr<PopupArrowControl> arrow;
    std::optional<double> grip;  // where the mouse holds the thumb, from its middle; none: not yet
    double distance = 0;         // until then, from there to the mouse
};
