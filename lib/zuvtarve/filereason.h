#pragma once

#include <string>

#include "platform/errors.h"

namespace Zuv {

// Why a file couldn't be read or written, as a detail of a longer message.
std::wstring FileReason(Platform::Status error);

}  // namespace Zuv
