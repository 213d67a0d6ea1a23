/*
 * Reads the system's memory figures from Linux's /proc/meminfo and works out a reserve from them.
 */
#include "zuvcore/memory.h"

#include <algorithm>
#include <fstream>
#include <limits>
#include <string>

namespace Zuv {

SystemMemory ReadSystemMemory() {
    constexpr auto unknown = std::numeric_limits<std::uint64_t>::max();
    SystemMemory memory{unknown, unknown};
    std::ifstream about("/proc/meminfo");
    std::string name;
    // Skipping to the line's end drops the unit, where there is one.
    for (std::uint64_t kilobytes = 0; about >> name >> kilobytes; about.ignore(100, '\n')) {
        if (name == "MemTotal:") memory.total = kilobytes * 1024;
        if (name != "MemAvailable:") continue;
        memory.available = kilobytes * 1024;
        break;
    }
    return memory;
}

std::uint64_t MemoryToLeave(const SystemMemory& before) {
    // Of 1000 MB with 60 available, it leaves 30 rather than 50.
    return std::min(before.total / 20, before.available / 2);
}

}  // namespace Zuv
