#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "tvlmain/penmask/penmask2d.h"
#include "tvlmain/stages/stagerow.h"

// What a mark covers, wherever it lies: all of its dabs as one mask. That takes a while to make, and many
// marks look like the last one.
class WholeMark {
public:
    WholeMark(std::vector<PenMask2d::Part> dabs, DabOverlap overlap, VumoDocument& document);

    bool isMadeOf(const std::vector<PenMask2d::Part>& dabs) const { return dabs == dabs_; }
    double work() const;  // to make the mask, unless it is there, and to lay it; in pixels
    void makeMask();
    const Zuv::Handle<PenMask2d>& mask() const { return mask_; }

private:
    std::vector<PenMask2d::Part> dabs_;
    DabOverlap overlap_;
    VumoDocument& document_;
    Zuv::Handle<PenMask2d> mask_;
};

struct MarkPaint {
    RgbPixel colour;
    float opacity = 1;
};

// Marks that don't look at each other, to be laid together: each tile takes its own, in their order, on all
// cores.
class WaitingMarks {
public:
    void add(PixelPoint at, const MarkPaint& paint, const std::shared_ptr<WholeMark>& mark);
    bool areMany() const;  // to lay them takes a moment by now

    // Gets a run of pixels that a mark covers, from several threads at once. The colour is still to be made.
    using Lay = std::function<void(StageRow& row, int first, int end, const MarkPaint& paint)>;
    // Returns what has changed, and leaves it to the caller to have that composed again. No mark waits any
    // more.
    FaceRects layAll(VumoDocument& document, const Lay& lay);

private:
    struct Waiting {
        PixelPoint at;
        MarkPaint paint;
        std::shared_ptr<WholeMark> mark;
        PenMask2d::Place place;
        FaceRects region;
    };
    class Tile;
    void place(const VumoDocument& document);
    std::vector<Tile> tiles(VumoDocument& document) const;

    std::vector<Waiting> marks_;
    double work_ = 0;
};
