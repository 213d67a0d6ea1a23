#pragma once

#include "tvlmain/brush/applicator.h"
#include "tvlmain/multifill/multifillstyles.h"
#include "tvlmain/programpart.h"
#include "tvlmain/tools.h"

// One click applies all styles of a category to the picture, one after the other, as if the user had chosen
// each and used its tool there. All of it is one step for undo.
class MultiFill final : public Applicator {
public:
    explicit MultiFill(MultiFillSettings itsSettings) : settings(std::move(itsSettings)) {}

    void applyStroke(VumoDocument&, VumoViewBase&, const std::vector<StrokePoint>& points) override;
    void beginStroke(VumoDocument&, VumoViewBase&, const StrokePoint& point) override;
    bool addPoint(VumoDocument&, VumoViewBase&, const StrokePoint&) override { return false; }
    void endStroke(VumoDocument&, VumoViewBase&) override;
    void activate() override;
    int undoMessage() const override;
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override;

private:
    const MultiFillSettings settings;
    StrokePoint point{};
};

// What a run needs of the program's tools.
class MultiFillTools : public ProgramPart<MultiFillTools> {
public:
    virtual bool isAvailable(ToolMode, EffectType) { return true; }
    // Has the texture tool take what the surface there reflects.
    virtual void captureTexture(VumoDocument&, PixelPoint) {}
};
