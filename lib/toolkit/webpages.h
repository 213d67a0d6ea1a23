#pragma once

#include <cstdint>
#include <string>

#include "platform/errors.h"

// What Help menus open outside the program.

bool HasHelpBook(const std::string& name);  // a folder of pages among the program's resources
void ShowHelpBook(const std::string& name, const std::string& page = "index.html");

// An address among the texts; empty while there is none.
std::wstring WebAddress(std::uint32_t message);
// Only http and https, else BadParameter. The user hears of other errors.
Platform::Status OpenWebPage(const std::wstring& address);
