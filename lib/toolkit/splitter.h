#pragma once

// Two panes with a bar between them that the user drags. SplitterControl (viewcontrols.h) talks to it, by the
// tags listed there; besides those it knows these:
//
//     SplitterSideBySide    bool: the panes lie beside each other, else one above the other
//     SplitterSecondNeeds   double: the second pane gets no less, as long as there is room
//
// Interface files name it as "toolkit.splitter".

#include "platform/code.h"
#include "platform/status.h"

inline constexpr Platform::Code SplitterSideBySide = Platform::operator""_code("svot", 4);
inline constexpr Platform::Code SplitterSecondNeeds = Platform::operator""_code("svnd", 4);

// Before the first window with one is loaded. A SplitterControl does so itself.
Platform::Status RegisterSplitter();
