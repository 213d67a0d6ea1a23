/*
 * The base for tests that paint: a document, a view that records its refreshes, and mouse-like
 * steps to drive an applicator. A stroke goes through press, drag and finish in that order, and
 * paint does all of it for a list of points. The darkness helpers then measure the result in the
 * composite picture.
 */
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "tvlmain/brush/applicator.h"
#include "tvlmain/brush/paint.h"
#include "tvlmain/document/applicatorrun.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/program.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/testing/viewof.h"
#include "zuvvumo/facerects.h"

// A view that remembers what it was to show.
class TestView final : public ViewOf {
public:
    using ViewOf::ViewOf;
    void invalidate(const FaceRects& changed, bool deferred) override {
        refreshed.push_back(changed);
        (deferred ? intermediate : final) += 1;
    }

    std::vector<FaceRects> refreshed;
    int intermediate = 0, final = 0;
};

// Paints in black on a white document.
class Strokes : public testing::Test {
protected:
    void SetUp() override {
        UseTestTexts();
        ResetToolPipeline();
    }
    void TearDown() override {
        // Ends a stroke that a test left open, before the pipeline is reset.
        if (GetActiveView()) finish();
        ResetToolPipeline();
    }

    // As a view passes the mouse on: the press is also the first point.
    void press(const StrokePoint& at) {
        // On failure only press returns; the caller carries on.
        ASSERT_EQ(BeginApplicatorRun(document.paintingState, at, view), 0);
        drag(at);
    }
    void drag(const StrokePoint& to) { AddStrokePoint(document.paintingState, to); }
    void finish() { FinishApplicatorStroke(document.paintingState, false); }
    void paint(const Zuv::Handle<Applicator>& applicator, const std::vector<StrokePoint>& points) {
        SetCurrentApplicator(applicator);
        // Needs at least one point, as front() of an empty list is undefined.
        press(points.front());
        for (std::size_t i = 1; i < points.size(); ++i) drag(points[i]);
        finish();
    }

    // 0 where nothing was laid, 255 where black covers all.
    int darkness(int x, int y) { return 255 - document.compositeColourAt(x, y).green; }
    int darkness(PixelPoint p) { return darkness(p.x, p.y); }
    double totalDarkness() {
        double sum = 0;
        for (int y = 0; y < document.height(); ++y)
            for (int x = 0; x < document.width(); ++x) sum += darkness(x, y) / 255.0;
        return sum;
    }
    void wipe() {
        const int width = document.width(), height = document.height();
        document.reset();
        document.createNew(BlankParams(width, height));
    }

    TestDocument document;
    // Declared after the document, which it is built from.
    TestView view{document};
};
