#pragma once

#include "tvlmain/program.h"

// A view without a window. Tests add what they want to see of it.
class ViewOf : public VumoViewBase {
public:
    explicit ViewOf(VumoDocument& shown) : shown_(shown) {}
    VumoDocument& document() const final { return shown_; }

private:
    VumoDocument& shown_;
};
