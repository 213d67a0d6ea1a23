#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <span>
#include <string>

#include "zuvcore/errors.h"

// Files of bytes. Every failure throws a RawFileError that names the file and the system's reason.
namespace Zuv {

// For reading. Null, with the reason in errno, also for what is no plain file: a pipe would have the program
// wait for good, and a device may have no end.
std::FILE* OpenPlainFile(const std::filesystem::path& file);

class RawFileError : public ZuvError {
public:
    // The message is a format for the path and the system's text of the error number.
    RawFileError(std::uint32_t message, const std::wstring& path, int systemError);
};

enum class SeekFrom { Start, Here, End };

class RawFileReader {
public:
    static RawFileReader open(const std::wstring& path);

    const std::wstring& description() const { return path_; }  // names the file in messages

    std::size_t read(std::span<char> buffer);               // the number of bytes read; 0 at the end
    std::int64_t seek(std::int64_t offset, SeekFrom from);  // the new position
    bool close();  // false when it was closed already. Destruction closes too, but keeps a failure to itself.
    bool isOpen() const { return file_ != nullptr; }

protected:
    RawFileReader(const std::wstring& path, std::FILE* opened, std::uint32_t failure);

    std::FILE* file() const;
    [[noreturn]] void fail(std::uint32_t message) const;

private:
    struct Closer {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    std::wstring path_;
    std::unique_ptr<std::FILE, Closer> file_;
};

// What can be written can be read and sought as well; seek in between.
class RawFileWriter : public RawFileReader {
public:
    static RawFileWriter create(const std::wstring& path);      // empties a file that exists
    static RawFileWriter openAppend(const std::wstring& path);  // writes at the end, whatever was sought

    void write(std::span<const char> data);
    void flush();

private:
    using RawFileReader::RawFileReader;
};

}  // namespace Zuv
