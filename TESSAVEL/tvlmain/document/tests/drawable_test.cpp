/*
 * Fills a bitmap with pixels that encode their own position and draws it into targets that check
 * each pixel against the place where it arrives. The flat target compares positions directly. The
 * panorama target works out the direction of each screen pixel and projects it back onto the cube
 * face the pixel came from, so a wrong face, a mirrored one or a shift of more than half a pixel
 * shows up. Counting the pixels drawn finds gaps and doubles that the comparison alone wouldn't
 * notice.
 */
#include "tvlmain/document/drawable.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "testframe.h"
#include "tvlmain/document/cubemap.h"
#include "tvlmain/document/pixelkinds.h"
#include "tvlmain/document/tilebitmapaccess.h"

using Zuv::IntExtent;
using Zuv::MakeHandle;
using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr int Face = 50;

// Each pixel tells where it lies.
Zuv::Handle<RgbaBitmap> NumberedPlane(const TestFrame& document) {
    auto plane = MakeHandle<RgbaBitmap>(document);
    TileBitmapAccess<RgbaPixel> access(plane);
    for (int y = 0; y < document.grid.height; ++y)
        for (int x = 0; x < document.grid.width; ++x)
            access.write(x, y, {std::uint8_t(x), std::uint8_t(x >> 8), std::uint8_t(y), 255});
    return plane;
}
PixelPoint Number(RgbaPixel p) { return {p.red + (p.green << 8), p.blue}; }

class FlatTarget : public ScaledDrawable {
public:
    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                   const TileHandle&) override {
        for (int row = 0; row < height; ++row)
            for (int column = 0; column < width; ++column) {
                EXPECT_EQ(Number(pixels[row * rowLength + column]), (PixelPoint{x + column, y + row}));
                ++drawn;
            }
    }
    int drawn = 0;
};

// Looks around on a cube map: 100 × 60 pixels, turned about the vertical by an angle.
class PanoramaTarget : public CubicDrawable {
public:
    static constexpr int Width = 100, Height = 60;

    // Steps of 1/40 make 100 columns 2.5 wide at distance 1, which is 51 degrees to either side.
    // The origin is moved so that pixel (50, 30) looks straight ahead. Rows count downwards while
    // rowStep_ points up, hence the minus sign both here and in direction().
    explicit PanoramaTarget(double degrees) {
        const Zuv::Angle turn = Zuv::Angle::fromDegrees(degrees);
        const Vector<3> right{turn.cos(), 0, -turn.sin()}, ahead{turn.sin(), 0, turn.cos()};
        faceSize_ = Face;
        columnStep_ = right / 40;
        rowStep_ = Vector<3>{0, 1, 0} / 40;
        origin_ = ahead - columnStep_ * 50 + rowStep_ * 30;
        // Its rows: what p gains with x, with y, and what it has at first.
        for (int face = 0; face < 6; ++face)
            faceTransforms_[face] = Zuv::NonUniformTransform<3>::makeFromRows(
                onFace(columnStep_, face), onFace(-rowStep_, face), onFace(origin_, face));
    }

    Vector<3> direction(int x, int y) const { return origin_ + columnStep_ * x - rowStep_ * y; }

    // A line through the middle of the cube meets two opposite faces, and projecting alone can't
    // tell them apart, so the sign of the dot product is checked first. The nearest pixel is at
    // most half a pixel off; the tiny extra allows for rounding when a direction falls exactly
    // between two.
    void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle&) override {
        for (int i = 0; i < count; ++i, ++drawn) {
            const PixelPoint shown = Number(pixels[i]);
            EXPECT_GT(dot(CubePixelToDirection(Face, shown), direction(x + i, y)), 0);  // not opposite
            const Point<2> exact =
                CubeDirectionOnFace(Face, Point<3>{} + direction(x + i, y), shown.x / Face);
            EXPECT_NEAR(exact.x, shown.x, 0.5000001) << x + i << ' ' << y;
            EXPECT_NEAR(exact.y, shown.y, 0.5000001) << x + i << ' ' << y;
        }
    }
    int drawn = 0;

private:
    // A direction's place on a face, (column · depth, row · depth, depth), which is linear in the direction.
    static Vector<3> onFace(const Vector<3>& d, int face) {
        const PixelPoint first{face * Face, 0};
        const Vector<3> left = CubePixelToDirection(Face, first);
        const Vector<3> right = CubePixelToDirection(Face, PixelPoint{first.x + Face - 1, 0});
        const Vector<3> bottom = CubePixelToDirection(Face, PixelPoint{first.x, Face - 1});
        const Vector<3> across = (right - left) / 2, down = (bottom - left) / 2, ahead = left + across + down;
        const double half = (Face - 1) / 2.0, depth = dot(d, ahead);
        return {(first.x + half) * depth + half * dot(d, across), half * depth + half * dot(d, down), depth};
    }
};

}  // namespace

TEST(TileBitmap, HandsItsPixelsToFlatViews) {
    const TestFrame document(200, 100);
    const auto plane = NumberedPlane(document);
    // The first region is cut to columns 0 to 70, across the tile border at 64, and rows 60 to 65,
    // both ends included. The last begins one column past the picture and gives nothing.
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
    const IntExtent view({0, 0}, {PanoramaTarget::Width - 1, PanoramaTarget::Height - 1});
    // Between them the angles put faces straight ahead and edges in the middle. At 45 degrees the
    // upper and lower faces come into view too: the top row rises to 0.75, above the 0.707 that
    // the middle column has along either side axis.
    for (const double degrees : {0.0, 17.0, 45.0, 90.0, 250.0}) {
        SCOPED_TRACE(degrees);
        FaceRects all(document), right(document);
        PanoramaTarget target(degrees), part(degrees);
        plane->drawCubic(target, all.addRect(IntExtent::wholeSpace), view);
        EXPECT_EQ(target.drawn, PanoramaTarget::Width * PanoramaTarget::Height);
        // Only face 1 is asked for, which lies 45 to 135 degrees to the right. At 250 degrees the
        // view runs from about 199 to 301 and misses it, and at no angle does that face fill the
        // view.
        plane->drawCubic(part, right.addRect({{Face, 0}, {2 * Face - 1, Face - 1}}), view);
        EXPECT_EQ(part.drawn > 0, degrees < 180);
        EXPECT_LT(part.drawn, target.drawn);
    }
}

TEST(CubicDrawable, RowsRunFromFaceToFace) {
    const PanoramaTarget target(0);  // from 51 degrees left to 51 degrees right
    std::vector<int> faces;
    Point<3> start;
    Vector<3> step;
    for (int x = 0; x < PanoramaTarget::Width;) {
        int face;
        // The result is the last column on the same face, so the next run starts one after it. Row
        // 30 looks along the horizon, where the front face ends about 40 columns to either side of
        // column 50.
        x = target.faceSpan(x, 30, face, PanoramaTarget::Width - 1, start, step) + 1;
        faces.push_back(face);
    }
    EXPECT_EQ(faces, (std::vector{3, 0, 1}));
    int face;
    // The limit lies before the start and is returned as it is, although the front face would go
    // on to about column 90.
    EXPECT_EQ(target.faceSpan(20, 30, face, 10, start, step), 10);
}
