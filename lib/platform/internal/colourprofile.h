#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/colourspace.h"

namespace Platform {

struct ColourSpace::Profile {
    explicit Profile(std::span<const std::uint8_t> contents);
    ~Profile();
    Profile(const Profile&) = delete;
    Profile& operator=(const Profile&) = delete;

    std::vector<std::uint8_t> bytes;
    void* handle = nullptr;  // lcms2's; null when the bytes are no profile
    ColourModel model = ColourModel::Other;
};

}  // namespace Platform
