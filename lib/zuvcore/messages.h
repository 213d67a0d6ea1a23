#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "zuvcore/format.h"

// Texts that users read are known by number. The program says where they are; until then none has a text.
namespace Zuv {

// Puts the text with that number into `text` and answers true, or answers false.
using TextLookup = std::function<bool(std::uint32_t number, std::wstring& text)>;

// To be called once, before other threads start.
void SetTextLookup(TextLookup lookup);

// The text with that number. Without one it answers false, and `text` names the number for all to see.
bool GetResourceString(std::uint32_t number, std::wstring& text);

// The same for those who need some text in any case: "Undefined message 5000".
std::wstring MessageText(std::uint32_t number);

// What a status code of documents, files and libraries means to the user. 0 to -29 are messages 11100 to
// 11129.
std::wstring ErrorText(std::int32_t status);

// The text of an error number of the drawing model; empty for 0.
std::wstring NumberedErrorText(std::uint32_t number);

}  // namespace Zuv
