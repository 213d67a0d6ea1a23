#pragma once

#include <functional>
#include <string>

#include "platform/control.h"
#include "platform/event.h"

// A field that lies over a name in a list while the user types another one. Return, and a click elsewhere,
// accept what was typed; Escape drops it.
class RenameField {
public:
    using Accept = std::function<void(const std::wstring& text)>;

    RenameField() = default;
    RenameField(const RenameField&) = delete;
    RenameField& operator=(const RenameField&) = delete;
    ~RenameField() { close(false); }

    void open(Platform::View over, const Platform::Rect& place, const std::wstring& text,
              Accept whenAccepted);
    void close(bool accepted);
    bool isOpen() const { return bool(field); }

private:
    Platform::Status handleEvent(const Platform::Event& event);

    Platform::Control field;
    Accept accept;
    std::wstring typedOver;
};
