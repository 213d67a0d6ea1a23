/*
 * Works on files by path through Linux system calls and turns their errno into a Status. Nothing
 * is kept from one call to the next, and descriptors are closed in the function that opened them.
 * Reading and comparing files first ask whether the path is reachable, and give up when it isn't.
 */
#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <string>

#include "zuvcore/pathtext.h"
#include "zuvcore/reachable.h"

namespace Platform {

namespace fs = std::filesystem;

Status readFile(const fs::path& file, std::string& contents) {
    if (!Zuv::IsReachable(file, Zuv::WhileADiskStarts)) return NoSuchVolume;
    // Without O_NONBLOCK, opening a pipe that has no writer would wait here, before fstat can turn
    // it down.
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0) return statusFromErrno(errno);
    std::string bytes;
    int error = 0;
    struct stat about = {};
    if (fstat(descriptor, &about) != 0 || !S_ISREG(about.st_mode)) {  // devices may have no end
        close(descriptor);
        return NoPermission;
    }
    // The size is only a hint. The loop reads until nothing comes, so a file that grows meanwhile
    // is still read to its end.
    bytes.reserve(about.st_size + 1);
    char block[65536];
    for (;;) {
        const ssize_t count = read(descriptor, block, sizeof block);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) error = errno;
        if (count <= 0) break;
        bytes.append(block, count);
    }
    close(descriptor);
    if (error) return statusFromErrno(error);
    contents = std::move(bytes);
    return NoError;
}

Status testWritable(const fs::path& file) {
    // Neither O_CREAT nor O_TRUNC: a missing file is an error and an existing one keeps its
    // contents.
    const int descriptor = open(file.c_str(), O_WRONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0) return statusFromErrno(errno);
    close(descriptor);
    return NoError;
}

void setFileType(const fs::path& file, Code type, Code creator) {
    const auto note = [&](const char* name, Code code) {
        // Highest byte first whatever the machine's order, as fileType reads it: 0x01020304 is
        // kept as 1, 2, 3, 4.
        const char text[] = {char(code >> 24), char(code >> 16), char(code >> 8), char(code)};
        setxattr(file.c_str(), name, text, sizeof text, 0);
    };
    note("user.type", type);
    note("user.creator", creator);
}

Code fileType(const fs::path& file) {
    unsigned char text[4];
    if (getxattr(file.c_str(), "user.type", text, sizeof text) != sizeof text) return 0;
    return Code(text[0]) << 24 | Code(text[1]) << 16 | Code(text[2]) << 8 | Code(text[3]);
}

Status deleteFile(const fs::path& file) {
    return unlink(file.c_str()) == 0 ? NoError : statusFromErrno(errno);
}

Status renameFile(const fs::path& from, const fs::path& to) {
    // Looking and renaming are one step in the kernel here.
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return NoError;
    if (errno != EINVAL && errno != ENOSYS) return statusFromErrno(errno);
    // The file system can't promise it: look first.
    struct stat about = {};
    // lstat, so that a link that leads nowhere counts as a file too.
    if (lstat(to.c_str(), &about) == 0) return FileExists;
    return rename(from.c_str(), to.c_str()) == 0 ? NoError : statusFromErrno(errno);
}

bool sameFile(const fs::path& a, const fs::path& b) {
    if (a == b) return true;
    // A document that is open may lie on a disk that is gone.
    const std::vector<bool> reachable = Zuv::AreReachable({a, b});
    if (!reachable[0] || !reachable[1]) return false;
    std::error_code error;
    if (fs::equivalent(a, b, error)) return true;
    // equivalent needs files that exist. Comparing resolved paths also matches two spellings of
    // one that doesn't.
    const fs::path first = fs::weakly_canonical(a, error);
    return !error && first == fs::weakly_canonical(b, error) && !error;
}

std::wstring displayName(const fs::path& file) {
    // "/home/docs/" ends in an empty file name, so its parent "/home/docs" gives "docs".
    return Zuv::TextFromPath(file.has_filename() ? file.filename() : file.parent_path().filename());
}

fs::path volumeRoot(const fs::path& file) {
    std::error_code error;
    fs::path root = fs::weakly_canonical(fs::absolute(file, error), error);
    struct stat here = {}, above = {};
    while (root.has_relative_path() && lstat(root.c_str(), &here) != 0) root = root.parent_path();
    // Climbs while the parent is on the same device: /mnt/disk/a ends at /mnt/disk when /mnt is on
    // another.
    while (root.has_relative_path() && lstat(root.parent_path().c_str(), &above) == 0 &&
           above.st_dev == here.st_dev)
        root = root.parent_path();
    return root;
}

}  // namespace Platform
