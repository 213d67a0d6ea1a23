#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

// Texts are asked for by number with Zuv::GetResourceString and Zuv::ErrorText (zuvcore/messages.h).

// Reads the program's texts, texts/en.strings of its resources, and lets everybody ask for them. To be called
// before other threads start.
Platform::Status LoadTexts();

// For use in an address. Letters, digits and what is harmless stay, a backslash becomes a slash, the rest
// becomes %xx. keepReserved: the text is an address already, whose : & = ? and the like keep their meaning.
// Without utf8, characters are taken in the encoding of the locale.
std::string PercentEncodeUrl(std::wstring_view text, bool keepReserved, bool utf8);
