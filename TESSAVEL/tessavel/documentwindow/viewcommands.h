#pragma once

#include "platform/code.h"

class VumoView;

// Properties of context menus, under the program's signature, by which their commands are known.
namespace ContextMenu {
using namespace Platform;
inline constexpr Code Mark = "Cntx"_code;    // bool
inline constexpr Code Cutout = "Cuto"_code;  // the cutout on which the menu was opened
}  // namespace ContextMenu

// Whether document windows answer the command. It reaches the application when there is none, or when the one
// in front can't carry it out.
bool IsViewCommand(Platform::Code command);
