#pragma once

#include "tvlmain/brush/brushapplicator.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/testing/viewof.h"
#include "zuvvumo/tilememory.h"

// A picture of 4000 × 3000 pixels that is painted on with marks of radius 100.

inline constexpr int Width = 4000, Height = 3000, Radius = 100;

// Brings the composite up to date, as a view does before it shows what has changed.
class BenchmarkView final : public ViewOf {
public:
    using ViewOf::ViewOf;
    void invalidate(const FaceRects&, bool) override {
        if (composes) document().flattenAll();
    }
    bool composes = false;
};

class Painting {
public:
    explicit Painting(const BrushSettings& settings) {
        SetTileFreeListSize(2000);  // as the program does
        document.createNew(BlankParams(Width, Height));
        ResetToolPipeline();
        SetCurrentApplicator(BrushApplicator::create(settings));
        begin({});  // the first run makes planes that all others share
        finish();
    }
    ~Painting() {
        finish();
        ResetToolPipeline();
    }
    void begin(StrokePoint at) { BeginApplicatorRun(document.paintingState, at, view); }
    void move(StrokePoint to) { AddStrokePoint(document.paintingState, to); }
    void finish() {
        if (GetActiveView()) FinishApplicatorStroke(document.paintingState, false);
    }

    // A run that has laid one mark, so that its tiles are made.
    void beginAnew() {
        finish();
        begin({Middle, Middle});
        layMark();
    }
    void layMark() { move({Middle, Middle}); }

    TestDocument document;
    BenchmarkView view{document};

private:
    static constexpr int Middle = 1000;
};

inline BrushSettings brush(int type) {
    BrushSettings settings;
    settings.type = type;
    settings.size = 2 * Radius;
    // As large on the picture, whose pixels are as wide as its units.
    settings.modelSize = 2 * Radius;
    return settings;
}
