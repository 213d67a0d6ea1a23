/*
 * Takes from a drawn cutout what the locks hold back. ShownPixels tells which document pixel lies
 * under each view pixel, the locks judge a row of those at a time, and their answer goes back to
 * the view's pixels.
 */
#include "tvlmain/cutoutscene/lockedpart.h"

#include <vector>

#include "tvlmain/cutoutscene/shownsurface.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/pipelinetool.h"
#include "zuvcore/parallel.h"

void ClearLockedPixels(MattingTool& locks, const VumoViewBase& view, const Zuv::IntExtent& part,
                       RgbaPixel* pixels) {
    VumoDocument& document = view.document();
    const ShownPixels shown(view, part);
    const int left = shown.columns.front(), right = shown.columns.back();
    const std::size_t width = shown.columns.size(), height = shown.rows.size();
    document.paintingState.depthBitmap();  // composes what nobody has looked at yet, before others ask for it
    SharePixelsAmongCores(std::int64_t(width * height), int(height), [&](int line) {
        RgbaPixel* const row = pixels + std::size_t(line) * width;
        const int y = shown.rows[std::size_t(line)];
        // One entry for each document pixel from left to right. Enlarged, several view pixels
        // share one; reduced, the pixels skipped between them stay 0.
        std::vector<float> coverage(std::size_t(right - left + 1));
        for (std::size_t i = 0; i < width; ++i)
            if (row[i].alpha != 0) coverage[std::size_t(shown.columns[i] - left)] = 1;
        locks.processAcrossTiles(document, left, y, coverage);
        // The locks bring down to 0 what they hold back. What was transparent has 0 as well and
        // loses nothing.
        for (std::size_t i = 0; i < width; ++i)
            if (coverage[std::size_t(shown.columns[i] - left)] == 0) row[i] = {};
    });
}
