/*
 * Draws the small picture of a document in portions and converts between its points and the
 * document's pixels. Overview::of() picks one of two kinds: a flat document is reduced by
 * averaging samples, a panorama is rendered by a camera of its own that starts from the view's.
 * The caller repeats drawSome(), which calls drawRows() until the last portion is done, then takes
 * the image from finish() and lets go of the document. The conversions use only numbers kept in
 * the object, so they go on working after that.
 */
#include "tessavel/navigator/overview.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "tessavel/documentwindow/printedpicture.h"
#include "tessavel/documentwindow/vumoview.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/cubicdrawable.h"
#include "zuvvumo/drawable.h"
#include "zuvvumo/facerects.h"

using namespace Platform;

namespace {

// Each of its pixels is the average of some of those that it stands for.
class FlatOverview final : public Overview, private ScaledDrawable {
public:
    // The tighter side sets the scale: 4000 by 3000 pixels in a room of 200 by 200 give max(20,
    // 15) = 20, so 200 by 150 points are shown and every fifth pixel counts. A document smaller
    // than the room is shown enlarged, but its image has no more columns and rows than the
    // document.
    FlatOverview(const VumoView& view, int itsChannel, int roomWidth, int roomHeight)
        : Overview(view, itsChannel),
          pixelWidth(document->width()),
          pixelHeight(document->height()),
          scale(std::max(double(pixelWidth) / roomWidth, double(pixelHeight) / roomHeight)),
          step(std::max(1, int(scale / 4))) {
        shownWidth = std::max(1, Zuv::RoundToPixel(pixelWidth / scale));
        shownHeight = std::max(1, Zuv::RoundToPixel(pixelHeight / scale));
        columns = std::min(shownWidth, pixelWidth);
        rows = std::min(shownHeight, pixelHeight);
        sums.resize(std::size_t(columns) * std::size_t(rows));
    }

    // Whole numbers stand for the middles of pixels, so the left edge of pixel 0 is at -0.5. At a
    // scale of 20, point 0.5 gives 9.5, the middle of pixels 0 to 19.
    Zuv::Point<2> pixelAt(const Zuv::Point<2>& p) const override {
        return {p.x * scale - 0.5, p.y * scale - 0.5};
    }
    Zuv::Point<2> pointOf(const Zuv::Point<2>& pixel) const override {
        return {(pixel.x + 0.5) / scale, (pixel.y + 0.5) / scale};
    }

    void addFrame(Context& context, const VumoView& view) const override {
        const Rect room = view.contentView().bounds();
        const Zuv::Point<2> a = view.viewToPixel({0, 0}), b = view.viewToPixel({room.width, room.height});
        // Half a pixel is added to get from middles to edges, then what lies beyond the document
        // is cut off.
        const double left = std::max(0.0, a.x + 0.5), top = std::max(0.0, a.y + 0.5);
        const double right = std::min(double(pixelWidth), b.x + 0.5),
                     bottom = std::min(double(pixelHeight), b.y + 0.5);
        // When less than one pixel is left out in either direction, the view shows everything and
        // needs no frame.
        if (right - left > pixelWidth - 1 && bottom - top > pixelHeight - 1) return;
        context.addRect({left / scale, top / scale, (right - left) / scale, (bottom - top) / scale});
    }

private:
    // The scale is less than 8 steps, so a cell gathers some dozens of samples at most, and 32
    // bits are plenty for the sums.
    struct Sum {
        std::uint32_t red = 0, green = 0, blue = 0, count = 0;
    };

    bool drawRows() override {
        // Setting the bits of the mask gives the last row of the present row of tiles: with a mask
        // of 255, row 256 leads to 511. So a portion ends where tiles end, or at the document's
        // last row.
        const int last = std::min(nextRow | document->tileGeometry().maskY, pixelHeight - 1);
        const Zuv::IntExtent part{{0, nextRow}, {pixelWidth - 1, last}};
        document->drawFlat(*this, channel, part, part);
        nextRow = last + 1;
        return nextRow >= pixelHeight;
    }

    void drawBlock(int x, int y, int width, int height, int rowLength, const RgbaPixel* pixels,
                   const TileHandle&) override {
        // The distance to the next multiple of step: with a step of 5, a block that begins at 12
        // is first read at 15. That way the same pixels count however the document is cut into
        // blocks.
        const auto firstFrom = [this](int at) { return (step - at % step) % step; };
        for (int row = firstFrom(y); row < height; row += step) {
            Sum* const line = &sums[std::size_t(std::int64_t(y + row) * rows / pixelHeight) * columns];
            const RgbaPixel* const from = pixels + std::ptrdiff_t(row) * rowLength;
            for (int column = firstFrom(x); column < width; column += step) {
                const RgbPixel colour = OverWhite(from[column]);
                Sum& sum = line[std::int64_t(x + column) * columns / pixelWidth];
                sum.red += colour.red;
                sum.green += colour.green;
                sum.blue += colour.blue;
                ++sum.count;
            }
        }
    }

    Image finish() override {
        std::vector<std::uint8_t> rgb;
        rgb.reserve(3 * sums.size());
        for (const Sum& sum : sums)
            for (const std::uint32_t part : {sum.red, sum.green, sum.blue})
                rgb.push_back(sum.count ? std::uint8_t((part + sum.count / 2) / sum.count) : 255);
        sums = {};
        return MakeRGBImage(columns, rows, std::move(rgb));
    }

    // The order matters: members are initialised as they are declared, and scale needs the two
    // sizes, step needs scale.
    const int pixelWidth, pixelHeight;
    const double scale;  // the document's pixels for each point
    const int step;      // from one pixel that counts to the next
    int columns, rows, nextRow = 0;
    std::vector<Sum> sums;
};

// Looks where the view looked when it was begun, and a little farther around.
class CubicOverview final : public Overview, private CubicDrawable {
public:
    CubicOverview(const VumoView& view, const CubicDrawable& seen, int itsChannel, int width, int height)
        : Overview(view, itsChannel),
          CubicDrawable(seen, width, height, 1),
          rgb(3 * std::size_t(width) * std::size_t(height), 255) {
        shownWidth = width;
        shownHeight = height;
        const Rect room = view.contentView().bounds();
        // How many of the view's points go into one of the overview's: a view of 800 by 600 in 200
        // by 180 gives 4. The lower limit keeps the division below from failing for an empty view.
        const double smaller = std::max({room.width / width, room.height / height, 0.01});
        // The view's own focal length, made smaller by that factor and by 1.2 more, so that the
        // frame takes up at most about five sixths of the width or height.
        focalLength = faceSize * 0.5 * view.zoom().num / view.zoom().den / smaller / 1.2;
        smooth = true;
        updateFaceTransforms();
    }

    Zuv::Point<2> pixelAt(const Zuv::Point<2>& p) const override {
        // The middle of the overview looks straight ahead. The part along up is subtracted because
        // y grows downwards.
        const Zuv::Vector<3> ray =
            forward * focalLength + right * (p.x - 0.5 - centre.x) - up * (p.y - 0.5 - centre.y);
        const Zuv::Point<3> pixel = DirectionToCubePixel(faceSize, {ray.x, ray.y, ray.z});
        return {pixel.x, pixel.y};
    }
    Zuv::Point<2> pointOf(const Zuv::Point<2>& pixel) const override {
        return place(pixel).value_or(Zuv::Point<2>{centre.x + 0.5, centre.y + 0.5});
    }

    void addFrame(Context& context, const VumoView& view) const override {
        const Rect room = view.contentView().bounds();
        std::array<Point, 4> corners;
        const Zuv::Point<2> ofView[] = {{0, 0}, {room.width, 0}, {room.width, room.height}, {0, room.height}};
        for (std::size_t i = 0; i < 4; ++i) {
            const auto corner = place(view.viewToPixel(ofView[i]));
            // All corners are found before the path is touched, so returning here leaves it as it
            // was.
            if (!corner) return;  // the view has turned away; the next overview shows it
            corners[i] = *corner;
        }
        context.moveTo(corners[0]);
        for (std::size_t i = 1; i < 4; ++i) context.lineTo(corners[i]);
        context.closePath();
    }

private:
    // None for what lies behind.
    std::optional<Zuv::Point<2>> place(const Zuv::Point<2>& pixel) const {
        const Zuv::Vector<3> ray = CubePixelToDirection(faceSize, pixel);
        const double ahead = dot(ray, forward);
        // Keeps the division below away from zero, too. At 45 degrees to the right both products
        // are equal, so the point lies one focal length from the middle.
        if (ahead < 0.01) return {};
        return Zuv::Point<2>{centre.x + 0.5 + focalLength * dot(ray, right) / ahead,
                             centre.y + 0.5 - focalLength * dot(ray, up) / ahead};
    }

    bool drawRows() override {
        // Eight rows at a time, counted in the overview and not in the document: 0 to 7, then 8 to
        // 15.
        const int last = std::min(nextRow + 7, shownHeight - 1);
        const FaceRects all =
            FaceRects(*document).plus({{0, 0}, {document->width() - 1, document->height() - 1}});
        document->drawCubic(*this, channel, all, {{0, nextRow}, {shownWidth - 1, last}});
        nextRow = last + 1;
        return nextRow >= shownHeight;
    }

    void drawRun(int x, int y, int count, const RgbaPixel* pixels, const TileHandle&) override {
        // The place is worked out from x and y, so runs may come in any order; what no run covers
        // stays white.
        std::uint8_t* out = &rgb[3 * (std::size_t(y) * std::size_t(shownWidth) + std::size_t(x))];
        for (const RgbaPixel* pixel = pixels; pixel != pixels + count; ++pixel) {
            const RgbPixel colour = OverWhite(*pixel);
            *out++ = colour.red;
            *out++ = colour.green;
            *out++ = colour.blue;
        }
    }

    Image finish() override {
        tiles = {};
        return MakeRGBImage(shownWidth, shownHeight, std::move(rgb));
    }

    std::vector<std::uint8_t> rgb;
    int nextRow = 0;
};

}  // namespace

// The serial number is copied, since shows() is asked long after the document has been let go.
Overview::Overview(const VumoView& view, int itsChannel)
    : document(&view.macDocument()), channel(itsChannel), serialNumber(view.document().serialNumber) {}

// Gives null when the room is under 10 points either way or the document is empty, so callers have
// to check.
std::unique_ptr<Overview> Overview::of(const VumoView& view, int channel, int width, int height) {
    if (width < 10 || height < 10 || view.document().width() < 1 || view.document().height() < 1) return {};
    if (const auto* panorama = dynamic_cast<const CubicDrawable*>(&view))
        return std::make_unique<CubicOverview>(view, *panorama, channel, width, height);
    return std::make_unique<FlatOverview>(view, channel, width, height);
}

bool Overview::drawSome() {
    // Once complete, further calls change nothing and say so again.
    if (!document) return true;
    if (!drawRows()) return false;
    picture = finish();
    document = {};
    return true;
}
