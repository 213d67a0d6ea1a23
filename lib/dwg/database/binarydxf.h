#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "dwg/database/dxfgroups.h"

namespace Zuv {

enum class DxfType { Text, Double, Byte, Int16, Int32, Int64, Bytes };
DxfType DxfTypeOf(int code);  // what values groups of a number have

bool IsBinaryDxf(std::string_view contents);

// The same groups, each on two lines. Ends where the file is damaged. Calls the checkpoint now and then.
std::string TextFromBinaryDxf(std::string_view contents, const std::function<void()>& checkpoint);
std::string BinaryFromTextDxf(std::string_view text, bool old);  // as releases up to 12 want it

}  // namespace Zuv
