#pragma once

#include "platform/window.h"

class StyleLib;

// The style browser's file dialogs: sheets of its window.
void RunNewLibraryDialog(Platform::Window browser);
void RunOpenLibraryDialog(Platform::Window browser);
void RunLibraryListingDialog(Platform::Window browser, StyleLib& library);
