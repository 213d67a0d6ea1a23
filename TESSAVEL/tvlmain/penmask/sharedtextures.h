#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "tvlmain/penmask/brushtexture.h"

// The textures that masks are made from, each under what it shows: several images, or pressures, take turns
// along a stroke. One that no mask holds any more is forgotten when another is made.
template <class Key>
class SharedTextures {
public:
    template <class Make>
    Zuv::Handle<Brush3DTexture> find(const Key& key, const Make& make) {
        const auto known = std::ranges::find(textures_, key, &Known::first);
        if (known != textures_.end()) return known->second;
        std::erase_if(textures_, [](const Known& one) { return one.second->refCount() == 1; });
        textures_.emplace_back(key, make());
        return textures_.back().second;
    }

private:
    using Known = std::pair<Key, Zuv::Handle<Brush3DTexture>>;
    std::vector<Known> textures_;
};
