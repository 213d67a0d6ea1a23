/*
 * Two controls for whole numbers: a slider that tells of each move, and a bar that keeps
 * percentages within 0 to 100.
 */
#include "toolkit/rangecontrols.h"

#include <algorithm>

using namespace Platform;

Status IntSliderControl::attach(Window window, int controlId) {
    if (const Status status = AnyControl::attach(window, controlId)) return status;
    control().setRange(minimum, maximum);
    control().setAction([](Control slider, int) {  // which may outlive this object
        // Looked up at each call instead of captured, as a captured pointer could dangle; without
        // an object nothing is reported.
        if (auto* object = dynamic_cast<IntSliderControl*>(GetControlObject(slider))) {
            object->endTypingElsewhere();
            object->notifyChanged(0);
        }
    });
    return NoError;
}

void IntSliderControl::setRange(int lowest, int highest) {
    minimum = lowest;
    maximum = highest;
    control().setRange(minimum, maximum);
}

void IntSliderControl::setValue(int value) {
    if (value != getValue()) control().setValue(value);
}

void ProgressControl::setPercent(int percent) { control().setValue(std::clamp(percent, 0, 100)); }
