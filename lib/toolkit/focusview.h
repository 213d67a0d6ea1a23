#pragma once

#include "platform/view.h"

// A plain view for lists and the like, which has the focus after a click into it. Nothing is typed there:
// single keys still choose tools.
Platform::Status CreateFocusView(Platform::View& view);

// Gives it the focus after a click of the second button, too. What is being typed elsewhere ends, and with
// that perhaps the view.
void TakeFocus(Platform::View view);

// Puts a view made in code where the interface file drew another one, which goes.
void TakePlaceOf(Platform::View placeholder, Platform::View view);
