#include "zuvcore/movedfile.h"

namespace Zuv {

std::filesystem::path FindMovedFile(const std::filesystem::path& file, const std::filesystem::path& folder) {
    const auto isThere = [](const std::filesystem::path& path) {
        std::error_code error;
        return std::filesystem::exists(path, error);
    };
    const std::filesystem::path above = folder.parent_path(), top = above.parent_path();
    const std::filesystem::path parent = file.parent_path(), grandparent = parent.parent_path();
    const std::filesystem::path lastTwo = parent.filename() / file.filename();
    for (const auto& part : {grandparent.filename() / lastTwo, lastTwo})
        for (const auto& from : {folder, above, top})
            if (isThere(from / part)) return from / part;
    return isThere(folder / file.filename()) ? folder / file.filename() : std::filesystem::path();
}

}  // namespace Zuv
