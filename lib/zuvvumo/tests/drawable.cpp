/*
 * Draws bitmaps into flat views and into panoramas and checks each pixel that arrives. The planes
 * are painted so that a colour tells its own origin, either the pixel's coordinates or the
 * direction it lies in. The targets get their pixels through drawBlock or drawRun, compare them
 * with what belongs at that place, and count them, so that the tests also notice gaps and pixels
 * drawn twice. CubicDrawable's faceSpan, which splits a row by faces, is tested directly at the
 * end.
 */
#include "zuvvumo/drawable.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "zuvvumo/cubemap.h"
#include "zuvvumo/cubicdrawable.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/pixelkinds.h"
#include "zuvvumo/testing/testframe.h"
#include "zuvvumo/tilebitmapaccess.h"

using Zuv::IntExtent;
using Zuv::MakeHandle;
using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr int Face = 50;

// Each pixel tells where it lies.
Zuv::Handle<RgbaBitmap> NumberedPlane(const TestFrame& document) {
    // x can exceed 255 and takes two channels, red for the low byte and green for the high one; y
    // has only blue, so the document may be at most 256 pixels high. Number() puts them together
    // again: x = 299 is stored as red 43, green 1.
    auto plane = MakeHandle<RgbaBitmap>(document);
    TileBitmapAccess<RgbaPixel> access(plane);
    for (int y = 0; y < document.grid.height; ++y)
        for (int x = 0; x < document.grid.width; ++x)
            access.write(x, y, {std::uint8_t(x), std::uint8_t(x >> 8), std::uint8_t(y), 255});
    return plane;
}
PixelPoint Number(RgbaPixel p) { return {p.red + (p.green << 8), p.blue}; }

// Expects the view to be neither moved nor scaled, so that a place in the view is the same place
// in the image.
class FlatTarget : public ScaledDrawable {
public:
    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                   const TileHandle&) override {
        for (int row = 0; row < height; ++row)
            for (int column = 0; column < width; ++column) {
                // Rows are rowLength pixels apart, which may be more than the width of the block.
                EXPECT_EQ(Number(pixels[row * rowLength + column]), (PixelPoint{x + column, y + row}));
                ++drawn;
            }
    }
    int drawn = 0;
};

// Looks around on a cube map, turned about the vertical and then upwards.
class PanoramaTarget : public CubicDrawable {
public:
    static constexpr int Width = 100, Height = 60;
    static constexpr IntExtent All{{0, 0}, {Width - 1, Height - 1}};

    // With no turn, right is +x, forward +z and up +y. A positive turn looks towards +x, the right
    // face, and a positive tilt towards the top. The fields are set first and updateFaceTransforms
    // comes last.
    PanoramaTarget(int side, double focal, double degrees, double degreesUp = 0) {
        const Zuv::Angle turn = Zuv::Angle::fromDegrees(degrees), tilt = Zuv::Angle::fromDegrees(degreesUp);
        right = {turn.cos(), 0, -turn.sin()};
        forward = Vector<3>{turn.sin(), 0, turn.cos()} * tilt.cos() + Vector<3>{0, tilt.sin(), 0};
        up = forward.cross(right);
        faceSize = side;
        focalLength = focal;
        centre = {(Width - 1) / 2.0, (Height - 1) / 2.0};
        updateFaceTransforms();
    }

    Vector<3> direction(int x, int y) const {
        // Rows count downwards while `up` points upwards, hence the minus. The length is left as
        // it is, as only the direction matters.
        return forward * focalLength + right * (x - centre.x) - up * (y - centre.y);
    }

    void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle&) override {
        for (int i = 0; i < count; ++i, ++drawn) check(x + i, y, pixels[i]);
    }
    int drawn = 0;

private:
    virtual void check(int x, int y, RgbaPixel pixel) {
        // A direction and its opposite project onto the same point of a face's plane, so the sign
        // is tested apart from the position. Projecting onto the face that was shown lets either
        // copy of a border pixel pass. The nearest pixel is at most half a pixel off; the rest is
        // room for rounding.
        const PixelPoint shown = Number(pixel);
        EXPECT_GT(dot(CubePixelToDirection(Face, shown), direction(x, y)), 0);  // not opposite
        const Point<2> exact = CubeDirectionOnFace(Face, Point<3>{} + direction(x, y), shown.x / Face);
        EXPECT_NEAR(exact.x, shown.x, 0.5002) << x << ' ' << y;
        EXPECT_NEAR(exact.y, shown.y, 0.5002) << x << ' ' << y;
    }
};

// Each direction has a colour of its own, which changes evenly, over edges and corners too.
RgbaPixel ColourOf(const Vector<3>& d) {
    const Vector<3> unit = d.unit();
    // Maps -1 to 1 onto 0 to 254, so straight ahead, (0, 0, 1), becomes 127, 127, 254.
    const auto level = [](double part) { return std::uint8_t(127.5 + 127 * part); };
    return {level(unit.x), level(unit.y), level(unit.z), 255};
}

// Replaces the check by coordinates, which has no meaning once neighbouring pixels are blended,
// with the largest difference in any colour channel.
class SmoothTarget : public PanoramaTarget {
public:
    // A face reaches from -1 to 1 at distance 1, so at this focal length it fills about side ·
    // pixelSize screen pixels when seen head on.
    SmoothTarget(int side, double pixelSize, double degrees, double degreesUp)
        : PanoramaTarget(side, side * pixelSize / 2, degrees, degreesUp) {
        smooth = true;
    }
    int worst = 0;

private:
    void check(int x, int y, RgbaPixel pixel) override {
        const RgbaPixel expected = ColourOf(direction(x, y));
        EXPECT_EQ(pixel.alpha, 255);
        worst = std::max({worst, std::abs(pixel.red - expected.red), std::abs(pixel.green - expected.green),
                          std::abs(pixel.blue - expected.blue)});
    }
};

}  // namespace

TEST(TileBitmap, HandsItsPixelsToFlatViews) {
    const TestFrame document(200, 100);
    const auto plane = NumberedPlane(document);
    // The first region loses its five columns left of the image and keeps 0 to 70 by 60 to 65; the
    // last begins just right of column 199.
    const struct {
        IntExtent region;
        int pixels;
    } cases[] = {{{{-5, 60}, {70, 65}}, 71 * 6}, {IntExtent::wholeSpace, 20000}, {{{200, 0}, {300, 50}}, 0}};
    for (const auto& c : cases) {
        FlatTarget target;
        plane->drawFlat(target, c.region);
        EXPECT_EQ(target.drawn, c.pixels);
    }
}

TEST(TileBitmap, HandsItsPixelsToPanoramas) {
    const TestFrame document(6 * Face, Face, TestCamera(CameraKind::CubeMap));
    const auto plane = NumberedPlane(document);
    // The view reaches about 51 degrees to either side and the right face spans 45 to 135. At 250
    // degrees it shows 199 to 301 and none of that face; at the others it shows part of it.
    for (const double degrees : {0.0, 17.0, 45.0, 90.0, 250.0}) {
        SCOPED_TRACE(degrees);
        FaceRects all(document), right(document);
        PanoramaTarget target(Face, 40, degrees), part(Face, 40, degrees);
        plane->drawCubic(target, all.addRect(IntExtent::wholeSpace), PanoramaTarget::All);
        EXPECT_EQ(target.drawn, PanoramaTarget::Width * PanoramaTarget::Height);
        plane->drawCubic(part, right.addRect({{Face, 0}, {2 * Face - 1, Face - 1}}), PanoramaTarget::All);
        EXPECT_EQ(part.drawn > 0, degrees < 180);
        EXPECT_LT(part.drawn, target.drawn);
    }
}

TEST(CubicDrawable, ShowsNoSeamsHoweverFarZoomedOut) {
    constexpr int side = 500;  // no multiple of a tile, nor of 8
    const TestFrame document(6 * side, side, TestCamera(CameraKind::CubeMap));
    const auto plane = MakeHandle<RgbaBitmap>(document);
    {
        // The inner scope ends the access before the plane is drawn.
        TileBitmapAccess<RgbaPixel> access(plane);
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < 6 * side; ++x)
                access.write(x, y, ColourOf(CubePixelToDirection(side, PixelPoint{x, y})));
    }
    const FaceRects all = FaceRects(document).plus(IntExtent::wholeSpace);
    // 45 degrees round and 35.3 up looks straight at the corner where front, right and top meet;
    // 90 up looks at the top alone. Sizes below 1 shrink the picture.
    const struct {
        double pixelSize, degrees, degreesUp;
    } cases[] = {{1, 0, 0},          {1, 45, 35.3},     {1.0 / 2, 45, 0},
                 {1.0 / 3, 130, 40}, {1.0 / 8, 30, 90}, {4, 45, 45}};
    for (const auto& c : cases) {
        SmoothTarget target(side, c.pixelSize, c.degrees, c.degreesUp);
        plane->drawCubic(target, all, PanoramaTarget::All);
        EXPECT_EQ(target.drawn, PanoramaTarget::Width * PanoramaTarget::Height);
        // At an eighth of the size one level more is allowed.
        EXPECT_LE(target.worst, c.pixelSize < 0.2 ? 3 : 2) << c.pixelSize << ' ' << c.degrees;
    }
}

TEST(CubicDrawable, RowsRunFromFaceToFace) {
    const PanoramaTarget target(Face, 40, 0);  // from 51 degrees left to 51 degrees right
    std::vector<int> faces;
    Point<3> start;
    Vector<3> step;
    for (int x = 0; x < PanoramaTarget::Width;) {
        int face;
        // faceSpan returns the last column still on the face, so the next span begins one further.
        // The front takes 40 · tan 45° = 40 pixels to either side of 49.5, columns 10 to 89.
        x = target.faceSpan(x, 30, face, PanoramaTarget::Width - 1, start, step) + 1;
        faces.push_back(face);
    }
    EXPECT_EQ(faces, (std::vector{3, 0, 1}));
    int face;
    // If the last column allowed lies before the start, that column comes back.
    EXPECT_EQ(target.faceSpan(20, 30, face, 10, start, step), 10);
}
