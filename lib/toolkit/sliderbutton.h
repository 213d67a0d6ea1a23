#pragma once

#include <memory>

#include "toolkit/anycontrol.h"

class DoubleControl;
class IntegerControl;
class PopupArrowControl;

// How positions of the slider become values.
enum class SliderScale : int { Integer = 0, Linear = 1, Logarithmic = 2, SquareRoot = 3 };

// The slider that pops up beside a field for numbers. The arrow beside the field opens it under the mouse,
// and the field follows it; the arrow keys step the value on the same scale. All fields share one window.
class CSliderButton : public EventHandler {
public:
    CSliderButton(IntegerControl& field, int minimum, int maximum);
    // A logarithmic scale needs a minimum above 0. The precision tells which steps would show no change.
    CSliderButton(DoubleControl& field, double minimum, double maximum, int precision, SliderScale scale);
    ~CSliderButton() override;

    void setIntegerRange(int minimum, int maximum);
    void setValueRange(double minimum, double maximum, int precision);
    void setVisible(bool visible);
    void setEnabled(bool enabled);

    void nudge(bool up, bool large);  // one step, as an arrow key asks for it

    // The arrow follows the mouse, in the workspace: first opens the slider, last hides it.
    void track(Platform::Point mouse);
    void endTracking();
    Platform::Window window() const;

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void bind(AnyControl& field);
    void placeArrow();
    void open(Platform::Point mouse);
    double fieldValue() const;
    void setField(double value);

    std::unique_ptr<PopupArrowControl> arrow;
    AnyControl* field = nullptr;
    IntegerControl* integerField = nullptr;  // one of these two is the field
    DoubleControl* realField = nullptr;
    SliderScale scale;
    double minimum, maximum;
    int precision = 0;
};
