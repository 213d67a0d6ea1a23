#pragma once

#include <cstdint>

#include "zuvcore/handle.h"
#include "zuvvumo/pixel.h"
#include "zuvvumo/tilegeometry.h"
#include "zuvvumo/viewproj.h"

// What planes, regions and prepared planes ask of the document that they belong to. VumoDocument is one.
class DocumentFrame {
public:
    virtual const TileGeometry& tileGeometry() const = 0;
    virtual Zuv::Handle<ViewProj> projection() const = 0;  // null until the document has a camera
    virtual RgbPixel materialColour(std::uint16_t id) const = 0;

protected:
    ~DocumentFrame() = default;
};
