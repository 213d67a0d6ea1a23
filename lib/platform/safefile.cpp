#include "platform/safefile.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <memory>
#include <random>
#include <utility>

#include "platform/files.h"
#include "platform/folders.h"
#include "zuvcore/reachable.h"

namespace Platform {

namespace fs = std::filesystem;

namespace {

constexpr std::size_t BlockSize = 65536;

fs::path folderOf(const fs::path& file) { return file.has_parent_path() ? file.parent_path() : "."; }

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

constexpr std::string_view WorkingPrefix = ".new-";
constexpr std::size_t WorkingDigits = 8;

fs::path newWorkingPath(const fs::path& folder) {
    static std::random_device random;
    char digits[WorkingDigits + 1];
    std::snprintf(digits, sizeof digits, "%08x", static_cast<unsigned>(random()));
    return folder / (std::string(WorkingPrefix) + digits);
}

bool isWorkingName(std::string_view name) {
    return name.starts_with(WorkingPrefix) && name.size() == WorkingPrefix.size() + WorkingDigits &&
           name.find_first_not_of("0123456789abcdef", WorkingPrefix.size()) == name.npos;
}

// Removes what programs have left that were killed while they saved. One that lives keeps its file locked.
void removeAbandoned(const fs::path& folder) {
    using namespace std::chrono_literals;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (!isWorkingName(entry->path().filename().native())) continue;
        std::error_code unknown;
        const auto changed = entry->last_write_time(unknown);
        if (unknown || fs::file_time_type::clock::now() - changed < 1min)
            continue;  // not yet locked, perhaps
        const int descriptor = open(entry->path().c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (descriptor < 0) continue;
        if (flock(descriptor, LOCK_EX | LOCK_NB) == 0) unlink(entry->path().c_str());
        close(descriptor);
    }
}

std::string openFileLink(int descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

// Copies the extended attributes, an access list among them. False when it has one that can't be set.
bool copyAttributes(const fs::path& from, int to) {
    std::string names(64 << 10, '\0');  // the most that the system lists
    const ssize_t length = listxattr(from.c_str(), names.data(), names.size());
    bool complete = true;
    for (ssize_t at = 0; at < length;) {
        const std::string name = names.c_str() + at;
        at += static_cast<ssize_t>(name.size()) + 1;
        if (name.starts_with("security.")) continue;  // the system's own, such as a sum of the contents
        std::string value(64 << 10, '\0');
        const ssize_t size = getxattr(from.c_str(), name.c_str(), value.data(), value.size());
        if (size < 0) continue;
        const bool set = fsetxattr(to, name.c_str(), value.data(), static_cast<std::size_t>(size), 0) == 0;
        if (!set && name.starts_with("system.")) complete = false;
    }
    return complete;
}

// The new file is to be open to the same people as the old one.
void takeOver(const fs::path& path, const struct stat& old, int descriptor) {
    mode_t mode = old.st_mode & 07777;
    const auto closeToGroup = [&] { mode = (mode & ~070) | (mode & 07) << 3; };  // it may do what anybody may
    if (fchown(descriptor, old.st_uid, old.st_gid) != 0 && fchown(descriptor, -1, old.st_gid) != 0)
        closeToGroup();
    fremovexattr(descriptor, "system.posix_acl_access");  // the folder may have given it one
    if (fchmod(descriptor, mode) != 0) return;            // file systems without permissions
    if (copyAttributes(path, descriptor)) return;
    closeToGroup();  // where there is a list, the group's permissions are those of everybody in it
    if (fchmod(descriptor, mode) != 0) return;
}

}  // namespace

SafeFile::SafeFile(fs::path target) : target_(std::move(target)) { status_ = open(); }

SafeFile::~SafeFile() {
    if (descriptor_ < 0) return;
    close(descriptor_);
    if (!working_.empty()) unlink(working_.c_str());
}

// The name that it gets later is known only through /proc.
bool SafeFile::create(const fs::path& folder) {
    removeAbandoned(folder);
    descriptor_ = ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0666);
    if (descriptor_ >= 0) {
        if (faccessat(AT_FDCWD, openFileLink(descriptor_).c_str(), F_OK, AT_EACCESS) == 0) return true;
        close(std::exchange(descriptor_, -1));
    }
    return createNamed(folder);
}

bool SafeFile::createNamed(const fs::path& folder) {
    do {
        working_ = newWorkingPath(folder);
        descriptor_ = ::open(working_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    } while (descriptor_ < 0 && errno == EEXIST);
    if (descriptor_ < 0) {
        working_.clear();
        return false;
    }
    flock(descriptor_, LOCK_EX | LOCK_NB);
    return true;
}

// Gives the whole file a name beside the target, which it can then replace.
bool SafeFile::nameIt() {
    if (!working_.empty()) return true;
    for (;;) {
        const fs::path name = newWorkingPath(folderOf(target_));
        if (linkat(AT_FDCWD, openFileLink(descriptor_).c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) ==
            0) {
            working_ = name;
            return true;
        }
        if (errno != EEXIST) return false;
    }
}

Status SafeFile::open() {
    if (!Zuv::IsReachable(target_, Zuv::WhileADiskStarts)) return NoSuchVolume;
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

    if (!create(folderOf(target_)) &&
        !(exists && (errno == EACCES || errno == EPERM) && create(folderPath(Folder::Temporary))))
        return statusFromErrno(errno);
    if (exists) takeOver(target_, old, descriptor_);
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

Status SafeFile::commit() {
    if (descriptor_ < 0) fail(FileNotOpen);
    if (!flush()) return status_;
    if (!sync(descriptor_)) fail(statusFromErrno(errno));
    if (!status_) status_ = replace();
    return status_;
}

Status SafeFile::replace() {
    // A folder may hold a file that only its owner can replace, though others may write it.
    if (!nameIt() || rename(working_.c_str(), target_.c_str()) != 0) {
        const int error = errno;
        const bool mayOverwrite = error == EXDEV || error == EACCES || error == EPERM || error == EBUSY;
        return mayOverwrite && fs::exists(target_) ? overwrite() : statusFromErrno(error);
    }
    const bool closed = close(std::exchange(descriptor_, -1)) == 0;
    const int error = errno;
    // The new name should survive a power cut too. Not every file system can promise it.
    const int directory = ::open(folderOf(target_).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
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
        if (!working_.empty()) unlink(working_.c_str());
    }
    return statusFromErrno(error);
}

Status replaceFile(const fs::path& target, std::string_view contents) {
    SafeFile file(target);
    file.write(contents);
    return file.commit();
}

}  // namespace Platform
