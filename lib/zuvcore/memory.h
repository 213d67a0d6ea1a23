#pragma once

#include <cstdint>

namespace Zuv {

// In bytes. Both are very large where the system doesn't tell.
struct SystemMemory {
    std::uint64_t total;
    std::uint64_t available;  // to all programs together, before some have to wait for the disk
};
SystemMemory ReadSystemMemory();

}  // namespace Zuv
