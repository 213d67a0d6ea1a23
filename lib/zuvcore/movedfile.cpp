/*
 * Looks for a file by the last three parts of its old path, then by the last two, each under the
 * folder and the two above it. The bare name is tried last, in the folder alone.
 */
#include "zuvcore/movedfile.h"

#include "zuvcore/reachable.h"

namespace Zuv {

std::filesystem::path FindMovedFile(const std::filesystem::path& file, const std::filesystem::path& folder) {
    const std::filesystem::path above = folder.parent_path(), top = above.parent_path();
    const std::filesystem::path parent = file.parent_path(), grandparent = parent.parent_path();
    const std::filesystem::path lastTwo = parent.filename() / file.filename();
    for (const auto& part : {grandparent.filename() / lastTwo, lastTwo})
        for (const auto& from : {folder, above, top})
            if (IsThere(from / part)) return from / part;
    return IsThere(folder / file.filename()) ? folder / file.filename() : std::filesystem::path();
}

}  // namespace Zuv
