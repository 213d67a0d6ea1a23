/*
 * Works out how strongly a placed picture or model shades each document pixel, and keeps the
 * result as the cutout's shadow mask. The constructor reduces light and placement to a map from
 * world points back along the light to image pixels, and to slabs that bound the shadow. cast
 * takes the region within reach, drops tiles that the slabs exclude, lets threads fill the shares
 * of one row of tiles through maskRow, then passes them through the caller's stages into the mask.
 * It must set the surfaces first, because canFallOn and maskRow read them.
 */
#include "tvlmain/cutout/cutoutshadow.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "toolkit/progress.h"
#include "tvlmain/compositing/compositing.h"
#include "tvlmain/compositing/layertile.h"
#include "tvlmain/cutout/cutoutplacement.h"
#include "tvlmain/cutout/litsurfaces.h"
#include "tvlmain/cutout/modellight.h"
#include "tvlmain/cutout/tessavelreporter.h"
#include "tvlmain/document/document.h"
#include "tvlmain/program.h"
#include "tvlmain/stages/coverage.h"
#include "zuvcore/parallel.h"
#include "zuvvumo/cubemap.h"
#include "zuvvumo/facerects.h"

using Zuv::Plane;
using Zuv::Point;
using Zuv::Vector;

namespace {

// A sine, so about 0.006 degrees. The constructor divides by the slant, which must stay above
// this.
constexpr double Grazing = 1e-4;   // light along the image casts no shadow
constexpr double Rounding = 1e-9;  // of a pixel; must not decide where the foot of a picture has a shadow
// Size of the row buffers on the stack; no tile may be wider, as maskRow and cast don't check it.
constexpr int WidestTile = 256;
constexpr float Covered = 0.5f;
constexpr std::uint32_t Farthest = 4294967295;
constexpr int SmearSteps = 4;  // to each side

}  // namespace

// The clip box holds fractions of the image: 0.25 to 0.75 of a width of 800 gives 200 to 600. An
// empty box gives empty bounds, which maskRow takes as no limit.
Zuv::Extent<2> UsedImageBounds(const Zuv::Extent<3>& clip, const RasterTexture& image) {
    if (clip.isEmpty()) return {};
    const double w = image.width(), h = image.height();
    return {{w * clip.min.x, h * clip.min.y}, {w * clip.max.x, h * clip.max.y}};
}

// The placement is kept as a reference, so it must outlive the caster. Settings are read here and
// not kept. A slant left at 0 makes region() empty, and so cast leaves without shading anything.
ShadowCaster::ShadowCaster(FloatingCutoutDataImp& ofCutout, const Zuv::NonUniformTransform<3>& itsPlacement,
                           const CutoutSettings& settings, const CutoutSource& source)
    : cutout(ofCutout),
      document(ofCutout.mutableDocument()),
      projection(document.projection()),
      tolerance(document),
      placement(itsPlacement),
      image(source.image),
      model(source.model),
      light(ofCutout.light.direction.unit()),
      spread(ofCutout.light.spread) {
    if (model) {
        white = settings.white;
        slant = ofCutout.light.direction.length() > 0 ? 1 : 0;
        if (settings.cutoutStyle == CutoutSettings::Blur && projection) {
            smear = smearOf(settings.blurAngle, settings.blurDistance);
            around = 2 * settings.blurDistance;  // it is wider where it falls nearer to the eye
        }
        const Zuv::Extent<3> box = model->extent();
        std::vector<Point<3>> corners;
        // The box is taken at both ends of the smear, so that the slabs also enclose a blurred
        // shadow.
        for (int i = 0; i < box.Corners; ++i)
            for (const double side : {-1, 1})
                corners.push_back(placement.preMultiply(box.corner(i) + smear.value_or(Vector<3>{}) * side));
        // A vector at right angles to both a box edge and the light. Moving a point along the
        // light doesn't change its product with it, so the corners' span holds for the whole
        // shadow behind them.
        const auto beside = [&](const Vector<3>& edge) { return placement.preMultiply(edge).cross(light); };
        boundShadow(corners, {beside({1, 0, 0}), beside({0, 1, 0}), beside({0, 0, 1})});
        return;
    }
    shown = UsedImageBounds(ofCutout.frame.extent, *image);
    const auto [across, down] = ImagePixelAxes(placement);
    Vector<3> normal = across.cross(down).unit();
    // With the normal turned away from the light, the slant can't be negative and distances behind
    // the image are positive.
    if (dot(normal, light) > 0) normal = -normal;  // away from the light
    slant = -dot(normal, light);
    // Written as a negation so that a slant that isn't a number ends here too.
    if (!(slant > Grazing)) {
        slant = 0;
        return;
    }
    // Tilts an image axis until it is at right angles to the light, so all points on one ray get
    // the same image pixel. With light (0, 0.6, 0.8), normal (0, 0, -1) and slant 0.8, the axis
    // (0, 1, 0) becomes (0, 1, -0.75), whose product with the light is 0.6 - 0.6 = 0.
    const auto alongLight = [&](const Vector<3>& inPlane) {
        return inPlane + normal * (dot(inPlane, light) / slant);
    };
    map = {alongLight(across), alongLight(down), normal, placement.preMultiply(Point<3>{})};
    // Distance behind the plane divided by the slant is the way along the light, so flat light
    // blurs more. Spread 1, 2 image pixels to a world unit and slant 0.5 give 0.4 image pixels for
    // each unit behind.
    widening = spread * std::max(across.length(), down.length()) / slant / 10;
    if (settings.cutoutStyle == CutoutSettings::Blur) leastBlur = settings.blurDistance + 1;
    around = 2 * leastBlur;
    // Two opposite corners do: along the two mapped axes they already give the full width and
    // height.
    const std::array corners{
        map.origin, placement.preMultiply(Point<3>{double(image->width()), double(image->height()), 0})};
    boundShadow(corners, {map.across, map.down});
}

void ShadowCaster::boundShadow(std::span<const Point<3>> corners, std::initializer_list<Vector<3>> across) {
    for (const Vector<3>& way : across) slabs.push_back({way, spanOf(corners, way)});
}

// Measures from map.origin. The slabs and the tiles compared with them must use the same origin,
// so it may not change once boundShadow has run.
ShadowCaster::Span ShadowCaster::spanOf(std::span<const Point<3>> points, const Vector<3>& along) const {
    Span span{INFINITY, -INFINITY};
    for (const Point<3>& point : points) {
        const double at = dot(along, point - map.origin);
        span.least = std::min(span.least, at);
        span.most = std::max(span.most, at);
    }
    return span;
}

// May say yes too often, but must not say no where maskRow would find a shadow, since cast then
// skips the tile.
bool ShadowCaster::canFallOn(int tile) const {
    // maskModelRow uses the model's own depth here, so the tile's body says nothing about it.
    if (model && !cutout.coverage()->isEmptyTile(tile))
        return true;  // what hangs on it counts as a part of it
    const LitSurfaces::Body& body = surfaces->bodyOf(tile);
    if (body.corners.empty()) return false;
    // Of a picture, as maskRow has it. A model has no soft edges.
    const double behind = spanOf(body.corners, map.behind).most,
                 footprint = body.pixel * std::max(map.across.length(), map.down.length()),
                 edge = std::max(behind, 0.0) * widening + leastBlur * footprint;
    // The whole tile lies on the light's side of the image, by more than a pixel.
    if (behind < -body.pixel) return false;
    // One slab that the tile misses is enough to rule it out. The allowance grows with the
    // coordinates: four bounds near 1000 add about 0.004, so rounding can't drop a tile that just
    // touches.
    return std::ranges::none_of(slabs, [&](const Slab& slab) {
        const Span here = spanOf(body.corners, slab.across), &shadow = slab.between;
        constexpr double rounding = 1e-6;
        const double apart = edge + rounding * (std::abs(here.least) + std::abs(here.most) +
                                                std::abs(shadow.least) + std::abs(shadow.most));
        return here.most < shadow.least - apart || here.least > shadow.most + apart;
    });
}

// As far as the blur carries the model's middle to one side.
Vector<3> ShadowCaster::smearOf(Zuv::Angle angle, int pixels) const {
    const Zuv::Extent<3> box = model->extent();
    const Point<3> middle = Point<3>::midPoint(box.min, box.max), world = placement.preMultiply(middle);
    const Vector<2> way = Vector<2>{angle.cos(), angle.sin()} * pixels;
    Point<3> aside;
    // On a cube map a pixel step has another direction on each face, so it is taken from the face
    // that shows the model's middle.
    if (const int side = projection->faceSize()) {
        const Vector<3> ray = ToVector(projection->toProjection().preMultiply(world));
        // Leaves the first column of that face: with a side of 512, x = 1300 gives 1024.
        const int face = CubeDirectionToFacePixel(side, Point<3>{} + ray).x / side * side;
        const Vector<3> corner = CubePixelToDirection(side, PixelPoint{face, 0}),
                        right = CubePixelToDirection(side, PixelPoint{face + 1, 0}) - corner,
                        down = CubePixelToDirection(side, PixelPoint{face, 1}) - corner;
        // The largest component is the depth along the face's axis; it scales the step of one
        // pixel to the model's distance.
        const double ahead = std::max({std::abs(ray.x), std::abs(ray.y), std::abs(ray.z)});
        aside = projection->toWorld().preMultiply(Point<3>{} + ray + (right * way.x + down * way.y) * ahead);
    } else {
        const Point<3> at = projection->worldToPixel(world);
        aside = projection->pixelToWorld(at.x + way.x, at.y + way.y, at.z);
    }
    // Back in the model's coordinates, as maskModelRow adds it to points there.
    return placement.preDivide(aside) - middle;
}

// What lies between the image and a plane behind all that can be seen.
FaceRects ShadowCaster::region() const {
    FaceRects result(document);
    if (!projection || slant == 0) return result;
    const int w = document.width(), h = document.height();
    Zuv::Extent<3> scene;
    for (const int x : {0, w - 1})
        for (const int y : {0, h - 1}) {
            scene |= projection->pixelToWorld(x, y, Farthest);
            if (!projection->isCubeMap()) scene |= projection->pixelToWorld(x, y, 0);
        }
    if (projection->isCubeMap())
        for (const int face : {1, 2, 3, 4, 5})
            for (const int y : {0, h - 1}) scene |= projection->pixelToWorld(face * h, y, Farthest);

    // The light vector points towards the light, so the smallest product belongs to the corner
    // farthest from it. The shadow is followed down to the plane through that corner.
    double farthest = 0;
    for (int i = 0; i < 8; ++i) {
        const double along = dot(light, ToVector(scene.corner(i)));
        farthest = i == 0 ? along : std::min(farthest, along);
    }

    if (model) {
        const Zuv::Extent<3> box = model->extent();
        std::array<Point<3>, 8> near, far;
        for (int i = 0; i < 8; ++i) {
            const Point<3> corner = placement.preMultiply(box.corner(i));
            near[i] = projection->toProjection().preMultiply(corner);
            // Moves the corner along the light onto the farthest plane. A corner at 30 with the
            // plane at -50 goes 80 units. This needs a light of unit length.
            far[i] = projection->toProjection().preMultiply(
                corner - light * (dot(light, ToVector(corner)) - farthest));
        }
        for (const auto& side : BoxSides) {
            result.addPolygon({near[side[0]], near[side[1]], near[side[2]], near[side[3]]}, around);
            result.addPolygon({far[side[0]], far[side[1]], far[side[2]], far[side[3]]}, around);
            // Joins each edge to its shifted copy; without these, the space between the two boxes
            // would be left out.
            for (int k = 0; k < 4; ++k) {
                const int from = side[k], to = side[(k + 1) % 4];
                result.addPolygon({near[from], near[to], far[to], far[from]}, around);
            }
        }
        return result;
    }

    // In image pixels.
    constexpr double margin = 2;
    const double right = image->width() + margin, bottom = image->height() + margin;
    // In their order around the image.
    const std::array<Point<3>, 4> corners{
        {{-margin, -margin, 0}, {right, -margin, 0}, {right, bottom, 0}, {-margin, bottom, 0}}};
    constexpr std::array<Point<2>, 4> outwards{{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}};
    ViewPolygon near, far;
    for (int i = 0; i < 4; ++i) {
        const Point<3> corner = placement.preMultiply(corners[i]);
        // Generous on purpose of bounds: the way along the light is at least the distance behind
        // the plane. With slant 0.5, a way of 10 and widening 0.4, the corner moves out by 4
        // pixels, while maskRow blurs by 5 * 0.4 = 2.
        const double way = dot(light, ToVector(corner)) - farthest, wider = std::abs(way) * widening;
        const Point<3> end =
            corner - light * way +
            placement.preMultiply(Vector<3>{outwards[i].x * wider, outwards[i].y * wider, 0});
        near.push_back(projection->toProjection().preMultiply(corner));
        far.push_back(projection->toProjection().preMultiply(end));
    }
    result.addPolygon(near, around);
    result.addPolygon(far, around);
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        result.addPolygon({near[i], near[next], far[next], far[i]}, around);
    }
    return result;
}

bool ShadowCaster::belongsTo(std::uint32_t ownCode, std::uint32_t code) const {
    return LieOnOneSurface(ownCode, code, tolerance);
}

void ShadowCaster::maskModelRow(int x0, int y, std::span<const std::uint32_t> codes, float* shares) const {
    TileHandle tile;
    const float* const own = cutout.coverage()->pixelForRead(x0, y, tile);
    for (std::size_t i = 0; i < codes.size(); ++i) {
        const int x = x0 + int(i);
        // Below half coverage, or where the tile has no coverage, the pixel counts as not showing
        // the model.
        const std::uint32_t ownCode = own && own[i] >= Covered ? cutout.depthAt(x, y) : NoDepth;
        // What hangs on the model counts as a part of it.
        const bool onModel = ownCode != NoDepth && belongsTo(ownCode, codes[i]);
        const std::uint32_t code = onModel ? ownCode : codes[i];
        const auto inModel = [&](double depth) {
            return placement.preDivide(projection->pixelToWorld(x, y, depth));
        };
        const auto isBehindModel = [&](double depth) { return model->shadowed(inModel(depth), 0); };
        shares[i] = 0;
        if (code == NoDepth) continue;
        float share = 0;
        if (smear) {  // what shows the model has its shadows already
            const Point<3> at = inModel(code);
            // Nine samples from one end of the smear to the other, each with equal weight: three
            // hits give a share of 1/3.
            for (int step = -SmearSteps; !onModel && step <= SmearSteps; ++step)
                share += model->shadowed(at + *smear * (double(step) / SmearSteps), 0);
            share /= 2 * SmearSteps + 1;
        } else {
            // On the model itself, rounded depths must not make a surface its own shadow.
            share =
                isBehindModel(code) && (!onModel || (isBehindModel(code - 0.5) && isBehindModel(code + 0.5)));
        }
        if (share > 0 && surfaces->isLit(x, y)) shares[i] = share;
    }
}

// Takes at most WidestTile depths, from one column of tiles. Each share is written, with 0 where
// no shadow falls, so the caller needn't clear them.
void ShadowCaster::maskRow(int x0, int y, std::span<const std::uint32_t> codes, float* shares) const {
    if (model) return maskModelRow(x0, y, codes, shares);
    const int faceSize = projection->faceSize();
    // The world points of the row and of the pixels next to it.
    std::array<Point<3>, WidestTile> here, beside;
    projection->rowToWorld(x0, y, codes, std::span(here).first(codes.size()));
    if (faceSize == 0) {
        // The diagonal neighbours at the same depths; the difference tells how large a pixel is in
        // the world.
        projection->rowToWorld(x0 + 1, y + 1, codes, std::span(beside).first(codes.size()));
    } else {
        for (std::size_t i = 0; i < codes.size(); ++i) {
            const int x = x0 + int(i);
            // A neighbour on another face would give a false step, so the last column and row look
            // back: with faces of 512, x = 511 uses 510. The direction doesn't matter, as only
            // absolute values of the step's products are used.
            beside[i] = projection->pixelToWorld((x + 1) % faceSize ? x + 1 : x - 1,
                                                 y + 1 < faceSize ? y + 1 : y - 1, codes[i]);
        }
    }
    for (std::size_t i = 0; i < codes.size(); ++i) {
        const std::uint32_t code = codes[i];
        const int x = x0 + int(i);
        shares[i] = 0;
        if (code == NoDepth) continue;
        const Vector<3> p = here[i] - map.origin;
        const Vector<3> step = beside[i] - here[i];
        const double behind = dot(map.behind, p);
        // Points on the light's side of the image get no shadow. The allowance keeps points lying
        // in its plane.
        if (behind < -Rounding * std::abs(dot(map.behind, step))) continue;
        const Point<2> at{dot(map.across, p), dot(map.down, p)};
        const double footprint = std::max(std::abs(dot(map.across, step)), std::abs(dot(map.down, step)));
        // In image pixels. 5 units behind at widening 0.4, with leastBlur 1 and a footprint of
        // 1.5, make 3.5, so an image 100 wide is sampled from -3.5 to 103.5.
        const double width = behind * widening + leastBlur * footprint;
        if (!(at.x > -width && at.y > -width && at.x < image->width() + width &&
              at.y < image->height() + width))
            continue;
        // The clip cuts hard: the blur width isn't added here.
        if (!shown.isEmpty() &&
            !(at.x >= shown.min.x && at.x <= shown.max.x && at.y >= shown.min.y && at.y <= shown.max.y))
            continue;
        std::uint32_t ownCode = 0;
        if (cutout.plane.depthAt(ownCode, x, y) && belongsTo(ownCode, code))
            continue;  // the cutout itself, what hangs on it, or what it hangs on
        RgbPixel colour;
        float alpha = 1;
        // Just the alpha counts; the colour is dropped, and cast fills in the document's shadow
        // colour.
        image->sample(colour, alpha, at.x, at.y, width);
        if (alpha > 0 && surfaces->isLit(x, y)) shares[i] = alpha;
    }
}

bool ShadowCaster::cast(VumoViewBase& view, LitSurfaces& onSurfaces, const TileChoice& where,
                        bool stagesLookAtPicture, const Stages& stages) {
    surfaces = &onSurfaces;
    const FaceRects region = cutout.shadowRegion = this->region();
    const Zuv::Handle<AlphaBitmap> before = cutout.shadow();
    // A complete new shadow starts without the old one. For chosen tiles the old mask stays in
    // place until its copy is ready.
    if (!where || !before) cutout.setShadow(nullptr);
    if (region.isEmpty() || !document.compositeDepth) return true;
    const auto mask =
        where && before ? Zuv::MakeHandle<AlphaBitmap>(*before) : Zuv::MakeHandle<AlphaBitmap>(document);
    const TileGeometry& tiles = document.tiles;
    FlattenDocumentSurfaces(document);  // before several threads look at them
    // Tiles that hold an old shadow are visited even where none can fall now, so that it gets
    // cleared.
    const TileChoice isConcerned = [&](int tile) {
        return (!where || where(tile)) && (!mask->isEmptyTile(tile) || canFallOn(tile));
    };
    if (!MeetsTiles(region, tiles, isConcerned)) {
        cutout.setShadow(mask);
        return true;
    }
    if (model) {
        try {
            TessavelReporter reporter;
            model->buildShadows(*ShadowLightOfPlacedModel(placement, light), reporter, cutout.frame.extent,
                                white);
        } catch (const Zuv::Reporter::Abandoned&) {
            // Building the model's shadows can be cancelled as well, before any pixel of the mask
            // has changed.
            cutout.setShadow(before);
            return false;
        }
    }
    // Set before it is filled, so the document shows the new shadow as it grows.
    cutout.setShadow(mask);
    std::vector<float> shares;  // of a row of tiles

    std::array<RgbPixel, WidestTile> colour;
    std::array<float, WidestTile> coverage;
    std::array<std::uint32_t, WidestTile> depth;
    for (int face = 0; face < region.count(); ++face) {
        const Zuv::IntExtent& area = region[face];
        // The document composes tiles anew that have changed, so it hears of them a row of tiles at a time.
        for (int top = area.min.y, bottom; !area.isEmpty() && top <= area.max.y; top = bottom + 1) {
            const TileArea band = tiles.areaAt(area.min.x, top);
            // Must be set before the loop can continue, because the next band starts below it.
            // Were tiles 256 high, rows 100 to 600 would go as 100 to 255, 256 to 511 and 512 to
            // 600.
            bottom = std::min(band.y + band.height - 1, area.max.y);
            const int width = area.max.x - area.min.x + 1, left = area.min.x >> tiles.tileShiftX;
            std::vector<int> columns;
            for (int column = left; column <= area.max.x >> tiles.tileShiftX; ++column)
                if (isConcerned(tiles.tileAt(column << tiles.tileShiftX, top))) columns.push_back(column);
            if (columns.empty()) continue;
            // First pixel and the one after the last. With tiles 256 wide and an area from 300 to
            // 700, column 1 gives 300 to 512 and column 2 gives 512 to 701.
            const auto spanOf = [&](int column) {
                const int start = std::max(area.min.x, column << tiles.tileShiftX);
                return std::pair(start, std::min(area.max.x, start | tiles.maskX) + 1);
            };
            const auto sharesAt = [&](int x, int y) {
                return &shares[std::size_t(y - top) * std::size_t(width) + std::size_t(x - area.min.x)];
            };
            // Old values may remain from the band before; maskRow overwrites them in the listed
            // columns, and others aren't read.
            shares.resize(std::size_t(width) * std::size_t(bottom - top + 1));
            // Each thread writes its own columns of the buffer. Stages, mask and view are left to
            // the calling thread below.
            ShareAmongCores(int(columns.size()), [&](int i) {
                const auto [start, end] = spanOf(columns[std::size_t(i)]);
                TileHandle tile;
                for (int y = top; y <= bottom; ++y)
                    maskRow(start, y,
                            {document.compositeDepthPixel(start, y, tile), std::size_t(end - start)},
                            sharesAt(start, y));
            });
            FaceRects changed(document);
            for (const int column : columns) {
                const auto [start, end] = spanOf(column);
                const int tile = tiles.tileAt(start, top);
                if (mask->isEmptyTile(tile)) continue;
                mask->clearPart(tile, {start, top, end - start, bottom - top + 1});
                if (stagesLookAtPicture) OutdateShadow(document, tile);  // and see it without the old one
                // The cleared part counts as changed even if no new shadow lands there.
                changed.addRect({{start, top}, {end - 1, bottom}});
            }
            for (int y = top; y <= bottom; ++y) {
                for (const int column : columns) {
                    const auto [x, next] = spanOf(column);
                    const int count = next - x;
                    TileHandle baseTile, compositeTile, depthTile, maskTile;
                    StageRow row;
                    row.document = &document;
                    row.x = x, row.y = y, row.count = count;
                    row.base = document.baseColourPixel(x, y, baseTile);
                    // Without a need for the picture, the base stands in and the composite isn't
                    // asked for.
                    row.composite = row.layer =
                        stagesLookAtPicture ? document.compositeColourPixel(x, y, compositeTile) : row.base;
                    row.depth = document.compositeDepthPixel(x, y, depthTile);
                    row.colour = colour.data(), row.coverage = coverage.data(), row.depthRow = depth.data();
                    row.requirements = NeedsDepthRow;
                    if (!row.base || !row.composite || !row.depth) continue;
                    int first = 0, end = count;
                    std::copy_n(sharesAt(x, y), count, row.coverage);
                    // Narrows the span to where some shadow is; a row without any skips the
                    // stages.
                    if (!TrimCoverageSpan(row.coverage, first, end)) continue;
                    std::fill(colour.begin(), colour.end(), document.cutoutDefaults.shadowColour);
                    std::copy(row.depth + first, row.depth + end, row.depthRow + first);
                    stages(row, first, end);
                    // Trimmed again because the stages may have weakened the shadow to nothing.
                    if (!TrimCoverageSpan(row.coverage, first, end)) continue;
                    CopyCoverageSpan(mask->pixelForWrite(x, y, maskTile), first, end, row.coverage);
                    changed.addRect({{x + first, y}, {x + end - 1, y}});
                }
                // Each face counts alike: after 50 of 200 rows on the third of six faces, (2 +
                // 0.25) / 6 = 0.375.
                if (!SetProgress((face + double(y - area.min.y + 1) / (area.max.y - area.min.y + 1)) /
                                 region.count())) {
                    cutout.setShadow(before);
                    return false;
                }
            }
            // Steps from tile to tile: setting the low bits and adding 1 gives the next tile's
            // first column. The tiles must be outdated before the view is told to draw them.
            for (int i = 0; i < changed.count(); ++i)
                for (int x = changed[i].min.x; !changed[i].isEmpty() && x <= changed[i].max.x;
                     x = (x | tiles.maskX) + 1)
                    OutdateShadow(document, tiles.tileAt(x, top));
            if (!changed.isEmpty()) view.invalidate(changed, false);
        }
    }
    return true;
}
