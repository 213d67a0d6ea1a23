#pragma once

#include <filesystem>
#include <functional>
#include <vector>

namespace Zuv {
class FileStamp;
}

namespace Platform {

// A disk whose network is gone doesn't say so: whoever looks for a file there waits for minutes, or for ever.
// Ask here first about files that the user hasn't just chosen.

constexpr double WhileAMenuOpens = 0.5, WhileADiskStarts = 10;  // seconds

// Whether the disk has said by now that there is such a file, or that there is none: for each of the paths,
// in so many seconds for all together. A disk that was silent for as long before, and still is, isn't waited
// for again.
std::vector<bool> areReachable(const std::vector<std::filesystem::path>& paths,
                               double patience = WhileAMenuOpens);
bool isReachable(const std::filesystem::path& path, double patience = WhileAMenuOpens);
bool areAllDisksReachable();  // whatever is mounted

// Whether somebody has written the file since it was like that. On a silent disk nobody knows, and it counts
// as unchanged: whoever is about to replace the file asks its stamp itself, for the disk may only sleep.
bool isOutdated(const Zuv::FileStamp& stamp, const std::filesystem::path& file);

// For tests: what waits for the disk's answer about a path, on any thread. Nobody waits for it longer than a
// menu does. None: the system.
void setDiskQuestion(std::function<void(const std::filesystem::path&)> ask);

}  // namespace Platform
