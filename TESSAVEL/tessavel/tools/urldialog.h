#pragma once

#include <string>

// Asks for the web address of a picture. True when the user gives one: it then has a scheme and no percent
// escapes.
bool AskForURL(std::wstring& address);

inline constexpr int UrlDialogControlIds[] = {1};  // of its interface file
