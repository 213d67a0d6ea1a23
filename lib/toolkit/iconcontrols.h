#pragma once

#include "toolkit/anycontrol.h"

// Icons go by number: icons/NUMBER.svg of the program's resources.

// A button with a picture. It reports nothing itself: its window hears its command.
class IconButtonControl : public AnyControl {
public:
    void setIconResource(int number);
};

// A picture that does nothing.
class IconControl : public AnyControl {
public:
    void setIconResource(int number);
};
