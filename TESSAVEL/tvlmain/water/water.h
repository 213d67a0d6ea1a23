#pragma once

#include <array>
#include <span>
#include <vector>

#include "tvlmain/filters/blockfilter.h"
#include "tvlmain/stages/pipelinetool.h"
#include "tvlmain/water/watersettings.h"
#include "tvlmain/water/wetlayer.h"
#include "zuvcore/transform.h"
#include "zuvvumo/tilebitmapaccess.h"

class FaceRects;

// Makes marks behave like wet paint: each drags along what the one before has left, and mixes in a colour.
// Tools that don't announce their marks, pen and fill, lay that colour alone.
class Water final : public EffectTool {
public:
    explicit Water(const WaterSettings& settings);

    void beginStroke(int x, int y, VumoDocument& document) override;
    void restart(int x, int y, VumoDocument& document) override { beginStroke(x, y, document); }
    void endStroke() override;
    void beginMark(const StrokePoint& at, PenMask& mask, VumoDocument& document) override;
    void processRow(StageRow& row, int first, int end) override;

    bool producesColour() const override { return true; }
    bool reprocessDabs() const override { return smear > 0 || wetness > 0; }
    bool replacesPaint() const override { return true; }
    int undoMessage() const override { return 1214; }

private:
    void rememberLastMark();
    void followMark(PixelPoint to);
    void wet(PenMask& mask, const FaceRects& region);
    PixelPoint draggedFrom(PixelPoint pixel) const;
    PixelPoint turnedFrom(const Zuv::Vector<3>& direction) const;  // on a cube map
    PixelPoint turnedFromFurtherIn(PixelPoint pixel) const;
    void findDragged(PixelPoint pixel, std::span<WaterCell> to);

    const float wetness, smear, pigment;  // 1 is all
    const bool restore, pigmentRestore;

    RgbPixel pigmentColour;
    Zuv::Handle<RgbaBitmap> source;  // the picture that is painted on
    ShownInFull inFull;
    Zuv::Handle<WetLayerBitmap> cells;        // null until the first mark
    TileBitmapAccess<WaterCell> here, there;  // both look at them: under the mark, and where it drags from
    float meanWetness = 1;                    // under the mark

    // What the present mark has painted. The cells get it when the next one comes, so that it doesn't matter
    // in which order a mark's pixels are painted.
    struct Run {
        int x, y, count;
    };
    std::vector<Run> runs;
    std::vector<RgbaPixel> painted;  // of all runs

    struct {
        std::array<RgbaPixel, 256> under;  // no row of a tile is wider
        std::array<WaterCell, 256> dragged;
        std::array<WaterCell, 256> wet;
    } gathered;  // for the row that is being painted

    int faceSize = 0;  // of a cube map
    bool isFirstMark = true;
    PixelPoint lastMark, drag;      // drag: from this mark to the last one
    Zuv::UniformTransform<3> turn;  // the same on a cube map, for directions
};
