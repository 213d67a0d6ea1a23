/*
 * Runs real edits on a document and checks what its undo history makes of them. An edit changes
 * pixels or layers directly and then records the change under a numeric label, so the order is
 * fixed: change first, record afterwards. Undo and redo mostly go through DoDocumentOperation, as
 * other commands do, and the outcome is read back from composited colours, the layer list, the
 * modified flag and the position of the saved state. The later tests add reapplying a stroke,
 * reverting, and importing another document, with the error codes these return.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "platform/imagefile.h"
#include "tvlmain/compositing/currentlayer.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/document/undobuffer.h"
#include "tvlmain/program.h"
#include "tvlmain/testing/testdocument.h"
#include "tvlmain/testing/testroom.h"
#include "zuvcore/pathtext.h"

using Platform::operator""_code;

namespace {

constexpr RgbaPixel White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Blue{0, 0, 255, 255};
// Labels that go with a record and come back from undoLabel and redoLabel. They also steer the
// history: OpacityChanged records in a row can merge, and a Stroke stays available for reapplying
// under layer changes but not under BasePictureCopied.
constexpr int Stroke = 1100, LayerRenamed = 33580, LayersDeleted = 33582, LayerAdded = 33583,
              LayerMovedUp = 33584, VisibilityChanged = 33588, OpacityChanged = 33589,
              BasePictureCopied = 33594;

class History : public testing::Test {
protected:
    // A failed assertion here keeps the test body from running. The flattening at the end brings
    // every tile up to date, so that dirtyTiles later counts just what a test has touched.
    void SetUp() override {
        UseTestTexts();
        ASSERT_EQ(document.createNew(BlankParams(400, 300)), 0);
        document.flattenAll();
    }

    UndoBuffer& history() { return *document.paintingState.undoBuffer(); }
    int run(DocumentOperation operation) { return DoDocumentOperation(document.paintingState, operation); }

    // Changes one pixel without recording it. The tile handle is gone when the function returns,
    // so none is held by the time a caller records.
    void paint(int x, int y, RgbaPixel colour) {
        TileHandle holder;
        *document.layerColourPixel(x, y, holder) = colour;
    }
    // The record takes in whatever was painted since the previous one. The modified flag is set
    // separately here, while the helpers for layers leave it alone.
    void stroke(int x, int y, RgbaPixel colour) {
        paint(x, y, colour);
        history().record(Stroke);
        document.setModified(true);
    }
    // Works on the current layer, so currentLayer has to be a valid index.
    void setOpacity(float opacity) {
        document.layers[document.currentLayer].opacity = opacity;
        history().record(OpacityChanged);
    }
    // Neither moves currentLayer nor records; the caller does both, because some tests want a new
    // layer that doesn't become the current one. The position may equal the number of layers,
    // which puts it on top.
    void insertLayer(const wchar_t* name, int position) {
        DocumentLayer layer;
        layer.name = name;
        document.layers.insert(document.layers.begin() + position, layer);
    }
    // The index is taken before the insertion, when the size is still that of the old list: with
    // one layer there, the new one gets index 1 and becomes current.
    void addLayer(const wchar_t* name) {
        document.currentLayer = int(document.layers.size());
        insertLayer(name, document.currentLayer);
        history().record(LayerAdded);
    }
    int dirtyTiles() const {
        return int(document.tileFlags.size()) - int(std::ranges::count(document.tileFlags, TileUpToDate));
    }
    // Goes from the lowest layer to the highest, with a semicolon after each name, so that one
    // comparison covers both order and count.
    std::wstring layerNames() const {
        std::wstring names;
        for (const DocumentLayer& layer : document.layers) names += layer.name + L";";
        return names;
    }

    TestDocument document;
};

}  // namespace

TEST_F(History, StrokesGoAndComeBackTileByTile) {
    EXPECT_FALSE(history().canUndo());
    EXPECT_EQ(history().undoLabel(), 0);
    // With nothing recorded, undo refuses with -20 instead of doing nothing silently.
    EXPECT_EQ(history().undo(), -20);

    stroke(10, 10, Red);
    stroke(300, 200, Blue);
    EXPECT_EQ(history().undoLabel(), Stroke);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
    EXPECT_EQ(document.compositeColourAt(300, 200), Blue);

    EXPECT_EQ(run(DocumentOperation::Undo), 0);
    // The two strokes lie in different tiles. Undoing the second may dirty its own tile but not
    // that of the first, or each undo would cost a redraw of the whole picture.
    EXPECT_EQ(dirtyTiles(), 1);
    EXPECT_EQ(document.compositeColourAt(300, 200), White);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
    EXPECT_EQ(run(DocumentOperation::Redo), 0);
    EXPECT_EQ(document.compositeColourAt(300, 200), Blue);

    run(DocumentOperation::Undo);
    stroke(50, 50, Red);  // what was undone can't come back after this
    EXPECT_FALSE(history().canRedo());
    // Two undos empty the history: the strokes at (50, 50) and (10, 10). The blue one had been
    // undone when the new stroke was recorded, and its record went then.
    run(DocumentOperation::Undo);
    run(DocumentOperation::Undo);
    EXPECT_FALSE(history().canUndo());
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
}

TEST_F(History, LayersComeBackWithIdentityAndPixels) {
    addLayer(L"sketch");
    stroke(20, 20, Red);
    // Kept to show that undo returns the same layer and not a new one of the same name.
    const int id = document.layers[1].id;
    // The sketch goes from index 1 to 0, and currentLayer follows it by hand. After it is erased,
    // index 0 is the first layer, so currentLayer remains valid for the record.
    std::swap(document.layers[0], document.layers[1]);
    document.currentLayer = 0;
    history().record(LayerMovedUp);
    document.layers.erase(document.layers.begin());
    history().record(LayersDeleted);

    // The undos run backwards through deletion, move, stroke and added layer. The deleted layer
    // has to return with its pixels, or the red at (20, 20) would be missing one step later.
    run(DocumentOperation::Undo);
    ASSERT_EQ(document.layers.size(), 2u);
    EXPECT_EQ(document.layers[0].id, id);
    EXPECT_EQ(document.layers[0].name, L"sketch");
    EXPECT_EQ(document.currentLayer, 0);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.layers[1].id, id);
    EXPECT_EQ(document.compositeColourAt(20, 20), Red);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.compositeColourAt(20, 20), White);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.layers.size(), 1u);
    EXPECT_EQ(document.currentLayer, 0);
    run(DocumentOperation::Redo);
    EXPECT_EQ(document.currentLayer, 1);
    // Redoes the stroke and the move, which puts the sketch at index 0 again. The deletion stays
    // undone.
    for (int i = 0; i < 2; ++i) run(DocumentOperation::Redo);
    EXPECT_EQ(document.layers[0].name, L"sketch");
}

TEST_F(History, ALayerBetweenOthersComesAndGoesWithoutLeadingToAnotherOne) {
    addLayer(L"upper");
    // The test records nothing for this choice, and addLayer recorded index 1. Undo must still
    // return to 0, the layer that was current just before the insertion.
    ChooseLayer(document, 0);
    for (const bool becomesCurrent : {true, false}) {  // as New Layer does, and an import
        insertLayer(L"between", 1);
        // The bool serves as an index: true gives 1, the inserted layer, and false gives 0, the
        // layer below it.
        document.currentLayer = becomesCurrent;
        history().record(LayerAdded);
        run(DocumentOperation::Undo);
        EXPECT_EQ(document.currentLayer, 0);
        run(DocumentOperation::Redo);
        EXPECT_EQ(document.currentLayer, becomesCurrent);
        // Takes the layer out again so that the second round starts from the same two layers. Its
        // record then replaces the one that could be redone.
        run(DocumentOperation::Undo);
    }
}

TEST_F(History, LayersBehindTheCutoutsComeBeforeThemAgain) {
    addLayer(L"sketch");
    stroke(20, 20, Red);
    // Moves the boundary between layers behind and before the cutouts, not the layers themselves.
    // Undo and redo must notice that and redraw where the affected layer has pixels, which is one
    // tile.
    ++document.cutoutLayerPosition;
    history().record(LayerMovedUp);
    document.flattenAll();
    for (const auto operation : {DocumentOperation::Undo, DocumentOperation::Redo}) {
        run(operation);
        EXPECT_EQ(dirtyTiles(), 1);
        document.flattenAll();
    }
}

TEST_F(History, OpacityChangesInARowAreOneStep) {
    setOpacity(0.9f);
    setOpacity(0.5f);
    setOpacity(0.2f);
    // One undo goes from 0.2 straight to 1.0, past 0.5 and 0.9, as three records in a row for the
    // same layer were merged.
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.layers[0].opacity, 1.0f);
    EXPECT_FALSE(history().canUndo());
}

TEST_F(History, OpacityChangesOfOtherLayersOrAfterASaveAreStepsOfTheirOwn) {
    addLayer(L"upper");
    setOpacity(0.9f);
    setOpacity(0.5f);
    document.currentLayer = 0;
    setOpacity(0.8f);
    // Without the mark, 0.3 would merge into the step from 1.0 to 0.8, and no undo could reach the
    // saved 0.8 again. The three undos give 0.8, then 1.0 for the lower layer, then 1.0 for the
    // upper one.
    history().markSavedState();
    setOpacity(0.3f);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.layers[0].opacity, 0.8f);
    EXPECT_TRUE(history().isAtSavedState());
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.layers[0].opacity, 1.0f);
    EXPECT_EQ(document.layers[1].opacity, 0.5f);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.layers[1].opacity, 1.0f);
}

TEST_F(History, KnowsWhetherTheDocumentIsAsItWasSaved) {
    EXPECT_TRUE(history().isAtSavedState());
    stroke(10, 10, Red);
    const auto file = std::filesystem::temp_directory_path() / "history.vmx";
    // Saving marks the present position in the history as the saved one. The file itself isn't
    // needed for that and is removed at once.
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::SaveAs, file), 0);
    std::filesystem::remove(file);
    stroke(20, 10, Red);
    EXPECT_FALSE(history().isAtSavedState());
    // Coming back to the saved position also clears the modified flag, which the second stroke had
    // set.
    run(DocumentOperation::Undo);
    EXPECT_TRUE(history().isAtSavedState());
    EXPECT_FALSE(document.modified);

    // What was saved is undone and painted over: no undo leads back to it.
    run(DocumentOperation::Undo);
    EXPECT_TRUE(document.modified);
    // This drops the undone stroke, whose redo was the way to the saved state. The undo that
    // follows ends at the blank start, which differs from what was saved.
    stroke(30, 10, Red);
    run(DocumentOperation::Undo);
    EXPECT_FALSE(history().isAtSavedState());
    EXPECT_TRUE(document.modified);
}

TEST_F(History, ChangesBeyondUndoLeaveTheDocumentModified) {
    stroke(10, 10, Red);
    history().markSavedState();
    // Adds a margin of 1 on one side. What the undo after it returns isn't checked; what counts is
    // that it can't make the document look saved.
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::ExtendCanvas,
                                  CanvasMargins{1, 0, 0, 0}),
              0);
    run(DocumentOperation::Undo);
    EXPECT_TRUE(document.modified);
}

// The stroke is taken out of the history, and what was done to layers since stays.
TEST_F(History, ReapplyKeepsLaterChangesOfLayers) {
    stroke(10, 10, Red);
    history().markSavedState();
    addLayer(L"new");
    setOpacity(0.5f);
    ASSERT_TRUE(history().canReapply());
    // The stroke lies beneath two later records. Its pixel goes back to white, while the added
    // layer, its opacity and the current index 1 remain.
    EXPECT_EQ(history().undoForReapply(), 0);
    EXPECT_EQ(document.layers.size(), 2u);
    EXPECT_EQ(document.layers[1].opacity, 0.5f);
    EXPECT_EQ(document.currentLayer, 1);
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
    EXPECT_FALSE(history().isAtSavedState());

    // These undo the opacity and the added layer. Then nothing is left, since the record of the
    // stroke was taken out from under them.
    run(DocumentOperation::Undo);
    run(DocumentOperation::Undo);
    EXPECT_FALSE(history().canUndo());
    EXPECT_FALSE(history().isAtSavedState());  // the saved state had the stroke
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
}

// What replaces it may come to nothing.
TEST_F(History, AStrokeTakenOutFromUnderChangesOfLayersComesBackWithThemByRedo) {
    addLayer(L"sketch");
    stroke(10, 10, Red);
    setOpacity(0.5f);
    document.layers.erase(document.layers.begin() + 1);
    document.currentLayer = 0;
    history().record(LayersDeleted);
    history().markSavedState();

    // The stroke belongs to a layer that has since been deleted, so the layer list looks the same
    // before and after. It shows when the deletion is undone: the sketch returns without its red
    // pixel.
    ASSERT_EQ(history().undoForReapply(), 0);
    EXPECT_EQ(document.layers.size(), 1u);
    EXPECT_FALSE(history().isAtSavedState());
    run(DocumentOperation::Undo);
    ASSERT_EQ(document.layers.size(), 2u);
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
    // Redoes the deletion. The stroke that was taken out now waits as the last step to redo, above
    // the changes that used to lie on top of it.
    run(DocumentOperation::Redo);
    EXPECT_EQ(history().redoLabel(), Stroke);
    // Puts the stroke back beneath the later changes, which restores the saved state. The undos
    // below meet the records in their first order again: deletion, opacity, stroke.
    run(DocumentOperation::Redo);
    EXPECT_TRUE(history().isAtSavedState());
    EXPECT_FALSE(history().canRedo());

    run(DocumentOperation::Undo);
    EXPECT_EQ(document.layers[1].opacity, 0.5f);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
}

TEST_F(History, ReapplyNeedsTheLastStroke) {
    stroke(10, 10, Red);
    stroke(20, 10, Red);
    run(DocumentOperation::Undo);
    EXPECT_TRUE(history().canReapply());
    // The last stroke has already been undone, so there is nothing more to take back. The call
    // succeeds and must leave the first stroke alone.
    EXPECT_EQ(history().undoForReapply(), 0);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
    run(DocumentOperation::Undo);
    EXPECT_FALSE(history().canReapply());
    EXPECT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::Nothing), 0);
}

TEST_F(History, RecordsCostTheTilesPaintedSince) {
    const std::size_t before = history().memoryUse();
    stroke(10, 10, Red);
    const std::size_t one = history().memoryUse() - before;
    const std::size_t tile = document.layers[0].colour->fullTileBytes();
    // One pixel may cost less than two full colour tiles and a little bookkeeping, far from a copy
    // of the layer.
    EXPECT_LT(one, 2 * tile + 4096);
}

TEST_F(History, TheOldestRecordsGoWhenTheLimitIsReached) {
    const std::uint64_t limit = GetUndoBufferLimit();
    EXPECT_GE(limit, 65536u * 1024);
    // A limit smaller than a single stroke needs. The latest record is kept all the same, so one
    // undo works and the next can't; the strokes at x = 10, 80 and 150 stay in the picture.
    SetUndoBufferLimit(1024);
    for (int i = 0; i < 4; ++i) stroke(10 + 70 * i, 10, Red);
    EXPECT_TRUE(history().canUndo());
    EXPECT_EQ(history().undo(), 0);
    EXPECT_FALSE(history().canUndo());
    EXPECT_EQ(document.compositeColourAt(150, 10), Red);

    history().redo();
    EXPECT_TRUE(history().canReapply());
    // Two changes push the stroke's record out. The layer ends up visible again, which the colour
    // check below relies on.
    for (const bool visible : {false, true}) {
        document.layers[0].visible = visible;
        history().record(VisibilityChanged);
    }
    EXPECT_FALSE(history().canReapply()) << "the last stroke can't be taken back any more";
    EXPECT_EQ(history().undoForReapply(), -12);
    EXPECT_EQ(document.compositeColourAt(220, 10), Red);
    // The limit isn't part of this document, so it is put back for the tests that follow.
    SetUndoBufferLimit(limit);
}

TEST_F(History, MergedMaterialsStayMergedAfterUndo) {
    const auto wood = document.createMaterial(L"wood", {1, 2, 3}, false, false);
    const auto oak = document.createMaterial(L"oak", {4, 5, 6}, false, false);
    TileHandle holder;
    *document.layerMaterialPixel(5, 5, holder) = oak;
    *document.layerMaterialAlphaPixel(5, 5, holder) = 255;
    // The handle is let go before recording, as paint does by going out of scope.
    holder = nullptr;
    history().record(Stroke);
    // Ten more records above the one with oak, so that a merge which copied the tile for each of
    // them would show in the memory used.
    for (int x = 10; x < 20; ++x) stroke(x, 10, Red);
    const std::size_t before = history().memoryUse();
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::MergeMaterials,
                                  std::vector<std::uint16_t>{wood, oak}),
              0);
    // The records share one copy.
    EXPECT_LE(history().memoryUse(), before + document.layers[0].material->fullTileBytes());
    // Takes back the last stroke, not the merge. The pixel must read wood, so the merge has to
    // reach into the stored records too, or undo would bring oak back.
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.compositeMaterialAt(5, 5), wood);
    // 70000 is above 65535, the highest id a material can have, so the call has to throw rather
    // than go on with a shortened number.
    EXPECT_THROW(history().replaceMaterials({wood}, 70000), std::exception);
}

// A polygon takes several clicks, and layers may change between them.
TEST_F(History, AHalfDrawnStrokeGoesWithTheChangeThatRecordedIt) {
    // Painted but not recorded, like an unfinished stroke. The next record takes the pixel in,
    // whatever its label says, and so undo and redo carry it with that change.
    paint(10, 10, Red);
    history().record(LayerMovedUp);
    stroke(20, 10, Red);
    run(DocumentOperation::Undo);
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
    run(DocumentOperation::Redo);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
}

TEST_F(History, OnlyAStrokeThatIsStillTheLastOperationCanBeDoneAgain) {
    PaintingState& state = document.paintingState;
    stroke(10, 10, Red);
    stroke(20, 10, Red);
    state.setPending(true);  // as its run does
    addLayer(L"above");
    document.layers[0].name = L"walls";
    history().record(LayerRenamed);
    EXPECT_TRUE(state.canReapply());
    // Undoes the renaming, the added layer and the second stroke. That stroke could still be
    // redone, so it still counts as the last operation.
    run(DocumentOperation::Undo);
    run(DocumentOperation::Undo);
    run(DocumentOperation::Undo);
    EXPECT_TRUE(state.canReapply());
    addLayer(L"instead");  // drops the second stroke: the first one must not go in its place
    EXPECT_FALSE(state.canReapply());

    stroke(20, 10, Red);
    state.setPending(true);
    history().record(BasePictureCopied);
    EXPECT_FALSE(state.canReapply());
}

// A material belongs to the operation that brought it, also after that was undone and redone.
TEST_F(History, UndoTakesOnlyTheMaterialsOfItsOwnOperation) {
    const auto wood = document.createMaterial(L"wood", {1, 2, 3}, false, false);
    stroke(10, 10, Red);
    const MaterialLink link{L"https://wood.example", L"about it", false};
    // Set after the stroke was recorded. The link must survive undo and redo, so the material has
    // to be kept as it is when undone, not as it was when recorded.
    document.setMaterialTexts(wood, link);
    run(DocumentOperation::Undo);
    EXPECT_FALSE(document.hasMaterial(wood));
    run(DocumentOperation::Redo);
    EXPECT_EQ(document.materialLink(wood), link);
    stroke(20, 10, Red);
    // The material came with the first stroke, so undoing the second leaves it in place.
    run(DocumentOperation::Undo);
    EXPECT_EQ(document.materialNameCopy(wood), L"wood");
}

TEST_F(History, RevertPutsANewDocumentBackToItsStart) {
    stroke(10, 10, Red);
    addLayer(L"more");
    document.showsCutouts = false;
    // The document has no file, so it goes back to the blank picture it was made as. Settings
    // outside the history return as well, and the history is emptied.
    EXPECT_EQ(run(DocumentOperation::Revert), 0);
    EXPECT_TRUE(document.showsCutouts);
    EXPECT_EQ(document.layers.size(), 1u);
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
    EXPECT_FALSE(document.modified);
    EXPECT_FALSE(history().canUndo());

    document.layers.clear();  // the user may delete them all
    document.currentLayer = -1;
    EXPECT_EQ(run(DocumentOperation::Revert), 0);
    EXPECT_EQ(document.currentLayer, 0) << "it can be painted in again";
}

TEST_F(History, AFailedRevertChangesNothing) {
    // Its windows are drawn while the alert is open.
    struct DrawingDialogue : UserDialogue {
        // Installs itself so that the alert of the failing operation arrives here.
        explicit DrawingDialogue(VumoDocument& shown) : document(shown) { install(); }
        bool alertText(const std::wstring&, const std::wstring&, AlertKind) override {
            seen = document.compositeColourAt(10, 10);
            return true;
        }
        VumoDocument& document;
        // Starts as blue, a colour the check doesn't expect, so an alert that didn't come would be
        // noticed.
        RgbaPixel seen = Blue;
    } dialogue(document);
    stroke(10, 10, Red);
    document.filePath = L"/nowhere/picture.vmx";
    document.texts.artist = L"A. Painter";
    const ProjectionParams camera = document.camera;
    EXPECT_LT(run(DocumentOperation::Revert), 0);
    // While the alert is open the document is empty, and drawing it must give a blank pixel. Path,
    // texts, camera, pixels and history are back once the operation returns.
    EXPECT_EQ(dialogue.seen, RgbaPixel{});
    EXPECT_EQ(document.filePath, L"/nowhere/picture.vmx");
    EXPECT_EQ(document.texts.artist, L"A. Painter");
    EXPECT_EQ(document.camera.farDepth, camera.farDepth);
    EXPECT_EQ(document.compositeColourAt(10, 10), Red);
    EXPECT_TRUE(history().canUndo());
    EXPECT_EQ(run(DocumentOperation::Undo), 0);
    EXPECT_EQ(document.compositeColourAt(10, 10), White);
}

TEST_F(History, ARevertToAPhotoThatWasCutShortKeepsThePainting) {
    const std::filesystem::path photo = std::filesystem::temp_directory_path() / "photo.jpg";
    std::vector<std::uint8_t> pixels(3 * 64 * 64);
    // An uneven pattern compresses badly, so most of the JPEG is picture data and half of the file
    // ends within it.
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = std::uint8_t(i * i / 7);
    ASSERT_EQ(Platform::ImageExporter("JPEG"_code, photo)
                  .write(Platform::Image::owning(
                      std::move(pixels), {.width = 64, .height = 64, .form = Platform::PixelForm::Rgb})),
              0);
    NewDocumentParams params = BlankParams(0, 0);
    params.source = NewDocumentParams::Picture;
    params.imagePath = Zuv::TextFromPath(photo);
    // SetUp has already made a document, which has to be cleared before it is made anew from the
    // picture.
    document.reset();
    ASSERT_EQ(document.createNew(params), 0);
    stroke(60, 60, Red);
    EXPECT_EQ(run(DocumentOperation::Revert), 0);
    stroke(60, 60, Red);

    // The picture can still be opened but now gives less than it did when the document was made.
    // Reverting to it would lose the painting, so it has to fail.
    std::filesystem::resize_file(photo, std::filesystem::file_size(photo) / 2);
    EXPECT_LT(run(DocumentOperation::Revert), 0);
    document.flattenAll();
    EXPECT_EQ(document.compositeColourAt(60, 60), Red);
    // A document made from the shortened file has nothing better to lose, so both making and
    // reverting it succeed.
    TestDocument made;
    EXPECT_EQ(made.createNew(params), 0) << "what there is of it";
    EXPECT_EQ(DoDocumentOperation(made.paintingState, DocumentOperation::Revert), 0) << "the same again";
}

// The same room with land around it that reaches far: in metres, or enlarged since.
TEST_F(History, ImportedLayersStayAsFarAwayAsTheyWere) {
    for (const CameraKind kind : {CameraKind::Perspective, CameraKind::CubeMap, CameraKind::Parallel})
        for (const bool isInMetres : {true, false}) {
            TestDocument room, landscape;
            MakeRoom(room, {kind, 64, 48});
            MakeRoom(landscape, {kind, 64, 48, 5e6});
            ProjectionParams camera = landscape.camera;
            // Either the same place is written in metres, with depths and eye divided by 1000, or
            // the lengths get a scale of 1.1. The imported depths have to agree with the room's in
            // both cases.
            if (isInMetres) {
                camera.lengthUnit = Zuv::Metre;
                camera.nearDepth /= 1000;
                camera.farDepth /= 1000;
                camera.eye = ToPoint(ToVector(camera.eye) / 1000);
            } else {
                camera.lengthScale = 1.1;
            }
            landscape.setProjectionParams(camera);

            ASSERT_EQ(DoDocumentOperation(room.paintingState, DocumentOperation::AddDocument, &landscape), 0);
            ASSERT_EQ(room.layers.size(), 2u);
            // DepthUnit is the length of one depth code, so its inverse turns the allowed error of
            // one millimetre into codes.
            const double codesInAMillimetre = 1 / DepthUnit(room.camera);
            for (const PixelPoint p : {PixelPoint{5, 45}, {32, 24}, {60, 40}}) {
                TileHandle holder;
                EXPECT_NEAR(*room.layers[1].depth->pixelForRead(p.x, p.y, holder), room.baseDepthAt(p.x, p.y),
                            codesInAMillimetre);
            }
        }
}

TEST_F(History, LayersOfAnotherDocumentGoAboveTheCurrentOne) {
    addLayer(L"top");
    document.currentLayer = 0;
    TestDocument other;
    ASSERT_EQ(other.createNew(BlankParams(100, 100)), 0);
    other.filePath = L"/pictures/garden.vmx";
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::AddDocument, &other), 0);
    EXPECT_EQ(layerNames(), L"Layer 1;garden - Layer 1;top;");
    EXPECT_EQ(document.currentLayer, 0);

    document.layers.clear();
    // An index left over from a longer list. The import must not insert at it, but start the list
    // and make its layer, index 0, current.
    document.currentLayer = 1;  // as it was before the user deleted them all
    ASSERT_EQ(DoDocumentOperation(document.paintingState, DocumentOperation::AddDocument, &other), 0);
    EXPECT_EQ(layerNames(), L"garden - Layer 1;");
    EXPECT_EQ(document.currentLayer, 0);

    // Six square faces side by side: 192 by 32 and 240 by 40. The panorama fits neither the flat
    // document nor the cube map with larger faces.
    TestDocument panorama, larger;
    ASSERT_EQ(panorama.createNew(BlankParams(6 * 32, 32, NewDocumentParams::CubeMap)), 0);
    ASSERT_EQ(larger.createNew(BlankParams(6 * 40, 40, NewDocumentParams::CubeMap)), 0);
    struct Alerts final : UserDialogue {
        Alerts() { install(); }
        // Counts the alerts; the result is true since the count is at least 1.
        bool alertText(const std::wstring&, const std::wstring&, AlertKind) override { return ++count; }
        int count = 0;
    } alerts;
    for (VumoDocument* target : std::initializer_list<VumoDocument*>{&document, &larger}) {
        // Cleared first, to see that a refused import doesn't mark the target as changed.
        target->setModified(false);
        EXPECT_EQ(DoDocumentOperation(target->paintingState, DocumentOperation::AddDocument, &panorama), -12);
        EXPECT_FALSE(static_cast<TestDocument*>(target)->modified);
    }
    EXPECT_EQ(alerts.count, 2) << "why";
    EXPECT_EQ(DoDocumentOperation(document.paintingState, static_cast<DocumentOperation>(17)), -21);
}
