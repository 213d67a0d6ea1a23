#pragma once

#include <string>

#include "toolkit/anycontrol.h"

// Controls that are on or off, or one of several.

// A check box, or a bevel button that stays orange while it is on. A click and the space key turn it over.
class CheckControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

    void setChecked(bool checked);  // isOn() tells it; reports nothing
    void setTitle(const std::wstring& title);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
};

// A group of radio buttons. getValue() is the one that is on, from 1.
class RadioControl : public AnyControl {
public:
    Platform::Status attach(Platform::Window window, int controlId) override;

    void setValue(int button);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
};
