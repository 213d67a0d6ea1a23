#pragma once

#include "platform/window.h"

// Whether a dialog or alert blocks the whole program. What it waits for may be half done behind it.
bool DialogIsOpen();
// Whether one blocks this window alone.
bool HasSheet(Platform::Window window);
