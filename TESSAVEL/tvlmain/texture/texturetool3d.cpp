#include "tvlmain/texture/texturetool3d.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"

using Zuv::Point;
using Zuv::Vector;

namespace {

double largestDifference(const Point<3>& a, const Point<3>& b) {
    return std::max({std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.z - b.z)});
}

// Of what a pixel covers across and down, the smaller; but when one is much longer, the texture would flicker
// along it, and the longer counts.
double footprintOf(double across, double down) {
    constexpr double alike = 4, apart = 20;
    const auto [least, most] = std::minmax(across, down);
    if (most <= alike * least) return least;
    if (most >= apart * least) return most;
    return 1.1875 * most - 3.75 * least;
}

}  // namespace

SolidTextureTool::SolidTextureTool(const Zuv::Handle<Texture3d>& itsTexture,
                                   const TextureThreshold& threshold)
    : texture(itsTexture), paint(itsTexture->channels(), threshold) {}

void SolidTextureTool::beginStroke(int, int, VumoDocument& document) {
    projection = document.projection();
    strokeDepths.attach(document.paintingState.depthBitmap(), document);
    onlyPlane.reset();
    prepare(document);
}

std::optional<Point<3>> SolidTextureTool::spotAt(Depths& depths, PixelPoint pixel) const {
    if (!onlyPlane) return toTexture(projection->pixelToWorld(pixel.x, pixel.y, depths.at(pixel.x, pixel.y)));
    bool inFront = false;
    const Point<3> point = onlyPlane->pointAt(pixel.x, pixel.y, inFront);
    if (!inFront) return {};
    return toTexture(projection->pixelToWorld(point));
}

std::optional<Point<3>> SolidTextureTool::spotBeside(Depths& depths, PixelPoint pixel, int dx, int dy) const {
    if (depths.faceSize() != 0) {
        StepCubePixel(depths.faceSize(), pixel.x, pixel.y, dx, dy);
        return spotAt(depths, pixel);
    }
    pixel = {pixel.x + dx, pixel.y + dy};
    const bool inside = pixel.x >= 0 && pixel.y >= 0 && pixel.x < depths.width() && pixel.y < depths.height();
    return inside || onlyPlane ? spotAt(depths, pixel) : std::nullopt;
}

TextureSample SolidTextureTool::sample(const Spot& spot) const {
    TextureSample result;
    const auto& [at, footprint] = spot;
    if (!std::isfinite(at.x) || !std::isfinite(at.y) || !std::isfinite(at.z) || !std::isfinite(footprint))
        return {{}, 0};
    texture->sample(result.colour, result.alpha, at.x, at.y, at.z, footprint);
    return result;
}

void SolidTextureTool::processRow(StageRow& row, int first, int end) {
    if (!projection || first >= end) return;
    Depths depths = strokeDepths;  // its own: it remembers the tile that it read last
    std::optional<Point<3>> left, here, right;
    double down = 0;  // that of the pixel before where nothing is known
    for (int i = first; i < end; ++i) {
        const PixelPoint pixel{row.x + i, row.y};
        // Beside a face's last column lies another face than the next one of the row.
        const bool goesOn = i > first && (depths.faceSize() == 0 || pixel.x % depths.faceSize() != 0);
        left = goesOn ? here : spotBeside(depths, pixel, -1, 0);
        here = goesOn ? right : spotAt(depths, pixel);
        right = spotBeside(depths, pixel, 1, 0);
        if (row.coverage[i] > 0 && !here) {
            paint.lay(row, i, {{}, 0});
        } else if (row.coverage[i] > 0) {
            // Of the two on either side the nearer counts: the other may lie on another surface.
            const auto nearest = [&](const auto& a, const auto& b, double otherwise) {
                if (!a && !b) return otherwise;
                const double toA = a ? largestDifference(*a, *here) : HUGE_VAL;
                return b ? std::min(toA, largestDifference(*b, *here)) : toA;
            };
            const double across = nearest(left, right, down);
            down = nearest(spotBeside(depths, pixel, 0, -1), spotBeside(depths, pixel, 0, 1),
                           down > 0 ? down : across);
            paint.lay(row, i, sample({*here, footprintOf(across, down)}));
        }
    }
}

void SolidTextureTool::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    paint.drawSwatch(width, height, pixels, a, b,
                     [&](int x, int y) { return sample(swatchSpot(x, y, width, height)); });
}

Zuv::Handle<Thumb> SolidTextureTool::thumbnail(ThumbInfo& info) {
    return paint.thumbnail(info,
                           [&](int x, int y) { return sample(swatchSpot(x, y, info.width, info.height)); });
}

// ---- Solid textures

void TextureTool3d::prepare(const VumoDocument& document) {
    worldSize = size / MillimetresPerWorldUnit(document.camera);
}

Point<3> TextureTool3d::toTexture(const Point<3>& world) const {
    return {world.x / worldSize, world.y / worldSize, world.z / worldSize};
}

SolidTextureTool::Spot TextureTool3d::swatchSpot(int x, int y, int, int height) const {
    const double scale = size / 10;  // a centimetre for each pixel
    return {{x / scale, (height - y) / scale, 1 / scale / 3}, 1 / scale};
}

// ---- Panoramas

void TextureToolCube::prepare(const VumoDocument& document) {
    // Forward in the panorama; any other direction will do for an axis that points to the right.
    Vector<3> ahead = Vector<3>{1, 0, 0}.cross(axis);
    if (dot(ahead, ahead) < 1e-5) ahead = axis.cross({0, 0, 1});
    const ProjectionParams& camera = document.camera;
    const auto toWorld = [&](const Vector<3>& v) {
        return (camera.viewXAxis * v.x + camera.viewYAxis * v.y + camera.viewDirection * v.z).unit();
    };
    toCube = Zuv::UniformTransform<3>::makeTranslation(-ToVector(camera.eye));
    toCube.postDivide(Zuv::UniformTransform<3>::makeAxesFromY(toWorld(ahead), toWorld(axis)));
    toCube.postMultiply(Zuv::UniformTransform<3>::makeRotation(angle, {0, 0, 1}));
}

// On the surface of the cube from -1 to 1.
Point<3> TextureToolCube::toTexture(const Point<3>& world) const {
    const Point<3> p = toCube.preMultiply(world);
    const double largest = std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z)});
    return {p.x / largest, p.y / largest, p.z / largest};
}

// Straight ahead.
SolidTextureTool::Spot TextureToolCube::swatchSpot(int x, int y, int width, int height) const {
    return {{double(x - width / 2), std::max(width, height) / 3.0, double(height / 2 - y)}, 1};
}
