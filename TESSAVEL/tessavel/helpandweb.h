#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "platform/errors.h"

class CTessavelApp;

// What the Help menu opens outside the program, and the look for a newer version of it.

bool HasHelpBook(const std::string& name);  // a folder of pages among the program's resources
void ShowHelpBook(const std::string& name);

// An address among the texts; empty while there is none.
std::wstring WebAddress(std::uint32_t message);
// Only http and https, else BadParameter. The user hears of other errors.
Platform::Status OpenWebPage(const std::wstring& address);

void LookForUpdates(CTessavelApp& app);

// The second half of that: tells what the file offers. It has lines such as
//
//     Tessavel 6.1 – https://example.org/tessavel-6.1
void ReportUpdates(const std::filesystem::path& file);

// Fetches a file from the web into one of its own. False when that failed, which the user knows then.
bool DownloadURL(const std::wstring& address, std::filesystem::path& file, bool showDetails, bool useCache);
