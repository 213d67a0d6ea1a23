#pragma once

#include <cstdint>
#include <filesystem>

#include "tvlmain/vumofile/streamimage.h"

// The program's own format, .vmx and .vmp.
class TessavelVumoFile : public StreamImage {
public:
    int Read(VumoDocument& document, const std::filesystem::path& file, bool headerOnly) override;
    int Write(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder,
              bool flatten) override;

    std::uint64_t longestClassic = 0xFFFFFFFF;  // what may become longer is written as BigTIFF
};

bool IsNamedAsVumo(const std::filesystem::path& file);
