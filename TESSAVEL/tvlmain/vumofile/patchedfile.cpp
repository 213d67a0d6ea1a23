/*
 * Reads through a small block, then lays the patches over the bytes, so that callers get the
 * patched ones wherever they start.
 */
#include "tvlmain/vumofile/patchedfile.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "zuvcore/rawfile.h"

namespace {

std::size_t ReadAt(std::FILE* file, char* to, std::size_t count, std::uint64_t position) {
    std::size_t done = 0;
    while (done < count) {
        // pread leaves the file's shared position alone, so copies on several threads don't
        // disturb each other.
        const ssize_t got = pread(fileno(file), to + done, count - done, static_cast<off_t>(position + done));
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) break;
        done += static_cast<std::size_t>(got);
    }
    return done;
}

}  // namespace

PatchedFile::PatchedFile(const std::filesystem::path& path) {
    std::FILE* const file = Zuv::OpenPlainFile(path);
    if (!file) return;
    file_.reset(file, std::fclose);
    struct stat about = {};
    if (fstat(fileno(file), &about) == 0) size_ = std::uint64_t(about.st_size);
}

std::size_t PatchedFile::read(void* to, std::size_t count) {
    // A file that didn't open has size 0 and ends here, before its null pointer is used.
    if (position_ >= size_) return 0;
    count = static_cast<std::size_t>(std::min<std::uint64_t>(count, size_ - position_));
    char* const bytes = static_cast<char*>(to);
    count = readRaw(bytes, count);
    for (const Patch& patch : patches) {
        // Only the overlap is replaced: for 8 bytes read from 0 and a 4-byte patch at 4, bytes 4
        // to 7. Where patches overlap, the later one wins.
        const std::uint64_t from = std::max(patch.position, position_);
        const std::uint64_t end = std::min(patch.position + patch.bytes.size(), position_ + count);
        if (from < end)
            std::memcpy(bytes + (from - position_), &patch.bytes[from - patch.position], end - from);
    }
    position_ += count;
    return count;
}

std::size_t PatchedFile::readRaw(char* to, std::size_t count) {
    if (count > block_.size()) return ReadAt(file_.get(), to, count, position_);
    if (position_ < blockStart_ || position_ + count > blockStart_ + blockSize_) {
        blockStart_ = position_;
        blockSize_ = ReadAt(file_.get(), block_.data(), block_.size(), position_);
    }
    // Only a fresh block can be too short, and that one starts at position_, so its size is what
    // can be had.
    count = std::min(count, blockSize_);
    std::memcpy(to, &block_[position_ - blockStart_], count);
    return count;
}
