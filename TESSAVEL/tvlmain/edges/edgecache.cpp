/*
 * Keeps, for one stroke, a bitmap of edge strengths and one of the pixels already tested, and
 * limits or smooths the paint by them. For a row of marks, processRow first has detect look at the
 * area around it; new pixels go through detectRow into found, and markFound spreads them as discs
 * into edges. Then the strengths are read back to scale the coverage or to steer smooth. begin
 * must come before the first row, and end lets go of the bitmaps.
 */
#include "tvlmain/edges/edgecache.h"

#include <algorithm>
#include <cmath>

#include "tvlmain/document/document.h"
#include "tvlmain/stages/alpharow.h"
#include "tvlmain/stages/depthrow.h"
#include "zuvcore/rounding.h"
#include "zuvvumo/facerects.h"

// Width 5 gives half 2 and spans 1, 2, 2, 2, 1; width 4 gives 0, 1, 2, 1, 0. They grow towards the
// middle row, which markRun relies on. Width 0 leaves the single span 0, so that a line is just
// the pixels found.
EdgeCache::EdgeCache(const Lines& lines) : style(lines), half(std::max(style.width, 0) / 2) {
    for (int i = -half; i <= half; ++i)
        spans.push_back(i == 0 ? half : int(std::sqrt(style.width * style.width / 4.0 - i * i)));
}

void EdgeCache::begin(VumoDocument& document) {
    picture = &document;
    // Both bitmaps are new for each stroke, so nothing found or tested in an earlier one counts.
    edges.attach(Zuv::MakeHandle<AlphaBitmap>(document));
    visited.attach(Zuv::MakeHandle<ByteAlphaBitmap>(document));
    colours.attach(style.fromBase ? picture->baseColour : picture->paintingState.colourBitmap(), document);
    inFull = {document, style.fromBase};
    faceSize = colours.faceSize();
}

void EdgeCache::end() {
    edges.attach(nullptr);
    visited.attach(nullptr);
    colours.detach();
    picture = nullptr;
}

PixelPoint EdgeCache::placeOf(int x, int y) const {
    return faceSize == 0 ? PixelPoint{x, y} : CanonicalCubePixel(faceSize, {x, y});
}

float EdgeCache::strengthAt(int x, int y) {
    const PixelPoint p = placeOf(x, y);
    return edges.read(p.x, p.y);
}

void EdgeCache::raise(int x, int y, float strength) {
    const PixelPoint p = placeOf(x, y);
    // Keeping the greater value means that overlapping discs don't add up and that the order in
    // which edges are found makes no difference.
    if (strength > edges.read(p.x, p.y)) edges.write(p.x, p.y, strength);
}

// A disc that goes on over the edge of a cube map's face.
void EdgeCache::markOverFaces(int x, int y, float strength) {
    if (half == 0) return raise(x, y, strength);
    for (int face = 0; face < 6; ++face) {
        const Zuv::IntExtent part = CubeFaceRect(faceSize, x, y, half, face);
        if (part.isEmpty()) continue;
        // The centre in this face's own coordinates, which may lie outside the face; the spans are
        // counted from it, and the part cuts the disc to what the face shows.
        const PixelPoint centre = CubeFaceCoords(faceSize, x, y, face);
        for (int row = part.min.y; row <= part.max.y; ++row) {
            const int span = spans[row - centre.y + half];
            const int last = std::min(part.max.x, centre.x + span);
            for (int column = std::max(part.min.x, centre.x - span); column <= last; ++column)
                raise(column, row, strength);
        }
    }
}

// The discs around pixels of one row, which all lie on one face. In each of their rows a pixel takes the
// strongest within reach.
void EdgeCache::markRun(int x, int y, std::span<const float> strengths) {
    // The zeros on both sides let windows start up to 2 * half before the first strength and end
    // as far after the last, so no index below needs a check.
    const int count = int(strengths.size()), start = 2 * half;
    strongest.assign(std::size_t(count + 2 * start), 0);
    std::ranges::transform(strengths, strongest.begin() + start, [](float s) { return s > 0 ? s : 0; });
    const Zuv::IntExtent face = colours.faceAt(x);
    int reach = 1;  // each holds the strongest of so many from there on
    for (int away = half; away >= 0; --away) {
        const int span = spans[half - away];
        // Windows grow by joining two shorter ones that may overlap: for span 2 the reach goes 1,
        // 2, 4, 5. Going upwards in place works because the entry at i + step still has its old
        // value. The reach can't shrink, hence the order from the outermost row to the middle.
        while (reach < 2 * span + 1) {
            const int step = std::min(reach, 2 * span + 1 - reach);
            for (std::size_t i = 0; i + step < strongest.size(); ++i)
                strongest[i] = std::max(strongest[i], strongest[i + step]);
            reach += step;
        }
        const int first = std::max(x - span, face.min.x), last = std::min(x + count - 1 + span, face.max.x);
        // In the middle row both values are y; drawing it twice changes nothing, as the greater
        // value is kept.
        for (const int row : {y - away, y + away})
            for (int column = first; row >= face.min.y && row <= face.max.y && column <= last;) {
                // The window starts span pixels left of the column and is 2 * span + 1 long, so it
                // is centred on the column.
                const float* from = &strongest[std::size_t(start + column - x - span)];
                const std::span<float> to = edges.runForWrite(column, row);
                const std::size_t run = std::min(to.size(), std::size_t(last + 1 - column));
                for (std::size_t i = 0; i < run; ++i) to[i] = std::max(to[i], from[i]);
                column += int(run);
            }
    }
}

void EdgeCache::markFound(int x, int y) {
    const Zuv::IntExtent face = colours.faceAt(x);
    // On a cube map, discs near a face's border may go over it and are drawn singly by
    // markOverFaces. Elsewhere the margin is 0 and markRun cuts them at the picture's edge.
    const auto isWithin = [&, margin = faceSize == 0 ? 0 : half + 1](int column) {
        return std::min({column - face.min.x, face.max.x - column, y - face.min.y, face.max.y - y}) >= margin;
    };
    for (int i = 0, count = int(found.size()); i < count;) {
        if (!(found[i] > 0)) {
            ++i;
        } else if (!isWithin(x + i)) {
            markOverFaces(x + i, y, found[i]);
            ++i;
        } else {
            int end = i + 1;  // discs that meet are drawn together
            // With half 2, pixels at 0 and 5 still share a run: their discs end at 2 and begin at
            // 3, and next - end is 4.
            for (int next = end; next < count && next - end <= 2 * half && isWithin(x + next); ++next)
                if (found[next] > 0) end = next + 1;
            markRun(x + i, y, std::span(found).subspan(i, end - i));
            i = end;
        }
    }
}

void EdgeCache::detect(const Zuv::IntExtent& area) {
    for (int y = area.min.y; y <= area.max.y; ++y)
        for (int x = area.min.x; x <= area.max.x;) {
            const auto isNew = [&] {
                const PixelPoint p = placeOf(x, y);
                // Asking also marks the pixel, so a pixel counts as new once, even when another
                // face shows it too.
                if (visited.read(p.x, p.y) != 0) return false;
                visited.write(p.x, p.y, 1);
                return true;
            };
            const int from = x;
            while (x <= area.max.x && isNew()) ++x;
            if (x == from) {
                ++x;
                continue;
            }
            found.resize(x - from);
            detectRow(from, y, found);
            markFound(from, y);
        }
}

void EdgeCache::processRow(StageRow& row, int first, int end) {
    if (first >= end) return;
    // A disc reaches here from half pixels away. Smoothing also reads the strengths one pixel
    // around, so these must be complete as well.
    const int margin = half + (style.smoothing ? 1 : 0), y = row.y;
    if (faceSize == 0) {
        const Zuv::IntExtent around({row.x + first - margin, y - margin},
                                    {row.x + end - 1 + margin, y + margin});
        detect(around & colours.faceAt(row.x));
    } else {
        // What lies around a run is what lies around its ends, and between.
        FaceRects around(*picture);
        for (int x = row.x + first; x < row.x + end;) {
            const int last = std::min(row.x + end - 1, colours.faceAt(x).max.x);
            for (int face = 0; face < 6; ++face) {
                const Zuv::IntExtent a = CubeFaceRect(faceSize, x, y, margin, face),
                                     b = CubeFaceRect(faceSize, last, y, margin, face);
                if (!a.isEmpty()) around.addRect(a);
                if (!b.isEmpty()) around.addRect(b);
            }
            x = last + 1;
        }
        for (int face = 0; face < around.count(); ++face) detect(around[face]);
    }

    const RgbaPixel* const source = style.fromBase ? row.base : row.composite;
    for (int i = first; i < end; ++i) {
        // Comes before the coverage is tested, and smooth takes it as the pixel's own colour.
        row.colour[i] = OverWhite(source[i]);
        if (row.coverage[i] == 0) continue;
        row.coverage[i] *= strengthAt(row.x + i, y);
        if (!style.smoothing || row.coverage[i] == 0) continue;
        const RgbaPixel smoothed = smooth(row, i, source[i].alpha);
        row.colour[i] = {smoothed.red, smoothed.green, smoothed.blue};
        SetAlpha(row, i, inFull(smoothed.alpha));
    }
    HandOnDepth(row, first, end);
}

// Its colour comes as it looks on white.
RgbaPixel EdgeCache::smooth(const StageRow& row, int i, std::uint8_t alpha) {
    const RgbPixel own = row.colour[i];
    const PixelPoint at = placeOf(row.x + i, row.y);
    const auto beside = [&](int dx, int dy) {
        if (faceSize == 0) return PixelPoint{at.x + dx, at.y + dy};
        PixelPoint p = at;
        StepCubePixel(faceSize, p.x, p.y, dx, dy);
        return p;
    };
    // Whether a level or an upright line goes through.
    float level = 0, upright = 0;
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -1; dx <= 1; ++dx) {
            PixelPoint p = beside(dx, dy);
            if (faceSize == 0)
                p = {std::clamp(p.x, 0, colours.width() - 1), std::clamp(p.y, 0, colours.height() - 1)};
            const float strength = strengthAt(p.x, p.y);
            level += dy == 0 ? 2 * strength : -strength;
            upright += dx == 0 ? 2 * strength : -strength;
        }
    const float difference = std::abs(upright) - std::abs(level);
    // Without a clear direction, the pixel stays as it was.
    if (std::abs(difference) <= 0.5f) return FromOverWhite(own, alpha);

    const bool isUpright = difference > 0;
    // Averages along the line, not across it. Neighbours outside the picture are left out, and
    // count with them.
    int count = 1, red = own.red, green = own.green, blue = own.blue, alphas = alpha;
    for (int side : {-1, 1}) {
        const PixelPoint p = isUpright ? beside(0, side) : beside(side, 0);
        if (unsigned(p.x) >= unsigned(colours.width()) || unsigned(p.y) >= unsigned(colours.height()))
            continue;
        const RgbaPixel c = colours.at(p.x, p.y);
        const RgbPixel seen = c.alpha == 255 ? RgbPixel{c.red, c.green, c.blue} : OverWhite(c);
        ++count, red += seen.red, green += seen.green, blue += seen.blue, alphas += c.alpha;
    }
    // At balance 0.5 both directions count fully; at 0.25 upright lines count half. With own 100,
    // neighbours 160 and 190 and share 0.5, the mean is 150 and the result 125.
    const float share = std::min(1.0f, 2 * (isUpright ? style.balance : 1 - style.balance));
    const auto moved = [&](int from, int sum) {
        return Zuv::RoundToByte(from + (double(sum) / count - from) * share);
    };
    return FromOverWhite({moved(own.red, red), moved(own.green, green), moved(own.blue, blue)},
                         moved(alpha, alphas));
}
