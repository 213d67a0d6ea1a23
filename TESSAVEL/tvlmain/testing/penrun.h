#pragma once

#include <gtest/gtest.h>

#include "tvlmain/brush/paint.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/pen/pen.h"
#include "tvlmain/program.h"
#include "tvlmain/testing/testroom.h"
#include "tvlmain/testing/viewof.h"

class ZoomedView : public ViewOf {
public:
    using ViewOf::ViewOf;
    Zuv::Point<2> pixelToView(const Zuv::Point<2>& p) const override { return {p.x * zoom, p.y * zoom}; }
    void invalidate(const FaceRects& rects, bool) override { redrawn.push_back(rects); }

    double zoom = 100;  // the pen takes a click that moved by 10 points for none
    std::vector<FaceRects> redrawn;
};

// A document, a view of it, and the pen as the user's tool.
class PenRun : public testing::Test {
protected:
    void SetUp() override {
        UseTestTexts();
        ResetToolPipeline();
    }
    void TearDown() override {
        CloseApplicatorRun(document.paintingState);
        ResetToolPipeline();
    }
    void usePen(const PenSettings& settings) { SetCurrentApplicator(Pen::create(settings)); }

    // As the mouse gives them: pressed, moved to the point and let go.
    void drag(StrokePoint from, StrokePoint to) {
        BeginApplicatorRun(state(), from, view);
        AddStrokePoint(state(), from);
        AddStrokePoint(state(), to);
        FinishApplicatorStroke(state(), true);
    }
    void click(int x, int y) { drag({x, y}, {x, y}); }
    bool pressReturn() { return GetCurrentApplicator()->handleEnterKey(); }

    // How much of the white pixel the black pen has covered, in percent.
    int covered(int x, int y) { return (255 - document.compositeColourAt(x, y).green) * 100 / 255; }
    // The same for the rest of a row: "..5##.", a digit for each tenth.
    std::string row(int x, int y, int count) {
        std::string text;
        for (int i = 0; i < count; ++i) {
            const int share = covered(x + i, y);
            text += share == 0 ? '.' : share == 100 ? '#' : char('0' + share / 10);
        }
        return text;
    }
    PaintingState& state() { return document.paintingState; }

    TestDocument document;
    ZoomedView view{document};
};
