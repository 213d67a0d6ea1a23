#pragma once

#include "tvlmain/preferences/preferences.h"

// Whether documents show what the matte would let through at the mouse. A key or button turns that on and
// off, or on for as long as it is held, as the user wants it.
class LockDisplayState {
public:
    static LockDisplayState& instance() {
        static LockDisplayState state;
        return state;
    }

    bool isOn() const { return on; }
    void press(bool down) {
        if (!toggles)
            on = down;
        else if (down)
            on = !on;
    }
    void setToggleOption(bool option) {
        if (toggles == option) return;
        toggles = option;
        on = false;
    }

private:
    LockDisplayState() {
        GetPrefDisplayLockToggles(toggles);
        on = toggles;
    }

    bool toggles = true, on = false;
};
