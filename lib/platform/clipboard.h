#pragma once

#include <string>
#include <string_view>

#include "platform/status.h"

// The desktop's clipboard. Text fields use it by themselves.
namespace Platform {

Status putTextOnClipboard(std::wstring_view text);
std::wstring textOnClipboard();  // empty when it holds none

}  // namespace Platform
