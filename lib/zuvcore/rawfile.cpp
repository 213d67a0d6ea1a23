/*
 * Reads and writes files of bytes through C streams and turns their failures into exceptions. The
 * factories hand a stream, or null, to the constructor, which throws on null. Reading, seeking and
 * writing get the stream from file(), which throws once close() has let it go. fail() reports
 * errno, so nothing may change that between the failed call and it.
 */
#include "zuvcore/rawfile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"

namespace Zuv {

namespace {

// Each is a format for the path and the system's reason.
enum Message : std::uint32_t { CantOpen = 249, CantCreate, CantRead, CantWrite, CantClose };

}  // namespace

RawFileError::RawFileError(std::uint32_t message, const std::wstring& path, int systemError)
    : ZuvError(FormatWideString(MessageText(message), path, std::generic_category().message(systemError))) {}

std::FILE* OpenPlainFile(const std::filesystem::path& file) {
    if (!IsReachable(file, WhileADiskStarts)) {
        errno = ETIMEDOUT;
        return nullptr;
    }
    // Without O_NONBLOCK, opening a pipe that nobody writes to would wait here, before its kind
    // can be checked.
    const int descriptor = ::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0) return nullptr;
    struct stat about = {};
    int error = fstat(descriptor, &about) == 0 ? 0 : errno;
    // Asks the open descriptor, not the path, so the answer holds for the very file that is read.
    if (!error && !S_ISREG(about.st_mode)) error = S_ISDIR(about.st_mode) ? EISDIR : EACCES;
    std::FILE* const opened = error ? nullptr : fdopen(descriptor, "rb");
    if (opened) return opened;
    if (!error) error = errno;
    ::close(descriptor);
    // Set last, since close() may change errno.
    errno = error;
    return nullptr;
}

RawFileReader::RawFileReader(const std::wstring& path, std::FILE* opened, std::uint32_t failure)
    : path_(path), file_(opened) {
    if (!file_) fail(failure);
}

RawFileReader RawFileReader::open(const std::wstring& path) {
    return {path, OpenPlainFile(PathFromText(path)), CantOpen};
}
RawFileWriter RawFileWriter::create(const std::wstring& path) {
    return {path, std::fopen(PathFromText(path).c_str(), "w+b"), CantCreate};
}
RawFileWriter RawFileWriter::openAppend(const std::wstring& path) {
    return {path, std::fopen(PathFromText(path).c_str(), "a+b"), CantCreate};
}

void RawFileReader::fail(std::uint32_t message) const { throw RawFileError(message, path_, errno); }

std::FILE* RawFileReader::file() const {
    if (!file_) throw RawFileError(CantRead, path_, EBADF);
    return file_.get();
}

std::size_t RawFileReader::read(std::span<char> buffer) {
    const std::size_t count = std::fread(buffer.data(), 1, buffer.size(), file());
    // A short count alone is no failure, for the end of the file gives one too.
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
    // Released first: fclose() ends the stream even when it fails, so the destructor mustn't close
    // it again.
    if (std::fclose(file_.release()) != 0) fail(CantClose);
    return true;
}

// Bytes may stay in the stream's buffer, so a full disk may show only in flush() or close().
void RawFileWriter::write(std::span<const char> data) {
    std::fwrite(data.data(), 1, data.size(), file());
    if (std::ferror(file())) fail(CantWrite);
}

void RawFileWriter::flush() {
    if (std::fflush(file()) != 0) fail(CantWrite);
}

}  // namespace Zuv
