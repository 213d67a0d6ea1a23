#include "zuvtarve/filecontents.h"

#include <cstdio>
#include <memory>

#include "zuvcore/widestring.h"
#include "zuvtarve/errors.h"

namespace Zuv {

std::string FileContents(const std::filesystem::path& file) {
    const auto failed = [&] { return OSError(Utf8ToWide(file.string())); };
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(std::fopen(file.c_str(), "rb"),
                                                                 &std::fclose);
    if (!stream) throw failed();
    std::error_code unknown;
    const std::uintmax_t size = std::filesystem::file_size(file, unknown);
    std::string text(unknown ? 0x10000 : size + 1, '\0');  // a byte more, to see that it ends there
    for (std::size_t length = 0;; text.resize(2 * length)) {
        length += std::fread(text.data() + length, 1, text.size() - length, stream.get());
        if (std::ferror(stream.get())) throw failed();
        if (length < text.size()) {
            text.resize(length);
            return text;
        }
    }
}

}  // namespace Zuv
