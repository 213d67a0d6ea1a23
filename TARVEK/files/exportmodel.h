#pragma once

#include <filesystem>

class CTarvekDoc;

// Writes the materials that the user chooses as 3DS files beside the file, and into the file a style library
// with them. Failures are reported here.
void ExportModelFiles(CTarvekDoc& document, const std::filesystem::path& file);
