#pragma once

#include <string_view>

#include "platform/imagefile.h"

namespace Platform::Internal {

constexpr std::size_t TgaHeaderSize = 18;

// The format has no signature: whether a file that begins like this can be one.
bool isTga(std::string_view head);
Status readTga(std::string_view contents, ImageFile& result);

}  // namespace Platform::Internal
