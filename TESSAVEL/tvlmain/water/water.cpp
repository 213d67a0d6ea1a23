#include "tvlmain/water/water.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "tvlmain/brush/strokeway.h"
#include "tvlmain/document/document.h"
#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/filters/fourfloats.h"
#include "tvlmain/penmask/penmask.h"
#include "tvlmain/stages/depthrow.h"
#include "tvlmain/toolboxstate.h"
#include "zuvvumo/cubemap.h"

using Zuv::MakeHandle;
using Zuv::Vector;

namespace {

FourFloats channelsOf(RgbPixel p) { return FourFloats{float(p.red), float(p.green), float(p.blue), 0}; }
RgbPixel pixelOf(FourFloats channels) {
    const RgbaPixel p = ToOpaquePixel(channels);
    return {p.red, p.green, p.blue};
}
FourFloats withinColours(FourFloats channels) {
    const FourFloats low = {}, high = {255, 255, 255, 255};
    channels = channels > low ? channels : low;
    return channels < high ? channels : high;
}

// Takes a colour into the mean of those that were painted there.
void add(WaterCell& cell, RgbPixel colour) {
    const FourFloats mean = channelsOf(cell.colour);
    cell.colour = pixelOf(mean + (channelsOf(colour) - mean) / float(cell.samples + 1));
    if (cell.samples < 255) ++cell.samples;
}

}  // namespace

Water::Water(const WaterSettings& s)
    : wetness(std::max(s.wetness / 100, 0.0f)),
      smear(std::max(s.smear / 100, 0.0f)),
      pigment(s.pigment / 100),
      restore(s.restore),
      pigmentRestore(s.pigmentRestore) {}

// ---- The stroke

void Water::beginStroke(int x, int y, VumoDocument& document) {
    endStroke();
    source = FilterSource(document, restore);
    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
    pigmentColour = pigmentRestore ? OverWhite(document.baseColourAt(x, y)) : Toolbox().recolourColour;
}

void Water::endStroke() {
    wetLayer.attach(nullptr);
    cells = nullptr;
    runs.clear();
    painted.clear();
    source = nullptr;
    isFirstMark = true;
}

// ---- A mark

void Water::beginMark(const StrokePoint& at, PenMask& mask, VumoDocument& document) {
    isFirstMark = !cells;
    if (!cells) cells = MakeHandle<WetLayerBitmap>(document);
    wetLayer.attach(nullptr);  // it would keep tiles from being written
    rememberLastMark();
    followMark(PixelOf(at));
    wet(mask, mask.dabRegion(PixelOf(at), document));
    wetLayer.attach(cells);
}

void Water::rememberLastMark() {
    const RgbPixel* colour = painted.data();
    for (const Run& run : runs)
        cells->changeRow(run.x, run.y, run.count, [&](std::span<WaterCell> row) {
            for (WaterCell& cell : row) add(cell, *colour++);
        });
    runs.clear();
    painted.clear();
}

void Water::followMark(PixelPoint to) {
    const PixelPoint from = isFirstMark ? to : lastMark;
    lastMark = to;
    drag = {from.x - to.x, from.y - to.y};
    if (faceSize == 0) return;
    const Vector<3> here = CubePixelToDirection(faceSize, to), there = CubePixelToDirection(faceSize, from);
    const Vector<3> axis = here.cross(there);
    const double sine = axis.length();
    turn = sine > 0 ? Zuv::UniformTransform<3>::makeRotation(Zuv::Angle::fromXY(dot(here, there), sine),
                                                             axis.unit())
                    : Zuv::UniformTransform<3>();
}

void Water::wet(PenMask& mask, const FaceRects& region) {
    double sum = 0;
    int count = 0;
    std::vector<float> coverage;
    for (int face = 0; face < region.count(); ++face) {
        const Zuv::IntExtent& area = region[face];
        if (area.isEmpty()) continue;
        const int left = area.min.x, width = area.max.x - left + 1;
        for (int y = area.min.y; y <= area.max.y; ++y) {
            coverage.assign(std::size_t(width), 1.0f);
            mask.coverageRow(left, y, coverage.data(), 0, width);
            int x = left;
            cells->changeRow(left, y, width, [&](std::span<WaterCell> row) {
                for (WaterCell& cell : row) {
                    const float covered = coverage[std::size_t(x - left)];
                    cell.wetness = std::max(cell.wetness, covered);
                    // Of a pixel with copies on several faces of a cube map, one counts.
                    const bool counts =
                        covered > 0 &&
                        (faceSize == 0 || CanonicalCubePixel(faceSize, {x, y}) == PixelPoint{x, y});
                    sum += counts ? cell.wetness : 0;
                    count += counts;
                    ++x;
                }
            });
        }
    }
    meanWetness = count > 0 ? float(sum / count) : 1;
}

// ---- Its pixels

PixelPoint Water::draggedFrom(PixelPoint pixel) const {
    if (faceSize != 0)
        return CubeDirectionToFacePixel(
            faceSize, Zuv::ToPoint(turn.preMultiply(CubePixelToDirection(faceSize, pixel))));
    const PixelPoint from{pixel.x + drag.x, pixel.y + drag.y};
    return source->geometry().contains(from.x, from.y) ? from : pixel;
}

RgbPixel Water::mixed(RgbPixel under, PixelPoint pixel, float itsWetness) {
    FourFloats colour = channelsOf(under);
    if (smear > 0 && !isFirstMark) {
        const PixelPoint from = draggedFrom(pixel);
        if (const WaterCell left = wetLayer.read(from.x, from.y); left.samples > 0)
            colour = withinColours(colour + (channelsOf(left.colour) - colour) * smear);
    }
    const float drying = wetness > 0 ? 1 + wetness * (meanWetness - itsWetness) : 1;
    const float share = std::clamp(drying * pigment, 0.0f, 1.0f);
    return pixelOf(colour + (channelsOf(pigmentColour) - colour) * share);
}

void Water::processRow(StageRow& row, int first, int end) {
    HandOnDepth(row, first, end);
    const RgbaPixel* const under = restore ? row.base : row.composite;
    if (!cells) {
        for (int i = first; i < end; ++i) row.colour[i] = restore ? OverWhite(under[i]) : pigmentColour;
        return;
    }
    const int y = row.y, s = faceSize;
    const std::span<const WaterCell> wetRow = wetLayer.run(row.x, y);
    TileHandle tile;
    for (int i = first; i < end; ++i) {
        const int x = row.x + i;
        if (s != 0 && (y == 0 || y == s - 1 || x % s == 0 || x % s == s - 1)) {
            // All copies of a pixel on a cube's edges get the colour of the same one, so that no seam shows.
            const PixelPoint p = CanonicalCubePixel(s, {x, y});
            row.colour[i] =
                mixed(OverWhite(*source->pixelForRead(p.x, p.y, tile)), p, wetLayer.read(p.x, p.y).wetness);
        } else {
            row.colour[i] = mixed(OverWhite(under[i]), {x, y}, wetRow[std::size_t(i)].wetness);
        }
    }
    runs.push_back({row.x + first, y, end - first});
    painted.insert(painted.end(), row.colour + first, row.colour + end);
}
