/*
 * Turns a brush mark or an image into a texture with a size in millimetres and lays it on the
 * surfaces of a picture, one dab at a time. attachDocument starts a stroke by taking the
 * projection, the world length of a millimetre and the axes of the brush plane; setPlane may then
 * confine it to one plane. For a dab, placeAt or dabRegion finds the world point under the pixel
 * and keeps a placement, which coverageRow, colourRow and makeTransform read afterwards. The
 * render methods need no stroke and draw the flat texture.
 */
#include "tvlmain/penmask/penmask3d.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/penmask/brushtexture.h"
#include "tvlmain/penmask/markoutline.h"
#include "tvlmain/penmask/markshape.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmasktransform.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;
using Zuv::Point;
using Zuv::Vector;

namespace {

// For sizes that can't be. It is too small to be seen.
constexpr double SmallestSize = 1e-3;

}  // namespace

// The mark is sized by its full width, so a radius of 5 with an aspect of 0.5 gives 10 by 5
// millimetres.
Handle<PenMask3d> PenMask3d::createRound(double radius, double aspect, Zuv::Angle angle, bool vertical,
                                         const MaskProfile& profile, bool ramp) {
    return new PenMask3d(profile, {.round = true, .aspect = aspect, .ramp = ramp}, radius * 2, angle,
                         vertical);
}

Handle<PenMask3d> PenMask3d::createRectangular(double size, double aspect, Zuv::Angle angle, bool vertical,
                                               const MaskProfile& profile, bool twoWay, bool ramp) {
    return new PenMask3d(profile, {.round = false, .aspect = aspect, .ramp = ramp, .twoWay = twoWay}, size,
                         angle, vertical);
}

PenMask3d::PenMask3d(const MaskProfile& profile, MarkStyle style, double size, Zuv::Angle angle,
                     bool vertical)
    : angle_(angle), vertical_(vertical), round_(style.round) {
    style.aspect = SoundSize(style.aspect, 1);
    width_ = SoundSize(size, SmallestSize);
    height_ = width_ * style.aspect;
    texture_ = MarkTexture(profile, style, textureHook_);
    // Texels are square here, since the aspect already went into the texture through the style.
    texelWidth_ = texelHeight_ = width_ / MarkTextureWidth;

    const auto outline = [&](double margin) {
        const double w = width_ / 2 + margin, h = height_ / 2 + margin;
        return round_ ? EllipseCurve(w, h, angle) : Rectangle({-w, -h}, {w, h}, angle);
    };
    // One texel wider than the outline shown, so that dabRegion takes in the rim. For a round mark
    // these are Bézier control points, and the polygon through them encloses the ellipse.
    reach_ = outline(texelWidth_);
    cursor_ = round_ ? PenMask3dPC::createBezier(outline(0), vertical)
                     : PenMask3dPC::createPolylines({outline(0)}, vertical);
    outline_ = cursor_;
}

Handle<PenMask3d> PenMask3d::createFromImage(const Handle<RasterTexture>& image, double scale,
                                             double rasterAspect, Zuv::Angle angle, bool vertical,
                                             const Point<2>& hook) {
    return new PenMask3d(image, {hook, SoundSize(scale, SmallestSize), SoundSize(rasterAspect, 1), angle},
                         vertical);
}

// The hook counts from the image's corner, texels from their centres: the middle of an image 200
// pixels wide is 100 as a hook, but 99.5 in texels. round_ stays false, so stepLength goes by the
// larger share.
PenMask3d::PenMask3d(const Handle<RasterTexture>& image, const ImageLayout& layout, bool vertical)
    : width_(image->width() * layout.scale),
      height_(image->height() * layout.scale * layout.aspect),
      angle_(layout.angle),
      vertical_(vertical),
      texture_(SharedImageTexture(image)),
      textureHook_{layout.hook.x - 0.5, layout.hook.y - 0.5},
      texelWidth_(layout.scale),
      texelHeight_(layout.scale * layout.aspect) {
    // A pixel beyond the image on each side, such as -1 to 201 for a width of 200.
    const double right = image->width() + 1, below = image->height() + 1;
    for (const Point<2>& corner : {Point<2>{-1, -1}, {right, -1}, {right, below}, {-1, below}})
        reach_.push_back(layout.place(corner));
    cursor_ = PenMask3dPC::createPolylines(ImageOutline(*image, layout), vertical);
    outline_ = cursor_;
}

bool PenMask3d::isColoured() const { return texture_->isColoured(); }

// ---- A stroke ----

void PenMask3d::attachDocument(const Vector<3>& normal, VumoDocument& document) {
    projection_ = document.projection();
    // If a world unit is 25 millimetres, this is 0.04.
    millimetre_ = 1 / MillimetresPerWorldUnit(document.camera);
    placement_ = {};
    orient(normal);
}

// The axes are left unturned, because the points of reach_ were built with the angle, and
// stepLength and place apply it themselves.
void PenMask3d::orient(const Vector<3>& normal) {
    const BrushAxes axes(normal, vertical_);
    right_ = axes.right;
    down_ = axes.down;
    cursor_->brushNormal = normal;
}

// Must come after attachDocument, which would orient the brush by its own normal again. The cursor
// gets the plane too, so that the outline lies where the dabs do.
void PenMask3d::setPlane(const WorldPlane& plane) {
    fixedPlane_ = cursor_->fixedPlane = plane;
    orient(plane.plane().normal());
}

// Without a normal the cursor follows the surface under the mouse again. Axes and projection keep
// their values until the next attachDocument.
void PenMask3d::detach() {
    fixedPlane_.reset();
    cursor_->fixedPlane.reset();
    cursor_->brushNormal.reset();
}

// Where the surface is that shows at the pixel, if any does.
std::optional<Point<3>> PenMask3d::surfaceAt(PixelPoint at, VumoDocument& document) const {
    if (!projection_) return {};
    // On a fixed plane neither the depth nor the bounds of the tiles matter, just whether the
    // plane is in front at this pixel.
    if (fixedPlane_) {
        bool inFront = false;
        const Point<3> pixel = fixedPlane_->pointAt(at.x, at.y, inFront);
        if (!inFront) return {};
        return projection_->pixelToWorld(pixel);
    }
    if (!document.tiles.contains(at.x, at.y)) return {};
    const std::uint32_t depth = document.workingDepthAt(at.x, at.y);
    // A parallel projection still gets a point for a pixel without depth; other kinds have nothing
    // to lie on there.
    if (depth == NoDepth && projection_->kind() != ViewProj::Kind::Parallel) return {};
    return projection_->pixelToWorld(at.x, at.y, depth);
}

// Goes by the pixels' world points, whether or not a dab could lie there.
double PenMask3d::stepLength(PixelPoint from, PixelPoint to, VumoDocument& document) const {
    const auto world = [&](PixelPoint p) {
        // Both ends fall on the origin then, and the step has length 0.
        if (!projection_) return Point<3>{};
        bool inFront;
        if (fixedPlane_) return projection_->pixelToWorld(fixedPlane_->pointAt(p.x, p.y, inFront));
        return projection_->pixelToWorld(p.x, p.y, document.workingDepthAt(p.x, p.y));
    };
    const Vector<3> way = (world(to) - world(from)) / millimetre_;
    // The part of the way along the normal is dropped, so a jump in depth straight off the brush
    // plane adds nothing.
    const double right = dot(way, right_), down = dot(way, down_);
    const double across = (right * angle_.cos() + down * angle_.sin()) / width_;
    const double along = (down * angle_.cos() - right * angle_.sin()) / height_;
    // The result is in mark sizes, not millimetres. With a mark of 10 by 5 at angle 0, a way of 6
    // right and 4 down gives 0.6 and 0.8: 1.0 for a round mark, 0.8 for others.
    return round_ ? std::hypot(across, along) : std::max(std::abs(across), std::abs(along));
}

// ---- A dab ----

void PenMask3d::placeAt(PixelPoint at, VumoDocument& document) {
    // Cleared first, so that a pixel without a surface doesn't keep the last dab's placement.
    placement_ = {};
    if (const auto centre = surfaceAt(at, document)) place(*centre);
}

void PenMask3d::place(const Point<3>& centre) {
    // Hands over the world vectors from one texel to the next. At 90 degrees the texture's right
    // runs along down_, and its down runs against right_.
    const Vector<3> right = right_ * millimetre_, down = down_ * millimetre_;
    placement_ =
        SurfacePlacement(projection_, centre, (right * angle_.cos() + down * angle_.sin()) * texelWidth_,
                         (down * angle_.cos() - right * angle_.sin()) * texelHeight_, textureHook_);
}

// The outline's points in projection space.
ViewPolygon PenMask3d::outlineAround(const Point<3>& centre) const {
    // Needs a projection; the callers have one, since surfaceAt gives no point without it.
    ViewPolygon polygon;
    for (const Point<2>& p : reach_)
        polygon.push_back(
            projection_->toProjection().preMultiply(centre + (right_ * p.x + down_ * p.y) * millimetre_));
    return polygon;
}

FaceRects PenMask3d::dabRegion(PixelPoint at, VumoDocument& document) {
    FaceRects region(document);
    placement_ = {};
    if (const auto centre = surfaceAt(at, document)) {
        place(*centre);
        // The region stays empty if the placement tests false, even where a surface was found.
        if (placement_) region.addPolygon(outlineAround(*centre), 0);
    }
    return region;
}

// Leaves placement_ alone, so it can be asked for between dabs without disturbing them.
Zuv::IntExtent PenMask3d::outlineExtent(VumoDocument& document, PixelPoint at) const {
    Zuv::IntExtent extent;
    if (const auto centre = surfaceAt(at, document))
        for (const Point<3>& point : outlineAround(*centre))
            extent.include(offsetFrom(at, point, *projection_));
    return extent;
}

void PenMask3d::coverageRow(int x, int y, float* row, int first, int end) const {
    placement_.coverageRow(*texture_, x, y, row, first, end);
}

void PenMask3d::colourRow(int x, int y, RgbPixel* row, int first, int end) const {
    placement_.colourRow(*texture_, x, y, row, first, end);
}

std::unique_ptr<PenMaskTransform> PenMask3d::makeTransform() const {
    return std::make_unique<PenMaskTransform3d>(placement_, texture_->width(), texture_->height());
}

// ---- Pictures ----

// Fits the texture into the picture but for a pixel on each side, and calls paint(pixel, colour, coverage).
template <class Paint>
void PenMask3d::render(int width, int height, const Paint& paint) const {
    using Boxes = Brush3DTexture::Boxes;
    const double w = texture_->width() * texelWidth_, h = texture_->height() * texelHeight_;
    const double c = angle_.cos(), s = angle_.sin();
    // Millimetres for a picture pixel, from the box around the turned texture. At angle 0, 40 by
    // 20 millimetres in 102 by 102 pixels give the larger of 0.4 and 0.2. The lower bound of 1
    // avoids dividing by zero in tiny pictures.
    const double scale = std::max((std::abs(w * c) + std::abs(h * s)) / std::max(1, width - 2),
                                  (std::abs(w * s) + std::abs(h * c)) / std::max(1, height - 2));
    // From one pixel to the next one to the right and below, in texels.
    const Vector<2> right{c * scale / texelWidth_, -s * scale / texelHeight_};
    // This turns the opposite way to place, because it leads from the picture back to the texture.
    const Vector<2> below{s * scale / texelWidth_, c * scale / texelHeight_};
    const Point<2> middle{(texture_->width() - 1) / 2.0, (texture_->height() - 1) / 2.0};

    Boxes boxes;
    // The map is linear, so one box size serves all pixels. Steps of 3 and 4 texels give 5; an
    // enlarged texture still gets a box of 1.
    std::fill_n(boxes.width, Boxes::Capacity, std::max(1.0f, float(std::hypot(right.x, below.x))));
    std::fill_n(boxes.height, Boxes::Capacity, std::max(1.0f, float(std::hypot(right.y, below.y))));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; x += Boxes::Capacity) {
            for (int i = 0; i < Boxes::Capacity; ++i) {
                const Point<2> texel =
                    middle + right * (x + i - (width - 1) / 2.0) + below * (y - (height - 1) / 2.0);
                boxes.x[i] = float(texel.x);
                boxes.y[i] = float(texel.y);
            }
            float coverage[Boxes::Capacity];
            RgbPixel colours[Boxes::Capacity];
            // The last block of a row may be shorter; its surplus positions are filled in but not
            // painted.
            const int count = std::min(width - x, Boxes::Capacity);
            std::fill_n(coverage, count, 1.0f);
            texture_->scaleCoverage(boxes, coverage, count);
            texture_->readColours(boxes, colours, count);
            // Rows are stored from the bottom up: in a picture 10 high, y = 0 goes to row 9.
            for (int i = 0; i < count; ++i)
                paint(std::size_t(height - 1 - y) * width + x + i, colours[i], coverage[i]);
        }
}

void PenMask3d::renderGrey(std::uint8_t* pixels, int width, int height) const {
    render(width, height, [&](std::size_t pixel, RgbPixel, float coverage) {
        pixels[pixel] = Zuv::RoundToByte(coverage * 255);
    });
}

void PenMask3d::renderColour(RgbPixel* pixels, int width, int height) const {
    render(width, height, [&](std::size_t pixel, RgbPixel colour, float coverage) {
        pixels[pixel] = overWhite(colour, coverage);
    });
}
