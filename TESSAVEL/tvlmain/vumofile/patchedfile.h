#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

// A file to read, some of its bytes shown other than they are. Has the functions that Platform::openTiff
// wants. Copies share the file and read on their own, also on other threads.
class PatchedFile {
public:
    explicit PatchedFile(const std::filesystem::path& path);
    bool isOpen() const { return file_ != nullptr; }

    std::size_t read(void* to, std::size_t count);  // how many there were
    bool write(const void*, std::size_t) { return false; }
    bool seek(std::uint64_t position) {
        position_ = position;
        return true;
    }
    std::uint64_t position() const { return position_; }
    std::uint64_t size() const { return size_; }

    struct Patch {
        std::uint64_t position;
        std::string bytes;
    };
    std::vector<Patch> patches;

private:
    std::size_t readRaw(char* to, std::size_t count);

    std::shared_ptr<std::FILE> file_;
    std::uint64_t size_ = 0, position_ = 0;
    std::array<char, 4096> block_;  // many reads are of a few bytes
    std::uint64_t blockStart_ = 0;
    std::size_t blockSize_ = 0;
};
