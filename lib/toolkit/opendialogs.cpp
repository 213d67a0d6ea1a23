/*
 * Both questions are answered by a fresh walk through the program's windows, which ends at the
 * first visible one that fits.
 */
#include "toolkit/opendialogs.h"

using namespace Platform;

bool DialogIsOpen() {
    for (Window window = Window::first(); window; window = window.next())
        if (window.isVisible() && int(window.windowClass()) < int(WindowClass::Floating)) return true;
    return false;
}

bool HasSheet(Window window) {
    for (Window other = Window::first(); other; other = other.next())
        if (other.isVisible() && other.sheetParent() == window) return true;
    return false;
}
