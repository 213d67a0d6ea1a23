#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <optional>
#include <string>

#include "zuvcore/widestring.h"

namespace Platform {

namespace fs = std::filesystem;

// A byte that isn't part of any character is U+DC00 plus its value in the text: no other text holds these.
namespace {

constexpr wchar_t LoneByte = 0xDC00;
constexpr bool isLoneByte(wchar_t c) { return c >= LoneByte + 0x80 && c <= LoneByte + 0xFF; }

// The whole text, or nothing when it isn't UTF-8.
std::optional<std::wstring> strictlyWide(const std::string& bytes) {
    std::wstring text = Zuv::Utf8ToWide(bytes);
    if (Zuv::WideToUtf8(text) != bytes || std::any_of(text.begin(), text.end(), isLoneByte)) return {};
    return text;
}

}  // namespace

fs::path pathFromText(std::wstring_view text) {
    std::string bytes;
    while (!text.empty()) {
        std::size_t plain = 0;
        while (plain < text.size() && !isLoneByte(text[plain])) plain++;
        bytes += Zuv::WideToUtf8(text.substr(0, plain));
        text.remove_prefix(plain);
        for (; !text.empty() && isLoneByte(text.front()); text.remove_prefix(1))
            bytes += static_cast<char>(text.front() - LoneByte);
    }
    return bytes;
}

std::wstring textFromPath(const fs::path& path) {
    const std::string& bytes = path.native();
    if (auto text = strictlyWide(bytes)) return *text;
    std::wstring text;
    for (std::size_t at = 0; at < bytes.size();) {
        std::size_t length = 1;  // of the character here, at most 4
        std::optional<std::wstring> character;
        for (; length <= 4 && at + length <= bytes.size(); length++)
            if ((character = strictlyWide(bytes.substr(at, length)))) break;
        text += character ? *character : std::wstring(1, LoneByte + static_cast<unsigned char>(bytes[at]));
        at += character ? length : 1;
    }
    return text;
}

Status readFile(const fs::path& file, std::string& contents) {
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return statusFromErrno(errno);
    std::string bytes;
    int error = 0;
    struct stat about = {};
    if (fstat(descriptor, &about) == 0 && about.st_size > 0) bytes.reserve(about.st_size + 1);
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
    const int descriptor = open(file.c_str(), O_WRONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0) return statusFromErrno(errno);
    close(descriptor);
    return NoError;
}

void setFileType(const fs::path& file, Code type, Code creator) {
    const auto note = [&](const char* name, Code code) {
        const char text[] = {char(code >> 24), char(code >> 16), char(code >> 8), char(code)};
        setxattr(file.c_str(), name, text, sizeof text, 0);
    };
    note("user.type", type);
    note("user.creator", creator);
}

Status deleteFile(const fs::path& file) {
    return unlink(file.c_str()) == 0 ? NoError : statusFromErrno(errno);
}

Status renameFile(const fs::path& from, const fs::path& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return NoError;
    if (errno != EINVAL && errno != ENOSYS) return statusFromErrno(errno);
    // The file system can't promise it: look first.
    struct stat about = {};
    if (lstat(to.c_str(), &about) == 0) return FileExists;
    return rename(from.c_str(), to.c_str()) == 0 ? NoError : statusFromErrno(errno);
}

bool sameFile(const fs::path& a, const fs::path& b) {
    std::error_code error;
    if (fs::equivalent(a, b, error)) return true;
    const fs::path first = fs::weakly_canonical(a, error);
    return !error && first == fs::weakly_canonical(b, error) && !error;
}

std::wstring displayName(const fs::path& file) {
    return textFromPath(file.has_filename() ? file.filename() : file.parent_path().filename());
}

fs::path volumeRoot(const fs::path& file) {
    std::error_code error;
    fs::path root = fs::weakly_canonical(fs::absolute(file, error), error);
    struct stat here = {}, above = {};
    while (root.has_relative_path() && lstat(root.c_str(), &here) != 0) root = root.parent_path();
    while (root.has_relative_path() && lstat(root.parent_path().c_str(), &above) == 0 &&
           above.st_dev == here.st_dev)
        root = root.parent_path();
    return root;
}

}  // namespace Platform
