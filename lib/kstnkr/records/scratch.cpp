/*
 * Hands out blocks of a fixed pool through one atomic word with a bit for each, and falls back to
 * the heap when the size is too great or all bits are set.
 */
#include "kstnkr/records/scratch.h"

#include <atomic>
#include <bit>
#include <cstdint>
#include <functional>
#include <new>

namespace Zuv {
namespace {

struct alignas(16) Block {
    std::byte bytes[ScratchBlockSize];
};
constinit Block pool[ScratchBlocks];
constinit std::atomic<std::uint32_t> taken{0};  // bit i for block i

}  // namespace

void* krScratchAlloc(std::size_t size) {
    if (size <= ScratchBlockSize) {
        std::uint32_t mask = taken.load(std::memory_order_relaxed);
        while (mask != ~0u) {
            // The lowest free block: 2 for a mask of 1011 in binary. A failed exchange reloads the
            // mask.
            const int i = std::countr_one(mask);
            if (taken.compare_exchange_weak(mask, mask | 1u << i, std::memory_order_acquire)) return &pool[i];
        }
    }
    return ::operator new(size);
}

void krScratchFree(void* block) noexcept {
    // std::less orders pointers into different objects, which < needn't.
    const std::less<const void*> before;
    if (before(block, pool) || !before(block, pool + ScratchBlocks)) {
        ::operator delete(block);
        return;
    }
    taken.fetch_and(~(1u << (static_cast<Block*>(block) - pool)), std::memory_order_release);
}

}  // namespace Zuv
