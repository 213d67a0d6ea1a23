/*
 * Lays a flat texture on the surfaces of a picture while a stroke is painted. beginStroke places
 * it on the surface under the first pixel and has to run before rows are processed. After that
 * each painted pixel is matched to a surface already met, or a new one is met and given a frame as
 * the mode asks, and the mapping made from that frame yields the texels. The list of surfaces and
 * the index of the last one used are shared state that grows from pixel to pixel, so matching runs
 * in order, and only steps that merely read them are spread over the cores.
 */
#include "tvlmain/texture/texturetoolplane.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/document/surfacequeries.h"
#include "zuvvumo/cubemap.h"

using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;

namespace {

constexpr double Parallel = 0.0001;        // planes whose normals' cross product is shorter
// About 8 degrees apart; Alike is less than 1 degree, and Round about 26.
constexpr double SameDirection = 0.99;     // of two normals, as a cosine
constexpr double Alike = 0.9999;           // the same, when there is no need to look for a better one
constexpr double SurfaceTolerance = 0.05;  // in diagonals of a pixel
constexpr double Round = 0.9;              // cosine between neighbouring planes of a round thing
constexpr double RoundStep = 4;            // tolerances that lie between those, at most
constexpr double RoundStepAround = 20;     // the same on the thing where the stroke begins
constexpr std::size_t MostSurfaces = 256;  // round things have endlessly many
constexpr int WidestTile = 256;

// Turns one plane into another around the line in which they meet, as paper is folded.
struct Fold {
    // Both normals must have length 1, for the length of their cross product is then taken as the
    // sine of the angle between them.
    Fold(const Plane& from, const Plane& to) {
        const Vector<3> line = from.normal().cross(to.normal());
        const double sine = line.length();
        // Planes that face the same way or opposite ways have no usable line to turn around. They
        // leave folds false, and then both operators hand back what they are given.
        if (!(sine >= Parallel)) return;
        folds = true;
        rotation = Zuv::UniformTransform<3>::makeRotation(
            Zuv::Angle::fromXY(dot(from.normal(), to.normal()), sine), line / sine);
        // The point of the line that is nearest to the first plane's.
        const Vector<3> uphill = line.cross(from.normal()) / sine;
        // This comes out as the sine again, so it is at least Parallel and can be divided by.
        // Where the planes meet at a right angle it is 1, and the way to the line is just the
        // distance to the second plane.
        const double slope = dot(uphill, to.normal());
        onLine = from.point() - uphill * (to.distance(from.point()) / slope);
    }

    Vector<3> operator()(const Vector<3>& v) const { return folds ? rotation.preMultiply(v) : v; }
    // Turning around a point of the line keeps the whole line in place, so both planes agree along
    // the corner.
    Point<3> operator()(const Point<3>& p) const { return folds ? onLine + (*this)(p - onLine) : p; }

    bool folds = false;
    Zuv::UniformTransform<3> rotation;
    Point<3> onLine;
};

}  // namespace

TextureToolPlane::TextureToolPlane(const Zuv::Handle<Texture2d>& itsTexture,
                                   const SurfaceTexture& itsSettings, const TextureThreshold& threshold)
    : texture(itsTexture), settings(itsSettings), paint(itsTexture->channels(), threshold) {}

// Starts from the placement kept for the document if this is the current tool, otherwise from the
// tool's own. The latter is dropped for another document, or whenever the hook floats. The caller
// has to store the result, since nothing is changed here.
TexturePlacement TextureToolPlane::placementFor(VumoDocument& document, PixelPoint at, const Plane& surface) {
    TexturePlacement result = placement;
    TexturePlacements& kept = TexturePlacements::current();
    if (kept.document() == &document && GetCurrentTextureTool() == this) {
        result = kept.placement();
    } else if (placedDocument != document.serialNumber || settings.hookFloats) {
        result = {};
        if (settings.hookFloats)
            result.origin = document.pixelToWorld(at.x, at.y, document.compositeDepthAt(at.x, at.y));
    }

    const bool goesOn =
        settings.mode == SurfaceTexture::Wrapped || settings.mode == SurfaceTexture::Autowrapped;
    if (goesOn && result.planeValid) {
        const Fold fold(result.plane, surface);
        // Parallel planes don't fold, so it is the projection that carries the origin across the
        // gap between them.
        result.origin = surface.project(fold(result.origin));
        result.primaryUp = fold(result.primaryUp);
        result.secondaryUp = fold(result.secondaryUp);
    }
    result.plane = surface;
    result.planeValid = true;
    return result;
}

// Needs the placement and the texel size in world units, which beginStroke sets first.
TextureFrame TextureToolPlane::frameOn(const Vector<3>& normal) const {
    const TextureAxes axes = TextureAxes::on(normal, placement, settings.angle);
    TextureFrame result{axes.across / texelWidth, axes.down / texelHeight, {}};
    // Measured while the offset is still zero. If the origin comes out at texel (3, 5) and the
    // hook is (0, 0), the offset becomes (-3, -5), and the hook's texel lies on the origin.
    const Point<2> origin = result.at(placement.origin);
    result.offset = {settings.hook.x - origin.x, settings.hook.y - origin.y};
    return result;
}

// Reads the first surface in every mode but Autoplane, so the list must not be empty. Tangent,
// Front and Wrapped use that surface's frame unchanged for the whole stroke, which projects the
// texture onto everything else.
TextureFrame TextureToolPlane::frameAround(const Plane& surface) const {
    if (settings.mode == SurfaceTexture::Autoplane) return frameOn(surface.normal());
    const Surface* from = &surfaces.front();
    if (settings.mode != SurfaceTexture::Autowrapped) return from->frame;

    // Corners are folded from where the stroke began, round things bit by bit.
    const double tolerance = surfaces.front().plane.toleranceAt(projection->worldToPixel(surface.point()).z);
    double nearest = RoundStepAround * tolerance;
    for (std::size_t i = 0; i < surfaces.size(); ++i) {
        // The surfaces of the thing where the stroke began come first and get the wide limit. With
        // a tolerance of 0.1 they may be 2 away, the later ones only 0.4. The minimum keeps a
        // nearer find from being forgotten when the limit narrows.
        if (i == around) nearest = std::min(nearest, RoundStep * tolerance);
        const Plane& known = surfaces[i].plane.plane();
        const double distance = std::abs(known.distance(surface.point()));
        if (distance >= nearest || dot(known.normal(), surface.normal()) < Round) continue;
        nearest = distance;
        from = &surfaces[i];
    }
    // If no neighbour was near enough, this still folds from the first surface.
    const Fold fold(from->plane.plane(), surface);
    if (!fold.folds) return from->frame;
    TextureFrame result{fold(from->frame.across), fold(from->frame.down), {}};
    // Both frames must give the same texel along the fold, or the texture would jump there. If the
    // old one says 12 across and the turned one 7, the offset is 5.
    const Point<2> onLine = from->frame.at(fold.onLine), folded = result.at(fold.onLine);
    result.offset = {onLine.x - folded.x, onLine.y - folded.y};
    return result;
}

TextureToolPlane::Surface TextureToolPlane::surfaceOn(const Plane& plane,
                                                      const VumoDocument& document) const {
    const TextureFrame frame = frameAround(plane);
    return {WorldPlane(plane, document, SurfaceTolerance), frame, PlaneMapping(plane, frame, *projection)};
}

// The order matters: the texel size and the placement go into the first frame, and that first
// surface must be stored before anything asks for the frame of another one.
void TextureToolPlane::beginStroke(int x, int y, VumoDocument& document) {
    projection = document.projection();
    if (!projection) return;
    start = {x, y};
    TexturePlacements& kept = TexturePlacements::current();
    const bool isCurrent = GetCurrentTextureTool() == this;
    // Where a placement is kept for this document, its start stays the anchor, wherever the new
    // stroke begins.
    if (isCurrent && kept.document() == &document) start = kept.start();
    onlyPlane.reset();
    surfaces.clear();
    const double millimetres = MillimetresPerWorldUnit(document.camera);
    texelWidth = settings.texelWidth / millimetres;
    texelHeight = settings.texelHeight / millimetres;
    strokeDepths.attach(document.paintingState.depthBitmap(), document);

    Plane surface = document.surfacePlaneAt(x, y);
    // The plane is turned to face the view but still passes through the surface's point, so later
    // surfaces, which share its frame, get the texture projected along the view.
    if (settings.mode == SurfaceTexture::Front) {
        const Vector<3> ahead =
            document.isCubeMap() ? projection->viewingRay(x, y) : document.backgroundPlaneAt(x).normal();
        surface = {ahead, surface.point()};
    }
    placement = placementFor(document, {x, y}, surface);
    placedDocument = document.serialNumber;
    if (isCurrent) kept.setPlacement(placement, document, start);

    const TextureFrame frame = frameOn(surface.normal());
    // Built by hand and not by surfaceOn, which would look for a first surface that isn't there
    // yet.
    surfaces.push_back(
        {WorldPlane(surface, document, SurfaceTolerance), frame, PlaneMapping(surface, frame, *projection)});
    lastSurface = replaced = 0;
    around = 1;
    anchor(surfaces.front().mapping);
    if (settings.mode == SurfaceTexture::Autowrapped) followRoundThing(document, {x, y});
}

void TextureToolPlane::anchor(const PlaneMapping& mapping) {
    texture->anchor(TexelInShownCopy(mapping.textureAt(start.x, start.y), settings.hookFloats));
}

// Works only after beginStroke, whose first surface the frame may be folded from. From here on
// pixels skip the search for surfaces, and the texture is anchored anew because the start pixel
// can show another texel on this plane.
void TextureToolPlane::setPlane(const WorldPlane& plane) {
    if (!projection) return;
    onlyPlane.emplace(plane.plane(), frameAround(plane.plane()), *projection);
    anchor(*onlyPlane);
}

namespace {

// The plane through pixels that lie on it, no farther away than so many. Depths are rounded, and a large
// surface shows that.
Plane steadied(VumoDocument& document, const WorldPlane& plane, int x, int y, int farthest) {
    const int side = document.isCubeMap() ? document.height() : document.width();
    // Keeps the search on one face of a cube map, whose faces lie side by side. With a height of
    // 512, x = 1300 gives 1024 to 1536. Other pictures are one face as wide as themselves.
    const int left = x / side * side, right = std::min(left + side, document.width());
    const auto end = [&](int dx, int dy) {
        PixelPoint last{x, y};
        // Steps double, so a limit of 8 tries 1, 2, 4 and 8. The last pixel that still lay on the
        // plane is used, or the middle one if even the first step left it.
        for (int step = 1; step <= farthest; step *= 2) {
            const PixelPoint p{x + dx * step, y + dy * step};
            if (p.x < left || p.x >= right || p.y < 0 || p.y >= document.height()) break;
            if (plane.classifyDepth(p.x, p.y, document.workingDepthAt(p.x, p.y)) != PlaneSide::On) break;
            last = p;
        }
        return document.pixelToWorld(last.x, last.y, document.workingDepthAt(last.x, last.y));
    };
    // The farther apart the ends are, the less a rounded depth tilts the normal.
    const Vector<3> normal = (end(1, 0) - end(-1, 0)).cross(end(0, 1) - end(0, -1)).unit();
    const Vector<3>& known = plane.plane().normal();
    const double facing = dot(normal, known);
    // Rejects a normal that strays more than about 8 degrees, and also one that is not a number,
    // as comparisons with it fail. A normal that points the other way is merely turned round.
    if (!(std::abs(facing) > SameDirection)) return plane.plane();
    return {facing < 0 ? -normal : normal, plane.plane().point()};
}

}  // namespace

// Whether the pixel and those next to it lie as the surface does: then there is no need to look closer.
bool TextureToolPlane::runsOnAt(const WorldPlane& surface, Depths& depths, int x, int y) const {
    constexpr double mostSlope = 0.05;
    const std::uint32_t depth = depths.at(x, y);
    if (depth == NoDepth || surface.classifyDepth(x, y, depth) != PlaneSide::On) return false;
    const auto above = [&](int px, int py) {
        bool inFront = false;
        return depths.at(px, py) - surface.pointAt(px, py, inFront).z;
    };
    const double here = above(x, y);
    // Neighbours may rise or sink against the surface by a twentieth of a pixel's width: 0.1 where
    // a pixel is 2 wide.
    const double most = mostSlope * projection->pixelWidthAt(depth);
    const Zuv::IntExtent face = depths.faceAt(x);
    // At the last column or row of a face the neighbour on the other side is taken, since the next
    // pixel may belong to another face.
    return std::abs(above(x < face.max.x ? x + 1 : x - 1, y) - here) <= most &&
           std::abs(above(x, y < face.max.y ? y + 1 : y - 1) - here) <= most;
}

// Points lastSurface at the surface it finds or stores. The reference leads into surfaces or to
// loneSurface, and the next call may move or overwrite either, so use it before calling again.
const PlaneMapping& TextureToolPlane::mappingAt(VumoDocument& document, int x, int y) {
    if (runsOnAt(surfaces[lastSurface].plane, strokeDepths, x, y)) return surfaces[lastSurface].mapping;
    const Plane plane = FittedPlaneWhenStrokeBegan(document, x, y);
    const std::uint32_t depth = document.workingDepthAt(x, y);
    const auto liesOn = [&](const Surface& surface) {
        if (depth != NoDepth) return surface.plane.classifyDepth(x, y, depth) == PlaneSide::On;
        // Without a depth there is nothing to classify, so the planes themselves are compared, to
        // a thousandth of a texel.
        return std::abs(surface.plane.plane().distance(plane.point())) < 0.001 * texelWidth;
    };
    // Of the known surfaces that hold the pixel, the one that is most like its own.
    const auto find = [&](double leastAlike) {
        const auto likeness = [&](const Surface& surface) {
            return dot(surface.plane.plane().normal(), plane.normal());
        };
        if (likeness(surfaces[lastSurface]) > Alike && liesOn(surfaces[lastSurface])) return true;
        bool found = false;
        for (std::size_t i = 0; i < surfaces.size(); ++i) {
            const double alike = likeness(surfaces[i]);
            // Each find raises the bar for those after it. A start of -1 lets any direction pass,
            // and then only lying on the surface counts.
            if (alike < leastAlike || !liesOn(surfaces[i])) continue;
            leastAlike = alike;
            lastSurface = i;
            found = true;
        }
        return found;
    };
    if (find(SameDirection)) return surfaces[lastSurface].mapping;

    // Only what is wider than a few pixels is worth remembering, and known exactly enough.
    const WorldPlane met(plane, document, SurfaceTolerance);
    // Pixels outside the picture count as part of the surface, or one at the picture's edge would
    // never be remembered.
    const auto goesOnAt = [&](int px, int py) {
        return !document.tiles.contains(px, py) ||
               met.classifyDepth(px, py, document.workingDepthAt(px, py)) == PlaneSide::On;
    };
    bool isLarge = true;
    for (int step = 1; step <= 2 && isLarge && depth != NoDepth; ++step)
        isLarge =
            goesOnAt(x - step, y) && goesOnAt(x + step, y) && goesOnAt(x, y - step) && goesOnAt(x, y + step);
    if (isLarge) {
        Plane exact = plane;
        // Each round starts from the steadier plane of the one before, which stays close to the
        // surface for longer and so lets the next reach farther.
        for (const int farthest : {8, 64, 512})
            if (depth != NoDepth)
                exact = steadied(document, WorldPlane(exact, document, SurfaceTolerance), x, y, farthest);
        // Where round things have taken all places, the oldest goes, but never one of the first.
        lastSurface =
            surfaces.size() < MostSurfaces ? surfaces.size() : around + ++replaced % (MostSurfaces - around);
        if (lastSurface == surfaces.size()) surfaces.emplace_back();
        // Storing raises either the size of the list or replaced, and processRows notices new
        // surfaces by their sum. As followRoundThing stops at 128 surfaces, there are places left
        // to reuse.
        surfaces[lastSurface] = surfaceOn(exact, document);
        return surfaces[lastSurface].mapping;
    }
    if (find(-1)) return surfaces[lastSurface].mapping;  // at its border
    // lastSurface stays as it was, and the next lone pixel overwrites this one.
    loneSurface = surfaceOn(plane, document);
    return loneSurface.mapping;
}

// Paint may reach a round thing anywhere first, and what has no known surface beside it is folded as a corner
// is, which tears the texture. So the surfaces around it are met here, one after the other from where the
// stroke begins.
void TextureToolPlane::followRoundThing(VumoDocument& document, PixelPoint from) {
    const int faceSize = projection->faceSize();
    const int farthest = faceSize != 0 ? faceSize : std::max(document.width(), document.height());
    for (const PixelPoint& way : {PixelPoint{-1, 0}, PixelPoint{1, 0}, PixelPoint{0, -1}, PixelPoint{0, 1}}) {
        lastSurface = 0;
        // Half of the places are left for whatever else the stroke meets.
        for (int step = 1; step < farthest && around < MostSurfaces / 2; ++step) {
            PixelPoint p = from;
            if (faceSize != 0)
                StepCubePixel(faceSize, p.x, p.y, step * way.x, step * way.y);
            else
                p = {p.x + step * way.x, p.y + step * way.y};
            const std::uint32_t depth =
                document.tiles.contains(p.x, p.y) ? document.workingDepthAt(p.x, p.y) : NoDepth;
            // A copy, because mappingAt may grow the list and move what a reference would name.
            const WorldPlane before = surfaces[lastSurface].plane;
            // A gap in depth means that another thing begins here, even if it faces the same way.
            if (depth == NoDepth ||
                std::abs(before.distanceAt(p.x, p.y, depth)) > RoundStepAround * before.toleranceAt(depth))
                break;
            mappingAt(document, p.x, p.y);
            if (dot(before.plane().normal(), surfaces[lastSurface].plane.plane().normal()) < Round) {
                // Drops what this step added. lastSurface may now lie past the end, which is why
                // it is set to 0 before the next way and after the last.
                surfaces.resize(around);  // a corner
                break;
            }
            around = surfaces.size();
        }
    }
    lastSurface = 0;
}

void TextureToolPlane::processRow(StageRow& row, int first, int end) {
    if (!projection) return;
    const int faceSize = projection->faceSize();
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        PixelPoint at{row.x + i, row.y};
        if (faceSize != 0) at = CanonicalCubePixel(faceSize, at);  // so that no seam shows
        // The mapping is asked at the canonical pixel, but the paint goes to the pixel of the row
        // itself.
        const PlaneMapping& mapping = onlyPlane ? *onlyPlane : mappingAt(*row.document, at.x, at.y);
        paint.lay(row, i, mapping.sample(*texture, at.x, at.y));
    }
}

// Changes no member, so several cores may call it at once, each with depths of its own. A result
// of -1 only means that mappingAt has to decide.
int TextureToolPlane::surfaceLikelyAt(std::size_t first, Depths& depths, PixelPoint p) const {
    constexpr std::size_t most = 8;  // round things have too many to try them all
    if (runsOnAt(surfaces[first].plane, depths, p.x, p.y)) return int(first);
    for (std::size_t i = 0; i < std::min(surfaces.size(), most); ++i)
        if (i != first && runsOnAt(surfaces[i].plane, depths, p.x, p.y)) return int(i);
    return -1;
}

// Surfaces are found in the order of the pixels, for each follows from those before it. But most pixels lie
// on the same surface as the one before: that all cores can tell, and then sample the texture there.
void TextureToolPlane::processRows(const StageRows& rows, const StageRows::Work& toProcessRow) {
    if (!projection) return;
    // With a single plane no pixel depends on another, so order doesn't matter.
    if (onlyPlane) return rows.onAllCores(toProcessRow);
    constexpr int none = -1;
    const Zuv::IntExtent area = rows.area();
    const std::size_t width = std::size_t(area.max.x - area.min.x + 1);
    std::vector<int> all(width * std::size_t(area.max.y - area.min.y + 1));
    const auto ofRow = [&](const StageRow& row) {
        return &all[std::size_t(row.y - area.min.y) * width + std::size_t(row.x - area.min.x)];
    };
    const auto placeOf = [faceSize = projection->faceSize()](PixelPoint p) {
        return faceSize != 0 ? CanonicalCubePixel(faceSize, p) : p;
    };
    rows.onAllCores([&](StageRow& row, int first, int end) {
        int* const surface = ofRow(row);
        // Lookups take depths that may change, so each piece of work has its own copy.
        Depths depths = strokeDepths;
        std::size_t likely = lastSurface;
        for (int i = first; i < end; ++i) {
            const PixelPoint at{row.x + i, row.y};
            // A pixel that stands for another one on a seam is left to the ordered pass.
            const bool isLookedUp = row.coverage[i] > 0 && placeOf(at) == at;
            surface[i] = isLookedUp ? surfaceLikelyAt(likely, depths, at) : none;
            if (surface[i] != none) likely = std::size_t(surface[i]);
        }
    });

    // Copies, since a surface may be replaced later in the same pass while earlier pixels still
    // need its mapping.
    std::vector<PlaneMapping> mappings;
    std::vector<int> mappingOf(MostSurfaces, none);  // of each surface
    std::vector<bool> isNew(MostSurfaces);           // nobody has tried it yet
    rows.inOrder([&](StageRow& row, int first, int end) {
        int* const place = ofRow(row);  // a surface at first, then its mapping
        for (int i = first; i < end; ++i) {
            if (!(row.coverage[i] > 0)) continue;
            // The guess holds only if it names the surface in use and that place wasn't filled
            // during this pass, for the guess would then be about its former surface.
            if (place[i] != int(lastSurface) || isNew[lastSurface]) {
                const PixelPoint pixel{row.x + i, row.y}, at = placeOf(pixel);
                const std::size_t before = surfaces.size() + replaced;
                const PlaneMapping& mapping = mappingAt(*row.document, at.x, at.y);
                if (surfaces.size() + replaced != before) {
                    isNew[lastSurface] = true;
                    mappingOf[lastSurface] = none;
                }
                // A lone surface is soon overwritten, and a seam pixel is sampled elsewhere than
                // it lies, so neither can wait for the last pass. They are painted now and marked
                // none.
                if (&mapping != &surfaces[lastSurface].mapping || !(at == pixel)) {
                    paint.lay(row, i, mapping.sample(*texture, at.x, at.y));
                    place[i] = none;
                    continue;
                }
            }
            int& known = mappingOf[lastSurface];
            if (known == none) {
                known = int(mappings.size());
                mappings.push_back(surfaces[lastSurface].mapping);
            }
            place[i] = known;
        }
    });

    rows.onAllCores([&](StageRow& row, int first, int end) {
        const int* const mapping = ofRow(row);
        std::array<TextureSample, WidestTile> samples;
        // Neighbours with the same mapping are sampled in one go. A run must not exceed
        // WidestTile, as samples has no more room.
        for (int from = first, to; from < end; from = to) {
            to = std::find_if(mapping + from, mapping + end, [&](int m) { return m != mapping[from]; }) -
                 mapping;
            if (mapping[from] == none) continue;
            const std::span found = std::span(samples).first(std::size_t(to - from));
            mappings[std::size_t(mapping[from])].sampleRow(*texture, row.x + from, row.y, found);
            for (int i = from; i < to; ++i) paint.lay(row, i, found[std::size_t(i - from)]);
        }
    });
}

// From straight ahead, a centimetre for each pixel.
TextureSample TextureToolPlane::swatchSample(double right, double down) const {
    constexpr double millimetres = 10;
    const double width = settings.texelWidth / millimetres, height = settings.texelHeight / millimetres;
    const double c = settings.angle.cos(), s = settings.angle.sin();
    TextureSample sample;
    // With texels 5 mm wide, width is 0.5 and each pixel moves on by 2 texels. The middle of the
    // swatch shows the hook.
    texture->sample(sample.colour, sample.alpha, settings.hook.x + (c * right + s * down) / width,
                    settings.hook.y + (c * down - s * right) / height, std::min(1 / width, 1 / height));
    return sample;
}

void TextureToolPlane::drawSwatch(int width, int height, RgbPixel* pixels, RgbPixel a, RgbPixel b) {
    const AnchoredForSwatch anchored(*texture, settings.hook);
    paint.drawSwatch(width, height, pixels, a, b,
                     [&](int x, int y) { return swatchSample(x - width / 2.0, y - height / 2.0); });
}

Zuv::Handle<Thumb> TextureToolPlane::thumbnail(ThumbInfo& info) {
    const AnchoredForSwatch anchored(*texture, settings.hook);
    return paint.thumbnail(
        info, [&](int x, int y) { return swatchSample(x - info.width / 2.0, y - info.height / 2.0); });
}
