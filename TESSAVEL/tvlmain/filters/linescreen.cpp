/*
 * Draws the tone of a picture as lines. screen() takes a row of pixels and compares the paper at
 * each one, 1 minus its tone, with the threshold from lineAt(): 255 where a line reaches the
 * pixel, 0 where none does. Before that, surfaceDirection() can turn the lines with the surface
 * or, in a panorama, with the way that is up there. The view's axes are copied on construction, so
 * a camera that turns later doesn't turn the lines.
 */
#include "tvlmain/filters/linescreen.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/document/surfacequeries.h"
#include "zuvvumo/cubemap.h"

using Zuv::Angle;
using Zuv::Vector;

namespace {

// Surfaces that face nearly the same way get lines of the same direction.
Vector<3> coarse(const Vector<3>& v) {
    return {std::round(v.x * 10) / 10, std::round(v.y * 10) / 10, std::round(v.z * 10) / 10};
}

}  // namespace

LineScreen::LineScreen(const ToneCurve& itsTone, const FilterSettings& settings, VumoDocument& itsDocument)
    : tone(itsTone),
      lines(1, 0.5f, 0.5f, settings.freq, Zuv::Plane({0, 1, 0}, {0, 0, 0}), true, false),
      angle(Angle::fromDegrees(settings.angle)),
      scale(0.25 / std::clamp(settings.planeScale, 0.01f, 100.0f)),
      smudge(settings.smudge / 100),
      align(settings.align),
      crosshatch(settings.crosshatch),
      restore(settings.restore),
      document(itsDocument),
      faceSize(document.isCubeMap() ? document.projection()->faceSize() : 0),
      axisX(document.camera.viewXAxis.unit()),
      axisY(document.camera.viewYAxis.unit()) {}

Angle LineScreen::surfaceDirection(int x, int y, const Zuv::Plane* surface) const {
    if (faceSize == 0) {
        if (!surface) return {};
        const Vector<3> normal = coarse(surface->normal());
        return Angle::fromXY(dot(normal, axisY), dot(normal, axisX));
    }
    // In a panorama up is another way in each pixel.
    const auto rayBeside = [&](int dx, int dy) {
        PixelPoint p{x, y};
        StepCubePixel(faceSize, p.x, p.y, dx, dy);
        return document.projection()->viewingRay(p.x, p.y);
    };
    const Vector<3> normal = surface ? surface->normal() : Vector<3>{0, 0, 1};
    const Vector<3> ray = document.projection()->viewingRay(x, y), ahead = ray.unit();
    // Only the part of the normal at right angles to the ray shows as a direction in the picture.
    // It is measured against the steps to the pixels above and to the right.
    const Vector<3> across = coarse(normal - ahead * dot(normal, ahead));
    return Angle::fromXY(dot(across, (rayBeside(0, -1) - ray).unit()),
                         dot(across, (rayBeside(1, 0) - ray).unit()));
}

// How much paper there must be for a line not to reach this pixel.
float LineScreen::lineAt(int x, int y, Angle at) const {
    const double p = (at.cos() * x + at.sin() * y) * scale, q = (at.cos() * y - at.sin() * x) * scale;
    const float line = lines.alpha(p, q, 0, 0.5);
    if (!crosshatch || line <= 0.5f) return line;
    // Both branches meet at 0.5, as 1.5 * 0.5 - 0.25 is 0.5 too. Above that the crossing lines set
    // a limit: 0.8 becomes 0.95, but 0.7 where they have 0.6.
    return std::min(1.5f * line - 0.25f, 1 - 0.5f * lines.alpha(q, p, 0, 0.5));
}

void LineScreen::screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t* depths,
                        std::int16_t* levels) {
    // With align a row may have no more pixels than this, or it runs past the array.
    constexpr std::size_t widestTile = 256;
    std::array<Zuv::Plane, widestTile> surfaces;
    if (align)
        FittedPlanesWhenStrokeBegan(document, x, y, std::span(surfaces).first(colours.size()), restore);
    for (std::size_t i = 0; i < colours.size(); ++i, ++x) {
        Angle at = angle;
        if (align || faceSize != 0) {
            const std::uint32_t depth = restore ? document.baseDepthAt(x, y) : depths[i];
            const Angle surface = surfaceDirection(x, y, align && depth != NoDepth ? &surfaces[i] : nullptr);
            // A surface seen face on has no direction; if the angle isn't finite, the line keeps
            // the one that was set.
            if (std::isfinite(surface.cos()) && std::isfinite(surface.sin())) at += surface;
        }
        const float ink = 1 - tone(colours[i]) - lineAt(x, y, at);
        // With a smudge of 0 this is never true, so nothing is divided by zero. With 0.2, an ink
        // of 0.1 gives 63, a quarter of the full level.
        if (smudge > std::abs(ink))
            levels[i] = std::int16_t(255 * (1 - ink / smudge) * 0.5f);
        else
            levels[i] = ink < 0 ? 255 : 0;
    }
}
