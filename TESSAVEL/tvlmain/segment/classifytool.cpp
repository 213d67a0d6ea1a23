/*
 * Paints rows from a bitmap of regions that stays the same for a whole stroke. beginStroke adopts
 * the kept bitmap or has a new one computed, processRow copies colour and alpha out of it, and
 * endStroke lets go of it. Outside a stroke, or after a cancelled computation, there is no bitmap,
 * and rows then get zero coverage.
 */
#include "tvlmain/segment/classifytool.h"

#include <algorithm>

#include "tvlmain/document/document.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/segment/regionclassifier.h"
#include "tvlmain/stages/alpharow.h"
#include "tvlmain/stages/depthrow.h"

namespace {

class ClassifyToolImp final : public EffectTool {
public:
    ClassifyToolImp(const ClassifySettings& itsSettings, const Classification& itsKept)
        : settings(itsSettings), kept(itsKept) {}

    void beginStroke(int, int, VumoDocument& document) override {
        inFull = {document, settings.restore};
        // isOf() is asked first, so kept.regions is followed only when it holds. The geometry has
        // to agree as well, because processRow reads the bitmap at the row's own coordinates.
        const bool fits =
            kept.isOf(document.serialNumber, settings) && kept.regions->geometry() == document.tileGeometry();
        regions = fits ? kept.regions : ComputeClassification(document, settings);
        if (regions) return;
        // Null means that the user cancelled. Rows may still arrive after stop(), which is why
        // processRow copes with null.
        if (const auto running = GetActiveApplicator()) running->stop();
    }
    void endStroke() override { regions = nullptr; }

    void processRow(StageRow& row, int first, int end) override {
        HandOnDepth(row, first, end);
        TileHandle tile;
        const RgbaPixel* const pixels = regions ? regions->pixelForRead(row.x, row.y, tile) : nullptr;
        if (!pixels) {
            std::fill(row.coverage + first, row.coverage + end, 0.0f);
            return;
        }
        for (int i = first; i < end; ++i) {
            row.colour[i] = {pixels[i].red, pixels[i].green, pixels[i].blue};
            if (pixels[i].alpha != 255) SetAlpha(row, i, inFull(pixels[i].alpha));
        }
    }

    bool sharesRows() const override { return true; }
    bool replacesPaint() const override { return true; }
    int undoMessage() const override { return FilterUndoMessage; }

private:
    const ClassifySettings settings;
    const Classification kept;
    ShownInFull inFull;
    Zuv::Handle<RgbaBitmap> regions;  // during a stroke
};

}  // namespace

Zuv::Handle<EffectTool> MakeClassifyTool(const ClassifySettings& settings, const Classification& kept) {
    return Zuv::MakeHandle<ClassifyToolImp>(settings, kept);
}
