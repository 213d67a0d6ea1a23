#pragma once

#include <string>
#include <string_view>

namespace Zuv {

bool IsBinaryDxf(std::string_view contents);

// The same groups as text. It ends where the file does, or where a group makes no sense.
std::string TextFromBinaryDxf(std::string_view contents);

}  // namespace Zuv
