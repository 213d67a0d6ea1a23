#pragma once

#include <filesystem>
#include <string>

#include "toolkit/webpages.h"  // IWYU pragma: export

class CTessavelApp;

// The look for a newer version of the program.

void LookForUpdates(CTessavelApp& app);

// The second half of that: tells what the file offers. It has lines such as
//
//     Tessavel 6.1 – https://example.org/tessavel-6.1
void ReportUpdates(const std::filesystem::path& file);
