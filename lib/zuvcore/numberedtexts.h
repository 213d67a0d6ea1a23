#pragma once

#include "zuvcore/messages.h"

namespace Zuv {

// The drawing model's texts, which have numbers of their own: what NumberedErrorText then looks into. To be
// called once, before other threads start.
void SetNumberedTextLookup(TextLookup lookup);

}  // namespace Zuv
