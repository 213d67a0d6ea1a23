#pragma once

#include <cstddef>

// Where tiles get their pixels from. Freed blocks are kept for the next tile of the same size, the last one
// freed first: painting makes and drops many blocks of the same few sizes.

std::byte* AllocTileMemory(std::size_t bytes, bool zeroed);  // null when there is none left
void FreeTileMemory(std::byte* block, std::size_t bytes);

// How many free blocks of each size to keep. None until the program has set it.
void SetTileFreeListSize(int blocks);

// Gives the free blocks back to the system: whenever the user has been idle for a while and, switched off for
// good, when the program ends.
void FreeTileMemoryPools(bool switchOff);
