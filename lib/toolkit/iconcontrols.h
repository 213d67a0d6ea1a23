#pragma once

#include "toolkit/anycontrol.h"

// Icons go by number: icons/NUMBER.svg of the program's resources. Interface files name them.

// A button with a picture. Its window hears its command.
class IconButtonControl : public AnyControl {};

// A picture that does nothing.
class IconControl : public AnyControl {
public:
    void setIconResource(int number) {
        control().setContent({.type = Platform::ControlContent::Type::IconResource, .resource = number});
    }
};
