#pragma once

#include <memory>

#include "toolkit/sliderrange.h"
#include "toolkit/textcontrol.h"

class CSliderButton;

// Fields for one number. getValue reads what stands in the field; a text that is no number counts as the
// value set last. setValue reports nothing.
//
// With a range for a slider, an arrow beside the field pops one up, and the arrow keys step the value.
class NumberField : public TextControl {
public:
    NumberField();
    ~NumberField() override;

    void setEnabled(bool enabled) override;
    void setVisible(bool visible) override;
    CSliderButton* slider() override { return sliderButton.get(); }
    void setSliderVisible(bool visible);  // its arrow alone

protected:
    std::unique_ptr<CSliderButton> sliderButton;
};

class IntegerControl : public NumberField {
public:
    IntegerControl() = default;
    IntegerControl(int sliderMinimum, int sliderMaximum) : sliderRange{sliderMinimum, sliderMaximum} {}
    IntegerControl(int minimum, int maximum, int sliderMinimum, int sliderMaximum)
        : limited(true), range{minimum, maximum}, sliderRange{sliderMinimum, sliderMaximum} {}

    Platform::Status attach(Platform::Window window, int controlId) override;

    int getValue() const;
    void setValue(int value);
    // A percentage shows as "50%". When the user has typed none, isPercent becomes false and the result is
    // that of getValue.
    double getPercent(bool& isPercent) const;
    void setPercent(int percent);

    void setRange(int minimum, int maximum);
    void setSliderRange(int minimum, int maximum);
    // From now on the field is orange while its value isn't above the threshold.
    void setWarningThreshold(int threshold);

private:
    void showValue() override;
    struct Range {
        int minimum = 0, maximum = 0;
    };
    int intoRange(int number) const;
    void applyWarning();

    bool limited = false, warns = false;
    Range range, sliderRange;
    int value = 0, threshold = 0;
    std::wstring text;
};

class DoubleControl : public NumberField {
public:
    DoubleControl() = default;
    DoubleControl(SliderScale scale, double sliderMinimum, double sliderMaximum, int sliderDecimals);
    DoubleControl(SliderScale scale, double minimum, double maximum, double sliderMinimum,
                  double sliderMaximum, int sliderDecimals);

    Platform::Status attach(Platform::Window window, int controlId) override;

    // An untouched field gives the exact value that was set, not the decimals that it shows.
    double getValue() const;
    void setValue(double value);
    void setSliderRange(double minimum, double maximum, int decimals);
    void setDecimals(int count);  // that it shows; 3 at first

private:
    void showValue() override { setValue(getValue()); }
    double intoRange(double number) const;

    bool limited = false;
    double minimum = 0, maximum = 0;
    SliderRange sliderRange{SliderScale::Linear, 0, 0};
    int sliderDecimals = 0, decimals = 3;
    double value = 0;
    std::wstring text;
};
