/*
 * Lays a flat mask on a document. On a flat picture a dab is the grid moved so that its hook falls
 * on the dab's pixel; on a cube map it is a texture on a plane that faces the eye.
 * attachDocument() chooses between the two for the whole stroke, and placeAt() or dabRegion() must
 * then set the place that the row methods read. The variants that take or return a Place leave
 * that shared one alone, so that several dabs can be worked on at once.
 */
#include "tvlmain/penmask/penmask2d.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/penmask/brushtexture.h"
#include "tvlmain/penmask/facingplane.h"
#include "tvlmain/penmask/penmasktransform.h"
#include "tvlmain/stages/coverage.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

void PenMask2d::attachDocument(const Vector<3>&, VumoDocument& document) {
    place_ = {};
    cubeMap_ = document.isCubeMap() ? document.projection() : nullptr;
    if (!cubeMap_) return;
    // The texture is made for the first stroke on a cube map and kept for later ones. Masks with a
    // texture from the start have no function to call here.
    if (!texture_) texture_ = makeTexture_();
    texture_->prepare(1 / std::max(texelWidth_, texelHeight_));
}

void PenMask2d::detach() {
    cubeMap_ = nullptr;
    place_ = {};
}

double PenMask2d::stepLength(PixelPoint from, PixelPoint to, VumoDocument&) const {
    Vector<2> way{double(to.x) - from.x, double(to.y) - from.y};
    if (cubeMap_) {
        // Sets out on the plane of the first mark, and is as long as the arc between both.
        const int s = cubeMap_->faceSize();
        const FacingPlane plane(s, from);
        const double cosine = dot(plane.ahead, CubePixelToDirection(s, to).unit());
        // The angle between both directions, divided by the length of one pixel's step on the
        // plane, gives pixels. Without the clamp, a cosine that rounding has pushed just above 1
        // would make acos return NaN.
        const double pixels = std::acos(std::clamp(cosine, -1.0, 1.0)) / plane.right.length();
        const Vector<2> towards = plane.towards(s, to);
        const double length = towards.length();
        // Where the plane gives no direction, as from a pixel to itself, the length is laid along
        // the x axis instead of being divided by zero.
        way = length > 0 ? towards * (pixels / length) : Vector<2>{pixels, 0};
    }
    // Turns the way back into the mask's own axes and measures it in mask sizes. For an unturned
    // mask of 20 by 10, a way of (10, 5) is 0.5 both across and down: a step of 0.71 when round,
    // else of 0.5.
    const double across = (way.x * angle_.cos() + way.y * angle_.sin()) / width_;
    const double down = (way.y * angle_.cos() - way.x * angle_.sin()) / height_;
    return round_ ? std::hypot(across, down) : std::max(std::abs(across), std::abs(down));
}

FaceRects PenMask2d::dabRegion(PixelPoint at, VumoDocument& document) {
    placeAt(at, document);
    return regionOf(at, document);
}

FaceRects PenMask2d::regionOf(PixelPoint at, const VumoDocument& document) const {
    FaceRects region(document);
    if (!cubeMap_) {
        const PixelPoint corner = placeOf(at).corner;
        region.addRect({corner, {corner.x + grid_.columns() - 1, corner.y + grid_.rows() - 1}});
    } else if (document.tiles.contains(at.x, at.y)) {
        const auto corners = cornersFacingEye(at);
        region.addPolygon({corners.begin(), corners.end()}, 0);
    }
    return region;
}

void PenMask2d::placeAt(PixelPoint at, VumoDocument& document) {
    // On a cube map, a pixel outside the document has no direction to face, so the place stays
    // empty.
    place_ = !cubeMap_ || document.tiles.contains(at.x, at.y) ? placeOf(at) : Place{};
}

PenMask2d::Place PenMask2d::placeOf(PixelPoint at) const {
    if (!cubeMap_) return {{at.x - hook_.x, at.y - hook_.y}, {}};
    const FacingPlane plane(cubeMap_->faceSize(), at);
    const auto& toWorld = cubeMap_->toWorld();
    // Divides out any scale in toWorld, so that the dab's middle lies at distance 1 from the eye
    // and the steps right and down keep their proportion to that.
    const double worldUnit = 1 / toWorld.preMultiply(plane.ahead).length();
    const auto world = [&](const Vector<3>& v) { return toWorld.preMultiply(v) * worldUnit; };
    const Vector<3> right = world(plane.right), down = world(plane.down);
    return {{},
            SurfacePlacement(cubeMap_, Point<3>{} + toWorld.translation() + world(plane.ahead),
                             (right * angle_.cos() + down * angle_.sin()) * texelWidth_,
                             (down * angle_.cos() - right * angle_.sin()) * texelHeight_, textureHook_)};
}

// The grid as it faces the eye, with room for soft edges around it: those of magnified images are as soft as
// their texels are large. In projection space.
std::array<Point<3>, 4> PenMask2d::cornersFacingEye(PixelPoint at) const {
    const FacingPlane plane(cubeMap_->faceSize(), at);
    // Half a cell and half a texel, which counts as at least one pixel: texels of 4 pixels give
    // 2.5, smaller ones than a pixel give 1.
    const double around = (1 + std::max({texelWidth_, texelHeight_, 1.0})) / 2;
    const auto corner = [&](double column, double row) {
        return Point<3>{} + plane.ahead + plane.right * (column - hook_.x) + plane.down * (row - hook_.y);
    };
    const double right = grid_.columns() - 1 + around, bottom = grid_.rows() - 1 + around;
    return {corner(-around, -around), corner(right, -around), corner(right, bottom), corner(-around, bottom)};
}

Zuv::IntExtent PenMask2d::outlineExtent(VumoDocument& document, PixelPoint at) const {
    if (!cubeMap_) return {{-hook_.x, -hook_.y}, {grid_.columns() - hook_.x - 1, grid_.rows() - hook_.y - 1}};
    Zuv::IntExtent extent;
    if (!document.tiles.contains(at.x, at.y)) return extent;
    for (const Point<3>& corner : cornersFacingEye(at)) extent.include(offsetFrom(at, corner, *cubeMap_));
    return extent;
}

// The part of a row that the grid reaches.
PenMask2d::GridPart PenMask2d::gridPart(PixelPoint corner, int x, int y, int first, int end) const {
    // With the corner at 90, a row from x = 80 has shift -10. Of its indices 0 to 100, a grid of
    // 21 columns takes 10 up to 31, which are its columns 0 up to 21.
    const int row = y - corner.y, shift = x - corner.x;
    const int from = std::max(first + shift, 0), to = std::min(end + shift, grid_.columns());
    const bool isThere = row >= 0 && row < grid_.rows() && from < to;
    return isThere ? GridPart{row, from, to, shift} : GridPart{};
}

void PenMask2d::coverageRow(int x, int y, float* row, int first, int end) const {
    coverageRow(place_, x, y, row, first, end);
}

void PenMask2d::coverageRow(const Place& place, int x, int y, float* row, int first, int end) const {
    if (cubeMap_) {
        place.facing.coverageRow(*texture_, x, y, row, first, end);
        return;
    }
    const GridPart part = gridPart(place.corner, x, y, first, end);
    // Beyond the grid the mask covers nothing, so the row is set to 0 there, as multiplying would
    // do. A row that misses the grid has both ends at 0.
    if (part.first == part.end) return FillCoverageSpan(row, first, end, 0);
    const int from = part.first - part.shift, to = part.end - part.shift;
    FillCoverageSpan(row, first, from, 0);
    MultiplyCoverageSpan(row + from, 0, to - from, grid_.cells(part.row, part.first, part.end).coverage);
    FillCoverageSpan(row, to, end, 0);
}

void PenMask2d::colourRow(int x, int y, RgbPixel* row, int first, int end) const {
    if (cubeMap_) {
        place_.facing.colourRow(*texture_, x, y, row, first, end);
        return;
    }
    // The whole range starts out black, also beyond the grid. An end before first counts as an
    // empty range.
    std::fill(row + first, row + std::max(first, end), RgbPixel{});
    if (!isColoured()) return;
    const GridPart part = gridPart(place_.corner, x, y, first, end);
    if (part.first == part.end) return;
    std::copy_n(grid_.cells(part.row, part.first, part.end).colours, part.end - part.first,
                row + (part.first - part.shift));
}

std::unique_ptr<PenMaskTransform> PenMask2d::makeTransform() const {
    if (cubeMap_)
        return std::make_unique<PenMaskTransform3d>(place_.facing, texture_->width(), texture_->height());
    return std::make_unique<PenMaskTransform2d>(place_.corner, grid_.columns(), grid_.rows());
}

template <class Pixel, class Paint>
void PenMask2d::render(Pixel* pixels, int width, int height, const Paint& paint) const {
    // A mask larger than the picture gets a negative margin and loses its edges: 21 columns in a
    // width of 11 give left = -5, so columns 5 up to 16 are shown.
    const int left = (width - grid_.columns()) / 2, top = (height - grid_.rows()) / 2;
    const int first = std::max(0, -left), end = std::min(grid_.columns(), width - left);
    for (int row = std::max(0, -top); row < std::min(grid_.rows(), height - top); ++row) {
        const MaskGrid::Cells cells = grid_.cells(row, first, end);
        // Grid rows run downwards but the picture starts with its bottom row, hence the count from
        // height - 1.
        Pixel* const to = pixels + std::size_t(height - 1 - top - row) * width + left + first;
        for (int i = 0; i < end - first; ++i)
            to[i] = paint(cells.coverage[i], cells.colours ? cells.colours[i] : RgbPixel{});
    }
}

void PenMask2d::renderGrey(std::uint8_t* pixels, int width, int height) const {
    // Cells of the grid are all that render() writes, so the margin must be filled beforehand.
    std::fill_n(pixels, std::size_t(width) * height, std::uint8_t(0));
    render(pixels, width, height, [](float coverage, RgbPixel) { return Zuv::RoundToByte(coverage * 255); });
}

void PenMask2d::renderColour(RgbPixel* pixels, int width, int height) const {
    std::fill_n(pixels, std::size_t(width) * height, RgbPixel{255, 255, 255});
    render(pixels, width, height,
           [](float coverage, RgbPixel colour) { return overWhite(colour, coverage); });
}
