#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <filesystem>
#include <vector>

#include "zuvcore/colour.h"
#include "zuvcore/handle.h"
#include "zuvcore/transform.h"

// Pictures on the surfaces of models. Each reader derives its own classes from the three abstract ones here.
namespace Platform {
class Image;
}

namespace Zuv {

// An image from a file. It repeats endlessly in both directions.
class RasterData : public Handlable {
public:
    // What can't be read as a picture gives an empty one.
    explicit RasterData(const std::filesystem::path& file);
    explicit RasterData(const Platform::Image& image);
    RasterData(int width, int height, std::vector<std::uint32_t> pixels);

    bool isEmpty() const { return pixels_.empty(); }
    bool isOpaque() const { return opaque_; }
    int width() const { return width_; }
    int height() const { return height_; }
    // The bottom row first. In memory red, green, blue, alpha, which isn't multiplied in.
    const std::vector<std::uint32_t>& pixels() const { return pixels_; }

    // u runs to the right and v upwards, 1 being the whole image. Clear where there is no such place.
    std::uint32_t texelAt(const Point<2>& uv) const;

private:
    int width_ = 0, height_ = 0;
    std::vector<std::uint32_t> pixels_;
    bool opaque_ = true;
};

class TextureReference;

// What a reader knows of the faces that it gives to SmoothModel::addClump, by the tag of each face.
class TextureHelper {
public:
    virtual ~TextureHelper() = default;

    // Whether light may run on from a face with the one tag to a face with the other.
    virtual bool match(std::uint32_t tag, std::uint32_t other) const { return tag == other; }
    virtual UniformTransform<3> toObj() const { return {}; }
    virtual NonUniformTransform<3> transform(std::uint32_t /*tag*/) const { return {}; }  // model to texture
};

// The texture of a material.
class TextureData : public Handlable {
public:
    virtual std::uint32_t texelAt(const Point<2>& uv) const = 0;
    // The same as it lies on the faces with a tag.
    virtual Handle<TextureReference> makeReference(const TextureHelper& helper, std::uint32_t tag) const = 0;
};

// What covers less lets light through, and gives no depth where something else does.
constexpr std::uint8_t HalfCover = 128;
// Of 255: the last byte of a texel in memory.
inline std::uint8_t CoverOf(std::uint32_t texel) {
    return std::bit_cast<std::array<std::uint8_t, 4>>(texel)[3];
}

// A texture as it lies on certain faces.
class TextureReference : public Handlable {
public:
    virtual std::uint32_t texelAt(const Point<3>& point) const = 0;  // of the model
    virtual bool preLit() const = 0;                                 // its colours hold the light already
    virtual Point<2> uvAt(const Point<3>& point, const Vector<3>& direction) const = 0;
    virtual RasterData* raster() const = 0;
    bool isOpaque() const { return raster() && raster()->isOpaque(); }
    virtual Colour filterColour() const { return {1, 1, 1, 1}; }  // tints the texture
};

}  // namespace Zuv
