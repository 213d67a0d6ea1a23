#pragma once

#include <string>

#include "platform/text.h"

// The text, or as much of its beginning as fits into the width, with … after it.
std::wstring cutAtEnd(const std::wstring& text, Platform::SystemFont font, double width);
