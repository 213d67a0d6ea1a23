#pragma once

#include <filesystem>
#include <string>

namespace Platform {
class SafeFile;
}
class VumoDocument;

// A file format of depth images. Both operations return 0 or a negative status.
class StreamImage {
public:
    virtual ~StreamImage() = default;

    // Fills an empty document. -20: only a part could be read, and the document still belongs to the file.
    virtual int Read(VumoDocument& document, const std::filesystem::path& file, bool headerOnly) = 0;

    // The folder is that of the finished file, with "/" at its end: files that the document refers to are
    // named from there. The caller commits the file.
    virtual int Write(VumoDocument& document, Platform::SafeFile& file, const std::wstring& folder,
                      bool flatten) = 0;
};
