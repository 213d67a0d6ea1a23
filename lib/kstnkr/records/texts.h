#pragma once

#include <cstdint>
#include <string>

namespace Zuv {

// The drawing model's own texts, which have numbers of their own. An unknown one shows its number.
std::wstring DrawingText(std::uint32_t number);

// Errors of the drawing model have these texts from then on (NumberedErrorText). To be called once, before
// other threads start.
void InstallDrawingTexts();

}  // namespace Zuv
