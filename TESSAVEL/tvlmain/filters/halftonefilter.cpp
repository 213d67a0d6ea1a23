/*
 * Paints the picture as ink on paper. beginStroke sets up the screen that decides between them, a
 * colour for each level and an empty store of levels; it has to come before processRow, which
 * looks up its row in that store. processRow asks the screen only for levels that it needs and
 * doesn't know yet, then turns levels into colours. endStroke lets go of the screen and the
 * levels.
 */
#include "tvlmain/filters/halftonefilter.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/filters/dithermatrix.h"
#include "tvlmain/filters/errordiffusion.h"
#include "tvlmain/filters/hilbertclusters.h"
#include "tvlmain/filters/linescreen.h"
#include "tvlmain/stages/alpharow.h"
#include "tvlmain/stages/depthrow.h"
#include "tvlmain/toolboxstate.h"

// Tabulates a parabola over the sum of the three channels, at most 3 · 255 = 765. It runs through
// 0 at black, 1 at white and the bias itself at middle grey. With a strong bias it leaves the
// range in between: 0.2 gives -0.008 at z = 0.1.
ToneCurve::ToneCurve(float bias) {
    for (int sum = 0; sum <= 765; ++sum) {
        const float z = float(sum) / 765;
        tones[sum] = (2 - 4 * bias) * z * z + (4 * bias - 1) * z;
    }
}

std::unique_ptr<HalftoneScreen> HalftoneFilter::makeScreen(VumoDocument& document) {
    const ToneCurve tone(settings.bias);
    switch (settings.halfType) {
        case FilterSettings::Ordered:
            return std::make_unique<DitherMatrix>(tone, DitherMatrix::ordered(16));
        case FilterSettings::Clustered:
            return std::make_unique<DitherMatrix>(tone, DitherMatrix::clustered(settings.cluster));
        case FilterSettings::Hilbert:
            return std::make_unique<HilbertClusters>(tone, settings.interval, document, settings.restore);
        case FilterSettings::LineScreen:
            return std::make_unique<LineScreen>(tone, settings, document);
        // Diffusion comes here, and so does any type that isn't known.
        default:
            if (settings.errorDiffusion) return std::make_unique<ErrorDiffusion>(tone, document);
            return std::make_unique<RandomDither>(tone, settings.randomDither);
    }
}

void HalftoneFilter::beginStroke(int, int, VumoDocument& document) {
    inFull = {document, settings.restore};
    screen = makeScreen(document);
    // Without this the rows would keep the levels of an earlier stroke, as resize leaves existing
    // elements alone.
    levels.clear();
    levels.resize(document.height());

    constexpr RgbPixel black, sepia{108, 36, 0};
    const RgbPixel ink = settings.colourType == FilterSettings::BlackInk   ? black
                         : settings.colourType == FilterSettings::SepiaInk ? sepia
                                                                           : Toolbox().recolourColour;
    for (int level = 0; level < 256; ++level) {
        // Level 0 is pure ink and 255 white, with an even blend between. Sepia's red of 108
        // becomes 181 at level 128.
        const auto channel = [&](int c) { return std::uint8_t(level + c * (255 - level) / 255.0); };
        colours[level] = {channel(ink.red), channel(ink.green), channel(ink.blue)};
    }
}

void HalftoneFilter::endStroke() {
    screen = nullptr;
    levels.clear();
}

void HalftoneFilter::processRow(StageRow& row, int first, int end) {
    const RgbaPixel* source = settings.restore ? row.base : row.composite;
    std::array<RgbaPixel, 256> shown;  // no row of a tile is wider
    if (inFull.changes()) {
        // Written at the same indices as in the source, so that the loops below can use either.
        std::transform(source + first, source + end, shown.begin() + first, inFull);
        source = shown.data();
    }
    std::vector<std::int16_t>& known = levels[row.y];
    if (known.empty()) known.resize(row.document->width(), HalftoneScreen::Unknown);
    std::int16_t* const level = known.data() + row.x;

    // A level that is known isn't asked for again, so going over a place twice in a stroke doesn't
    // change its dots.
    const auto isWanted = [&](int i) {
        return level[i] == HalftoneScreen::Unknown && row.coverage[i] != 0 && source[i].alpha != 0;
    };
    for (int i = first; i < end; ++i) {
        if (!isWanted(i)) continue;
        int stop = i + 1;
        while (stop < end && isWanted(stop)) ++stop;
        screen->screen(row.x + i, row.y, {source + i, std::size_t(stop - i)}, row.depth + i, level + i);
        // The pixel at stop has just been found unwanted, or is the end, so the loop's own step
        // may pass over it.
        i = stop;
    }
    for (int i = first; i < end; ++i) {
        // Transparent or uncovered pixels can still be Unknown, which is -1 and must not be used
        // as an index.
        const int paper = std::clamp<int>(level[i], 0, 255), alpha = source[i].alpha;
        row.colour[i] = colours[std::size_t(paper)];
        if (alpha == 255) continue;
        // Ink makes the pixel opaque, paper keeps its alpha: 100 becomes 255 at level 0 and stays
        // 100 at level 255.
        const RgbaPixel print = FromOverWhite(
            row.colour[i], alpha == 0 ? 0 : std::uint8_t(alpha + (255 - alpha) * (255 - paper) / 255));
        row.colour[i] = {print.red, print.green, print.blue};
        SetAlpha(row, i, print.alpha);
    }
    HandOnDepth(row, first, end);
}
