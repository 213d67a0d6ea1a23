#pragma once

// Two panes with a bar between them that the user drags. SplitterControl (viewcontrols.h) talks to it, by the
// tags listed there; besides those it knows this one:
//
//     SplitterSideBySide   bool: the panes lie beside each other, else one above the other
//
// Interface files name it as "toolkit.splitter".

#include "platform/code.h"
#include "platform/status.h"

inline constexpr Platform::Code SplitterSideBySide = Platform::operator""_code("svot", 4);

// Before the first window with one is loaded. A SplitterControl does so itself.
Platform::Status RegisterSplitter();
