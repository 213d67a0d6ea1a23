/*
 * Translates the command number in a style into an operation on the document. DoStyleCommand
 * checks the number and calls through a table whose entries share one signature: some use the
 * style's blend fields or the clicked point, the others ignore them. The position in the table is
 * the stored number, so entries can't be reordered without changing what existing styles do.
 */
#include <algorithm>
#include <iterator>

#include "tvlmain/compositing/compositing.h"
#include "tvlmain/compositing/currentlayer.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/document.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/multifill/multifill.h"
#include "tvlmain/multifill/multifillrun.h"
#include "tvlmain/stages/blendtype.h"
#include "tvlmain/stereo/stereopair.h"

namespace {

using Command = void (*)(const TsvStyle&, VumoDocument&, PixelPoint);

void bakeAllCutouts(const TsvStyle&, VumoDocument& document, PixelPoint) {
    if (!document.floatingCutouts) return;
    document.floatingCutouts->markAll();
    BakeCutouts(document, false, true);  // where the fills that follow don't hide them
}

// An unknown blend type becomes 0 instead of reaching the layer. The amount is a percentage: 35
// gives 0.35, while 250 is clamped and gives 1.
void blendLayer(const TsvStyle& style, VumoDocument& document, PixelPoint) {
    const bool isKnown = style.layerBlendType >= 0 && style.layerBlendType < BlendTypeCount;
    SetCurrentLayerBlend(document, isKnown ? style.layerBlendType : 0,
                         float(std::clamp(style.layerBlendAmount, 0, 100)) / 100);
}

// The depth at the clicked point is handed over with the capture, so the place of the click
// matters here.
void captureView(const TsvStyle&, VumoDocument& document, PixelPoint at) {
    CaptureStereoPair(document, StereoSettings::TwoLayers, Zuv::Angle::fromDegrees(0.25),
                      document.compositeDepthAt(at.x, at.y));
}

// By the numbers that styles store, from 1.
constexpr Command commands[] = {
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { document.flattenAll(); },
    [](const TsvStyle&, VumoDocument& document, PixelPoint) {
        document.autoLevels();
        DocumentChanged(document, Changed::Picture);
    },
    [](const TsvStyle&, VumoDocument& document, PixelPoint at) {
        // The base class does nothing here, so the command has an effect only where an override is
        // in use.
        MultiFillTools::current().captureTexture(document, at);
    },
    bakeAllCutouts,
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { AppendNewLayer(document); },
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { SelectEndLayer(document, true); },
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { SelectEndLayer(document, false); },
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { SelectLayerAbove(document); },
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { SelectLayerBelow(document); },
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { SetCurrentLayerVisible(document, true); },
    [](const TsvStyle&, VumoDocument& document, PixelPoint) { SetCurrentLayerVisible(document, false); },
    blendLayer,
    captureView,
};

}  // namespace

// Number 1 is commands[0] and 13, the last, is commands[12]. For 0 or 14 nothing happens, and
// nothing is reported.
void DoStyleCommand(const TsvStyle& style, VumoDocument& document, PixelPoint at) {
    if (style.command >= 1 && style.command <= int(std::size(commands)))
        commands[style.command - 1](style, document, at);
}
