/*
 * Converts between pixels of the two pictures and points of the model, and zooms or moves both
 * pictures together. Both directions use the same axes, scale, origin and offset, so toModel
 * undoes toPixel for the two coordinates shown. A new scale or offset makes the finished pictures
 * stale, so they are dropped; drawingEnded later puts a new one in place.
 */
#include "tarvek/view/thumbnails.h"

#include <cmath>

using Platform::Point;

namespace {

// A coordinate of the model along a picture's axis.
struct Axis {
    int coordinate = 0;
    double sign = 1;
};
struct Axes {
    Axis right, down;
};

// Needs an orientationCode from 3 to 6, so callers turn 0 away first. Code 5 gives a plan with x
// to the right and y upwards. The elevation keeps the plan's axis to the right and shows z
// upwards, and a plan from below flips just its vertical axis, so the two pictures stay aligned.
Axes axesOf(const Thumbnails& thumbnails, ThumbnailKind kind) {
    constexpr Axes plans[] = {{{1, -1}, {0, -1}}, {{1, 1}, {0, 1}}, {{0, 1}, {1, -1}}, {{0, -1}, {1, 1}}};
    Axes axes = plans[thumbnails.orientationCode - 3];
    if (kind == ThumbnailKind::Elevation)
        axes.down = {2, -1};
    else if (thumbnails.planSense == 2)
        axes.down.sign = -axes.down.sign;
    return axes;
}

}  // namespace

Point Thumbnails::toPixel(ThumbnailKind kind, const Zuv::Point<3>& point) const {
    if (!orientationCode) return {};
    const auto [right, down] = axesOf(*this, kind);
    const Zuv::Vector<3> p = ToVector(point) + offset;
    const ThumbnailPicture& picture = of(kind);
    return {right.sign * p[right.coordinate] * picture.scale + picture.origin.x,
            down.sign * p[down.coordinate] * picture.scale + picture.origin.y};
}

Zuv::Point<3> Thumbnails::toModel(ThumbnailKind kind, Point pixel, const Zuv::Point<3>& point) const {
    if (!orientationCode) return point;
    const auto [right, down] = axesOf(*this, kind);
    const ThumbnailPicture& picture = of(kind);
    Zuv::Point<3> result = point;
    // A sign of 1 or -1 is its own inverse. With code 5, scale 50, origin x 80 and no offset,
    // pixel x 130 gives (130 - 80) / 50 = 1.
    result[right.coordinate] =
        right.sign * (pixel.x - picture.origin.x) / picture.scale - offset[right.coordinate];
    result[down.coordinate] =
        down.sign * (pixel.y - picture.origin.y) / picture.scale - offset[down.coordinate];
    return result;
}

void Thumbnails::dropPictures() {
    for (ThumbnailPicture* picture : {&plan, &elevation}) picture->shown = picture->pending = {};
}

void Thumbnails::forgetPending() {
    for (ThumbnailPicture* picture : {&plan, &elevation}) picture->pending = {};
}

void Thumbnails::zoom(bool in) {
    if (!planSense || !orientationCode) return;
    const double factor = in ? 1.5 : 1 / 1.5;
    for (ThumbnailPicture* picture : {&plan, &elevation}) picture->scale *= factor;
    dropPictures();
}

void Thumbnails::centre(ThumbnailKind kind, Point pixel) {
    if (!planSense || !orientationCode) return;
    // The point -offset is the one drawn at the origin. Passing it in keeps the coordinate that
    // this picture doesn't show; a click on x = 1 makes the x offset -1.
    offset = -ToVector(toModel(kind, pixel, ToPoint(-offset)));
    dropPictures();
}

void Thumbnails::zoomToSquare(ThumbnailKind kind, Point corner, Point opposite, double width) {
    const double side = std::abs(opposite.x - corner.x);
    if (!planSense || !orientationCode || side < 1 || width < 1) return;
    // Centring comes first, because the corners are pixels at the old scale. It also drops the
    // pictures. A side of 50 in a width of 200 then enlarges four times.
    centre(kind, {(corner.x + opposite.x) / 2, (corner.y + opposite.y) / 2});
    for (ThumbnailPicture* picture : {&plan, &elevation}) picture->scale *= width / side;
}

void Thumbnails::drawingEnded(ThumbnailKind kind, const ImageBuffer& buffer, bool finished) {
    ThumbnailPicture& picture = of(kind);
    // A drawing that was dropped or replaced in the meantime may still end; it must not touch the
    // newer one.
    if (picture.pending.get() != &buffer) return;
    if (finished) picture.shown = picture.pending;
    picture.pending = {};
}
