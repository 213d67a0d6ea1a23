#pragma once

#include <cstdint>
#include <vector>

#include "zuvtarve/texture.h"

namespace Zuv {

// What a mesh says of each of its faces. A face's tag is its number here.
class TextureTagMap final : public TextureHelper {
public:
    struct Entry {
        std::int32_t smoothing;
        NonUniformTransform<3> transform;
    };

    std::uint32_t add(std::int32_t smoothing, const NonUniformTransform<3>& transform) {
        entries.push_back({smoothing, transform});
        return static_cast<std::uint32_t>(entries.size() - 1);
    }
    bool match(std::uint32_t tag, std::uint32_t other) const override {
        return entries[tag].smoothing == entries[other].smoothing;
    }
    NonUniformTransform<3> transform(std::uint32_t tag) const override { return entries[tag].transform; }

private:
    std::vector<Entry> entries;
};

}  // namespace Zuv
