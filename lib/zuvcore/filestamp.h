#pragma once

#include <cstdint>
#include <filesystem>

namespace Zuv {

// What a file was like, to see whether somebody has written it since.
class FileStamp {
public:
    FileStamp() = default;  // of no file
    explicit FileStamp(const std::filesystem::path& file) {
        std::error_code error;
        written = std::filesystem::last_write_time(file, error);
        if (!error) size = std::filesystem::file_size(file, error);
        exists = !error;
    }

    // Not when there is no file any more, or there was none.
    bool isOutdated(const std::filesystem::path& file) const {
        const FileStamp now(file);
        return exists && now.exists && (now.size != size || now.written != written);
    }

private:
    bool exists = false;
    std::uintmax_t size = 0;
    std::filesystem::file_time_type written;
};

}  // namespace Zuv
