// How the four kinds of flat masks fill their grids, and the outlines that show them.
#include <algorithm>
#include <cmath>

#include "tvlmain/penmask/brushtexture.h"
#include "tvlmain/penmask/markoutline.h"
#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/penmask2d.h"
#include "tvlmain/pseudocursor/outlinepc.h"
#include "tvlmain/stages/coverage.h"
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
    // Both axes are divided by the same length, which keeps the shape: with a part of 0.1 and a
    // length of 40, the point (20, 10) becomes (0.05, 0.025).
    for (Point<2>& p : points) p = {p.x * documentPart / length, p.y * documentPart / length};
    return points;
}

Handle<PseudoCursor> EllipseOutline(double radius, double radiusDown, Zuv::Angle angle, double documentPart) {
    if (documentPart != 1)
        return BezierFracPC::create(
            AsParts(EllipseCurve(radius, radiusDown, angle), documentPart, 2 * radius));
    // A radius that rounds to 0 would make the outline vanish, so it shows at least one pixel.
    const auto whole = [](double length) { return std::max(1, Zuv::RoundToPixel(length)); };
    return BezierPC::create(Rounded(EllipseCurve(whole(radius), whole(radiusDown), angle)));
}

Handle<PseudoCursor> RectangleOutline(int width, int height, Zuv::Angle angle, double documentPart) {
    // The corners lie around the origin, so an odd width has halves in it: 5 gives -2.5 and 2.5.
    // They are rounded after turning, not before.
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
        // Just neighbours that are equal go. A last point that repeats the first one to close the
        // polygon stays, unless all points coincide.
        pixels.erase(std::unique(pixels.begin(), pixels.end()), pixels.end());
        if (pixels.size() >= 4) result.push_back(std::move(pixels));
    }
    return result;
}

// Dots of a cell's size at positions between the cells of a grid.
class Dots {
public:
    // Keeps a dot under the cell to its upper left, with the shares that spill over to the right
    // and below. A dot at (3.25, 1.5) is kept for column 3 and row 1 with 0.25 and 0.5, so cell
    // (3, 1) gets 0.75 * 0.5 = 0.375 of it and cell (4, 1) gets 0.125.
    void add(double x, double y) {
        const int column = Zuv::ToPixel(std::floor(x)), row = Zuv::ToPixel(std::floor(y));
        // A dot in row -1 still reaches into row 0, so the list starts one row early: row r is
        // kept at index r + 1. What lies higher can't touch the grid.
        if (row < -1) return;
        if (row + 1 >= int(rows_.size())) rows_.resize(row + 2);
        rows_[row + 1].push_back({column, float(x - column), float(y - row)});
    }
    void draw(int column, int row, int count, float* coverage) const {
        std::fill_n(coverage, count, 0.0f);
        const auto add = [&](int at, float share) {
            // The columns asked for may be just a part of the row, so each half of a dot is tested
            // by itself. Dots that overlap add up to full coverage at most.
            if (at >= column && at - column < count)
                coverage[at - column] = std::min(coverage[at - column] + share, 1.0f);
        };
        // A row of cells gets the lower shares of the dots kept for the row above and the upper
        // shares of its own.
        for (const int above : {1, 0}) {
            // The list ends at the lowest dot, so rows further down have none.
            if (row + 1 - above >= int(rows_.size())) continue;
            for (const Dot& dot : rows_[row + 1 - above]) {
                const float share = above ? dot.below : 1 - dot.below;
                add(dot.column, share * (1 - dot.right));
                add(dot.column + 1, share * dot.right);
            }
        }
    }

private:
    struct Dot {
        int column;
        float right, below;  // of the cell's own place
    };
    std::vector<std::vector<Dot>> rows_;  // from the one above the grid
};

}  // namespace

Zuv::QuickRandom PenMask2d::bristleRandom(1);

void PenMask2d::makeSinglePixel(const MaskProfile& profile) {
    const float covered = profile.evaluate(0);
    // A grid of one cell is drawn within the constructor, so the function may refer to the local
    // value.
    grid_ = MaskGrid(1, 1, false, [&](int, int, int, float* coverage, RgbPixel*) { *coverage = covered; });
    texture_ = Zuv::MakeHandle<Brush3DTexture>(std::span(&covered, 1), 1, 1);
    outline_ = PolyPC::create(std::vector<PixelPoint>{{1, 1}, {1, -1}, {-1, -1}, {-1, 1}, {1, 1}});
}

Handle<PenMask2d> PenMask2d::createRound(double radius, double aspect, Zuv::Angle angle,
                                         const MaskProfile& profile, bool ramp, double documentPart) {
    const Handle<PenMask2d> mask = new PenMask2d;
    mask->round_ = true;
    // Written so that a radius that isn't a number ends up here too.
    if (!(radius > 0.5)) {
        mask->makeSinglePixel(profile);
        return mask;
    }
    const double radiusDown = std::max(1.0, radius * aspect);
    // round_ must be set by now, since setSize() reads it to find how far the turned mark reaches.
    mask->makeGenerated(profile, {.round = true, .ramp = ramp}, 2 * radius, 2 * radiusDown, angle);
    mask->outline_ = EllipseOutline(radius, radiusDown, angle, documentPart);
    return mask;
}

Handle<PenMask2d> PenMask2d::createRectangular(int size, double aspect, Zuv::Angle angle,
                                               const MaskProfile& profile, bool twoWay, bool ramp,
                                               double documentPart) {
    const Handle<PenMask2d> mask = new PenMask2d;
    // At least one pixel each way, as makeGenerated() divides by the width.
    const int width = std::max(1, size), height = std::max(1, Zuv::ToPixel(width * aspect));
    mask->makeGenerated(profile, {.round = false, .ramp = ramp, .twoWay = twoWay}, width, height, angle);
    mask->outline_ = RectangleOutline(width, height, angle, documentPart);
    return mask;
}

// Puts the hook in the middle of a grid that has room for a mark of this size with soft edges.
void PenMask2d::setSize(double width, double height, Zuv::Angle angle) {
    width_ = width;
    height_ = height;
    angle_ = angle;
    // The half sizes of the upright box around the turned mark. For an ellipse they are
    // hypotenuses, for a rectangle sums: 20 by 10 turned by a quarter reaches 5 across and 10
    // down.
    const double w = width / 2, h = height / 2, c = std::abs(angle.cos()), s = std::abs(angle.sin());
    // From the middle of the dab's pixel to the farthest one that the mark reaches.
    const auto reach = [](double half) {
        // The middle pixel covers the first half pixel itself. A half size of 10 reaches ceil(9.5)
        // = 10 pixels further and makes a grid of 21; one of 0.5 reaches none and makes a grid of
        // 1.
        return Zuv::ToPixel(std::ceil(std::clamp(half - 0.5, 0.0, LargestHalf)));
    };
    hook_ = round_ ? PixelPoint{reach(std::hypot(w * c, h * s)), reach(std::hypot(w * s, h * c))}
                   : PixelPoint{reach(w * c + h * s), reach(w * s + h * c)};
}

void PenMask2d::makeGrid(MaskGrid::Draw draw) {
    // An odd number of cells each way, so that the hook is the middle one. setSize() must have set
    // it.
    grid_ = MaskGrid(2 * hook_.x + 1, 2 * hook_.y + 1, false, std::move(draw));
}

void PenMask2d::makeGenerated(const MaskProfile& profile, MarkStyle style, double width, double height,
                              Zuv::Angle angle) {
    // Comes first: the grid below takes its size and its middle from the hook that this sets.
    setSize(width, height, angle);
    style.aspect = height / width;
    // The texture may be made much later, when the caller's profile is gone or changed by
    // pressure, so the function owns a clone. It belongs to the mask it points to, and sets the
    // texture's hook when it runs.
    makeTexture_ = [this, style, own = std::shared_ptr<const MaskProfile>(profile.clone())] {
        return MarkTexture(*own, style, textureHook_);
    };
    // The texture is as wide as the mark whatever the size: a mark of 508 pixels has texels of 2.
    // They are square, since the aspect has gone into the style.
    texelWidth_ = texelHeight_ = width / MarkTextureWidth;

    const MarkShape shape(profile, style, width / 2, height / 2);
    // Turns each cell's offset from the hook back into the mark's own axes. One cell to the right
    // is then a step of (cos, -sin), so the row needs just its start and that step. The captured
    // shape is a copy with the profile sampled in it, so the caller's profile isn't needed for
    // later drawing.
    makeGrid([shape, hook = hook_, angle](int column, int row, int count, float* coverage, RgbPixel*) {
        const double x = column - hook.x, y = row - hook.y;
        shape.coverageRow({x * angle.cos() + y * angle.sin(), y * angle.cos() - x * angle.sin()},
                          {angle.cos(), -angle.sin()}, coverage, count);
    });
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
    // The smallest scale makes the mark one pixel wide: with a radius of 10 it is 0.05.
    scale = std::max(scale, 0.5 / radius);  // as other marks do, it keeps the size of a pixel
    mask->setSize(2 * radius * scale, 2 * radiusDown * scale, angle);
    mask->outline_ = EllipseOutline(radius * scale, radiusDown * scale, angle, documentPart);

    // The square that is gone through: a radius of 10 and one of 5 downwards give 20 by 10, thus
    // 200 cells.
    const std::uint32_t across = 2u * radius, cells = across * 2u * radiusDown;
    // One more than the cells, since a dot in the last one spills over into the next.
    const int width = 2 * radius + 1, height = 2 * radiusDown + 1;
    Dots dots, textureDots;
    Zuv::QuickRandom& random = bristleRandom;
    Zuv::ScatteredOrder order(cells, std::uint32_t(cells * random.unit()));
    // Ends when the dots are used up or all cells have been visited, so a profile that seldom lets
    // a dot through can leave fewer than asked for.
    for (std::uint32_t visited = 0; visited < cells && bristles > 0; ++visited) {
        const std::uint32_t cell = order.next();
        // Somewhere within the cell. How often and in which order random numbers are taken decides
        // where the dots lie, so a change to either gives other marks for the same seed.
        const double x = cell % across + random.unit(), y = cell / across + random.unit();
        const double u = x / radius - 1, v = y / radiusDown - 1, distance = std::hypot(u, v);
        if (distance > 1) continue;
        // The profile says how likely a dot is.
        if (profile.evaluate(ramp ? (1 + u) / 2 : distance) < float(random.unit())) continue;
        --bristles;
        const double right = (x - radius) * scale, down = (y - radiusDown) * scale;
        // The texture gets the dot unturned and unscaled, as its placement on the cube map turns
        // and scales it. The grid is stamped as it is, so its dots are turned and scaled here.
        textureDots.add(x, y);
        dots.add(mask->hook_.x + right * angle.cos() - down * angle.sin(),
                 mask->hook_.y + right * angle.sin() + down * angle.cos());
    }
    mask->makeGrid([dots = std::move(dots)](int column, int row, int count, float* coverage, RgbPixel*) {
        dots.draw(column, row, count, coverage);
    });
    mask->makeTexture_ = [=, dots = std::move(textureDots)] {
        std::vector<float> texels(std::size_t(width) * height);
        for (int row = 0; row < height; ++row) dots.draw(0, row, width, &texels[std::size_t(row) * width]);
        return Zuv::MakeHandle<Brush3DTexture>(texels, width, height);
    };
    mask->textureHook_ = {double(radius), double(radiusDown)};
    mask->texelWidth_ = mask->texelHeight_ = scale;
    return mask;
}

Handle<PenMask2d> PenMask2d::createUnited(std::vector<Part> parts, DabOverlap overlap) {
    const Handle<PenMask2d> mask = new PenMask2d;
    Zuv::IntExtent area;
    for (const Part& part : parts) {
        // Counted from the dab's pixel. Two masks of 21 columns with their hooks at 10, lying at 0
        // and 30, have corners at -10 and 20. The area runs from -10 to 40, which makes 51 columns
        // with the hook at 10.
        const PixelPoint corner = part.corner();
        area.include(corner);
        area.include({corner.x + part.mask->grid_.columns() - 1, corner.y + part.mask->grid_.rows() - 1});
    }
    mask->hook_ = {-area.min.x, -area.min.y};
    const int columns = area.max.x - area.min.x + 1, rows = area.max.y - area.min.y + 1;
    mask->width_ = columns, mask->height_ = rows;
    // The function holds handles to the parts, so they live as long as the grid may draw. A part
    // too large to be kept makes the united grid too large as well; the cores that fill a kept one
    // therefore read just from parts that are kept.
    mask->grid_ = MaskGrid(
        columns, rows, false,
        [=, parts = std::move(parts)](int column, int row, int count, float* coverage, RgbPixel*) {
            std::fill_n(coverage, count, 0.0f);
            const int x = area.min.x + column, y = area.min.y + row;
            for (const Part& part : parts) {
                // The row starts at x from the dab's pixel, as the part's corner does, so the
                // columns it shares with the part come out directly. Parts that miss the row are
                // skipped.
                const GridPart own = part.mask->gridPart(part.corner(), x, y, 0, count);
                if (own.first == own.end) continue;
                const float* const cells = part.mask->grid_.cells(own.row, own.first, own.end).coverage;
                float* const to = coverage + (own.first - own.shift);
                if (overlap == DabOverlap::Unite)
                    UnionCoverageSpan(to, 0, own.end - own.first, to, cells);
                else
                    HighestCoverageSpan(to, 0, own.end - own.first, cells);
            }
        });
    mask->textureHook_ = {double(mask->hook_.x), double(mask->hook_.y)};
    // A plain pointer, since the mask itself holds this function: a handle would keep the mask
    // alive for good.
    mask->makeTexture_ = [mask = mask.get(), columns, rows] {
        std::vector<float> texels;
        texels.reserve(std::size_t(columns) * rows);
        for (int row = 0; row < rows; ++row) {
            // A large grid draws each row into the same buffer, so it is copied before the next
            // one is asked for.
            const float* const cells = mask->grid_.cells(row, 0, columns).coverage;
            texels.insert(texels.end(), cells, cells + columns);
        }
        return Zuv::MakeHandle<Brush3DTexture>(texels, columns, rows);
    };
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
    // Whole cells seldom fit the box exactly, so the grid is centred on it: a box 200.6 wide gets
    // 201 columns and stands out by 0.2 on either side.
    const int columns = cells(box.max.x - box.min.x), rows = cells(box.max.y - box.min.y);
    const Point<2> hookPlace = fromCorner.place(hook);
    // The grid's corner, from the hook.
    const Point<2> first{(box.min.x + box.max.x - columns) / 2 - hookPlace.x,
                         (box.min.y + box.max.y - rows) / 2 - hookPlace.y};
    // Finds the cell whose middle is nearest to the hook: if the grid starts 100.5 before it, that
    // is cell 100. The hook may lie outside the image, so the result can be negative or beyond the
    // grid.
    const auto hookCell = [](double start) {
        return Zuv::RoundToPixel(std::clamp(-start - 0.5, -2 * LargestHalf, 2 * LargestHalf));
    };
    mask->hook_ = {hookCell(first.x), hookCell(first.y)};

    const bool coloured = image->channels() & RasterTexture::HasColour;
    // Steps in the image from one cell to the next.
    const double across = 1 / layout.scale, down = 1 / (layout.scale * layout.aspect);
    // The way back from cells to the image: it undoes the turn and then divides by the scale of
    // each axis. Turned by a quarter at scale 2 and aspect 1, one cell to the right is (0, -0.5)
    // in the image.
    const Vector<2> right{angle.cos() * across, -angle.sin() * down};
    const Vector<2> below{angle.sin() * across, angle.cos() * down};
    // The longer of both steps tells the sampler how much of the image a cell spans: at a scale of
    // 0.25 and aspect 1 that is 4 image pixels.
    const double footprint = std::max(right.length(), below.length());
    mask->grid_ = MaskGrid(
        columns, rows, coloured, [=](int column, int row, int count, float* coverage, RgbPixel* colours) {
            // Starts from the hook and goes to the cell's middle, hence the 0.5. Captured by
            // value, the image stays alive for grids that draw later.
            const Point<2> start = hook + right * (column + 0.5 + first.x) + below * (row + 0.5 + first.y);
            for (int i = 0; i < count; ++i) {
                const Point<2> seen = start + right * i;
                RgbPixel colour;
                image->sample(colour, coverage[i], seen.x, seen.y, footprint);
                if (colours) colours[i] = colour;
            }
        });

    mask->texture_ = SharedImageTexture(image);
    // The hook is counted from the image's corner, texels from their middles: a hook of 0.5 is
    // texel 0.
    mask->textureHook_ = {hook.x - 0.5, hook.y - 0.5};
    mask->texelWidth_ = layout.scale;
    mask->texelHeight_ = layout.scale * layout.aspect;

    auto polygons = ImageOutline(*image, layout);
    if (documentPart == 1) {
        mask->outline_ = PolyPC::create(Simplified(polygons));
    } else {
        // Here the part of the document's width is that of the mark's diagonal, not of its width:
        // a mark of 30 by 40 counts as 50.
        for (auto& polygon : polygons)
            polygon = AsParts(std::move(polygon), documentPart, std::hypot(mask->width_, mask->height_));
        mask->outline_ = PolyFracPC::create(std::move(polygons));
    }
    return mask;
}
