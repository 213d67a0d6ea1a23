#pragma once

#include "toolkit/droplistcontrol.h"

// A pop-up button with the ways in which colours mix. Item 1 is blend type 0.
class BlendModeList : public DropListControl {
public:
    BlendModeList();
    Platform::Status attach(Platform::Window window, int controlId) override;
};
