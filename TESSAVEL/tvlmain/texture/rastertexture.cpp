/*
 * Presents a picture with its smaller levels as a texture that can be flipped, repeated, outlined
 * and hooked. Everything reads through the active image, which is either the picture itself or a
 * copy four times as large that holds its mirror images and is built when first asked for.
 * Flipping leaves the texels alone: coordinates are reflected on their way in and out instead. The
 * raw colour and alpha planes therefore come unflipped, while outlines and hooks come flipped.
 */
#include "tvlmain/texture/rastertexture.h"

#include <algorithm>

#include "toolkit/progress.h"

namespace {

constexpr std::uint32_t MirroringMessage = 11140;

}  // namespace

RasterTexture::RasterTexture(const Zuv::Handle<MipMap>& itsImage, float xResolution, float yResolution)
    : image(itsImage), active(itsImage), xResolution_(xResolution), yResolution_(yResolution) {}

int RasterTexture::width() const { return active->width(); }
int RasterTexture::height() const { return active->height(); }

unsigned RasterTexture::channels() const {
    const unsigned colour = active->hasColour() ? HasColour : 0u;
    if (active->hasAlpha()) return colour | HasCoverage | HasAlpha;
    // Without an alpha plane there can still be places the image doesn't cover, and these are
    // reported as coverage but not as alpha.
    return active->coversAll() ? colour : colour | HasCoverage;
}

void RasterTexture::sample(RgbPixel& colour, float& alpha, double x, double y, double footprint) const {
    const Zuv::Point<2> at = reflected({x, y});
    active->sample(colour, alpha, at.x, at.y, footprint, pictureSpace);
}

// Its own inverse, so that anchor and anchoredAt can both use it: at a width of 100, 30 becomes 70
// and 70 becomes 30 again. Coordinates are those of texel edges, which is why 0 goes to the width
// and not to the width less one.
Zuv::Point<2> RasterTexture::reflected(const Zuv::Point<2>& texel) const {
    return {reflectX ? width() - texel.x : texel.x, reflectY ? height() - texel.y : texel.y};
}

void RasterTexture::anchor(const Zuv::Point<2>& texel) {
    const Zuv::Point<2> at = reflected(texel);
    active->anchor(at.x, at.y);
}
Zuv::Point<2> RasterTexture::anchoredAt() const { return reflected(active->anchoredAt()); }

void RasterTexture::setRepeats(bool across, bool down) {
    active->repeatsAcross = across;
    active->repeatsDown = down;
}

const RgbPixel* RasterTexture::colourPixels() const {
    return texels().colour.empty() ? nullptr : texels().colour.data();
}
const std::uint8_t* RasterTexture::alphaPixels() const {
    return texels().alpha.empty() ? nullptr : texels().alpha.data();
}

namespace {

// Beside the plane its mirror image, and below both theirs.
template <class T>
std::vector<T> withMirrorImages(const std::vector<T>& plane, int width, int height) {
    std::vector<T> result;
    // A missing plane stays missing, so the copy has the same channels as the image.
    if (plane.empty()) return result;
    result.reserve(plane.size() * 4);
    for (int row = 0; row < 2 * height; ++row) {
        // Lower rows are read backwards: at a height of 3 the rows are 0, 1, 2, 2, 1, 0.
        const auto from = plane.begin() + std::ptrdiff_t(row < height ? row : 2 * height - 1 - row) * width;
        result.insert(result.end(), from, from + width);
        // The reversed row follows at once, so 1 2 3 becomes 1 2 3 3 2 1. The doubled texels at
        // the joins let neighbouring copies meet with equal colours.
        result.insert(result.end(), std::make_reverse_iterator(from + width),
                      std::make_reverse_iterator(from));
    }
    return result;
}

}  // namespace

void RasterTexture::setMirrorTiling(bool on) {
    // Nothing to do if the wanted image is already active. Past this line, turning it on means
    // that the plain image is active, so texels() below gives the single picture.
    if (on == (active != image)) return;
    // Repeating is a setting of the image, not of this texture, and has to be carried over to the
    // one that becomes active.
    const bool across = active->repeatsAcross, down = active->repeatsDown;
    if (on && !mirrored) {
        const Raster& single = texels();
        const ProgressLevel progress(MirroringMessage);
        mirrored = Zuv::MakeHandle<MipMap>(withMirrorImages(single.colour, single.width, single.height),
                                           withMirrorImages(single.alpha, single.width, single.height), false,
                                           2 * single.width, 2 * single.height, image->repeats());
    }
    active = on ? mirrored : image;
    setRepeats(across, down);
}

const std::vector<std::vector<PixelPoint>>& RasterTexture::outline(bool strict) const {
    // Whatever changes the outline is part of the key: the active image, the threshold and both
    // flips. A call with another key replaces the outlines that an earlier reference points to.
    if (!traced_ || traced_->image != active.get() || traced_->strict != strict ||
        traced_->reflectX != reflectX || traced_->reflectY != reflectY)
        traced_ = {active.get(), strict, reflectX, reflectY, traceOutline(strict)};
    return traced_->outlines;
}

std::vector<std::vector<PixelPoint>> RasterTexture::traceOutline(bool strict) const {
    const int w = width(), h = height();
    const std::vector<std::uint8_t>& coverage = texels().alpha;
    // Compared with bytes: strict is 127.5, so 128 is the first inside; otherwise it is 12.75, so
    // 13 is.
    const double least = (strict ? 0.5 : 0.05) * 255;
    const auto inside = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < w && y < h &&
               (coverage.empty() || coverage[std::size_t(y) * w + x] > least);
    };
    // Goes along the pixels' edges with the inside on the right. Every outline has a top edge, which is where
    // it is found. Directions are right, down, left and up.
    constexpr PixelPoint ahead[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    // The pixels ahead of a corner, on either side.
    constexpr PixelPoint rightOf[] = {{0, 0}, {-1, 0}, {-1, -1}, {0, -1}};
    constexpr PixelPoint leftOf[] = {{0, -1}, {0, 0}, {-1, 0}, {-1, -1}};
    // Marking top edges is enough to find an outline just once. Holes are found too, by the top
    // edge of a pixel below them, and run the other way round.
    std::vector<bool> done(std::size_t(w) * h);  // the pixel's top edge
    std::vector<std::vector<PixelPoint>> outlines;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            if (done[std::size_t(y) * w + x] || !inside(x, y) || inside(x, y - 1)) continue;
            std::vector<PixelPoint> outline;
            PixelPoint at{x, y};
            int way = 0, last = -1;
            // A single pixel at (0, 0) gives (0, 0), (1, 0), (1, 1), (0, 1) and, closed below, (0,
            // 0). The end needs both the place and the direction, because an outline can pass its
            // first corner on another way where pixels touch diagonally.
            do {
                // Only corners are kept. The impossible direction -1 makes the first point one of
                // them.
                if (way != last) outline.push_back(at);
                if (way == 0) done[std::size_t(at.y) * w + at.x] = true;
                last = way;
                at = {at.x + ahead[way].x, at.y + ahead[way].y};
                const auto pixel = [&](const PixelPoint* side) {
                    return inside(at.x + side[way].x, at.y + side[way].y);
                };
                // Where two pixels touch at a corner it stays with its own.
                if (!pixel(rightOf))
                    way = (way + 1) % 4;
                else if (pixel(leftOf))
                    way = (way + 3) % 4;
            } while (!(at == PixelPoint{x, y} && way == 0));
            outline.push_back(outline.front());
            // Done after tracing, which works on unflipped texels. A flip on one axis alone puts
            // the inside on the left.
            for (PixelPoint& p : outline) p = {reflectX ? w - p.x : p.x, reflectY ? h - p.y : p.y};
            outlines.push_back(std::move(outline));
        }
    // If nothing is covered enough, the whole rectangle stands in, so callers get at least one
    // outline.
    if (outlines.empty()) outlines = {{{0, 0}, {w, 0}, {w, h}, {0, h}, {0, 0}}};
    return outlines;
}

namespace {

// What a mask covers: the smallest box around it. Maxima are one texel further.
struct Covered {
    int left = 0, top = 0, right = 0, bottom = 0;

    bool isEmpty() const { return right <= left; }
};

Covered coveredPart(const Raster& mask, int firstColumn, int firstRow, int endColumn, int endRow) {
    // Starts inside out, so that the first covered row sets every side. If none is found it stays
    // empty and becomes a box of zeros.
    Covered box{endColumn, endRow, 0, 0};
    for (int y = firstRow; y < endRow; ++y) {
        const auto row = mask.alpha.begin() + std::ptrdiff_t(y) * mask.width;
        const auto covers = [](std::uint8_t a) { return a != 0; };
        const auto first = std::find_if(row + firstColumn, row + endColumn, covers);
        if (first == row + endColumn) continue;
        // Searching backwards ends at the last covered texel, and base() is one beyond it: in 0 0
        // 9 9 0 the box goes from 2 to 4.
        const auto last = std::find_if(std::make_reverse_iterator(row + endColumn),
                                       std::make_reverse_iterator(first), covers);
        box.left = std::min(box.left, int(first - row));
        box.right = std::max(box.right, int(last.base() - row));
        box.top = std::min(box.top, y);
        box.bottom = y + 1;
    }
    return box.isEmpty() ? Covered{} : box;
}

}  // namespace

void RasterTexture::hookPoint(HookType type, Zuv::Point<3>& point, bool wholeBox) const {
    if (type == HookType::ByHand) return;
    // Here a texel counts with any alpha but 0, unlike in an outline.
    const Raster& mask = texels();
    const Covered box = mask.alpha.empty() ? Covered{} : coveredPart(mask, 0, 0, mask.width, mask.height);

    // Of what lies within three texels of one side.
    constexpr int band = 3;
    // Only the centre along a side comes from this part. If the box has rows 10 to 40 and its
    // first three rows cover columns 20 to 30, Top gives x = 25 and y = 10. The band is cut to the
    // box where that is thinner than three texels.
    Covered side = box;
    if (!wholeBox && !box.isEmpty()) {
        if (type == HookType::Top)
            side = coveredPart(mask, 0, box.top, mask.width, std::min(box.top + band, box.bottom));
        else if (type == HookType::Bottom)
            side = coveredPart(mask, 0, std::max(box.bottom - band, box.top), mask.width, box.bottom);
        else if (type == HookType::Left)
            side = coveredPart(mask, box.left, 0, std::min(box.left + band, box.right), mask.height);
        else if (type == HookType::Right)
            side = coveredPart(mask, std::max(box.right - band, box.left), 0, box.right, mask.height);
    }
    const double centreX = (side.left + side.right) / 2.0, centreY = (side.top + side.bottom) / 2.0;

    const auto isOneOf = [type](std::initializer_list<HookType> types) {
        return std::find(types.begin(), types.end(), type) != types.end();
    };
    using enum HookType;
    // Corners and sides take their edge from the whole box, and what remains takes the centre.
    const double x = isOneOf({TopLeft, BottomLeft, Left})      ? box.left
                     : isOneOf({TopRight, BottomRight, Right}) ? box.right
                                                               : centreX;
    const double y = isOneOf({TopLeft, TopRight, Top})            ? box.top
                     : isOneOf({BottomLeft, BottomRight, Bottom}) ? box.bottom
                                                                  : centreY;
    point = {reflectX ? width() - x : x, reflectY ? height() - y : y, 0};
}
