#include "platform/testing/permissions.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace Platform::Testing {
namespace {

// Gives the thread these of the rights to pass over permissions, and no other of them; returns those it had.
std::uint32_t exchangeRights(std::uint32_t given) {
    constexpr std::uint32_t all = 1u << CAP_DAC_OVERRIDE | 1u << CAP_DAC_READ_SEARCH;
    __user_cap_header_struct thisThread = {_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct rights[_LINUX_CAPABILITY_U32S_3] = {};
    EXPECT_EQ(syscall(SYS_capget, &thisThread, rights), 0);
    const std::uint32_t before = rights[0].effective & all;
    rights[0].effective = (rights[0].effective & ~all) | given;
    EXPECT_EQ(syscall(SYS_capset, &thisThread, rights), 0);
    return before;
}

}  // namespace

PermissionsCount::PermissionsCount() : taken(exchangeRights(0)) {}
PermissionsCount::~PermissionsCount() { exchangeRights(taken); }

}  // namespace Platform::Testing
