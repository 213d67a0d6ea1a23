/*
 * Takes small slabs from malloc and larger ones as whole, aligned large pages, and throws when
 * there is no memory.
 */
#include "zuvcore/slab.h"

#include <sys/mman.h>

#include <new>

namespace Zuv {

Slab::Slab(std::size_t leastSize) : size_(leastSize) {
    constexpr std::size_t largePage = 0x200000;
    if (size_ < largePage) {
        memory.reset(static_cast<std::byte*>(std::malloc(size_)));
    } else {
        // Rounds up, so 0x200001 becomes 0x400000, and size() tells the rounded number.
        size_ = (size_ + largePage - 1) / largePage * largePage;
        memory.reset(static_cast<std::byte*>(std::aligned_alloc(largePage, size_)));
        if (memory) ::madvise(memory.get(), size_, MADV_HUGEPAGE);  // a wish: without them all is well, too
    }
    if (!memory) throw std::bad_alloc();
}

}  // namespace Zuv
