#pragma once

#include <filesystem>
#include <string>
#include <vector>

// A model that the export has written: what it is called, and its file beside the library.
struct ExportedPiece {
    std::wstring name, fileName;
};

// Writes a style library that offers the pieces as cutouts. Failures are reported here.
void WriteCutoutStyleLibrary(const std::vector<ExportedPiece>& pieces, const std::wstring& baseName,
                             const std::filesystem::path& file);
