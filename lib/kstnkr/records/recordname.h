#pragma once

#include <string_view>

#include "zuvcore/quark.h"

// Names of layers, objects, styles and the like.
namespace Zuv {

bool krValidNameChar(char32_t c);
bool krValidName(std::wstring_view name);  // 1 to 256 characters, with no space at either end

// The name without white space around it; none when it is checked and isn't valid.
Quark krNameQuark(std::wstring_view name, bool check);

}  // namespace Zuv
