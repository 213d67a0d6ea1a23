#pragma once

#include <cstdint>
#include <filesystem>

// What a file was like, to see whether somebody has written it since.
struct FileStamp {
    FileStamp() = default;  // of no file
    explicit FileStamp(const std::filesystem::path& file) {
        std::error_code error;
        written = std::filesystem::last_write_time(file, error);
        if (!error) size = std::filesystem::file_size(file, error);
        exists = !error;
    }
    friend bool operator==(const FileStamp&, const FileStamp&) = default;

    bool exists = false;
    std::uintmax_t size = 0;
    std::filesystem::file_time_type written;
};
