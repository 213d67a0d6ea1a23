#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

#include "platform/errors.h"

namespace Platform {

// Writes a file so that its name stands for the old contents or the new ones, whole, whatever goes wrong:
//
//     SafeFile file(target);
//     file.write(header, sizeof header);
//     …
//     if (Status error = file.commit()) return error;
//
// The new contents grow without a name where the system can do that, else beside the target, and take its
// name in commit(). Without commit() they are thrown away, also when the program is killed. Errors stick:
// after one, every call fails, and commit() tells the first. Where the folder lets nobody replace a file,
// commit() copies the new contents over the old ones, and back if that fails.
class SafeFile {
public:
    explicit SafeFile(std::filesystem::path target);
    ~SafeFile();
    SafeFile(const SafeFile&) = delete;
    SafeFile& operator=(const SafeFile&) = delete;

    Status status() const { return status_; }

    bool write(const void* bytes, std::size_t count);
    bool write(std::string_view bytes) { return write(bytes.data(), bytes.size()); }

    // For writers that go back to fill in an offset, or read what they wrote (TIFF).
    std::size_t read(void* bytes, std::size_t count);  // how many there were
    bool seek(std::uint64_t position);                 // may lie behind the end: the gap reads as zeros
    std::uint64_t position() const { return position_; }
    std::uint64_t size() const { return size_; }

    // Something outside went wrong: the old file stays.
    void fail(Status error);

    Status commit();

private:
    Status open();
    bool create(const std::filesystem::path& folder);
    bool createNamed(const std::filesystem::path& folder);
    bool nameIt();
    bool flush();
    Status replace();
    Status overwrite();

    std::filesystem::path target_;
    std::filesystem::path working_;  // the name of the new contents, if they have one
    int descriptor_ = -1;
    Status status_ = NoError;
    std::uint64_t position_ = 0;
    std::uint64_t size_ = 0;
    std::string pending_;  // written, but not yet handed to the system; ends at position_
};

// The same in one call.
Status replaceFile(const std::filesystem::path& target, std::string_view contents);

}  // namespace Platform
