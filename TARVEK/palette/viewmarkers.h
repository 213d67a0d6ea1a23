#pragma once

#include "platform/context.h"

// The marks of eye and target in the palette's small pictures.

void DrawTargetMark(Platform::Context& context, Platform::Point at);
void DrawEyeMark(Platform::Context& context, Platform::Point at, Platform::Point lookingTo);
