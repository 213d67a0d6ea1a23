/*
 * Makes the masks that a painter dabs with and keeps them for reuse. Sizes and angles are brought
 * to whole numbers that form a key, and find returns the mask stored under it or has a new one
 * made. The settings are held by reference and aren't in the key, so they must outlive the object
 * and stay unchanged while it is used.
 */
#include "tvlmain/painter/dabmasks.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/painter/markgeometry.h"
#include "tvlmain/penmask/maskprofile.h"
#include "zuvcore/rounding.h"

using Zuv::Handle;

namespace {

constexpr double MostCells = 1 << 24;  // kept at a time
constexpr double LargestDab = 10000;   // in pixels: stretched and magnified images could take all memory

int wholeDegrees(Zuv::Angle angle) { return Zuv::RoundToPixel(angle.degrees()); }

// How much a soft pen covers at a part of its greatest width.
float peakAt(double part, double softness) {
    if (part >= 1) return 1;
    return float(std::pow((std::cos((1 - part) * std::numbers::pi) + 1) / 2, softness));
}

}  // namespace

template <class Make>
Handle<PenMask2d> DabMasks::find(const Key& key, double size, Make make) {
    if (const auto found = masks_.find(key); found != masks_.end()) return found->second;
    cells_ += size * size;
    // Masks of 512 take 262144 cells, so 64 of them just fit and the next empties the map. A mask
    // above the limit by itself is still stored, alone.
    if (cells_ > MostCells) {
        masks_.clear();
        cells_ = size * size;
    }
    // The mask is made before the entry is, so a make that throws leaves no empty handle behind.
    return masks_[key] = make();
}

Handle<PenMask2d> DabMasks::ofPen(int size, int widest, Zuv::Angle angle) {
    // Other shapes use 0, so that one mask serves all directions. The -1 in the key keeps pens
    // apart from images, whose index starts at 0.
    const int degrees = settings_.shape == PainterSettings::RectangularPen ? wholeDegrees(angle) : 0;
    return find({-1, size, degrees, widest}, size, [&] { return makePen(size, widest, degrees); });
}

Handle<PenMask2d> DabMasks::ofImage(std::size_t index, double size, Zuv::Angle angle) {
    const int pixels = std::max(Zuv::RoundToPixel(size), 1), degrees = wholeDegrees(angle);
    return find({int(index), pixels, degrees, 0}, pixels,
                [&] { return makeImage(settings_.multiMarks[index], pixels, degrees); });
}

Handle<PenMask2d> DabMasks::makePen(int size, int widest, int degrees) const {
    const double softness = settings_.softness / 100.0;
    if (settings_.shape != PainterSettings::RectangularPen) {
        SoftMaskProfile profile(softness);
        profile.peak = peakAt(double(size) / widest, softness);
        return PenMask2d::createRound(size / 2.0, 1, {}, profile, false);
    }
    // With exactly 3, dividing by the size and multiplying again could end just below 3 and lose a
    // pixel.
    constexpr double Thickness = 3.01;  // is rounded down to whole pixels
    return PenMask2d::createRectangular(size, Thickness / size, Zuv::Angle::fromDegrees(degrees),
                                        PlateauMaskProfile(1 - softness), false, false);
}

Handle<PenMask2d> DabMasks::makeImage(const MultiMarkSettings& mark, int size, int degrees) const {
    // Limits the diagonal after stretching: an image of 300 by 400 with aspect 1 has 500, so its
    // scale stops at 20.
    const double stretched = std::hypot(mark.image->width(), mark.image->height() * mark.aspect);
    return PenMask2d::createFromImage(mark.image, std::min(ImageScale(mark, size), LargestDab / stretched),
                                      mark.aspect, Zuv::Angle::fromDegrees(degrees),
                                      {mark.hookX, mark.hookY});
}
