#pragma once

#include <tiffio.h>

#include <cstdio>
#include <memory>

// For what includes this, and links TIFF::TIFF.
namespace Platform {

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// Lets the TIFF library work on any object with the read, write, seek, position and size of a SafeFile, which
// must outlive the result. Modes are the library's. It says nothing on the console. Null when it can't.
template <class File>
Tiff openTiff(File& file, const char* mode) {
    const auto read = [](thandle_t handle, void* to, tmsize_t count) -> tmsize_t {
        return static_cast<tmsize_t>(static_cast<File*>(handle)->read(to, count));
    };
    const auto write = [](thandle_t handle, void* from, tmsize_t count) -> tmsize_t {
        return static_cast<File*>(handle)->write(from, count) ? count : -1;
    };
    const auto seek = [](thandle_t handle, toff_t offset, int from) -> toff_t {
        auto* target = static_cast<File*>(handle);
        if (from == SEEK_CUR) offset += target->position();
        if (from == SEEK_END) offset += target->size();
        return target->seek(offset) ? offset : static_cast<toff_t>(-1);
    };
    const auto size = [](thandle_t handle) -> toff_t { return static_cast<File*>(handle)->size(); };
    const auto close = [](thandle_t) { return 0; };
    const auto ignore = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };

    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    TIFFOpenOptionsSetErrorHandlerExtR(options, ignore, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options, ignore, nullptr);
    Tiff tiff(
        TIFFClientOpenExt("image", mode, &file, read, write, seek, close, size, nullptr, nullptr, options),
        TIFFClose);
    TIFFOpenOptionsFree(options);
    return tiff;
}

}  // namespace Platform
