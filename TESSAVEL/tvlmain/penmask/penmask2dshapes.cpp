// How the four kinds of flat masks fill their grids, and the outlines that show them.
#include <algorithm>
#include <cmath>

#include "tvlmain/penmask/brushtexture.h"
#include "tvlmain/penmask/markoutline.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmask2d.h"
#include "tvlmain/pseudocursor/outlinepc.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;
using Zuv::Point;
using Zuv::Vector;

namespace {

// Larger masks than any memory holds, but small enough to count their cells.
constexpr double LargestHalf = 1 << 28;

PixelPoint Rounded(const Point<2>& p) { return {Zuv::RoundToPixel(p.x), Zuv::RoundToPixel(p.y)}; }

std::vector<PixelPoint> Rounded(const std::vector<Point<2>>& points) {
    std::vector<PixelPoint> pixels;
    for (const Point<2>& p : points) pixels.push_back(Rounded(p));
    return pixels;
}

// An outline of pixels as one of parts of the document's width: a mark of this length takes the given part.
std::vector<Point<2>> AsParts(std::vector<Point<2>> points, double documentPart, double length) {
    for (Point<2>& p : points) p = {p.x * documentPart / length, p.y * documentPart / length};
    return points;
}

Handle<PseudoCursor> EllipseOutline(int radius, int radiusDown, Zuv::Angle angle, double documentPart) {
    const auto points = EllipseCurve(radius, radiusDown, angle);
    if (documentPart == 1) return BezierPC::create(Rounded(points));
    return BezierFracPC::create(AsParts(points, documentPart, 2.0 * radius));
}

Handle<PseudoCursor> RectangleOutline(int width, int height, Zuv::Angle angle, double documentPart) {
    const auto corners = Rectangle({-width / 2.0, -height / 2.0}, {width / 2.0, height / 2.0}, angle);
    if (documentPart != 1) return PolyFracPC::create({AsParts(corners, documentPart, width)});
    const std::vector<PixelPoint> pixels = Rounded(corners);
    // One that is too thin for four corners is a line.
    if (pixels[0] == pixels[1] || pixels[0] == pixels[3])
        return PolyPC::create(std::vector<PixelPoint>{pixels[0], pixels[2]});
    return PolyPC::create(pixels);
}

// In pixels, polygons lose the points that coincide, and go when fewer than 4 are left.
std::vector<std::vector<PixelPoint>> Simplified(const std::vector<std::vector<Point<2>>>& polygons) {
    std::vector<std::vector<PixelPoint>> result;
    for (const auto& polygon : polygons) {
        std::vector<PixelPoint> pixels = Rounded(polygon);
        pixels.erase(std::unique(pixels.begin(), pixels.end()), pixels.end());
        if (pixels.size() >= 4) result.push_back(std::move(pixels));
    }
    return result;
}

// Adds a dot of a cell's size at a position between the cells of a grid.
void AddDot(std::vector<float>& grid, int columns, int rows, double x, double y) {
    const int column = Zuv::ToPixel(std::floor(x)), row = Zuv::ToPixel(std::floor(y));
    const double right = x - column, below = y - row;
    const auto add = [&](int c, int r, double share) {
        if (c < 0 || c >= columns || r < 0 || r >= rows) return;
        float& cell = grid[std::size_t(r) * columns + c];
        cell = std::min(cell + float(share), 1.0f);
    };
    add(column, row, (1 - right) * (1 - below));
    add(column + 1, row, right * (1 - below));
    add(column, row + 1, (1 - right) * below);
    add(column + 1, row + 1, right * below);
}

}  // namespace

Zuv::QuickRandom PenMask2d::bristleRandom(1);

void PenMask2d::makeSinglePixel(const MaskProfile& profile) {
    coverage_ = {profile.evaluate(0)};
    texture_ = Zuv::MakeHandle<Brush3DTexture>(coverage_, 1, 1);
    outline_ = PolyPC::create(std::vector<PixelPoint>{{1, 1}, {1, -1}, {-1, -1}, {-1, 1}, {1, 1}});
}

Handle<PenMask2d> PenMask2d::createRound(int radius, double aspect, Zuv::Angle angle,
                                         const MaskProfile& profile, bool ramp, double documentPart) {
    const Handle<PenMask2d> mask = new PenMask2d;
    mask->round_ = true;
    if (radius <= 0) {
        mask->makeSinglePixel(profile);
        return mask;
    }
    const int radiusDown = std::max(1, Zuv::RoundToPixel(radius * aspect));
    mask->makeGenerated(profile, {.round = true, .ramp = ramp}, 2.0 * radius, 2.0 * radiusDown, angle);
    mask->outline_ = EllipseOutline(radius, radiusDown, angle, documentPart);
    return mask;
}

Handle<PenMask2d> PenMask2d::createDisc(double diameter, const MaskProfile& profile) {
    const Handle<PenMask2d> mask = new PenMask2d;
    mask->round_ = true;
    const double size = SoundSize(diameter, 1);
    mask->makeGenerated(profile, {.round = true}, size, size, {});
    const int radius = std::max(1, Zuv::RoundToPixel(size / 2));
    mask->outline_ = EllipseOutline(radius, radius, {}, 1);
    return mask;
}

Handle<PenMask2d> PenMask2d::createRectangular(int size, double aspect, Zuv::Angle angle,
                                               const MaskProfile& profile, bool twoWay, bool ramp,
                                               double documentPart) {
    const Handle<PenMask2d> mask = new PenMask2d;
    const int width = std::max(1, size), height = std::max(1, Zuv::ToPixel(width * aspect));
    mask->makeGenerated(profile, {.round = false, .ramp = ramp, .twoWay = twoWay}, width, height, angle);
    mask->outline_ = RectangleOutline(width, height, angle, documentPart);
    return mask;
}

// Makes the grid for a mark of this size, with room for soft edges, and nothing in it.
void PenMask2d::makeGrid(double width, double height, Zuv::Angle angle) {
    width_ = width;
    height_ = height;
    angle_ = angle;
    const double w = width / 2, h = height / 2, c = std::abs(angle.cos()), s = std::abs(angle.sin());
    // From the middle of the dab's pixel to the farthest one that the mark reaches.
    const auto reach = [](double half) {
        return Zuv::ToPixel(std::ceil(std::clamp(half - 0.5, 0.0, LargestHalf)));
    };
    hook_ = round_ ? PixelPoint{reach(std::hypot(w * c, h * s)), reach(std::hypot(w * s, h * c))}
                   : PixelPoint{reach(w * c + h * s), reach(w * s + h * c)};
    columns_ = 2 * hook_.x + 1;
    rows_ = 2 * hook_.y + 1;
    coverage_.assign(std::size_t(columns_) * rows_, 0);
}

void PenMask2d::makeGenerated(const MaskProfile& profile, MarkStyle style, double width, double height,
                              Zuv::Angle angle) {
    makeGrid(width, height, angle);
    style.aspect = height / width;
    style_ = style;
    profile_ = profile.clone();
    texelWidth_ = texelHeight_ = width / MarkTextureWidth;

    const MarkShape shape(profile, style, width / 2, height / 2);
    float* cell = coverage_.data();
    for (int y = -hook_.y; y <= hook_.y; ++y)
        for (int x = -hook_.x; x <= hook_.x; ++x)
            *cell++ = shape.coverageAt(x * angle.cos() + y * angle.sin(), y * angle.cos() - x * angle.sin());
}

// Goes through the cells of the mark's unturned square in a scattered order, and throws at most one dot into
// each.
Handle<PenMask2d> PenMask2d::createBristle(int radius, double aspect, Zuv::Angle angle,
                                           const MaskProfile& profile, int bristles, bool ramp,
                                           double documentPart, double scale) {
    const Handle<PenMask2d> mask = new PenMask2d;
    mask->round_ = true;
    if (radius <= 0) {
        mask->makeSinglePixel(profile);
        return mask;
    }
    const int radiusDown = std::max(1, Zuv::RoundToPixel(radius * aspect));
    scale = std::max(scale, 0.5 / radius);  // as other marks do, it keeps the size of a pixel
    mask->makeGrid(2 * radius * scale, 2 * radiusDown * scale, angle);
    mask->outline_ = EllipseOutline(std::max(1, Zuv::RoundToPixel(radius * scale)),
                                    std::max(1, Zuv::RoundToPixel(radiusDown * scale)), angle, documentPart);

    const std::uint32_t across = 2u * radius, cells = across * 2u * radiusDown;
    const int width = 2 * radius + 1, height = 2 * radiusDown + 1;
    std::vector<float> texels(std::size_t(width) * height);
    Zuv::QuickRandom& random = bristleRandom;
    Zuv::ScatteredOrder order(cells, std::uint32_t(cells * random.unit()));
    for (std::uint32_t visited = 0; visited < cells && bristles > 0; ++visited) {
        const std::uint32_t cell = order.next();
        const double x = cell % across + random.unit(), y = cell / across + random.unit();
        const double u = x / radius - 1, v = y / radiusDown - 1, distance = std::hypot(u, v);
        if (distance > 1) continue;
        // The profile says how likely a dot is.
        if (profile.evaluate(ramp ? (1 + u) / 2 : distance) < float(random.unit())) continue;
        --bristles;
        const double right = (x - radius) * scale, down = (y - radiusDown) * scale;
        AddDot(texels, width, height, x, y);
        AddDot(mask->coverage_, mask->columns_, mask->rows_,
               mask->hook_.x + right * angle.cos() - down * angle.sin(),
               mask->hook_.y + right * angle.sin() + down * angle.cos());
    }
    mask->texture_ = Zuv::MakeHandle<Brush3DTexture>(texels, width, height);
    mask->textureHook_ = {double(radius), double(radiusDown)};
    mask->texelWidth_ = mask->texelHeight_ = scale;
    return mask;
}

Handle<PenMask2d> PenMask2d::createFromImage(const Handle<RasterTexture>& image, double pixelScale,
                                             double rasterAspect, Zuv::Angle angle, const Point<2>& hook,
                                             double documentPart) {
    const Handle<PenMask2d> mask = new PenMask2d;
    const int w = std::max(1, image->width()), h = std::max(1, image->height());
    const ImageLayout layout{hook, SoundSize(pixelScale, 1.0 / std::max(w, h)), SoundSize(rasterAspect, 1),
                             angle};
    mask->angle_ = angle;
    mask->width_ = w * layout.scale;
    mask->height_ = h * layout.scale * layout.aspect;

    // The grid holds the whole image, wherever its hook is: files may put that anywhere.
    const ImageLayout fromCorner{{}, layout.scale, layout.aspect, angle};
    Zuv::Extent<2> box;
    for (const Point<2>& corner : {Point<2>{0, 0}, {double(w), 0}, {0, double(h)}, {double(w), double(h)}})
        box |= fromCorner.place(corner);
    const auto cells = [](double length) {
        return Zuv::RoundToPixel(std::clamp(length, 1.0, 2 * LargestHalf));
    };
    mask->columns_ = cells(box.max.x - box.min.x);
    mask->rows_ = cells(box.max.y - box.min.y);
    const Point<2> hookPlace = fromCorner.place(hook);
    // The grid's corner, from the hook.
    const Point<2> first{(box.min.x + box.max.x - mask->columns_) / 2 - hookPlace.x,
                         (box.min.y + box.max.y - mask->rows_) / 2 - hookPlace.y};
    const auto hookCell = [](double start) {
        return Zuv::RoundToPixel(std::clamp(-start - 0.5, -2 * LargestHalf, 2 * LargestHalf));
    };
    mask->hook_ = {hookCell(first.x), hookCell(first.y)};

    const std::size_t count = std::size_t(mask->columns_) * mask->rows_;
    const bool coloured = image->channels() & RasterTexture::HasColour;
    mask->coverage_.resize(count);
    if (coloured) mask->colours_.resize(count);
    // Steps in the image from one cell to the next.
    const double across = 1 / layout.scale, down = 1 / (layout.scale * layout.aspect);
    const Vector<2> right{angle.cos() * across, -angle.sin() * down};
    const Vector<2> below{angle.sin() * across, angle.cos() * down};
    const double footprint = std::max(right.length(), below.length());
    for (std::size_t i = 0; i < count; ++i) {
        const double x = double(i % mask->columns_) + 0.5 + first.x;
        const double y = double(i / mask->columns_) + 0.5 + first.y;
        const Point<2> seen = hook + right * x + below * y;
        RgbPixel colour;
        image->sample(colour, mask->coverage_[i], seen.x, seen.y, footprint);
        if (coloured) mask->colours_[i] = colour;
    }

    mask->texture_ = SharedImageTexture(image);
    mask->textureHook_ = {hook.x - 0.5, hook.y - 0.5};
    mask->texelWidth_ = layout.scale;
    mask->texelHeight_ = layout.scale * layout.aspect;

    auto polygons = ImageOutline(*image, layout);
    if (documentPart == 1) {
        mask->outline_ = PolyPC::create(Simplified(polygons));
    } else {
        for (auto& polygon : polygons)
            polygon = AsParts(std::move(polygon), documentPart, std::hypot(mask->width_, mask->height_));
        mask->outline_ = PolyFracPC::create(std::move(polygons));
    }
    return mask;
}
