#include "toolkit/opendialogs.h"

#include "platform/window.h"

using namespace Platform;

bool DialogIsOpen() {
    for (Window window = Window::first(); window; window = window.next())
        if (window.isVisible() && int(window.windowClass()) < int(WindowClass::Floating)) return true;
    return false;
}
