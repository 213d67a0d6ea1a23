#pragma once

#include <filesystem>
#include <vector>

#include "tessavel/documentwindow/vumoview.h"
#include "zuvcore/geometry.h"

// Paints in a part of the sample room, with the tools as they are, and takes a picture of it.
class RoomPainter {
public:
    // The part's place and size in pixels of the room. What is painted is taken back in the end.
    RoomPainter(VumoView& itsView, PixelPoint itsCorner, int itsWidth, int itsHeight)
        : view(itsView), corner(itsCorner), width(itsWidth), height(itsHeight) {}
    ~RoomPainter();

    // Points are parts of the width and height.
    using Way = std::vector<Zuv::Point<2>>;
    void stroke(const Way& way) const;
    void click(Zuv::Point<2> where) const;
    void wave() const;   // across it
    void cover() const;  // all of it

    void savePicture(const std::filesystem::path& file) const;

private:
    Platform::Point at(Zuv::Point<2> where) const;

    VumoView& view;
    const PixelPoint corner;
    const int width, height;
};
