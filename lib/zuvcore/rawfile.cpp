#include "zuvcore/rawfile.h"

#include <cerrno>
#include <system_error>

#include "zuvcore/pathtext.h"

namespace Zuv {

namespace {

// Each is a format for the path and the system's reason.
enum Message : std::uint32_t { CantOpen = 249, CantCreate, CantRead, CantWrite, CantClose };

}  // namespace

RawFileError::RawFileError(std::uint32_t message, const std::wstring& path, int systemError)
    : ZuvError(FormatWideString(MessageText(message), path, std::generic_category().message(systemError))) {}

RawFileReader::RawFileReader(const std::wstring& path, const char* mode, std::uint32_t failure)
    : path_(path), file_(std::fopen(PathFromText(path).c_str(), mode)) {
    if (!file_) fail(failure);
}

RawFileReader RawFileReader::open(const std::wstring& path) { return {path, "rb", CantOpen}; }
RawFileWriter RawFileWriter::create(const std::wstring& path) { return {path, "w+b", CantCreate}; }
RawFileWriter RawFileWriter::openAppend(const std::wstring& path) { return {path, "a+b", CantCreate}; }

void RawFileReader::fail(std::uint32_t message) const { throw RawFileError(message, path_, errno); }

std::FILE* RawFileReader::file() const {
    if (!file_) throw RawFileError(CantRead, path_, EBADF);
    return file_.get();
}

std::size_t RawFileReader::read(std::span<char> buffer) {
    const std::size_t count = std::fread(buffer.data(), 1, buffer.size(), file());
    if (std::ferror(file())) fail(CantRead);
    return count;
}

std::int64_t RawFileReader::seek(std::int64_t offset, SeekFrom from) {
    const bool moves = offset != 0 || from != SeekFrom::Here;
    const int origin = from == SeekFrom::Start ? SEEK_SET : from == SeekFrom::Here ? SEEK_CUR : SEEK_END;
    if (moves && fseeko(file(), offset, origin) != 0) fail(CantRead);
    const std::int64_t position = ftello(file());
    if (position < 0) fail(CantRead);
    return position;
}

bool RawFileReader::close() {
    if (!file_) return false;
    if (std::fclose(file_.release()) != 0) fail(CantClose);
    return true;
}

void RawFileWriter::write(std::span<const char> data) {
    std::fwrite(data.data(), 1, data.size(), file());
    if (std::ferror(file())) fail(CantWrite);
}

void RawFileWriter::flush() {
    if (std::fflush(file()) != 0) fail(CantWrite);
}

}  // namespace Zuv
