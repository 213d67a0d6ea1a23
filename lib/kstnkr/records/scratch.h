#pragma once

#include <cstddef>
#include <memory>

// Record objects and their images come and go by the thousand. Up to 32 of at most 2048 bytes stand in a pool
// of the process, the others on the heap. Any thread may call. Blocks are aligned to 16 bytes.
namespace Zuv {

inline constexpr std::size_t ScratchBlockSize = 2048, ScratchBlocks = 32;

void* krScratchAlloc(std::size_t size);
void krScratchFree(void* block) noexcept;

struct ScratchFree {
    void operator()(void* block) const noexcept { krScratchFree(block); }
};
using ScratchBytes = std::unique_ptr<std::byte[], ScratchFree>;

}  // namespace Zuv
