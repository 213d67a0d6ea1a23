#include "zuvvumo/tilememory.h"

#include <malloc.h>

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace {

constexpr std::size_t CacheLine = 64;  // so that a tile's rows share none

using FreeBlocks = std::unordered_map<std::size_t, std::vector<std::byte*>>;  // by size in bytes

// Planes in static objects may give blocks back at the very end, so the lists are never destroyed.
FreeBlocks& Pool() {
    static FreeBlocks& pool = *new FreeBlocks;
    return pool;
}

std::mutex pooling;  // files are read and written on several threads
std::size_t blocksToKeep = 0;
bool switchedOff = false;

void freeAll() {
    for (const auto& [bytes, blocks] : Pool())
        for (std::byte* block : blocks) std::free(block);
    Pool().clear();
}

}  // namespace

std::byte* AllocTileMemory(std::size_t bytes, bool zeroed) {
    if (std::unique_lock lock(pooling); blocksToKeep > 0) {
        const auto found = Pool().find(bytes);
        if (found != Pool().end() && !found->second.empty()) {
            std::byte* block = found->second.back();
            found->second.pop_back();
            lock.unlock();
            if (zeroed) std::memset(block, 0, bytes);
            return block;
        }
    }
    const std::size_t whole = (bytes + CacheLine - 1) / CacheLine * CacheLine;
    auto* block = static_cast<std::byte*>(std::aligned_alloc(CacheLine, whole));
    if (block && zeroed) std::memset(block, 0, bytes);
    return block;
}

void FreeTileMemory(std::byte* block, std::size_t bytes) {
    if (const std::lock_guard lock(pooling); blocksToKeep > 0) try {
            std::vector<std::byte*>& blocks = Pool()[bytes];
            if (blocks.size() < blocksToKeep) {
                blocks.push_back(block);
                return;
            }
        } catch (const std::bad_alloc&) {  // no room for the list: don't keep the block
        }
    std::free(block);
}

void SetTileFreeListSize(int blocks) {
    const std::lock_guard lock(pooling);
    freeAll();
    blocksToKeep = switchedOff || blocks < 0 ? 0 : std::size_t(blocks);
}

void FreeTileMemoryPools(bool switchOff) {
    const std::lock_guard lock(pooling);
    freeAll();
    if (switchOff) {
        switchedOff = true;
        blocksToKeep = 0;
    } else {
        malloc_trim(0);  // free() keeps what lies between blocks in use
    }
}
