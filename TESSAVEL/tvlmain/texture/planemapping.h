#pragma once

#include <array>
#include <span>

#include "tvlmain/texture/texture.h"
#include "zuvcore/geometry.h"
#include "zuvvumo/viewproj.h"

// Texture coordinates of the world's points.
struct TextureFrame {
    Zuv::Vector<3> across, down;  // texels for one unit of the world
    Zuv::Point<2> offset;         // where in the texture the world's origin lies

    Zuv::Point<2> at(const Zuv::Point<3>& world) const {
        return {dot(across, ToVector(world)) + offset.x, dot(down, ToVector(world)) + offset.y};
    }
};

// How a texture lies flat on the picture: its coordinates as functions of x, y and 1. Whole x and y are a
// pixel's upper left corner.
struct FlatFrame {
    FlatFrame() = default;
    // Texels are that wide and high in pixels, and the hook lies on the origin.
    FlatFrame(double texelWidth, double texelHeight, Zuv::Angle angle, const Zuv::Point<2>& hook,
              const Zuv::Point<2>& origin = {});

    Zuv::Point<2> at(double x, double y) const {
        return {dot(across, Zuv::Vector<3>{x, y, 1}), dot(down, Zuv::Vector<3>{x, y, 1})};
    }

    Zuv::Vector<3> across, down;
};

// A texture on a plane of the world, as a camera sees it: in true perspective, with as many samples for a
// pixel as its view of the plane is long.
class PlaneMapping {
public:
    PlaneMapping() = default;  // nothing shows
    PlaneMapping(const Zuv::Plane& surface, const TextureFrame& frame, const ViewProj& projection);
    explicit PlaneMapping(const FlatFrame& frame);

    // What shows in a pixel, or between pixels. Clear beyond the plane's horizon.
    TextureSample sample(const Texture2d& texture, double x, double y) const;
    // The same for neighbours in a row, from x on: quicker than one by one.
    void sampleRow(const Texture2d& texture, int x, int y, std::span<TextureSample> row) const;
    // The texture's coordinates there; (0, 0) beyond the horizon.
    Zuv::Point<2> textureAt(double x, double y) const;

    // Samples cover a strip so many steps to both sides, instead of the pixel alone. A step is one of a
    // pixel, as each face shows it (CubeStepOnFace); the first is that of a flat picture.
    void setSampleQuad(const std::array<Zuv::Vector<3>, 6>& steps, int count);

private:
    // A texture point before the division: u and v are across and down by weight. Seen when the weight is
    // positive.
    struct Homogeneous {
        double weight = 0, across = 0, down = 0;
    };
    using Quad = std::array<Homogeneous, 4>;
    struct Corner {
        Homogeneous seen;
        Zuv::Point<2> at;  // in the texture, if it is seen
    };
    using Corners = std::array<Corner, 4>;
    // Each as a function of x, y and 1, where the picture or a panorama's face is flat.
    struct Form {
        Zuv::Vector<3> weight, across, down;
    };

    static Homogeneous map(const Form& form, double x, double y, double z = 1);
    static Corner cornerOf(const Homogeneous& seen) {
        return {seen, {seen.across / seen.weight, seen.down / seen.weight}};
    }
    void setEven(const Zuv::Vector<3>& across, const Zuv::Vector<3>& down);
    Corners cornersAt(int face, double x, double y) const;
    int faceAt(double x) const;
    TextureSample sampleEven(const Texture2d& texture, double x, double y) const;
    TextureSample samplePixel(const Texture2d& texture, const Corners& corners) const;
    static TextureSample sampleWhole(const Texture2d& texture, const Quad& quad);
    static TextureSample sampleVisible(const Texture2d& texture, const Quad& quad);

    std::array<Form, 6> forms_;  // for each face; the first for a flat picture
    int faceSize_ = 0;
    int mostSamples_ = 1;
    double evenFootprint_ = 0;              // of every pixel, where all are alike and need one sample
    bool isPixel_ = true;                   // not a strip
    std::array<Zuv::Vector<3>, 6> strips_;  // from the middle to the end, on each face
};
