#pragma once

#include <filesystem>
#include <functional>
#include <vector>

namespace Platform {

// A disk whose network is gone doesn't say so: whoever looks for a file there waits for minutes, or for ever.
// Ask here first about files that the user hasn't just chosen.
//
// Whether the disk has said by now that there is such a file, or that there is none: for each of the paths,
// in half a second for all together. Disks that were silent before, and still are, aren't waited for again.
std::vector<bool> areReachable(const std::vector<std::filesystem::path>& paths);
bool isReachable(const std::filesystem::path& path);
bool areAllDisksReachable();  // whatever is mounted

// For tests: what waits for the disk's answer about a path, on any thread. None: the system.
void setDiskQuestion(std::function<void(const std::filesystem::path&)> ask);

}  // namespace Platform
