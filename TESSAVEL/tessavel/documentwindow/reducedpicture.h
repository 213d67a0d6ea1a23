#pragma once

#include <cstdint>
#include <vector>

#include "zuvcore/extent.h"

// A picture at half its size. Each pixel is the average of four, and made when it is next needed after one of
// them has changed.
class ReducedPicture {
public:
    // Pixels have red, green, blue and alpha in memory, with alpha multiplied in.
    struct Source {
        const std::uint32_t* pixels;
        int width, height;
        bool multiplied;  // else alpha still has to be
    };

    ReducedPicture(int sourceWidth, int sourceHeight);

    int width() const { return width_; }
    int height() const { return height_; }
    Source asSource() const { return {pixels_.data(), width_, height_, true}; }

    // In pixels of the source.
    void sourceChanged(const Zuv::IntExtent& part);
    // Returns the part that has changed, in pixels of its own; empty when there was none.
    Zuv::IntExtent refresh(const Source& source);

private:
    int width_, height_;
    std::vector<std::uint32_t> pixels_;
    Zuv::IntExtent outdated_;
};
