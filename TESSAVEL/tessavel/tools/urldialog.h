#pragma once

#include <string>

// Asks for the web address of a picture. What the text holds before is offered, unless it is the path of a
// file. True when the user gives an address: it then has a scheme and no percent escapes.
bool AskForURL(std::wstring& address);

inline constexpr int UrlDialogControlIds[] = {1};  // of its interface file
