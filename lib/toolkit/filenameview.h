#pragma once

#include "platform/status.h"

// The name of a file, or of a place in the Internet, with its icon. A click opens a menu of the folders
// around it; choosing one shows it in the file manager. FilenameControl (viewcontrols.h) tells it what to
// show, by the tag Path, and ControlProperty::Size (anycontrol.h) the size of its type.
//
// Interface files name it as "toolkit.filenameview".

// Before the first window with one is loaded. A FilenameControl does so itself.
Platform::Status RegisterFilenameView();
