#pragma once

#include <cstdint>

namespace Zuv {

// In bytes. Both are very large where the system doesn't tell.
struct SystemMemory {
    std::uint64_t total;
    std::uint64_t available;  // to all programs together, before some have to wait for the disk
};
SystemMemory ReadSystemMemory();

// What work that may need endless memory leaves free for others, by what there was when it began. It needn't
// leave much where there was little: most work is small.
std::uint64_t MemoryToLeave(const SystemMemory& before);

}  // namespace Zuv
