#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>
#include <span>

#include "zuvcore/geometry.h"
#include "zuvcore/handle.h"
#include "zuvcore/transform.h"
#include "zuvvumo/tilegeometry.h"

// What became of a segment from a to b that was cut to what a camera can see.
enum class SegmentClip : int {
    Nothing = 0,     // nothing to draw
    EndMoved = 1,    // b lay outside
    StartMoved = 2,  // a lay outside
    Whole = 3,
    TwoPieces = 4,  // cube maps: it passes the eye
};

// The camera of a depth image: from a pixel and the depth code stored for it to a point of the world, and
// back. It never changes; a document that gets another camera builds another one.
//
// A pixel position with its depth is a Point<3> (x, y, code) of doubles: whole x and y are a pixel's centre,
// row 0 is on top. Codes 0 to 4294967294 go linearly from the near to the far depth, measured along the view
// direction or, in a cube map, along its face's axis; NoDepth lies one step beyond.
//
// Between pixels and the world lies the projection space, which one affine transform takes to the world:
//     perspective   (x·z, y·z, z)                            z = code + depthOffset
//     parallel      (x, y, code)
//     cube map      CubePixelToDirection(faceSize, x, y)·z   z = code + depthOffset
class ViewProj : public Zuv::Handlable {
public:
    enum class Kind { Invalid = -1, Perspective = 0, Parallel = 1, CubeMap = 2 };

    ViewProj(const ProjectionParams& params, int width, int height);

    Kind kind() const { return kind_; }
    bool isCubeMap() const { return kind_ == Kind::CubeMap; }
    int width() const { return width_; }
    int height() const { return height_; }
    int faceSize() const { return faceSize_; }           // a cube map's face, in pixels; else 0
    double depthOffset() const { return depthOffset_; }  // from the eye to code 0, in code steps
    // What a pixel sees of a surface that faces it, from side to side, in code steps.
    double pixelWidthAt(double code) const {
        return pixelWidth_ * (kind_ == Kind::Parallel ? 1 : code + depthOffset_);
    }
    // A stored depth, or in a cube map that of the pixel's distance from the eye: depths that run along the
    // faces' axes jump from face to face. NoDepth stays.
    double seamlessDepth(int x, int y, std::uint32_t code) const;

    // Pixels (x, y, code) and world points. An invalid projection gives the origin.
    Zuv::Point<3> pixelToWorld(double x, double y, double code) const;
    Zuv::Point<3> pixelToWorld(const Zuv::Point<3>& pixel) const {
        return pixelToWorld(pixel.x, pixel.y, pixel.z);
    }
    Zuv::Point<3> worldToPixel(const Zuv::Point<3>& world) const;
    // The world points of neighbouring pixels: codes[i] belongs to (x + i, y).
    void rowToWorld(int x, int y, std::span<const std::uint32_t> codes, std::span<Zuv::Point<3>> world) const;
    // Where the pixel looks, in the world. Its length means nothing.
    Zuv::Vector<3> viewingRay(double x, double y) const;

    // Pixels and projection space, and from there to the world.
    Zuv::Point<3> pixelToView(double x, double y, double code) const;
    Zuv::Point<3> viewToPixel(const Zuv::Point<3>& view) const;
    const Zuv::NonUniformTransform<3>& toWorld() const { return toWorld_; }
    const Zuv::NonUniformTransform<3>& toProjection() const { return toProjection_; }

    // Cuts the segment between two world points to what lies before the eye, or with near behind code 0, and
    // within 2^26 pixels. The pieces, in projection space, are pieces[0] to [1] and, when there are two, [2]
    // to [3].
    SegmentClip clipSegment(const Zuv::Point<3>& a, const Zuv::Point<3>& b, bool near,
                            std::array<Zuv::Point<3>, 4>& pieces) const;
    // The same for its first piece, in pixels.
    SegmentClip projectSegment(Zuv::Point<3>& first, Zuv::Point<3>& second, const Zuv::Point<3>& a,
                               const Zuv::Point<3>& b, bool near) const;

    // A world plane in projection space. scale: world units for one unit there, along the normal.
    Zuv::Plane toViewPlane(const Zuv::Plane& plane, double& scale) const;

    std::wostream& putOn(std::wostream& out) const;

private:
    Kind kind_;
    int width_, height_, faceSize_ = 0;
    double depthOffset_ = 0;
    double pixelWidth_ = 0;  // one step from the eye or, when rays are parallel, everywhere
    Zuv::NonUniformTransform<3> toWorld_, toProjection_;
};

// World units for one step of the depth code. Never 0, also where a camera's near and far depth are the same.
double DepthUnit(const ProjectionParams& params);

// The length of one world unit. A length scale that makes no sense counts as 1.
double MillimetresPerWorldUnit(const ProjectionParams& params);
