#pragma once

#include <filesystem>
#include <functional>
#include <vector>

#include "zuvcore/filestamp.h"

namespace Zuv {

// A disk whose network is gone doesn't say so: whoever looks for a file there waits for minutes, or for ever.
// So each door to the disks asks here first, and whoever goes through one needn't: OpenPlainFile, those
// below, and what reads and writes files in lib/platform. Whoever looks at files in another way asks himself,
// unless the user has just chosen them.

constexpr double WhileAMenuOpens = 0.5, WhileADiskStarts = 10;  // seconds

// Whether the disk has said by now that there is such a file, or that there is none: for each of the paths,
// in so many seconds for all together. A disk that was silent for as long before, and still is, isn't waited
// for again.
std::vector<bool> AreReachable(const std::vector<std::filesystem::path>& paths,
                               double patience = WhileAMenuOpens);
bool IsReachable(const std::filesystem::path& path, double patience = WhileAMenuOpens);
bool AreAllDisksReachable();  // whatever is mounted

// Whether there is such a file or folder. On a silent disk there is none.
bool IsThere(const std::filesystem::path& path);

// What the file is like, and whether somebody has written it since it was like that. On a silent disk it is
// like none, and counts as unchanged: whoever is about to replace it waits until the disk has started.
FileStamp StampOf(const std::filesystem::path& file);
bool IsOutdated(const FileStamp& stamp, const std::filesystem::path& file, double patience);

// For tests: what waits for the disk's answer about a path, on any thread. Nobody waits for it longer than a
// menu does. None: the system.
void SetDiskQuestion(std::function<void(const std::filesystem::path&)> ask);

}  // namespace Zuv
