#include "tarvek/files/stylelibrary.h"

void WriteCutoutStyleLibrary(const std::vector<ExportedPiece>&, const std::wstring&,
                             const std::filesystem::path&) {}
