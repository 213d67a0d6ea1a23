/*
 * Works out how much of each texel a generated mark covers. Building a shape samples its profile
 * into a table; coverageAt then looks that table up by place in the mark and weighs the result by
 * the part of the texel inside the edge. MarkTexture fills a grid from such a shape, row by row,
 * in the function it hands to the shared textures.
 */
#include "tvlmain/penmask/markshape.h"

#include <algorithm>
#include <cmath>
#include <typeinfo>
#include <vector>

#include "tvlmain/penmask/maskprofile.h"
#include "tvlmain/penmask/sharedtextures.h"
#include "zuvcore/rounding.h"

namespace {

// The part of a cell, between two distances from the centre, that lies inside the edges at -1 and 1.
struct InsidePart {
    double middle, share;

    // At distance 1 with half a cell of 0.1, the part runs from 0.9 to 1: middle 0.95, share 0.5.
    // A cell wholly outside gets a negative length, which the clamp turns into share 0.
    InsidePart(double distance, double halfCell) {
        const double from = std::max(distance - halfCell, -1.0), to = std::min(distance + halfCell, 1.0);
        middle = (from + to) / 2;
        share = std::clamp((to - from) / (2 * halfCell), 0.0, 1.0);
    }
};

}  // namespace

MarkShape::MarkShape(const MaskProfile& profile, const MarkStyle& style, double halfWidth, double halfHeight)
    : style_(style),
      halfWidth_(halfWidth),
      halfHeight_(halfHeight),
      wholeWithin_(1 - 0.5 / std::min(halfWidth, halfHeight)) {
    // On the edge itself profiles are 0, also a hard one, which has all its coverage right up to it.
    for (int i = 0; i <= Steps; ++i) profile_[i] = profile.evaluate(std::min(double(i) / Steps, 1 - 1e-9));
}

float MarkShape::profileAt(double distance) const {
    const double at = std::clamp(distance, 0.0, 1.0) * Steps;
    // Stopping at Steps - 1 keeps entry i + 1 inside the table; at distance 1 the fraction is then
    // 1 and yields the last entry.
    const int i = std::min(int(at), Steps - 1);
    return profile_[i] + (profile_[i + 1] - profile_[i]) * float(at - i);
}

float MarkShape::coverageAt(double x, double y) const {
    const double u = x / halfWidth_, v = y / halfHeight_;
    if (style_.round) {
        const double distance = std::sqrt(u * u + v * v);
        const double along = style_.ramp ? (1 + u) / 2 : distance;
        // With a shorter half size of 5, texels up to 0.9 count as whole and those from 1.1 on as
        // empty; only the band between needs the edge cut.
        if (distance <= wholeWithin_) return profileAt(along);
        if (distance >= 2 - wholeWithin_) return 0;
        // Cells are cut by the edge as if it were straight: across it, a cell is as wide as the distance
        // grows from one cell to the next.
        const double growth = distance > 0 ? std::hypot(u / halfWidth_, v / halfHeight_) / distance
                                           : 1 / std::min(halfWidth_, halfHeight_);
        const InsidePart part(distance, growth / 2);
        if (part.share == 0) return 0;
        return profileAt(style_.ramp ? (1 + u) / 2 : std::abs(part.middle)) * float(part.share);
    }
    const InsidePart across(u, 0.5 / halfWidth_), down(v, 0.5 / halfHeight_);
    if (across.share * down.share == 0) return 0;
    const auto along = [&](const InsidePart& part) {
        return profileAt(style_.ramp ? (1 + part.middle) / 2 : std::abs(part.middle));
    };
    // Without twoWay the profile fades the mark along x alone, while the y edges still cut their
    // texels by share.
    return along(across) * (style_.twoWay ? along(down) : 1) * float(across.share * down.share);
}

void MarkShape::coverageRow(Zuv::Point<2> at, const Zuv::Vector<2>& step, float* row, int count) const {
    for (int i = 0; i < count; ++i) row[i] = coverageAt(at.x + i * step.x, at.y + i * step.y);
}

namespace {

// What a generated mark's texture shows.
struct MarkLook {
    // A key outlives the call that made it, so it holds a clone rather than the caller's profile.
    std::shared_ptr<const MaskProfile> profile;
    MarkStyle style;

    friend bool operator==(const MarkLook& a, const MarkLook& b) {
        return a.style == b.style && typeid(*a.profile) == typeid(*b.profile) &&
               a.profile->current == b.profile->current && a.profile->peak == b.profile->peak;
    }
};

}  // namespace

Zuv::Handle<Brush3DTexture> MarkTexture(const MaskProfile& profile, const MarkStyle& style,
                                        Zuv::Point<2>& hook) {
    // At least half a texel high, so that wholeWithin_ doesn't drop below 0 on account of a very
    // flat mark.
    const double halfWidth = MarkTextureWidth / 2, halfHeight = std::max(halfWidth * style.aspect, 0.5);
    const int right = Zuv::ToPixel(std::ceil(halfWidth)), below = Zuv::ToPixel(std::ceil(halfHeight));
    // Set before the lookup, so the caller gets it even when the texture already exists.
    hook = {double(right), double(below)};

    static SharedTextures<MarkLook> textures;
    return textures.find({profile.clone(), style}, [&] {
        const MarkShape shape(profile, style, halfWidth, halfHeight);
        // The odd size gives the centre a texel of its own, at the hook: a half height of 2.5
        // makes below 3 and 7 rows, from -3 to 3.
        const int width = 2 * right + 1, height = 2 * below + 1;
        std::vector<float> coverage(std::size_t(width) * height);
        for (int row = 0; row < height; ++row)
            shape.coverageRow({double(-right), double(row - below)}, {1, 0},
                              &coverage[std::size_t(row) * width], width);
        return Zuv::MakeHandle<Brush3DTexture>(coverage, width, height);
    });
}
