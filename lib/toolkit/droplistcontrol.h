#pragma once

#include <functional>
#include <optional>

#include "toolkit/anycontrol.h"

// A pop-up button with a menu to choose from. Values are the menu's items, from 1.
class DropListControl : public AnyControl {
public:
    // The function, if there is one, makes the menu's items anew each time the menu is about to open.
    using Fill = std::function<void(Platform::Menu menu)>;
    explicit DropListControl(Fill fillMenu = {}) : fill(std::move(fillMenu)) {}

    Platform::Status attach(Platform::Window window, int controlId) override;

    void setValue(int item);  // one that the menu hasn't is the nearest that it has; reports nothing
    void rebuildMenu();       // with the function

protected:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;

private:
    void refill(Platform::Menu menu);
    void choose(int item);

    Fill fill;
    bool refilled = false;       // since the last choice: the same number may mean something else now
    std::optional<int> decided;  // the value after the window has heard of a choice
};
