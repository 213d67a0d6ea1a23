#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>

namespace Zuv {

// Memory for many items at once. Large slabs ask for the processor's large pages: the system hands those out
// several times as fast as the same memory in small ones.
class Slab {
public:
    explicit Slab(std::size_t leastSize);

    std::byte* data() const { return memory.get(); }
    std::size_t size() const { return size_; }

private:
    struct Free {
        void operator()(std::byte* bytes) const { std::free(bytes); }
    };

    std::size_t size_;
    std::unique_ptr<std::byte, Free> memory;
};

}  // namespace Zuv
