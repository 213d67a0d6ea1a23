#pragma once

#include <vector>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/filler/localfill.h"
#include "zuvvumo/facerects.h"
#include "zuvvumo/strokepoint.h"

// The fill tool: lays paint on the whole document or, in flood mode, on the region around the click that the
// matte admits.
class Filler final : public Applicator, public LocalFill::FillProcessor {
public:
    explicit Filler(bool flood);

    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>&) override;
    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint&) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override { return false; }
    // Which is when it fills, unless the user has stopped it before he let go of the mouse.
    void endStroke(VumoDocument&, VumoViewBase&) override;
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override;
    int undoMessage() const override;
    void activate() override;

    bool process(int first, int end, int y, VumoDocument& document) override;

protected:
    void runMatte(StageRow&, int first, int end) override;

private:
    void fill(VumoDocument&, VumoViewBase&);
    void fillRegion(VumoDocument&, VumoViewBase&);

    const bool flood;
    StrokePoint seed;
    std::vector<float> coverageRow;  // all 1, while it fills a region
    FaceRects changedRects;
};
