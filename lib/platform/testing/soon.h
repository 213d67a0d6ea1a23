#pragma once

#include "platform/testing/driver.h"

namespace Platform::Testing {

// Lets time pass until the condition holds: a busy machine may take long. False when it doesn't come.
template <class Condition>
bool soon(Condition condition) {
    constexpr double patience = 120, step = 0.01;
    for (double waited = 0; waited < patience && !condition(); waited += step) pass(step);
    return condition();
}

}  // namespace Platform::Testing
