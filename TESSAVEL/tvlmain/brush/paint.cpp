/*
 * Makes the colours of a row and lays them in the layer. Paint starts them from the base over
 * white, LinearRecolour draws them towards one colour, and Blender mixes them into the layer's
 * pixels by coverage and opacity. They hand results on in the StageRow's buffers, so Paint, which
 * overwrites the colours, has to come before the recolouring.
 */
#include "tvlmain/brush/paint.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tvlmain/brush/markdynamics.h"
#include "tvlmain/document/document.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stages/depthrow.h"
#include "zuvcore/colour.h"
#include "zuvcore/random.h"
#include "zuvcore/rounding.h"

namespace {

// Seeded once, at the first call; later calls carry on with the same sequence.
Zuv::QuickRandom& jitterSeed() {
    static Zuv::QuickRandom random(Zuv::SharedRandom().next());
    return random;
}

}  // namespace

void Paint::processRow(StageRow& row, int first, int end) {
    HandOnDepth(row, first, end);
    for (int i = first; i < end; ++i) row.colour[i] = OverWhite(row.base[i]);
}

void LinearRecolour::processRow(StageRow& row, int first, int end) {
    if (!(share > 0)) return;
    const RgbPixel to = jittered ? jitteredColour : colour;
    for (int i = first; i < end; ++i) {
        if (!(row.coverage[i] > 0)) continue;
        RgbPixel& c = row.colour[i];
        c = share >= 1 ? to : ColourTowards(c, to, share);
    }
}

void LinearRecolour::jitterColour(int amount, int mode) {
    // Starts from the set colour, not the last variant, so repeated calls don't drift away from
    // it.
    jitteredColour = ColourJitter(colour, amount, mode);
    jittered = true;
}

void Blender::processRow(StageRow& row, int first, int end) {
    TileHandle tile;
    // A target that was looked up beforehand is used as it is. Without any pixels nothing is
    // blended.
    RgbaPixel* const pixels = row.target ? row.target : row.document->layerColourPixel(row.x, row.y, tile);
    if (pixels)
        BlendPaintRow(pixels, row.colour, row.layer, blendType, opacity, row.coverage, first, end, row.x,
                      row.y, row.document->isCubeMap() ? row.document->height() : 0, row.alpha);
}

RgbPixel ColourJitter(RgbPixel colour, int amount, int mode) {
    if (amount == 0 || mode < 0 || mode > 4) return colour;
    const auto unit = [] { return jitterSeed().unit(); };
    const auto either = [&] { return 2 * unit() - 1; };  // from -1 to 1
    const auto wanted = static_cast<JitterMode>(mode);
    if (wanted == JitterMode::Rgb) {
        const auto vary = [&](std::uint8_t c) {
            // With an amount of 20, a value of 250 varies between 230 and 270, and what exceeds
            // 255 is cut to it.
            return static_cast<std::uint8_t>(std::clamp(static_cast<int>(c + either() * amount), 0, 255));
        };
        const std::uint8_t red = vary(colour.red), green = vary(colour.green), blue = vary(colour.blue);
        return {red, green, blue};
    }
    const auto affects = [&](JitterMode one) { return wanted == JitterMode::Hls || wanted == one; };
    // The range is cut before the draw, so results don't pile up at 0 or 1: 0.9 with an amount of
    // 30 is drawn evenly from 0.6 to 1.
    const auto within = [&](double value) {
        const double room = std::min(amount, 100) / 100.0;
        const double low = std::max(value - room, 0.0), high = std::min(value + room, 1.0);
        return low + unit() * (high - low);
    };
    const Zuv::Colour c = Zuv::Colour::fromRGB(colour.red / 255.0, colour.green / 255.0, colour.blue / 255.0);
    Zuv::Angle hue = c.hlsHue();
    double lightness = c.lightness(), saturation = c.hlsSaturation();
    if (affects(JitterMode::Hue))
        hue -= Zuv::Angle::fromRadians(either() * std::min(amount, 180) * std::numbers::pi / 180);
    if (affects(JitterMode::Lightness)) lightness = within(lightness);
    if (affects(JitterMode::Saturation)) saturation = within(saturation);
    const Zuv::Colour varied = Zuv::Colour::fromHLS(hue, lightness, saturation);
    return {Zuv::RoundToByte(varied.red() * 255), Zuv::RoundToByte(varied.green() * 255),
            Zuv::RoundToByte(varied.blue() * 255)};
}
