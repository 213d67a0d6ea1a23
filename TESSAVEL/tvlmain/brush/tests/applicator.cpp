/*
 * Tests how a run of an applicator goes through the tool pipeline into a document, from its first
 * point to its undo step. RowApplicator lays fixed rows of coverage, and CountingPaint counts the
 * pixels that the pipeline asks for, so that the tests can tell painting from skipping. Run gives
 * each test a blank picture and resets the tools, which are shared by the whole program. Most runs
 * go through BeginApplicatorRun, AddStrokePoint and FinishApplicatorStroke; some are then done
 * again, undone or broken off. Two tests at the end check coverage spans and colour jitter by
 * themselves.
 */
#include "tvlmain/brush/applicator.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <numeric>

#include "tvlmain/brush/markdynamics.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/stages/coverage.h"
#include "tvlmain/testing/strokes.h"

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Black{0, 0, 0, 255};

// Lays one row of coverage at each point.
class RowApplicator final : public Applicator {
public:
    explicit RowApplicator(std::vector<float> row, bool cached = false) : coverage(std::move(row)) {
        usesCache = cached;
    }
    // The first point is painted here already, so a run that begins and ends at once leaves a
    // mark.
    void beginStroke(VumoDocument& document, VumoViewBase& view, const StrokePoint& point) override {
        Applicator::beginStroke(document, view, point);
        addPoint(document, view, point);
    }
    // A point with flags is painted but answered with false, which keeps it out of the run's
    // stored points. The exception comes before anything is painted.
    bool addPoint(VumoDocument& document, VumoViewBase&, const StrokePoint& point) override {
        if (hasNoMemory) throw std::bad_alloc();
        changed = applyCoverageRow(document, point.x, point.y, 0, int(coverage.size()), coverage.data());
        return point.flags == 0;
    }
    // Needs at least one point. It begins and ends the stroke itself, as the whole of it is played
    // at once.
    void applyStroke(VumoDocument& document, VumoViewBase& view,
                     const std::vector<StrokePoint>& points) override {
        beginStroke(document, view, points.front());
        for (std::size_t i = 1; i < points.size(); ++i) addPoint(document, view, points[i]);
        endStroke(document, view);
    }
    void activate() override { shown = this; }
    int undoMessage() const override { return 1100; }
    Zuv::Handle<Thumb> makeMark(ThumbInfo&) override { return {}; }

    std::vector<float> coverage;
    FaceRects changed;
    bool hasNoMemory = false;
    static inline const Applicator* shown = nullptr;  // whose cursor it is
};

class CountingPaint final : public Paint {
public:
    // Counts before painting, and by the span asked for: the same pixel counts again each time the
    // pipeline wants its colour.
    void processRow(StageRow& row, int first, int end) override {
        pixels += end - first;
        ++rows;
        Paint::processRow(row, first, end);
    }
    int pixels = 0, rows = 0;
};

class Run : public testing::Test {
protected:
    void SetUp() override {
        UseTestTexts();
        ASSERT_EQ(document.createNew(BlankParams(200, 50)), 0);
        ResetToolPipeline();
        SetCurrentEffectTool(effect);
    }
    // A test may leave its run open. It has to end before the document goes, or the next test
    // would find it still active.
    void TearDown() override {
        if (GetActiveView()) FinishApplicatorStroke(document.paintingState, false);
        ResetToolPipeline();
    }
    // Makes a fresh applicator the current one; the handle lets a test change it later or look
    // into it.
    Zuv::Handle<RowApplicator> use(std::vector<float> coverage, bool cached = false) {
        const auto applicator = Zuv::MakeHandle<RowApplicator>(std::move(coverage), cached);
        SetCurrentApplicator(applicator);
        return applicator;
    }
    PaintingState& state() { return document.paintingState; }

    TestDocument document;
    TestView view{document};
    Zuv::Handle<CountingPaint> effect = Zuv::MakeHandle<CountingPaint>();
};

}  // namespace

TEST_F(Run, MarksThatOverlapDontPileUp) {
    const auto applicator = use({0.5f});
    ASSERT_EQ(BeginApplicatorRun(state(), {10, 10}, view), 0);
    // Half of black over white is 127. The second mark leaves half of that half, a quarter of 255,
    // which is 64.
    EXPECT_EQ(document.compositeColourAt(10, 10), (RgbaPixel{127, 127, 127, 255}));
    AddStrokePoint(state(), {10, 10});
    EXPECT_EQ(document.compositeColourAt(10, 10),
              (RgbaPixel{64, 64, 64, 255}));  // 0.75 of black over the white
    // One for each point: without a cache the half covered pixel is coloured anew.
    EXPECT_EQ(effect->pixels, 2);
    ASSERT_EQ(FinishApplicatorStroke(state(), true), 0);
    EXPECT_EQ(state().undoBuffer()->undoLabel(), 1100);
    EXPECT_EQ(GetActiveView(), nullptr);
    EXPECT_TRUE(state().canReapply());
    EXPECT_TRUE(document.modified);
}

TEST_F(Run, AFullyCoveredPixelIsPaintedOnce) {
    use({1, 1, 1});
    BeginApplicatorRun(state(), {10, 10}, view);
    AddStrokePoint(state(), {11, 10});
    // The first mark covers 10 to 12, the second 11 to 13. Just 13 is new, so 3 + 1.
    EXPECT_EQ(effect->pixels, 4);
}

TEST_F(Run, RowsAreCutAtTheImageAndAtTiles) {
    const auto applicator = use(std::vector<float>(120, 1.0f));
    BeginApplicatorRun(state(), {-60, 10}, view);
    // Of 120 pixels from -60 on, those from 0 to 59 are in the picture.
    EXPECT_EQ(effect->pixels, 60);
    AddStrokePoint(state(), {100, 20});
    // From 100 to the last column, 199, are 100 more.
    EXPECT_EQ(effect->pixels, 160);
    // One row for the first mark. The second crosses tile borders at 128 and 192, which makes
    // three.
    EXPECT_EQ(effect->rows, 4);  // tiles of 64 pixels
    EXPECT_EQ(applicator->changed[0], Zuv::IntExtent({100, 20}, {199, 20}));
    // Above, below and to the right, each by a single pixel, where an inexact comparison would
    // show.
    for (const StrokePoint& outside : {StrokePoint{10, -1}, StrokePoint{10, 50}, StrokePoint{200, 5}})
        AddStrokePoint(state(), outside);
    EXPECT_EQ(effect->pixels, 160);
    EXPECT_TRUE(applicator->changed.isEmpty());
    EXPECT_EQ(document.compositeColourAt(59, 10), Black);
    EXPECT_EQ(document.compositeColourAt(60, 10), White);
}

TEST_F(Run, CachedColoursAreMadeOnce) {
    use({0.5f, 0.5f}, true);
    BeginApplicatorRun(state(), {10, 10}, view);
    AddStrokePoint(state(), {11, 10});
    // The marks cover 10 to 11 and 11 to 12: four pixels, but three different ones. The colour of
    // 11 comes from the cache, while its coverage still grows to 0.75.
    EXPECT_EQ(effect->pixels, 3);
    EXPECT_EQ(document.compositeColourAt(11, 10), (RgbaPixel{64, 64, 64, 255}));
}

TEST_F(Run, KeepsThePointsThatTheApplicatorTakes) {
    use({1});
    const auto wood = document.createMaterial(L"wood", {1, 2, 3}, false, false);
    BeginApplicatorRun(state(), {1, 1}, view);
    AddStrokePoint(state(), {2, 1});
    AddStrokePoint(state(), {3, 1, 1, 0x200});
    // Three points were sent; the one with flags was refused.
    EXPECT_EQ(state().strokePoints().size(), 2u);
    FinishApplicatorStroke(state(), true);
    // With the run over there is nothing to add to, and the point is turned down with -13.
    EXPECT_EQ(AddStrokePoint(state(), {4, 1}), -13);

    // Done again in another colour, it takes the place of the first one.
    SetCurrentRecolourTool(Zuv::MakeHandle<LinearRecolour>(RgbPixel{200, 0, 0}, 1.0f));
    VumoViewBase* in = &view;
    ASSERT_EQ(DoDocumentOperation(state(), DocumentOperation::Reapply, in), 0);
    EXPECT_EQ(document.compositeColourAt(2, 1), (RgbaPixel{200, 0, 0, 255}));
    EXPECT_TRUE(document.hasMaterial(wood));  // made before it, and perhaps for it

    // A tool that doesn't paint leaves it alone.
    SetCurrentApplicator(nullptr);
    EXPECT_EQ(DoDocumentOperation(state(), DocumentOperation::Reapply, in), -13);
    EXPECT_EQ(document.compositeColourAt(2, 1), (RgbaPixel{200, 0, 0, 255}));
    // Reapply has put its step in place of the first one, so a single undo empties the buffer.
    state().undoBuffer()->undo();
    EXPECT_FALSE(state().undoBuffer()->canUndo());
}

// The locks may have refused it, or a text was missing.
TEST_F(Run, OneThatLeftNothingIsDoneAgainWithoutTakingAnythingBack) {
    VumoViewBase* in = &view;
    // Each is a click of one pixel; a coverage of 0 makes a run that changes nothing.
    const auto run = [&](StrokePoint at, float coverage) {
        use({coverage});
        BeginApplicatorRun(state(), at, view);
        FinishApplicatorStroke(state(), true);
    };
    const auto again = [&](float coverage) {
        use({coverage});
        return DoDocumentOperation(state(), DocumentOperation::Reapply, in);
    };
    run({1, 1}, 1);
    document.setModified(false);
    state().undoBuffer()->markSavedState();
    run({2, 2}, 0);
    // Neither the run nor its repetition paints, so the saved state must still count as unchanged.
    ASSERT_EQ(again(0), 0);
    EXPECT_FALSE(document.modified);
    // Now the topmost step isn't the run's. Reapply may not undo it, nor the stroke at 1, 1 below
    // it.
    state().undoBuffer()->record(33588);  // a layer was hidden
    ASSERT_TRUE(state().canReapply());
    ASSERT_EQ(again(1), 0);
    EXPECT_EQ(document.compositeColourAt(1, 1), Black);
    EXPECT_EQ(document.compositeColourAt(2, 2), Black);

    // From now on that is the last one. When it comes to nothing, redo has it.
    ASSERT_EQ(again(0), 0);
    EXPECT_EQ(document.compositeColourAt(1, 1), Black);
    EXPECT_EQ(document.compositeColourAt(2, 2), White);
    DoDocumentOperation(state(), DocumentOperation::Redo);
    EXPECT_EQ(document.compositeColourAt(2, 2), Black);
    EXPECT_TRUE(state().canReapply());

    // The run leaves no step, so undo takes the one before it. Doing the empty run again would
    // then surprise.
    run({3, 3}, 0);
    DoDocumentOperation(state(), DocumentOperation::Undo);
    EXPECT_FALSE(state().canReapply()) << "the user would expect the one that has just gone";
}

// A material that came with the stroke is no reason to forget it.
TEST_F(Run, OneThatBroughtAMaterialComesBackWithItWhenItCantBeDoneAgain) {
    use({1});
    BeginApplicatorRun(state(), {1, 1}, view);
    // Made while the run is on, so that it belongs to the same step as the stroke.
    const auto wood = document.createMaterial(L"wood", {1, 2, 3}, false, false);
    FinishApplicatorStroke(state(), true);
    use({0});
    VumoViewBase* in = &view;
    // The stroke is taken back and its repetition paints nothing; redo must still hold the first
    // one.
    ASSERT_EQ(DoDocumentOperation(state(), DocumentOperation::Reapply, in), 0);
    EXPECT_EQ(document.compositeColourAt(1, 1), White);
    DoDocumentOperation(state(), DocumentOperation::Redo);
    EXPECT_EQ(document.compositeColourAt(1, 1), Black);
    use({1});
    BeginApplicatorRun(state(), {2, 2}, view);
    FinishApplicatorStroke(state(), true);
    // Takes back the second stroke alone.
    DoDocumentOperation(state(), DocumentOperation::Undo);
    EXPECT_TRUE(document.hasMaterial(wood)) << "it belongs to the first one";
}

TEST_F(Run, WhatIsPaintedAfterSavingIsNotSaved) {
    const auto file = std::filesystem::temp_directory_path() / "saved in a stroke.vmx";
    use({1});
    BeginApplicatorRun(state(), {1, 1}, view);
    // Saving in the middle of a run leaves the run going: the next point still belongs to it.
    ASSERT_EQ(DoDocumentOperation(state(), DocumentOperation::SaveAs, file), 0);
    std::filesystem::remove(file);
    AddStrokePoint(state(), {2, 1});
    FinishApplicatorStroke(state(), true);
    EXPECT_TRUE(document.modified);
    DoDocumentOperation(state(), DocumentOperation::Undo);  // the file has the first point
    // Undo removes both points, while the saved picture has one, so the two differ again.
    EXPECT_TRUE(document.modified);
}

TEST_F(Run, LeavesNoSeamsInAPanorama) {
    document.reset();
    // Six faces of 64 pixels side by side.
    ASSERT_EQ(document.createNew(BlankParams(384, 64, NewDocumentParams::CubeMap)), 0);
    use({1});
    ASSERT_EQ(BeginApplicatorRun(state(), {63, 30}, view), 0);
    FinishApplicatorStroke(state(), false);
    // Columns 63 and 64 are the two sides of one edge between faces, so painting one has to fill
    // the other.
    EXPECT_EQ(document.compositeColourAt(64, 30), Black);
}

TEST_F(Run, GoesOnOnTheLayerThatBecomesCurrent) {
    use({0.5f});
    BeginApplicatorRun(state(), {1, 1}, view);
    document.layers.emplace_back();
    document.currentLayer = 1;
    // Coverage counts for each layer by itself: here the mark gives an alpha of 127, not the 191
    // that two halves on one layer would make.
    AddStrokePoint(state(), {1, 1});
    AddStrokePoint(state(), {2, 1});
    FinishApplicatorStroke(state(), true);
    TileHandle holder;
    EXPECT_EQ(*document.layerColourPixel(1, 1, holder), (RgbaPixel{0, 0, 0, 127}));
    EXPECT_EQ(*document.layerColourPixel(2, 1, holder), (RgbaPixel{0, 0, 0, 127}));
}

TEST_F(Run, LeavesTheCursorToAToolChosenMeanwhile) {
    use({1});
    BeginApplicatorRun(state(), {1, 1}, view);
    const auto chosen = use({1});
    FinishApplicatorStroke(state(), true);
    // Activation sets the shown applicator, so ending the run must not activate the old one again.
    EXPECT_EQ(RowApplicator::shown, chosen.get());
}

// Else its next step would reach an applicator that has only begun to begin.
TEST_F(Run, EndsWhenThereIsNoMemoryForIt) {
    const auto applicator = use({1});
    applicator->hasNoMemory = true;
    EXPECT_THROW(BeginApplicatorRun(state(), {1, 1}, view), std::bad_alloc);
    // The failure at the first point has to undo the beginning as well: no active view, no change.
    EXPECT_EQ(GetActiveView(), nullptr);
    EXPECT_FALSE(document.modified);

    applicator->hasNoMemory = false;
    ASSERT_EQ(BeginApplicatorRun(state(), {1, 1}, view), 0);
    applicator->hasNoMemory = true;
    EXPECT_THROW(AddStrokePoint(state(), {2, 1}), std::bad_alloc);
    // A failure later on ends the run, too, but what was painted before it stays and can be
    // undone.
    EXPECT_EQ(AddStrokePoint(state(), {3, 1}), -13);
    EXPECT_EQ(document.compositeColourAt(1, 1), Black);
    ASSERT_EQ(state().undoBuffer()->undo(), 0);
    EXPECT_EQ(document.compositeColourAt(1, 1), White);
}

TEST_F(Run, ThatOfAnotherPictureEndsAsAStepOfItsOwn) {
    // Remembers the last document whose pixels were reported as changed.
    struct Windows final : DocumentDisplay {
        Windows() { install(); }
        void documentChanged(VumoDocument& changed, int what) override {
            if (what & Changed::Pixels) updated = &changed;
        }
        const VumoDocument* updated = nullptr;
    } windows;
    TestDocument second;
    ASSERT_EQ(second.createNew(BlankParams(50, 50)), 0);
    TestView viewOfSecond(second);
    use({1});
    // Two strokes, of which the second is left open for the run in the other picture to end.
    for (const int x : {1, 2}) {
        ASSERT_EQ(BeginApplicatorRun(state(), {x, 1}, view), 0);
        if (x == 1) FinishApplicatorStroke(state(), true);
    }
    ASSERT_EQ(BeginApplicatorRun(second.paintingState, {5, 5}, viewOfSecond), 0);
    EXPECT_EQ(windows.updated, &document);
    FinishApplicatorStroke(second.paintingState, true);
    // One step takes back 2, 1 alone, so the open run had become a step apart from the finished
    // one.
    ASSERT_EQ(state().undoBuffer()->undo(), 0);
    EXPECT_EQ(document.compositeColourAt(2, 1), White);
    EXPECT_EQ(document.compositeColourAt(1, 1), Black);
}

TEST_F(Run, WithoutAnApplicatorThereIsNone) {
    SetCurrentApplicator(nullptr);
    EXPECT_EQ(BeginApplicatorRun(state(), {1, 1}, view), -13);
    EXPECT_EQ(GetActiveView(), nullptr);
}

TEST(CoverageSpan, IsTrimmedToWhatIsThere) {
    const float row[] = {0, 0, 0.5f, 0, 1, 0};
    int first = 0, end = 6;
    // Zeros at either end go, the one between 0.5 and 1 stays: from 2 up to, but without, 5.
    EXPECT_TRUE(TrimCoverageSpan(row, first, end));
    EXPECT_EQ(first, 2);
    EXPECT_EQ(end, 5);
    end = 2, first = 0;
    // Nothing but zeros gives false and an empty span.
    EXPECT_FALSE(TrimCoverageSpan(row, first, end));
    EXPECT_EQ(first, end);
}

TEST(ColourJitter, StaysWithinItsAmount) {
    const RgbPixel colour{250, 100, 5};
    EXPECT_EQ(ColourJitter(colour, 0, 0), colour);
    // Mode 5 leaves the colour alone, whatever the amount.
    EXPECT_EQ(ColourJitter(colour, 50, 5), colour);
    bool varied = false;
    for (int i = 0; i < 100; ++i) {
        const RgbPixel c = ColourJitter(colour, 20, 0);
        // Red is 250 and blue 5, so upwards and downwards respectively the range of a channel sets
        // the limit, and just the other side needs checking.
        EXPECT_GE(c.red, 230);
        EXPECT_LE(c.blue, 25);
        EXPECT_NEAR(c.green, 100, 20);
        varied |= c != colour;
        const RgbPixel lighter = ColourJitter(colour, 10, static_cast<int>(JitterMode::Lightness));
        // Red is the largest channel and blue the smallest, so half their sum is the lightness:
        // (250 + 5) / 2 is 127.
        EXPECT_NEAR((lighter.red + lighter.blue) / 2, 128, 27);
    }
    EXPECT_TRUE(varied);
}
