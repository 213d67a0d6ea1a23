/*
 * Decides which pixels a stroke may touch by comparing them with the one where it began.
 * beginStroke reads that pixel's material, plane and colour as the locks demand and must run
 * first, since all the rest relies on what it stores. processRow then takes the coverage from
 * pixels that don't pass, while nextSpan and growSpan look for runs of passing pixels in a row. A
 * pixel has to pass each lock in use, and inverting turns each test round by itself: with two
 * locks it must then differ in both. The state spares the tests when they are needless.
 */
#include "tvlmain/matte/matte.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/document/document.h"
#include "zuvcore/colour.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/tilebitmapaccess.h"

// The picture that pixels are compared with: the base picture, or the composite from before the stroke.
class MattePixels {
public:
    MattePixels(VumoDocument& of, bool useBase)
        : document(of),
          proj(of.projection()),
          faceSize(proj ? proj->faceSize() : 0),
          colours(useBase ? of.baseColour : of.paintingState.colourBitmap()),
          depths(useBase ? of.baseDepth : of.paintingState.depthBitmap()),
          materials(useBase ? of.baseMaterial : of.paintingState.materialBitmap()) {}

    // False where there is no surface, as beyond the image's edge.
    bool worldBeside(int x, int y, int dx, int dy, Zuv::Point<3>& world) {
        // On a cube map the step may lead onto another face, so x and y are changed together.
        // Elsewhere a step can leave the image.
        if (faceSize > 0) {
            StepCubePixel(faceSize, x, y, dx, dy);
        } else {
            x += dx, y += dy;
            if (!document.tiles.contains(x, y)) return false;
        }
        // Written even where there is no depth, so callers may use it only after true.
        world = worldAt(x, y);
        return depths.read(x, y) != NoDepth;
    }
    // Needs a projection; admitsOrientation asks for it before it gets here.
    Zuv::Point<3> worldAt(int x, int y) { return proj->pixelToWorld(x, y, depths.read(x, y)); }

    VumoDocument& document;
    // Must stay declared before faceSize: members are initialised in the order of their
    // declaration, and that one reads this.
    const Zuv::Handle<ViewProj> proj;
    const int faceSize;  // 0 unless it is a cube map
    TileBitmapAccess<RgbaPixel> colours;
    TileBitmapAccess<std::uint32_t> depths;
    TileBitmapAccess<std::uint16_t> materials;
};

namespace {

double squared(const Zuv::Vector<3>& v) { return dot(v, v); }

// Of two vectors the one that lies closer to the plane with this normal.
bool isCloserToPlane(const Zuv::Vector<3>& a, const Zuv::Vector<3>& b, const Zuv::Vector<3>& normal) {
    // Compares the squared cosines to the normal, multiplied out so that it takes neither roots
    // nor divisions. With the normal (0, 0, 1), a = (10, 0, 1) and b = (1, 0, 1), it is 101 > 2: a
    // is the flatter one.
    const double da = dot(normal, a), db = dot(normal, b);
    return db * db * squared(a) > da * da * squared(b);
}

Zuv::Angle angleOf(int degrees) { return Zuv::Angle::fromDegrees(degrees); }

}  // namespace

// The squares are kept because the tests compare squared lengths. For 10 degrees they are about
// 0.970 and 0.030.
Matte::Matte(const MatteSettings& from, MatteLocks which)
    : settings(from),
      locks(which),
      cosine2(angleOf(from.angle).cos() * angleOf(from.angle).cos()),
      sine2(angleOf(from.angle).sin() * angleOf(from.angle).sin()) {}

void Matte::beginStroke(int x, int y, VumoDocument& document) {
    MattePixels pixels(document, settings.useRestore);
    const bool byList = locks.material && settings.useMaterialList;
    if (byList) {
        // The set is still that of the last stroke, and all patterns add to the same one.
        materials.clear();
        for (const std::wstring& pattern : settings.materialPatterns)
            document.findMaterialsMatching(materials, pattern, 0);
        // Material 0 is the background.
        if (settings.includeBackground) materials.insert(0);
    } else if (locks.material) {
        material = pixels.materials.read(x, y);
    }

    if (locks.plane || locks.orientation) {
        // Also notes in noDepth whether the first pixel shows no surface; the tests of depth and
        // orientation then go by that alone. With the orientation lock only the plane's normal
        // matters, so the tolerance is 0.
        const Zuv::Plane surface = document.surfacePlaneAt(x, y, &noDepth, settings.useRestore);
        plane = WorldPlane(surface, document, locks.plane ? settings.planeTolerance / 100.0 : 0.0);
    }

    if (locks.colour) {
        const RgbaPixel c = pixels.colours.read(x, y);
        noColour = c.alpha == 0;
        const bool one = settings.colourMode == MatteSettings::OneTolerance;
        const auto range = [&](std::uint8_t v, MatteSettings::Channel channel) {
            // A channel that is switched off gets 255, which makes its range 0 to 255: it admits
            // every value.
            const int tolerance = one ? settings.colourTolerance : channel.enabled ? channel.tolerance : 255;
            // Clamped before the cast, or it would wrap: 250 with a tolerance of 20 gives 230 to
            // 255, not an end of 14.
            return Range{static_cast<std::uint8_t>(std::max(v - tolerance, 0)),
                         static_cast<std::uint8_t>(std::min(v + tolerance, 255))};
        };
        colourRange = {range(c.red, settings.red), range(c.green, settings.green),
                       range(c.blue, settings.blue)};
        const auto colour = Zuv::Colour::fromRGB(c.red / 255.0, c.green / 255.0, c.blue / 255.0);
        hue = colour.hlsHue();
        lightness = colour.lightness();
        saturation = colour.hlsSaturation();
    }

    // A transparent first pixel has no colour to compare with, so the colour lock by itself
    // restricts nothing then.
    const bool any = locks.material || locks.plane || locks.orientation || (locks.colour && !noColour);
    state = any ? Restricted : Unrestricted;
    // An empty list admits nothing. Inverted, it is the full list that does: with 3 materials that
    // is 4 entries, for the background counts, too.
    const std::size_t refusing = settings.invert ? document.materials.size() + 1 : 0;  // all, or none
    if (byList && materials.size() == refusing) state = NothingPasses;
}

bool Matte::strokePlane(Zuv::Plane& to) {
    // Inverted, the stroke keeps off the plane, so it has none to follow, and the argument stays
    // untouched.
    if (!locks.plane || settings.invert) return false;
    to = plane.plane();
    return true;
}

// Each test answers whether the pixel passes: whether it matches or, inverted, doesn't.

bool Matte::admitsMaterial(std::uint16_t of) const {
    return (settings.useMaterialList ? materials.contains(of) : of == material) != settings.invert;
}

bool Matte::admitsDepth(int x, int y, std::uint32_t depth) const {
    const bool none = depth == NoDepth;
    // Where either pixel has no depth, they match only if both have none; the plane is asked just
    // for two real depths.
    const bool matches =
        none || noDepth ? none == noDepth : plane.classifyDepth(x, y, depth) == PlaneSide::On;
    return matches != settings.invert;
}

bool Matte::admitsColour(RgbaPixel c) const {
    const auto matches = [&] {
        // Transparent pixels match whatever the colour is, and everything matches a transparent
        // first pixel.
        if (c.alpha == 0 || noColour) return true;
        if (settings.colourMode != MatteSettings::HueLightnessSaturation)
            return colourRange[0].holds(c.red) && colourRange[1].holds(c.green) &&
                   colourRange[2].holds(c.blue);
        const auto colour = Zuv::Colour::fromRGB(c.red / 255.0, c.green / 255.0, c.blue / 255.0);
        // The tolerance is in percent of the whole scale: 0.42 and 0.5 are near at 10 percent, not
        // at 5.
        const auto near = [](double a, double b, int percent) { return std::abs(a - b) <= percent / 100.0; };
        // A tenth of a degree more, so that a tolerance of 0 admits the very same hue.
        const double hueRoom = (settings.hueTolerance + 0.1) * std::numbers::pi / 180;
        return (!settings.hueEnabled || colour.hlsHue().nearlyEqual(hue, hueRoom)) &&
               (!settings.lightnessEnabled ||
                near(colour.lightness(), lightness, settings.lightnessTolerance)) &&
               (!settings.saturationEnabled ||
                near(colour.hlsSaturation(), saturation, settings.saturationTolerance));
    };
    return matches() != settings.invert;
}

bool Matte::liesInPlane(const Zuv::Vector<3>& v) const {
    // The rise over the length is the sine of the angle to the plane, here squared. At 10 degrees,
    // (100, 0, 10) with the normal (0, 0, 1) gives about 305 >= 100 and passes: it rises by less
    // than 6 degrees. A vector of no length passes as well.
    const double rise = dot(plane.plane().normal(), v);
    return squared(v) * sine2 >= rise * rise;
}

bool Matte::facesLikePlane(const Zuv::Vector<3>& across, const Zuv::Vector<3>& down) const {
    // The order matters: down crossed with across would point the other way and fail the test of
    // the sign. Two parallel steps give a zero normal, which fails, too.
    const Zuv::Vector<3> normal = across.cross(down);
    const double along = dot(plane.plane().normal(), normal);
    // Rows run down, and the plane's normal may point either way from the eye: the sign is that of the plane
    // through the first pixel, which was made in the same way.
    return along > 0 && along * along > squared(normal) * cosine2;
}

// Estimates the surface's direction from the pixel's neighbours, those on the left and above first. Where one
// of them lies on another surface, the one opposite counts.
bool Matte::admitsOrientation(MattePixels& pixels, int x, int y) const {
    const auto matches = [&] {
        // Without a projection there are no world points to take a direction from.
        if (!pixels.proj) return false;
        if (pixels.faceSize > 0) {  // the copies of a pixel on a cube's corner have other neighbours
            // Taking one and the same pixel for all copies gives them all the same answer.
            const PixelPoint first = CanonicalCubePixel(pixels.faceSize, {x, y});
            x = first.x, y = first.y;
        }
        if (const bool none = pixels.depths.read(x, y) == NoDepth; none || noDepth) return none == noDepth;
        const Zuv::Point<3> here = pixels.worldAt(x, y);
        const Zuv::Vector<3> normal = plane.plane().normal();
        struct Step {
            Zuv::Vector<3> v;
            bool fromBefore = false;  // the neighbour on the left, or above
        };
        // Finds a step that lies in the plane within the angle, or fails. Both cases give a vector
        // that runs to the right or down, whichever neighbour it came from, so that the cross
        // product keeps its sign.
        const auto step = [&](int dx, int dy, Step& found) {
            Zuv::Point<3> beside;
            if (pixels.worldBeside(x, y, -dx, -dy, beside)) {
                found = {here - beside, true};
                if (liesInPlane(found.v)) return true;
            }
            // Reached when the first neighbour has no surface or rises too steeply; its step is
            // then replaced.
            if (!pixels.worldBeside(x, y, dx, dy, beside)) return false;
            found = {beside - here, false};
            return liesInPlane(found.v);
        };
        Step across, down;
        if (!step(1, 0, across) || !step(0, 1, down)) return false;
        // Steps that pass one by one can still tilt too much together: rising 9 degrees each, at
        // right angles, they make a surface tilted by about 12.6, beyond a limit of 10.
        if (facesLikePlane(across.v, down.v)) return true;

        // At a cube's corner the ways to the left and up lead to the same pixel.
        const bool oneWay = squared(across.v.cross(down.v)) == 0;
        bool another = false;
        const auto tryOpposite = [&](int dx, int dy, Step& from) {
            Zuv::Point<3> beside;
            // If the step came from the right or from below already, there is no further neighbour
            // to try.
            if (!from.fromBefore || !pixels.worldBeside(x, y, dx, dy, beside)) return;
            const Zuv::Vector<3> v = beside - here;
            // Parallel steps span no surface, so any opposite one in the plane helps. Otherwise it
            // has to be flatter than the one it replaces.
            if (oneWay ? !liesInPlane(v) : !isCloserToPlane(v, from.v, normal)) return;
            from.v = v;
            another = true;
        };
        tryOpposite(1, 0, across);
        tryOpposite(0, 1, down);
        // Without a new step the result would be the same as above, so it isn't worked out again.
        return another && facesLikePlane(across.v, down.v);
    };
    return matches() != settings.invert;
}

// Stops at the first lock that refuses, so the neighbours needed for the orientation are read only
// for pixels that passed the rest.
bool Matte::admits(MattePixels& pixels, int x, int y) const {
    return (!locks.material || admitsMaterial(pixels.materials.read(x, y))) &&
           (!locks.plane || admitsDepth(x, y, pixels.depths.read(x, y))) &&
           (!locks.colour || admitsColour(pixels.colours.read(x, y))) &&
           (!locks.orientation || admitsOrientation(pixels, x, y));
}

void Matte::processRow(StageRow& row, int first, int end) {
    if (state == Unrestricted) return;
    if (state == NothingPasses) {
        std::fill(row.coverage + first, row.coverage + end, 0.0f);
        return;
    }
    // One test after the other, the cheap ones first: each only looks at what the others have left.
    MattePixels pixels(*row.document, settings.useRestore);
    // The indices count from row.x, both in the coverage and in the runs read below. Coverage that
    // is 0 already is skipped, and what passes keeps its value, soft edges included.
    const auto refuseUnless = [&](const auto& passes) {
        for (int i = first; i < end; ++i)
            if (row.coverage[i] != 0 && !passes(i)) row.coverage[i] = 0;
    };
    if (locks.material) {
        const std::uint16_t* ids = pixels.materials.run(row.x, row.y).data();
        if (!settings.useMaterialList) {
            const bool invert = settings.invert;
            const std::uint16_t own = material;
            // Looks at covered and uncovered pixels alike: a coverage of 0 stays 0 either way.
            for (int i = first; i < end; ++i)
                row.coverage[i] = (ids[i] == own) != invert ? row.coverage[i] : 0.0f;
        } else {
            refuseUnless([&](int i) { return admitsMaterial(ids[i]); });
        }
    }
    if (locks.plane) {
        const std::uint32_t* depths = pixels.depths.run(row.x, row.y).data();
        refuseUnless([&](int i) { return admitsDepth(row.x + i, row.y, depths[i]); });
    }
    if (locks.colour) {
        const RgbaPixel* colours = pixels.colours.run(row.x, row.y).data();
        refuseUnless([&](int i) { return admitsColour(colours[i]); });
    }
    if (locks.orientation) refuseUnless([&](int i) { return admitsOrientation(pixels, row.x + i, row.y); });
}

// Sets first and last to a run of passing pixels, last being one beyond it, and returns false when
// there is none. The kind says what is known of the span handed in: it holds the seed, it has
// passed already, or it still has to be searched.
bool Matte::nextSpan(int& first, int& last, int y, unsigned kind, VumoDocument& document) {
    if (state == Unrestricted) {
        // Nothing restricts the row, so any span that isn't empty becomes the whole row.
        if (first < last) first = 0, last = document.width();
        return first < last;
    }
    const auto nothing = [&] {
        // Puts first beyond last, so the span is empty for the caller, too.
        first = last + 1;
        return false;
    };
    if (state == NothingPasses) return nothing();
    if (kind == SeedSpan) {
        // The seed is what pixels are compared with: it matches, unless a list of materials decides.
        const bool byList = locks.material && settings.useMaterialList;
        const bool compares = locks.plane || locks.orientation || locks.colour || (locks.material && !byList);
        // The seed is equal to itself, so inverted a single comparing lock is enough to refuse it.
        if (settings.invert && compares) return nothing();
        MattePixels pixels(document, settings.useRestore);
        if (byList && !admitsMaterial(pixels.materials.read(first, y))) return nothing();
        return growSpan(first, last, y, document);
    }
    // These pixels aren't tested again; the span only grows at its ends.
    if (kind == KnownSpan || kind == KnownSpanBack) return growSpan(first, last, y, document);

    MattePixels pixels(document, settings.useRestore);
    while (first < last && !admits(pixels, first, y)) ++first;
    if (first >= last) return false;
    // Grows from the one pixel found, and may pass the old end. If 10 to 20 is searched and the
    // pixels 13 to 25 pass, first becomes 13 and last 26.
    last = first + 1;
    return growSpan(first, last, y, document);
}

// Widens the span to both sides until a pixel is refused. What lies between first and last is
// taken as passing, so the caller has to know that.
bool Matte::growSpan(int& first, int& last, int y, VumoDocument& document) {
    int low = 0, high = document.width();
    if (state == Unrestricted) {
        first = low, last = high;
        return first < last;
    }
    MattePixels pixels(document, settings.useRestore);
    if (pixels.faceSize > 0) {  // spans stay on one face
        // The faces lie side by side in a row. With a face size of 256 and first at 700, the
        // division gives face 2, so the span stays within 512 and 768.
        low = first / pixels.faceSize * pixels.faceSize;
        high = low + pixels.faceSize;
    }
    while (first > low && admits(pixels, first - 1, y)) --first;
    while (last < high && admits(pixels, last, y)) ++last;
    return first < last;
}
