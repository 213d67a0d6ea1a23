#pragma once

#include <cstdint>

namespace Platform::Testing {

// While it lives, the permissions of files count for root, too, who otherwise may do anything. For this
// thread.
class PermissionsCount {
public:
    PermissionsCount();
    ~PermissionsCount();
    PermissionsCount(const PermissionsCount&) = delete;
    PermissionsCount& operator=(const PermissionsCount&) = delete;

private:
    const std::uint32_t taken;
};

}  // namespace Platform::Testing
