/*
 * Turns tones into levels by rounding, and either hands the rounding error on to neighbours or
 * adds noise beforehand. The diffusion keeps errors between calls in two places: a sum for each
 * pixel, and a row of sums for whichever row the stroke takes next. goTo empties that row into the
 * pixels' sums, so screen calls it before reading them. All rows share this state and must
 * therefore come one at a time.
 */
#include "tvlmain/filters/errordiffusion.h"

#include <cstdlib>

#include "tvlmain/document/document.h"
#include "zuvvumo/cubemap.h"

ErrorDiffusion::ErrorDiffusion(const ToneCurve& itsTone, const VumoDocument& document)
    : tone(itsTone),
      width(document.width()),
      height(document.height()),
      faceSize(document.isCubeMap() ? document.projection()->faceSize() : 0),
      errors(height),
      below(width) {}

std::vector<float>& ErrorDiffusion::rowAt(int y) {
    if (errors[y].empty()) errors[y].resize(width);
    return errors[y];
}

void ErrorDiffusion::store(PixelPoint at, float error) { rowAt(at.y)[at.x] += error; }

// A stroke may come to any row next: upwards, too.
void ErrorDiffusion::goTo(int y) {
    if (y == row) return;
    if (row >= 0) {
        isFirstRow = false;
        // From row 10, a move to 9 or 11 takes the errors along, while a jump to 40 leaves them in
        // row 11.
        const int next = std::abs(y - row) == 1 ? y : row + 1;
        for (int x = 0; x < width; ++x) {
            if (below[x] == 0) continue;
            if (next < height) {
                store({x, next}, below[x]);
            } else if (faceSize != 0) {
                // Below the last row, a cube map goes on at the adjoining face; a flat picture
                // drops these errors.
                PixelPoint beyond{x, height - 1};
                StepCubePixel(faceSize, beyond.x, beyond.y, 0, 1);
                store(beyond, below[x]);
            }
            below[x] = 0;
        }
    }
    row = y;
}

void ErrorDiffusion::diffuse(int x, int y, float error) {
    const auto addBelow = [&](int column, float share) {
        if (column >= 0 && column < width) below[column] += share;
    };
    // To a neighbour that may lie on another face.
    const auto beside = [&](int dx, int dy) {
        PixelPoint p{x, y};
        StepCubePixel(faceSize, p.x, p.y, dx, dy);
        return p;
    };
    // After the first row, the shares are 7, 5, 3 and 1 sixteenths, which together pass on the
    // whole error.
    const float toRight = isFirstRow ? error : error * 7 / 16, lowerRight = error / 16,
                lowerLeft = error * 3 / 16;
    addBelow(x, error * 5 / 16);
    if (faceSize != 0 && x % faceSize == faceSize - 1) {
        const PixelPoint right = beside(1, 0);
        store(right, toRight);
        // Across the edge, the neighbour may lie in a different row of the picture. Its share then
        // can't wait in below, which belongs to the row next to y, and goes straight to the pixel.
        if (right.y == y)
            addBelow(right.x, lowerRight);
        else
            store(beside(1, 1), lowerRight);
    } else {
        if (x + 1 < width) store({x + 1, y}, toRight);
        addBelow(x + 1, lowerRight);
    }
    if (faceSize != 0 && x % faceSize == 0) {
        const PixelPoint left = beside(-1, 0);
        if (left.y == y)
            addBelow(left.x, lowerLeft);
        else
            store(beside(-1, 1), lowerLeft);
    } else {
        addBelow(x - 1, lowerLeft);
    }
}

void ErrorDiffusion::screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t*,
                            std::int16_t* levels) {
    goTo(y);
    std::vector<float>& stored = rowAt(y);
    for (RgbaPixel p : colours) {
        const float wanted = tone(p) + stored[x];
        // Used up now; otherwise a stroke that comes here again would add it twice.
        stored[x] = 0;
        // With a tone of 0.6 and 0.1 stored, 0.7 rounds to 1 and the error is -0.3.
        const int level = int(wanted + 0.5f);  // may be 2: then the neighbours get the more ink
        *levels++ = std::int16_t(level * 255);
        // This may add to stored[x + 1], so the pixels must go from left to right.
        diffuse(x++, y, wanted - float(level));
    }
}

void RandomDither::screen(int x, int y, std::span<const RgbaPixel> colours, const std::uint32_t*,
                          std::int16_t* levels) {
    // A change of 0.5 adds 0.5 · 2 - 1 = 0, which leaves plain rounding when random is off.
    std::vector<float> changes(colours.size(), 0.5f);
    if (random) noise.values(x, y, 1.0f / 3, 0, changes);
    for (std::size_t i = 0; i < colours.size(); ++i)
        levels[i] = tone(colours[i]) + changes[i] * 2 - 1 >= 0.5f ? 255 : 0;
}
