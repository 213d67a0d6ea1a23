/*
 * Paints with wet colour: each mark wets the cells it covers, drags along the colour of the mark
 * before and mixes in pigment. A stroke runs from beginStroke over beginMark and the processRow
 * calls of that mark to endStroke. The cells carry wetness and colour from mark to mark; what
 * processRow mixes waits in runs and painted until the next beginMark stores it. On cube maps
 * dragging is a rotation, and pixels shared by several faces are computed from one of them.
 */
#include "tvlmain/water/water.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "tvlmain/brush/strokeway.h"
#include "tvlmain/document/document.h"
#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/penmask/penmask.h"
#include "tvlmain/stages/depthrow.h"
#include "tvlmain/toolboxstate.h"
#include "tvlmain/water/wetrows.h"
#include "zuvvumo/cubemap.h"

using Zuv::MakeHandle;
using Zuv::Vector;

namespace {

float wetnessOf(const WaterCell& cell) { return float(int(cell.wetness)) / WaterCell::Wettest; }

// Calls it with the place in the row of each pixel that has copies on other faces of a cube map.
template <class Function>
void forEachOnSeam(int faceSize, PixelPoint start, int count, Function function) {
    // A face size of 0 stands for a flat picture. The faces lie side by side, so with size 64 a
    // row from x 60 with 10 pixels yields places 3 and 4, which are columns 63 and 0. Top and
    // bottom rows count whole.
    if (faceSize == 0) return;
    const bool isWhole = start.y == 0 || start.y == faceSize - 1;
    for (int i = 0; i < count; ++i) {
        const int column = (start.x + i) % faceSize;
        if (isWhole || column == 0 || column == faceSize - 1) function(i);
    }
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
    // Drops what an earlier stroke may have left, above all its cells, whose absence marks the
    // first mark.
    endStroke();
    source = FilterSource(document, restore);
    inFull = {document, restore};
    faceSize = document.isCubeMap() ? document.projection()->faceSize() : 0;
    pigmentColour = pigmentRestore ? OverWhite(document.baseColourAt(x, y)) : Toolbox().recolourColour;
}

void Water::endStroke() {
    here.attach(nullptr);
    there.attach(nullptr);
    cells = nullptr;
    runs.clear();
    painted.clear();
    source = nullptr;
    isFirstMark = true;
}

// ---- A mark

void Water::beginMark(const StrokePoint& at, PenMask& mask, VumoDocument& document) {
    isFirstMark = !cells;
    // Made only with the first mark. If none comes, cells stays null and processRow lays plain
    // colour.
    if (!cells) cells = MakeHandle<WetLayerBitmap>(document);
    here.attach(nullptr);  // they would keep tiles from being written
    there.attach(nullptr);
    rememberLastMark();
    followMark(PixelOf(at));
    if (wetness > 0) wet(mask, mask.dabRegion(PixelOf(at), document));
    here.attach(cells);
    there.attach(cells);
}

// Stored only now, so that the rows of a mark all drag from the state before it, whatever their
// order. The colours lie in painted in the order of the runs, so one pointer can walk through
// both.
void Water::rememberLastMark() {
    const RgbaPixel* colour = painted.data();
    for (const Run& run : runs)
        cells->changeRow(run.x, run.y, run.count, [&](std::span<WaterCell> row) {
            PaintCells(row, colour);
            colour += row.size();
        });
    runs.clear();
    painted.clear();
}

void Water::followMark(PixelPoint to) {
    const PixelPoint from = isFirstMark ? to : lastMark;
    lastMark = to;
    // Leads from a pixel to where its colour comes from. After a move from (10, 10) to (14, 12) it
    // is (-4, -2), so pixel (20, 20) takes from (16, 18).
    drag = {from.x - to.x, from.y - to.y};
    if (faceSize == 0) return;
    const Vector<3> now = CubePixelToDirection(faceSize, to), before = CubePixelToDirection(faceSize, from);
    const Vector<3> axis = now.cross(before);
    const double sine = axis.length();
    // Both values carry the same factor from the lengths of the directions, so the angle needs no
    // unit vectors. Without a turn the axis has no direction, and the identity is used.
    turn = sine > 0 ? Zuv::UniformTransform<3>::makeRotation(Zuv::Angle::fromXY(dot(now, before), sine),
                                                             axis.unit())
                    : Zuv::UniformTransform<3>();
}

void Water::wet(PenMask& mask, const FaceRects& region) {
    WetSum sum;
    std::vector<float> coverage;
    TileHandle tile;
    for (int face = 0; face < region.count(); ++face) {
        const Zuv::IntExtent& area = region[face];
        if (area.isEmpty()) continue;
        const int left = area.min.x, width = area.max.x - left + 1;
        for (int y = area.min.y; y <= area.max.y; ++y) {
            coverage.assign(std::size_t(width), 1.0f);
            mask.coverageRow(left, y, coverage.data(), 0, width);
            const float* covered = coverage.data();
            cells->changeRow(left, y, width, [&](std::span<WaterCell> row) {
                const WetSum ofRow = WetCells(row, covered);
                sum.wetness += ofRow.wetness;
                sum.count += ofRow.count;
                covered += row.size();
            });
            // A pixel on a seam was counted once for each of its copies. Taking out the copies
            // that aren't canonical leaves it in the mean once. This reads the wetness after the
            // change, as that is what was summed.
            forEachOnSeam(faceSize, {left, y}, width, [&](int i) {
                const PixelPoint p{left + i, y};
                if (!(coverage[std::size_t(i)] > 0) || CanonicalCubePixel(faceSize, p) == p) return;
                sum.wetness -= wetnessOf(*cells->pixelForRead(p.x, p.y, tile));
                --sum.count;
            });
        }
    }
    meanWetness = sum.count > 0 ? float(sum.wetness / sum.count) : 1;
}

// ---- Its pixels

PixelPoint Water::draggedFrom(PixelPoint pixel) const {
    if (faceSize != 0) return turnedFrom(CubePixelToDirection(faceSize, pixel));
    const PixelPoint from{pixel.x + drag.x, pixel.y + drag.y};
    // Beyond the picture's edge there is nothing to drag, so the pixel takes its own cell.
    return source->geometry().contains(from.x, from.y) ? from : pixel;
}

PixelPoint Water::turnedFrom(const Vector<3>& direction) const {
    return CubeDirectionToFacePixel(faceSize, Zuv::ToPoint(turn.preMultiply(direction)));
}

// Pixels on the rim of a mark may be turned to just beside the last one. Then the colour lies one pixel
// further in.
PixelPoint Water::turnedFromFurtherIn(PixelPoint pixel) const {
    const Vector<3> way = CubePixelToDirection(faceSize, pixel).unit(),
                    inwards = CubePixelToDirection(faceSize, lastMark).unit() - way;
    // A face spans 2 units, so 64 pixels make a step of 0.03125. The limit of 1 keeps the step
    // from passing the mark's centre, and at the centre itself the step is zero.
    const double onePixel = 2.0 / faceSize;
    return turnedFrom(way + inwards * std::min(onePixel / inwards.length(), 1.0));
}

void Water::findDragged(PixelPoint pixel, std::span<WaterCell> to) {
    while (!to.empty()) {
        const PixelPoint from = draggedFrom(pixel);
        const std::span<const WaterCell> run = there.run(from.x, from.y);
        // Whole runs can be copied only while the offset is the plain drag. At the picture's edge
        // and on cube maps each pixel is looked up by itself.
        const bool goesOn = faceSize == 0 && from == PixelPoint{pixel.x + drag.x, pixel.y + drag.y};
        const std::size_t count = goesOn ? std::min(run.size(), to.size()) : 1;
        std::copy_n(run.data(), count, to.data());
        if (faceSize != 0 && to[0].samples == 0) {
            const PixelPoint inside = turnedFromFurtherIn(pixel);
            to[0] = there.run(inside.x, inside.y)[0];
        }
        to = to.subspan(count);
        pixel.x += int(count);
    }
}

void Water::processRow(StageRow& row, int first, int end) {
    HandOnDepth(row, first, end);
    const RgbaPixel* const under = (restore ? row.base : row.composite) + first;
    RgbPixel* const result = row.colour + first;
    const int count = end - first;
    // Takes the colour as it looks over white. If the row has alpha, the white is taken out again:
    // (255, 127, 127) with alpha 128 becomes about pure red.
    const auto lay = [&](int i, RgbPixel onWhite, std::uint8_t alpha) {
        result[i] = onWhite;
        if (alpha == 255 || !row.alpha) return;
        const RgbaPixel colour = FromOverWhite(onWhite, alpha);
        result[i] = {colour.red, colour.green, colour.blue};
        row.alpha[first + i] = alpha;
    };
    if (!cells) {
        for (int i = 0; i < count; ++i)
            restore ? lay(i, OverWhite(under[i]), under[i].alpha) : lay(i, pigmentColour, 255);
        return;
    }
    const PixelPoint start{row.x + first, row.y};
    // The copy below takes count cells from this run, so a row mustn't reach past the end of it.
    const std::span<const WaterCell> wet = here.run(start.x, start.y);
    std::copy_n(under, count, gathered.under.data());
    std::copy_n(wet.data(), count, gathered.wet.data());
    const bool smears = smear > 0 && !isFirstMark;
    if (smears) findDragged(start, std::span(gathered.dragged).first(std::size_t(count)));
    TileHandle tile;
    // All copies of a pixel on a cube's edges get the colour of the same one, so that no seam shows.
    forEachOnSeam(faceSize, start, count, [&](int at) {
        const PixelPoint p = CanonicalCubePixel(faceSize, {start.x + at, start.y});
        const std::size_t i = std::size_t(at);
        gathered.under[i] = *source->pixelForRead(p.x, p.y, tile);
        gathered.wet[i] = here.read(p.x, p.y);
        if (smears) findDragged(p, std::span(gathered.dragged).subspan(i, 1));
    });

    if (inFull.changes())
        std::transform(gathered.under.begin(), gathered.under.begin() + count, gathered.under.begin(),
                       inFull);

    const std::size_t before = painted.size();
    // Growing may move the buffer, so the pointer is taken afterwards. Rows append to shared
    // members and therefore have to be processed one at a time.
    painted.resize(before + std::size_t(count));
    RgbaPixel* const mixed = painted.data() + before;
    const bool isOpaque = MixWetRow(
        {.smear = smears ? smear : 0,
         .pigment = pigmentColour,
         .share = pigment,
         .dryness = wetness,
         .mean = meanWetness},
        {{gathered.under.data(), std::size_t(count)}, gathered.dragged.data(), gathered.wet.data()}, mixed);
    for (int i = 0; i < count; ++i) result[i] = {mixed[i].red, mixed[i].green, mixed[i].blue};
    // MixWetRow's colours are as seen over white. Only a row that isn't opaque needs the way back
    // through lay, while painted keeps them unchanged for the cells.
    for (int i = 0; !isOpaque && i < count; ++i) lay(i, result[i], mixed[i].alpha);
    runs.push_back({start.x, start.y, count});
}
