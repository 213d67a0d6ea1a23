/*
 * Gives text fields a number as their value, with an optional slider button beside them. Both
 * kinds keep the value together with the text they last showed for it; getValue compares the field
 * with that text and reads the field anew only if they differ. So value and text must be set
 * together. The button is made in attach, and not when the slider range is 0 to 0.
 */
#include "toolkit/numberfields.h"

#include <algorithm>

#include "toolkit/numbertext.h"
#include "toolkit/sliderbutton.h"

using namespace Platform;

// Defined here, where CSliderButton is complete, as unique_ptr needs that for deleting; the header
// merely declares the class.
NumberField::NumberField() = default;
NumberField::~NumberField() = default;

void NumberField::setEnabled(bool enabled) {
    TextControl::setEnabled(enabled);
    if (sliderButton) sliderButton->setEnabled(enabled);
}

void NumberField::setVisible(bool visible) {
    TextControl::setVisible(visible);
    setSliderVisible(visible);
}

void NumberField::setSliderVisible(bool visible) {
    if (sliderButton) sliderButton->setVisible(visible);
}

// ---- Whole numbers

Status IntegerControl::attach(Window window, int controlId) {
    if (const Status status = TextControl::attach(window, controlId)) return status;
    if (sliderRange.minimum || sliderRange.maximum)
        sliderButton = std::make_unique<CSliderButton>(*this, sliderRange.minimum, sliderRange.maximum);
    return NoError;
}

int IntegerControl::intoRange(int number) const {
    return limited ? std::max(range.minimum, std::min(number, range.maximum)) : number;
}

int IntegerControl::getValue() const {
    const std::wstring shown = getText();
    if (shown == text) return value;
    int number = value;
    // A failed reading may have left something in number, so the last value is put back. Typing
    // 250 in a range up to 100 gives 100, though the field still shows 250.
    if (!TextToIntegers(shown, {&number, 1})) number = value;
    return intoRange(number);
}

void IntegerControl::setValue(int newValue) {
    value = intoRange(newValue);
    text = std::to_wstring(value);
    applyWarning();
    showText(text);
}

void IntegerControl::showValue() {
    if (!TextToPercent(getText())) setValue(getValue());  // only its owner knows what a percentage means
}

double IntegerControl::getPercent(bool& isPercent) const {
    const std::optional<double> percent = TextToPercent(getText());
    isPercent = percent.has_value();
    return percent ? std::clamp(*percent, 0.0, 100.0) : getValue();
}

void IntegerControl::setPercent(int percent) {
    // The range of the field plays no part here: a percentage is held to 0 to 100, so 120 shows as
    // 100%.
    value = std::clamp(percent, 0, 100);
    text = std::to_wstring(value) + L'%';
    applyWarning();
    showText(text);
}

// The value already held stays as it is; the range applies from the next setValue or edited text.
void IntegerControl::setRange(int minimum, int maximum) {
    limited = true;
    range = {minimum, maximum};
}

void IntegerControl::setSliderRange(int minimum, int maximum) {
    if (sliderButton) sliderButton->setIntegerRange(minimum, maximum);
}

void IntegerControl::setWarningThreshold(int newThreshold) {
    warns = true;
    threshold = newThreshold;
    applyWarning();
}

void IntegerControl::applyWarning() {
    if (!warns) return;
    // Goes by the value last set, not by what is being typed.
    control().setBackgroundColour(value > threshold ? Colour(1, 1, 1) : Colour::fromBGR(80, 200, 255));
}

// ---- Real numbers

DoubleControl::DoubleControl(SliderScale scale, double sliderMinimum, double sliderMaximum,
                             int itsSliderDecimals)
    : sliderRange{scale, sliderMinimum, sliderMaximum}, sliderDecimals(itsSliderDecimals) {}

DoubleControl::DoubleControl(SliderScale scale, double itsMinimum, double itsMaximum, double sliderMinimum,
                             double sliderMaximum, int itsSliderDecimals)
    : DoubleControl(scale, sliderMinimum, sliderMaximum, itsSliderDecimals) {
    limited = true;
    minimum = itsMinimum;
    maximum = itsMaximum;
    // Zero may lie outside the limits, so this follows them: 5 to 10 starts at 5.
    value = intoRange(0);
}

Status DoubleControl::attach(Window window, int controlId) {
    if (const Status status = TextControl::attach(window, controlId)) return status;
    if (sliderRange.minimum != 0 || sliderRange.maximum != 0)
        sliderButton = std::make_unique<CSliderButton>(*this, sliderRange, sliderDecimals);
    return NoError;
}

double DoubleControl::intoRange(double number) const {
    return limited ? std::max(minimum, std::min(number, maximum)) : number;
}

double DoubleControl::getValue() const {
    const std::wstring shown = getText();
    // With 3 decimals a third shows as 0.333; the comparison gives back the full value instead of
    // reading that.
    if (shown == text) return value;
    return intoRange(TextToNumber(shown).value_or(value));
}

void DoubleControl::setValue(double newValue) {
    value = intoRange(newValue);
    text = NumberToText(value, decimals);
    showText(text);
}

void DoubleControl::setDecimals(int count) {
    decimals = count;
    // Shows the stored value anew, so typed text that was not yet taken over is replaced.
    if (*this) setValue(value);
}

void DoubleControl::setSliderRange(double newMinimum, double newMaximum, int itsDecimals) {
    if (sliderButton) sliderButton->setValueRange(newMinimum, newMaximum, itsDecimals);
}
