#pragma once

#include <filesystem>

class CTessavelApp;

// Tells the user whether there is a newer version of the program.
void LookForUpdates(CTessavelApp& app);

// The second half of that: tells what the file offers. It has lines such as
//
//     Tessavel 6.1 – https://example.org/tessavel-6.1
void ReportUpdates(const std::filesystem::path& file);
