#include "platform/internal/ranges.h"

namespace Platform::Internal {

RangeBody::RangeBody(QAbstractSlider* itsSlider, Code controlKind)
    : ControlBody(itsSlider, controlKind), slider(*itsSlider) {
    if (slider.hasTracking()) features |= ControlFeature::SupportsLiveFeedback;
    connect(itsSlider, &QAbstractSlider::actionTriggered, this, &RangeBody::triggered);
    connect(itsSlider, &QAbstractSlider::valueChanged, this, &RangeBody::changed);
    connect(itsSlider, &QAbstractSlider::sliderReleased, this, [this] {
        if (!action) reportHit(ControlPart::Indicator);
    });
}

void RangeBody::setValue(int value) {
    const QSignalBlocker silent(slider);
    slider.setValue(value);
}

void RangeBody::setRange(int minimum, int maximum) {
    const QSignalBlocker silent(slider);
    slider.setRange(minimum, std::max(minimum, maximum));
}

// Before Qt changes the value by a step. With an action function that is the function's business.
void RangeBody::triggered(int qtAction) {
    switch (qtAction) {
        case QAbstractSlider::SliderSingleStepSub:
            stepPart = ControlPart::UpArrow;
            break;
        case QAbstractSlider::SliderSingleStepAdd:
            stepPart = ControlPart::DownArrow;
            break;
        case QAbstractSlider::SliderPageStepSub:
            stepPart = ControlPart::PageUp;
            break;
        case QAbstractSlider::SliderPageStepAdd:
            stepPart = ControlPart::PageDown;
            break;
        default:
            stepPart = 0;
            return;
    }
    if (kind != ControlKind::ScrollBar || !action) return;
    slider.setSliderPosition(slider.value());
    runAction(std::exchange(stepPart, 0));
}

void RangeBody::changed() {
    const int part = std::exchange(stepPart, 0);
    if (runAction(ControlPart::Indicator)) return;
    // While the thumb is held there is more to come; a slider jumps to the mouse before Qt calls it held.
    if (slider.isSliderDown() || (kind == ControlKind::Slider && isPressed())) return;
    reportHit(part ? part : ControlPart::Indicator);
}

}  // namespace Platform::Internal
