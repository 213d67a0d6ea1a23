#pragma once

#include <cstddef>
#include <cstdint>
#include <filesystem>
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
// The new contents grow beside the target and take its name in commit(). Without commit() the destructor
// throws them away. Errors stick: after one, every call fails, and commit() tells the first.
class SafeFile {
public:
    explicit SafeFile(std::filesystem::path target);
    ~SafeFile();
    SafeFile(const SafeFile&) = delete;
    SafeFile& operator=(const SafeFile&) = delete;

    Status status() const { return _status; }

    bool write(const void* bytes, std::size_t count);
    bool write(std::string_view bytes) { return write(bytes.data(), bytes.size()); }

    // For writers that go back to fill in an offset, or read what they wrote (TIFF).
    std::size_t read(void* bytes, std::size_t count);  // how many there were
    bool seek(std::uint64_t position);                 // may lie behind the end: the gap reads as zeros
    std::uint64_t position() const { return _position; }
    std::uint64_t size() const { return _size; }
    bool truncate(std::uint64_t size);

    // For writers that take nothing but a name: the file that holds the new contents until commit().
    const std::filesystem::path& workingPath() const { return _working; }

    // Something outside went wrong: the old file stays.
    void fail(Status error);

    Status commit();

private:
    bool flush();
    Status replaceInPlace();

    std::filesystem::path _target;
    std::filesystem::path _working;
    int _descriptor = -1;
    Status _status = NoError;
    bool _beside = true;  // false when the target's folder takes no new file
    std::uint64_t _position = 0;
    std::uint64_t _size = 0;
};

// The same in one call.
Status replaceFile(const std::filesystem::path& target, std::string_view contents);

}  // namespace Platform
