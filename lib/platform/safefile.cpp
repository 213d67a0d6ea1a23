#include "platform/safefile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <memory>
#include <random>
#include <utility>

#include "platform/files.h"
#include "platform/folders.h"

namespace Platform {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t BlockSize = 65536;

bool writeAt(int descriptor, const char* bytes, std::size_t count, std::uint64_t position) {
    while (count) {
        const ssize_t written = pwrite(descriptor, bytes, count, static_cast<off_t>(position));
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        bytes += written;
        count -= written;
        position += written;
    }
    return true;
}

// Up to the end of the file; less than 0 on an error.
ssize_t readAt(int descriptor, char* bytes, std::size_t count, std::uint64_t position) {
    std::size_t done = 0;
    while (done < count) {
        const ssize_t got =
            pread(descriptor, bytes + done, count - done, static_cast<off_t>(position + done));
        if (got < 0 && errno == EINTR) continue;
        if (got < 0) return got;
        if (got == 0) break;
        done += got;
    }
    return static_cast<ssize_t>(done);
}

bool sync(int descriptor) {
    // Some network file systems have no such call; they answer EINVAL.
    return fsync(descriptor) == 0 || errno == EINVAL || errno == ENOTSUP;
}

// Makes the second file's contents those of the first.
bool copyContents(int from, int to) {
    const auto block = std::make_unique<char[]>(BlockSize);
    for (std::uint64_t at = 0;;) {
        const ssize_t count = readAt(from, block.get(), BlockSize, at);
        if (count < 0 || !writeAt(to, block.get(), count, at)) return false;
        at += count;
        if (count == 0) return ftruncate(to, static_cast<off_t>(at)) == 0 && sync(to);
    }
}

// A new file of that kind in the folder; the name goes to path.
int createIn(const fs::path& folder, const fs::path& extension, fs::path& path) {
    std::random_device random;
    for (;;) {
        char name[32];
        std::snprintf(name, sizeof name, ".new-%08x", static_cast<unsigned>(random()));
        path = folder / name;
        if (extension.native().size() <= 16) path += extension;  // some writers go by it
        const int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (descriptor >= 0 || errno != EEXIST) return descriptor;
    }
}

// The new file is to be open to the same people as the old one.
void takeOver(const struct stat& old, int descriptor) {
    mode_t mode = old.st_mode & 07777;
    if (fchown(descriptor, old.st_uid, old.st_gid) != 0 && fchown(descriptor, -1, old.st_gid) != 0)
        mode = (mode & ~070) | (mode & 07) << 3;  // another group may do no more than anybody
    if (fchmod(descriptor, mode) != 0) return;    // file systems without permissions
}

}  // namespace

SafeFile::SafeFile(fs::path target) : target_(std::move(target)) { status_ = open(); }

SafeFile::~SafeFile() {
    if (descriptor_ < 0) return;
    close(descriptor_);
    unlink(working_.c_str());
}

Status SafeFile::open() {
    // A link stays one: what it points to is replaced.
    std::error_code error;
    for (int links = 0; links < 40 && fs::is_symlink(target_, error); links++)
        target_ = target_.parent_path() / fs::read_symlink(target_, error);

    struct stat old = {};
    const bool exists = stat(target_.c_str(), &old) == 0;
    if (!exists && errno != ENOENT) return statusFromErrno(errno);
    if (exists && !S_ISREG(old.st_mode)) return NoPermission;
    if (exists)
        if (const Status locked = testWritable(target_)) return locked;

    const fs::path folder = target_.has_parent_path() ? target_.parent_path() : ".";
    descriptor_ = createIn(folder, target_.extension(), working_);
    if (descriptor_ < 0 && exists && (errno == EACCES || errno == EPERM))
        descriptor_ = createIn(folderPath(Folder::Temporary), target_.extension(), working_);
    if (descriptor_ < 0) return statusFromErrno(errno);
    if (exists) takeOver(old, descriptor_);
    return NoError;
}

void SafeFile::fail(Status error) {
    if (!status_) status_ = error;
}

bool SafeFile::flush() {
    if (!status_ && !pending_.empty() &&
        !writeAt(descriptor_, pending_.data(), pending_.size(), position_ - pending_.size()))
        fail(statusFromErrno(errno));
    pending_.clear();
    return !status_;
}

bool SafeFile::write(const void* bytes, std::size_t count) {
    if (descriptor_ < 0) fail(FileNotOpen);
    if (status_) return false;
    if (pending_.size() + count > BlockSize && !flush()) return false;
    if (count > BlockSize) {
        if (!writeAt(descriptor_, static_cast<const char*>(bytes), count, position_))
            fail(statusFromErrno(errno));
    } else {
        pending_.append(static_cast<const char*>(bytes), count);
    }
    position_ += count;
    size_ = std::max(size_, position_);
    return !status_;
}

std::size_t SafeFile::read(void* bytes, std::size_t count) {
    if (descriptor_ < 0 || !flush()) return 0;
    const ssize_t got = readAt(descriptor_, static_cast<char*>(bytes), count, position_);
    if (got < 0) {
        fail(statusFromErrno(errno));
        return 0;
    }
    position_ += got;
    return got;
}

bool SafeFile::seek(std::uint64_t position) {
    if (position == position_) return !status_;
    flush();
    position_ = position;
    return !status_;
}

bool SafeFile::truncate(std::uint64_t size) {
    if (descriptor_ < 0 || !flush()) return false;
    if (ftruncate(descriptor_, static_cast<off_t>(size)) != 0) fail(statusFromErrno(errno));
    size_ = size;
    return !status_;
}

Status SafeFile::commit() {
    if (descriptor_ < 0) fail(FileNotOpen);
    if (!flush()) return status_;
    if (!sync(descriptor_)) fail(statusFromErrno(errno));
    if (!status_) status_ = replace();
    return status_;
}

Status SafeFile::replace() {
    // A folder may hold a file that only its owner can replace, though others may write it.
    if (rename(working_.c_str(), target_.c_str()) != 0) {
        const int error = errno;
        const bool mayOverwrite = error == EXDEV || error == EACCES || error == EPERM || error == EBUSY;
        return mayOverwrite && fs::exists(target_) ? overwrite() : statusFromErrno(error);
    }
    const bool closed = close(std::exchange(descriptor_, -1)) == 0;
    const int error = errno;
    // The new name should survive a power cut too. Not every file system can promise it.
    const fs::path folder = target_.has_parent_path() ? target_.parent_path() : ".";
    const int directory = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (directory >= 0) {
        fsync(directory);
        close(directory);
    }
    return closed ? NoError : statusFromErrno(error);
}

Status SafeFile::overwrite() {
    const int target = ::open(target_.c_str(), O_RDWR | O_CLOEXEC);
    if (target < 0) return statusFromErrno(errno);
    int error = 0;
    if (std::FILE* old = std::tmpfile()) {
        struct stat before = {}, after = {};
        if (!copyContents(target, fileno(old)) || fstat(target, &before) != 0 ||
            fstat(descriptor_, &after) != 0) {
            error = errno;
        } else {
            // All the room it takes, before a byte of the old contents is touched.
            if (after.st_size > before.st_size) error = posix_fallocate(target, 0, after.st_size);
            if (!error && !copyContents(descriptor_, target)) error = errno;
            if (error) copyContents(fileno(old), target);
        }
        std::fclose(old);
    } else {
        error = errno;
    }
    close(target);
    if (!error) {
        close(std::exchange(descriptor_, -1));
        unlink(working_.c_str());
    }
    return statusFromErrno(error);
}

Status replaceFile(const fs::path& target, std::string_view contents) {
    SafeFile file(target);
    file.write(contents);
    return file.commit();
}

}  // namespace Platform
