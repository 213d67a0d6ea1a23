/*
 * Reads a whole file into a string piece by piece, running the caller's checkpoint between pieces,
 * and throws if opening or reading fails.
 */
#include "zuvtarve/filecontents.h"

#include <algorithm>
#include <cstdio>
#include <memory>

#include "zuvcore/rawfile.h"
#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"

namespace Zuv {

std::string FileContents(const std::filesystem::path& file, const std::function<void()>& checkpoint) {
    const auto failed = [&] { return OSError(Utf8ToWide(file.string())); };
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(OpenPlainFile(file), &std::fclose);
    if (!stream) throw failed();
    std::string text;
    std::error_code unknown;
    const std::uintmax_t size = std::filesystem::file_size(file, unknown);
    // The extra byte makes the first read of a small file fall short: 10 bytes on disk, 11 asked
    // for, 10 read, done.
    const std::size_t piece = unknown ? 0x10000 : std::min<std::uintmax_t>(size + 1, 0x800000);
    if (!unknown) text.reserve(size + piece);  // a byte more at least, to see that it ends there
    for (;;) {
        const std::size_t before = text.size();
        text.resize(before + piece);
        const std::size_t read = std::fread(text.data() + before, 1, piece, stream.get());
        // An error also gives a short read, so test it before the return below, or truncated text
        // would pass as complete.
        if (std::ferror(stream.get())) throw failed();
        text.resize(before + read);
        if (read < piece) return text;
        // Reached only after a full piece; if it throws, the stream is still closed.
        if (checkpoint) checkpoint();
    }
}

}  // namespace Zuv
