#include "tvlmain/texture/rastertexture.h"

#include <algorithm>
#include <cmath>

#include "zuvcore/rounding.h"

RasterTexture::RasterTexture(const Zuv::Handle<RasterArray>& image, bool asMask)
    : image_(image), coverage_(image->alpha), hasColour_(!asMask) {
    if (!asMask || !coverage_.empty()) return;
    coverage_.reserve(image->colour.size());
    for (const RgbPixel& p : image->colour)
        coverage_.push_back(Zuv::RoundToByte(255 - (p.red + p.green + p.blue) / 3.0));
}

int RasterTexture::width() const { return image_->width; }
int RasterTexture::height() const { return image_->height; }

unsigned RasterTexture::channels() const {
    return (hasColour_ ? HasColour : 0u) | HasCoverage | (coverage_.empty() ? 0u : HasAlpha);
}

void RasterTexture::sample(RgbPixel& colour, float& coverage, double x, double y, double size) const {
    if (reflectX) x = width() - x;
    if (reflectY) y = height() - y;
    const double side = std::max(size, 1.0), left = x - side / 2, top = y - side / 2;
    const auto inside = [](double at, int last) { return Zuv::ToPixel(std::clamp(at, 0.0, double(last))); };
    const int x0 = inside(std::floor(left), width()), x1 = inside(std::ceil(left + side), width());
    const int y0 = inside(std::floor(top), height()), y1 = inside(std::ceil(top + side), height());

    // Pixels count by the part of them that lies in the square, and colours by what they cover.
    double covered = 0, red = 0, green = 0, blue = 0;
    for (int row = y0; row < y1; ++row) {
        const double down = std::min(row + 1.0, top + side) - std::max(double(row), top);
        for (int column = x0; column < x1; ++column) {
            const double across = std::min(column + 1.0, left + side) - std::max(double(column), left);
            const std::size_t at = std::size_t(row) * width() + column;
            const double part = across * down * (coverage_.empty() ? 255 : coverage_[at]);
            covered += part;
            if (!hasColour_) continue;
            red += image_->colour[at].red * part;
            green += image_->colour[at].green * part;
            blue += image_->colour[at].blue * part;
        }
    }
    coverage = float(covered / (255 * side * side));
    colour = {};
    if (hasColour_ && covered > 0)
        colour = {Zuv::RoundToByte(red / covered), Zuv::RoundToByte(green / covered),
                  Zuv::RoundToByte(blue / covered)};
}

const std::vector<std::vector<PixelPoint>>& RasterTexture::outline(bool strict) const {
    if (!traced_ || traced_->strict != strict || traced_->reflectX != reflectX ||
        traced_->reflectY != reflectY)
        traced_ = {strict, reflectX, reflectY, traceOutline(strict)};
    return traced_->outlines;
}

std::vector<std::vector<PixelPoint>> RasterTexture::traceOutline(bool strict) const {
    const int w = width(), h = height();
    const double least = (strict ? 0.5 : 0.05) * 255;
    const auto inside = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < w && y < h &&
               (coverage_.empty() || coverage_[std::size_t(y) * w + x] > least);
    };
    // Goes along the pixels' edges with the inside on the right. Every outline has a top edge, which is where
    // it is found. Directions are right, down, left and up.
    constexpr PixelPoint ahead[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    // The pixels ahead of a corner, on either side.
    constexpr PixelPoint rightOf[] = {{0, 0}, {-1, 0}, {-1, -1}, {0, -1}};
    constexpr PixelPoint leftOf[] = {{0, -1}, {0, 0}, {-1, 0}, {-1, -1}};
    std::vector<bool> done(std::size_t(w) * h);  // the pixel's top edge
    std::vector<std::vector<PixelPoint>> outlines;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
            if (done[std::size_t(y) * w + x] || !inside(x, y) || inside(x, y - 1)) continue;
            std::vector<PixelPoint> outline;
            PixelPoint at{x, y};
            int way = 0, last = -1;
            do {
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
            for (PixelPoint& p : outline) p = {reflectX ? w - p.x : p.x, reflectY ? h - p.y : p.y};
            outlines.push_back(std::move(outline));
        }
    if (outlines.empty()) outlines = {{{0, 0}, {w, 0}, {w, h}, {0, h}, {0, 0}}};
    return outlines;
}
