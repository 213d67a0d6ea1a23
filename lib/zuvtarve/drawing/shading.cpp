/*
 * Works out the colours of pixels from the light on their surface. GreatestBrightness looks for
 * the strongest light on the model's normals, and the exposure scales all light so that this
 * becomes 1. colourRun then colours a stretch of one triangle in a row: turnTo finds the light for
 * a normal, split into what shadows can't touch and what they can, and lightAt adds up what
 * reaches a point. For triangles that stand for a round surface, RoundSurface gives the normal at
 * each point and the place from which to look for shadows.
 */
#include "zuvtarve/drawing/shading.h"

#include <algorithm>
#include <bit>

#include "zuvcore/parallel.h"
#include "zuvcore/rounding.h"

namespace Zuv {

namespace {

constexpr std::size_t PartSize = 1 << 15;  // normals or triangles that one thread takes at a time

double Greatest(const Rgb& colour) { return std::max({colour.red, colour.green, colour.blue}); }

std::uint8_t ToByte(double value) {
    // Put this way round, the test also sends a value that is not a number to 0.
    if (!(value > 0)) return 0;
    // All 256 bytes get an equal share of the range: 0.5 becomes 128, and anything just below 1
    // becomes 255.
    return value < 1 ? static_cast<std::uint8_t>(value * 256) : 255;
}

using Pixel = std::array<std::uint8_t, 4>;

// A triangle with different normals at its corners stands for a piece of a round surface.
class RoundSurface {
public:
    explicit RoundSurface(const Triangle& triangle) {
        // Seen from behind, all normals are turned round to face the viewer.
        const double side = triangle.backFacing ? -1 : 1;
        flat = triangle.plane.normal() * side;
        for (int k = 0; k < 3; ++k) {
            corners[k] = triangle.corners[k]->position;
            normals[k] = triangle.cornerNormal(k) * side;
        }
        const Vector<3> b = corners[1] - corners[0], c = corners[2] - corners[0],
                        &up = triangle.plane.normal();
        const double whole = 1 / dot(b.cross(c), up);
        // Scaled so that the product with b is 1 and with c is 0: the weight of corner 1 is 1
        // there and falls to 0 at both other corners. The next line does the same for corner 2.
        // The normal occurs twice in each, so its sign doesn't matter.
        second = c.cross(up) * whole;
        third = up.cross(b) * whole;
    }

    // Must be called before normal and bulge, which use the point and weights that it leaves.
    void goTo(const Point<3>& thePoint) {
        point = thePoint;
        const Vector<3> p = point - corners[0];
        weights[1] = dot(second, p);
        weights[2] = dot(third, p);
        // The weights add up to 1, so at corner 0, where the other two are 0, this one is 1.
        weights[0] = 1 - weights[1] - weights[2];
    }
    Vector<3> normal() const {
        const Vector<3> sum = normals[0] * weights[0] + normals[1] * weights[1] + normals[2] * weights[2];
        // A mean of different unit normals is shorter than 1 and has to be stretched again.
        const double length = sum.length();
        return length > 1e-9 ? sum / length : flat;  // opposite ones can cancel out
    }
    // Where the round surface lies that bulges out over the triangle. Seen from there, the edges of its own
    // triangles don't stand before the light where it grazes the surface.
    Point<3> bulge() const {
        Point<3> result = point;
        // Each corner pulls the point out towards the plane through it across its normal. A point
        // 0.3 below that plane, with a weight of 0.5 for the corner, moves 0.15 along the normal.
        // A point above the plane isn't pushed in.
        for (int k = 0; k < 3; ++k)
            result -= normals[k] * (weights[k] * std::min(0.0, dot(point - corners[k], normals[k])));
        return result;
    }

private:
    std::array<Point<3>, 3> corners;
    std::array<Vector<3>, 3> normals;
    Vector<3> flat;
    Vector<3> second, third;  // along these the weights of those corners grow

    Point<3> point;
    std::array<double, 3> weights;
};

}  // namespace

double GreatestBrightness(const Collection<Vector<3>>& normals, const Collection<Triangle>& triangles,
                          const Lighting& lighting, const std::function<void(double)>& progress) {
    const auto ofBothSides = [&](const Vector<3>& normal) {
        // Triangles may be seen from behind, and then the turned normal is the one that is lit.
        return std::max(Greatest(lighting.colour(normal)), Greatest(lighting.colour(-normal)));
    };
    const auto ofTriangles = [&](std::size_t first, std::size_t end) {
        double greatest = 0;
        for (std::size_t i = first; i < end; ++i) {
            const Triangle& triangle = triangles[i];
            // A triangle with normals at all its corners is left to the pass over the normals.
            if (!triangle.normals[0] || !triangle.normals[1] || !triangle.normals[2])
                greatest = std::max(greatest, ofBothSides(triangle.plane.normal()));
        }
        return greatest;
    };
    const auto ofNormals = [&](std::size_t first, std::size_t end) {
        double greatest = 0;
        for (std::size_t i = first; i < end; ++i) greatest = std::max(greatest, ofBothSides(normals[i]));
        return greatest;
    };

    const int triangleParts = static_cast<int>((triangles.size() + PartSize - 1) / PartSize);
    // Parts of triangles come first, then those of normals: 40000 triangles make parts 0 and 1,
    // and part 2 starts at normal 0.
    const int parts = triangleParts + static_cast<int>((normals.size() + PartSize - 1) / PartSize);
    double greatest = 0;
    RunInOrder(
        parts,
        [&](int part) {
            return [&, part] {
                if (part < triangleParts)
                    return ofTriangles(part * PartSize, std::min(triangles.size(), (part + 1) * PartSize));
                const std::size_t first = (part - triangleParts) * PartSize;
                return ofNormals(first, std::min(normals.size(), first + PartSize));
            };
        },
        [&](int part, double ofPart) {
            greatest = std::max(greatest, ofPart);
            progress((part + 1.0) / parts);
        });
    return greatest;
}

// A brightness of 4 gives an exposure of 0.25; without any light it is 1, to avoid a division by
// zero. Without shadows the list of shadow lights is empty, and the later code goes by that.
Shading::Shading(const Scene& theScene)
    : scene(theScene),
      exposure(scene.brightness > 0 ? 1 / scene.brightness : 1),
      shadowLights(scene.shadows ? scene.lighting.shadowCount() : 0) {}

// Flat surfaces ask again and again for the same normal.
void Shading::turnTo(const Vector<3>& normal) {
    // All that is worked out below depends on the normal and not on the point, so it holds until
    // the normal changes.
    if (normal == lastNormal) return;
    lastNormal = normal;
    if (!scene.shadows) {
        steadyLight = scene.lighting.colour(normal) * exposure;
        return;
    }
    steadyLight = scene.lighting.unshadowedColour(normal) * exposure;
    for (std::size_t i = 0; i < shadowLights.size(); ++i) {
        ShadowLight& light = shadowLights[i];
        light.colour = scene.lighting.shadowColour(normal, static_cast<int>(i)) * exposure;
        // A light that gives this normal nothing needs no search for shadows, which lightAt would
        // otherwise make for each point.
        light.isDark = light.colour == Rgb{0, 0, 0};
    }
}

Rgb Shading::lightAt(const Point<3>& point) {
    Rgb sum = steadyLight;
    for (std::size_t i = 0; i < shadowLights.size(); ++i) {
        ShadowLight& light = shadowLights[i];
        if (!light.isDark && !scene.shadows->covers(point, static_cast<int>(i), light.hint))
            sum = sum + light.colour;
    }
    return sum;
}

void Shading::colourRun(const Triangle& triangle, int x, int row, int count, const double* depths,
                        std::uint8_t* colours) {
    // Null stands both for a triangle without a texture and for a white picture, where textures
    // are left out.
    const TextureReference* texture = scene.white ? nullptr : triangle.texture.get();
    const Rgb colour = scene.white ? Rgb{1, 1, 1} : triangle.face->material->colour;
    const auto put = [&](int i, const Pixel& pixel) {
        std::copy(pixel.begin(), pixel.end(), colours + 4 * i);
    };
    const auto worldPoint = [&](int i) {
        return scene.camera.toWorld({static_cast<double>(x + i), static_cast<double>(row), depths[i]});
    };
    const auto lit = [&](const Point<3>& point, const Rgb& light) -> Pixel {
        if (!texture)
            return {ToByte(colour.red * light.red), ToByte(colour.green * light.green),
                    ToByte(colour.blue * light.blue), 255};
        // A texel takes the place of the material's colour. Its bytes already run to 255, so they
        // are only multiplied by the light and rounded, and its alpha stays as it is for the
        // veils.
        const Pixel texel = std::bit_cast<Pixel>(texture->texelAt(point));
        return {RoundToByte(texel[0] * light.red), RoundToByte(texel[1] * light.green),
                RoundToByte(texel[2] * light.blue), texel[3]};
    };

    // Such a texture holds its light already: neither lighting nor exposure is applied, and
    // shadows don't fall on it.
    if (texture && triangle.preLit) {
        for (int i = 0; i < count; ++i) put(i, std::bit_cast<Pixel>(texture->texelAt(worldPoint(i))));
    } else if (scene.smooth && !triangle.isFlat()) {
        RoundSurface surface(triangle);
        for (int i = 0; i < count; ++i) {
            const Point<3> point = worldPoint(i);
            surface.goTo(point);
            turnTo(surface.normal());
            // Shadows are looked for from the bulge, but the texture is read at the point on the
            // triangle itself.
            put(i, lit(point, shadowLights.empty() ? steadyLight : lightAt(surface.bulge())));
        }
    } else {
        turnTo(triangle.backFacing ? -triangle.flatNormal() : triangle.flatNormal());
        if (!texture && shadowLights.empty()) {
            // Nothing here changes along the run, so one pixel does for all. Without a texture the
            // point isn't used and can be empty.
            const Pixel pixel = lit({}, steadyLight);
            for (int i = 0; i < count; ++i) put(i, pixel);
        } else {
            for (int i = 0; i < count; ++i) {
                const Point<3> point = worldPoint(i);
                // With a texture but no shadow lights, lightAt gives back the steady light alone.
                put(i, lit(point, lightAt(point)));
            }
        }
    }
}

}  // namespace Zuv
