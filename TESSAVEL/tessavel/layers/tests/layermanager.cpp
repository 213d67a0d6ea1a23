/*
 * Works the layer palette with clicks, drags, keys and commands beside a small document, and
 * compares the stack, the selection and the undo history afterwards. The fixture opens the
 * document, gives it four named layers and shows the palette; its helpers find rows by layer name
 * and write the stack as one line of text. setLayers changes the document behind the palette's
 * back, so tests that call it refresh the palette before they use the list.
 */
#include "tessavel/layers/layermanager.h"

#include <gtest/gtest.h>

#include "platform/input.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/compositing/currentlayer.h"
#include "tvlmain/cutout/floatingcutout.h"
#include "tvlmain/document/documentchange.h"
#include "tvlmain/document/documentoperation.h"
#include "tvlmain/testing/flatcutout.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

// The palette beside a small document with the layers A to D, D on top, worked with mouse and keys.
class Layers : public testing::Test, protected ::Testing::Session {
protected:
    Layers() {
        setLayers(*document, {L"A", L"B", L"C", L"D"});
        manager().show();
        settle();
    }
    // Members live until after this body, so the document is let go by hand before the session
    // ends.
    ~Layers() override {
        document = nullptr;
        endSession();
    }

    static void setLayers(MacVumoDocument& in, const std::vector<std::wstring>& names) {
        in.layers.clear();
        for (const std::wstring& name : names) {
            in.layers.emplace_back();
            in.layers.back().name = name;
        }
        // The cutouts go above all layers, and the new undo buffer starts the history here, so
        // that no undo reaches back to the layers just cleared.
        in.cutoutLayerPosition = int(names.size());
        in.currentLayer = 0;
        in.paintingState.setUndoBuffer(NewUndoBuffer(in));
    }

    LayerManager& manager() const { return app.lasting<LayerManager>(); }
    LayerListControl& list() const { return manager().list(); }
    Control control(int id) const {
        return Control(manager().window().findControl({program().signature, id}));
    }

    Point in(const std::wstring& name, double x = 120, double fraction = 0.5) const {
        for (int row = 1; row <= list().rowCount(); row++) {
            // An item is a layer's index plus one, so A is 1 and D is 4. Item 0 stands for the
            // floating cutouts, which are no layer and would give a wrong index below.
            const int item = list().itemAtRow(row).value_or(0);
            if (item == 0 || document->layers[std::size_t(item) - 1].name != name) continue;
            const Rect place = list().rowRect(row);
            return View::convert({x, place.y + place.height * fraction}, list().listView(), {});
        }
        ADD_FAILURE() << "no such row";
        return {};
    }
    static constexpr double Eye = 12;

    // From bottom to top. The current layer is marked, hidden ones are in brackets.
    static std::wstring stack(const MacVumoDocument& of) {
        // With B current and D hidden this gives "A B* C (D)". A current layer that is hidden has
        // its star after the bracket, as in "(B)*".
        std::wstring text;
        for (std::size_t i = 0; i < of.layers.size(); i++) {
            const DocumentLayer& layer = of.layers[i];
            text += layer.visible ? layer.name : L"(" + layer.name + L")";
            if (int(i) == of.currentLayer) text += L'*';
            text += L' ';
        }
        if (!text.empty()) text.pop_back();
        return text;
    }
    std::wstring stack() const { return stack(*document); }
    // Names run from the top row down, the other way round than in stack: B and C selected give
    // "CB". The floating cutouts appear as 0.
    std::wstring selected() const {
        std::wstring names;
        for (const int item : list().selectedItems(true))
            names += item ? document->layers[std::size_t(item) - 1].name : L"0";
        return names;
    }
    void undo() const { key('z', CommandKey); }
    void command(Code id) const {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = id}), manager().window());
    }
    // Goes straight to the document's window, so it works wherever the keyboard focus is. The
    // document must still have a view.
    void undoByCommand() const {
        send(Event(Events::CommandProcess).set(Params::Command, {.id = "undo"_code}),
             document->views()[0]->window());
    }

    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom({.width = 64, .height = 48});
};

TEST_F(Layers, RowsAreDraggedToTheirPlace) {
    const struct {
        const wchar_t *rows, *target;
        double fraction;
        const wchar_t* result;
        int label;
    } cases[] = {
        {L"A", L"C", 0.2, L"B C A* D", 33584},   // the line lies above C
        {L"D", L"A", 0.9, L"D* A B C", 33585},   // below all
        {L"DC", L"A", 0.2, L"A* C D B", 33585},  // both, in their order
        {L"B", L"B", 0.9, L"A B* C D", 0},       // nowhere
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.result);
        setLayers(*document, {L"A", L"B", L"C", L"D"});
        manager().refresh();
        // The first click selects its row alone, and those with the command key add to it.
        for (const wchar_t* row = c.rows; *row; row++)
            click(in({*row}), 1, row == c.rows ? 0 : std::uint32_t(CommandKey));
        if (c.rows[1]) list().setCurrentRow(1);
        drag(in({c.rows[0]}), in(c.target, 120, c.fraction));
        EXPECT_EQ(stack(), c.result);
        EXPECT_EQ(selected(), c.rows);
        const auto history = document->paintingState.undoBuffer();
        EXPECT_EQ(history->undoLabel(), c.label);
        undoByCommand();
        // Undone, A is at the bottom again. In the last case the label is 0, nothing was recorded,
        // and this undo has nothing to take back.
        EXPECT_EQ(stack().substr(0, 1), L"A");
    }
    // Let go beside the list, as over the picture.
    setLayers(*document, {L"A", L"B", L"C", L"D"});
    manager().refresh();
    // Both points are level with A's row but 40 beside the list, one to the left and one to the
    // right. A drop there must leave the order as it was.
    for (const double x : {-40.0, list().listView().bounds().width + 40}) {
        drag(in(L"D"), in(L"A", x));
        EXPECT_EQ(stack(), L"A B C D*");
    }
}

TEST_F(Layers, ButtonsWorkOnTheSelectionAndCanBeUndone) {
    // cutoutPosition is the number of layers below the floating cutouts. It starts at 4, above
    // all, and follows the stack: 5 after a layer is added, 2 after two are deleted, 3 after two
    // have become one.
    const struct {
        const char* what;
        const wchar_t* select;
        int button;
        const wchar_t *result, *selected;
        int cutoutPosition;
    } cases[] = {
        {"new", L"B", 17, L"A B Layer 1* C D", L"Layer 1", 5},
        {"duplicate", L"B", 18, L"A B B copy* C D", L"B copy", 5},
        {"delete", L"BD", 19, L"A C*", L"C", 2},
        {"up", L"CB", 15, L"A D B* C", L"CB", 4},
        {"down", L"B", 16, L"B* A C D", L"B", 4},
        {"merge", L"CA", 20, L"A* B D", L"A", 3},
        {"flatten", L"CA", 22, L"A* B D", L"A", 3},
        {"stamp", L"BA", 21, L"A B A copy* C D", L"A copy", 5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        setLayers(*document, {L"A", L"B", L"C", L"D"});
        // Cleared so that the check after the click proves that the button itself marks the
        // document as modified.
        document->setModified(false);
        manager().refresh();
        for (const wchar_t* row = c.select; *row; row++)
            click(in({*row}), 1, row == c.select ? 0 : std::uint32_t(CommandKey));
        if (std::string(c.what) == "up") list().setCurrentRow(2);
        if (std::string(c.what) == "delete") list().setCurrentRow(4);
        click(control(c.button));
        EXPECT_EQ(stack(), c.result);
        EXPECT_EQ(selected(), c.selected);
        EXPECT_EQ(document->cutoutLayerPosition, c.cutoutPosition);
        EXPECT_TRUE(document->isModified());
        undoByCommand();
        EXPECT_EQ(document->layers.size(), 4u);
        // The count alone can't show that a move was undone, as a move keeps four layers. After
        // "up" the second layer is D and after "down" it is A, so B has to be back there.
        EXPECT_EQ(document->layers[1].name, L"B");
        EXPECT_EQ(document->cutoutLayerPosition, 4);
        EXPECT_EQ(list().rowCount(), 4);
    }
}

TEST_F(Layers, CommandsAreOfferedOnlyWhereTheyMakeSense) {
    const auto enabled = [this] {
        std::string ids;
        for (const int id : {15, 16, 17, 18, 19, 20, 21, 22, 23, 1, 2})
            if (control(id).isEnabled()) ids += std::to_string(id) + " ";
        return ids;
    };
    // The top layer can't go up, so 15 is absent, and the lowest can't go down, so 16 is. With A
    // to C selected, 20 to 22 are offered for merging, while 17, 18 and 23 are not.
    click(in(L"D"));
    EXPECT_EQ(enabled(), "16 17 18 19 23 1 2 ");
    click(in(L"A"));
    EXPECT_EQ(enabled(), "15 17 18 19 23 1 2 ");
    click(in(L"C"), 1, ShiftKey);
    EXPECT_EQ(enabled(), "15 19 20 21 22 1 2 ");
    document->views()[0]->window().close();
    EXPECT_EQ(enabled(), "");
    EXPECT_EQ(list().rowCount(), 0);
    EXPECT_EQ(control(1).text(), L"100");
}

TEST_F(Layers, EyesSwitchWhatIsSelectedTogether) {
    click(in(L"B"));
    click(in(L"C"), 1, CommandKey);
    // D isn't selected, so its eye switches D alone and leaves the selection as it is. C is
    // selected, so its eye takes B along, and a single undo shows both again.
    click(in(L"D", Eye));
    EXPECT_EQ(stack(), L"A B* C (D)");
    EXPECT_EQ(selected(), L"CB");
    click(in(L"C", Eye));
    EXPECT_EQ(stack(), L"A (B)* (C) (D)");
    undoByCommand();
    EXPECT_EQ(stack(), L"A B* C (D)");
}

// Right after opening, the views haven't yet taken note of the planes that reading has filled.
TEST_F(Layers, LeaveThePictureWhenUndoHidesThem) {
    DocumentLayer& top = document->layers.back();
    top.colour = Zuv::MakeHandle<RgbaBitmap>(*document);
    // An opaque red pixel in the middle of the picture: green is 0 there while the layer shows,
    // and once undo hides it the earlier value has to return.
    TileBitmapAccess<RgbaPixel>(top.colour).write(32, 24, {255, 0, 0, 255});
    top.visible = false;
    document->paintingState.setUndoBuffer(NewUndoBuffer(*document));
    // Without this state the test would pass without proving anything, so it stops here if the
    // plane no longer counts as changed.
    ASSERT_TRUE(document->baseColour->changed());
    const auto green = [this] {
        return Workspace::colourAt(::Testing::onWorkspace(*document->views()[0], 32, 24)).green();
    };
    const double without = green();
    click(in(L"D", Eye));
    EXPECT_EQ(green(), 0);
    undoByCommand();
    settle();
    EXPECT_EQ(green(), without);
}

TEST_F(Layers, SmallPicturesShowWhatBecomesOfTheWholePicture) {
    const auto& colour = document->layers.back().colour = Zuv::MakeHandle<RgbaBitmap>(*document);
    colour->fill({150, 150, 150, 255});
    TileBitmapAccess<RgbaPixel> pixels(colour);
    // The left half is 100 and the right half stays 150, so the left of the small picture starts
    // at 100 / 255, about 0.39.
    for (int y = 0; y < document->height(); ++y)
        for (int x = 0; x < 32; ++x) pixels.write(x, y, {100, 100, 100, 255});
    // The pixels were written straight into the bitmap, so the layer has to be told before its
    // small picture can be made anew.
    document->invalidateLayer(document->layers.back());
    document->currentLayer = 3;
    manager().refresh();
    const auto leftOfPicture = [&] {
        settle();
        EXPECT_FALSE(document->layers.back().changed) << "the list isn't drawn";
        return Workspace::colourAt(in(L"D", 36)).red();
    };
    EXPECT_NEAR(leftOfPicture(), 100 / 255.0, 0.01);
    send(Event(Events::CommandProcess).set(Params::Command, {.id = "auCo"_code}),
         document->views()[0]->window());
    EXPECT_EQ(leftOfPicture(), 0);
    // Adds 64 columns on the left of a picture 64 wide. What was there moves to the right half,
    // and the left of the small picture becomes empty, which shows as light.
    DoDocumentOperation(document->paintingState, DocumentOperation::ExtendCanvas, CanvasMargins{.left = 64});
    document->updateViews(nullptr, true, true);
    EXPECT_GT(leftOfPicture(), 0.5);
}

TEST_F(Layers, AreRenamedInTheirRow) {
    click(in(L"B"), 2);
    type(L"Sky");
    key(KeyChar::Return);
    EXPECT_EQ(stack(), L"A Sky* C D");
    click(in(L"Sky"), 2);
    key(KeyChar::Delete);  // what is typed, not the layer
    type(L"Sea");
    key(KeyChar::Escape);
    EXPECT_EQ(stack(), L"A Sky* C D");
    click(in(L"C"), 2);
    type(L"Sea");
    click(in(L"A"));
    EXPECT_EQ(stack(), L"A* Sky Sea D");
    // Clicking A accepted the name and also made A current. Undo takes back the name alone, so the
    // star stays on A.
    undoByCommand();
    EXPECT_EQ(stack(), L"A* Sky C D");
    // From here the new name is the only change. The question about saving can therefore come only
    // if the name is taken over before the window closes.
    document->setModified(false);
    click(in(L"D"), 2);
    type(L"Hill");
    send(Event(Events::CommandProcess).set(Params::Command, {.id = "clos"_code}), EventTarget::userFocus());
    settle();
    EXPECT_EQ(stack(), L"A Sky C Hill*");
    EXPECT_TRUE(answer(2)) << "the new name isn't saved";
}

TEST_F(Layers, TakeOpacityAndBlendingTogether) {
    click(in(L"B"));
    click(control(1), 2);
    key(KeyChar::Backspace);  // belongs to the field
    type(L"0");
    key(KeyChar::Return);
    EXPECT_EQ(document->layers.size(), 4u);
    // A typed 0 becomes one percent, the lowest opacity the palette gives.
    EXPECT_FLOAT_EQ(document->layers[1].opacity, 0.01f);
    // B now has 0.01 and C still 1, so there is no common opacity to show. Their blending is the
    // same and can be changed for both.
    click(in(L"C"), 1, CommandKey);
    EXPECT_FALSE(control(1).isEnabled()) << "they differ";
    EXPECT_TRUE(control(2).isEnabled());
    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"Multiply")); });
    click(control(2));
    EXPECT_EQ(document->layers[1].blendType, 1);
    EXPECT_EQ(document->layers[2].blendType, 1);
    click(in(L"B"));
    click(control(1), 2);
    type(L"40");
    key(KeyChar::Return);
    EXPECT_FLOAT_EQ(document->layers[1].opacity, 0.4f);
    // The first undo takes back the 40 and the second the blending of both layers, which was one
    // step. The third, further down, takes back the 0.
    undoByCommand();
    undoByCommand();
    EXPECT_EQ(document->layers[2].blendType, 0);
    // The menu counts from 1 and blend types from 0, so type 0 is item 1.
    EXPECT_EQ(control(2).value(), 1);
    undoByCommand();
    click(in(L"B"));
    EXPECT_EQ(control(1).text(), L"100");
}

TEST_F(Layers, KeysSelectAndDelete) {
    click(in(L"D"));
    key(KeyChar::Down);
    EXPECT_EQ(stack(), L"A B C* D");
    // C was at index 2. D moves down into that place and becomes the current and selected layer.
    key(KeyChar::Delete);
    EXPECT_EQ(stack(), L"A B D*");
    EXPECT_EQ(selected(), L"D");
}

TEST_F(Layers, OfTheFrontDocumentShow) {
    click(in(L"C"));
    const auto other = ::Testing::openRoom({.width = 64, .height = 48});
    settle();
    EXPECT_EQ(list().document(), other.get());
    EXPECT_EQ(list().rowCount(), 1);
    // Made without the palette, yet the list must have the new row, and have it selected, without
    // a refresh from here.
    AppendNewLayer(*other);  // by somebody else
    EXPECT_EQ(list().rowCount(), 2);
    EXPECT_TRUE(list().isItemSelected(2));

    // Each document keeps its own current layer, so C is selected again although the list has
    // shown another document in between.
    document->views()[0]->window().select();
    EXPECT_EQ(list().document(), document.get());
    EXPECT_EQ(stack(), L"A B C* D") << "the same layer is painted in as before";
    EXPECT_EQ(selected(), L"C");
    document->views()[0]->window().close();
    EXPECT_EQ(list().document(), other.get());
}

TEST_F(Layers, MenuSelectsWhatIsUnderTheMouse) {
    click(in(L"A"));
    // Set up before the click, because the click is what opens the menu. A is selected, but the
    // second button is pressed on C, so C is the layer duplicated.
    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"Duplicate Layer")); });
    click(in(L"C"), 1, 0, 2);
    EXPECT_EQ(stack(), L"A B C C copy* D");
}

TEST_F(Layers, AskForNameAndNotes) {
    click(in(L"B"));
    whenAsked([] {
        type(L" Clouds ");
        key(KeyChar::Tab);
        type(L"from the north");
        key(KeyChar::Return);
    });
    // Name and notes are one step for undo. The name arrives without the spaces typed around it,
    // since the dialog trims both texts.
    click(control(23));
    EXPECT_EQ(document->layers[1].name, L"Clouds");
    EXPECT_EQ(document->layers[1].secondText, L"from the north");
    undoByCommand();
    EXPECT_EQ(document->layers[1].name, L"B");
    whenAsked([] {
        type(L"Rain");
        key(KeyChar::Escape);
    });
    click(control(23));
    EXPECT_EQ(stack(), L"A B* C D");
}

TEST_F(Layers, HiddenOnesAreMergedOnlyWhenTheUserAgrees) {
    document->layers[0].visible = false;
    click(in(L"A"));
    click(in(L"B"), 1, ShiftKey);
    // Answer 2 declines, so all four layers stay.
    whenAsked([] { answer(2); });
    click(control(20));
    EXPECT_EQ(document->layers.size(), 4u);
    Zuv::Handle<MacVumoDocument> other;
    whenAsked([&] {
        other = ::Testing::openRoom({.width = 64, .height = 48});  // as when its file is opened elsewhere
        answer(1);
    });
    // The user agrees, but another document has come to the front during the question. Neither of
    // the two may lose a layer then.
    click(control(20));
    EXPECT_EQ(document->layers.size(), 4u);
    EXPECT_EQ(other->layers.size(), 1u);
    document->views()[0]->window().select();
    click(in(L"A"));
    click(in(L"B"), 1, ShiftKey);
    whenAsked([] { answer(1); });
    click(control(20));
    EXPECT_EQ(document->layers.size(), 3u);
}

TEST_F(Layers, FloatingCutoutsHaveAPlaceAmongThem) {
    document->cutoutLayerPosition = 1;
    document->paintingState.setUndoBuffer(NewUndoBuffer(*document));
    // Taking the document away and giving it back makes the list build its rows anew. From the top
    // they are D, C, B, the cutouts and A: five rows for four layers.
    list().setDocument(nullptr);
    list().setDocument(document.get());
    ASSERT_EQ(list().rowCount(), 5);
    EXPECT_EQ(list().itemAtRow(4), 0);
    click(in(L"A"));
    command("lMup"_code);
    // A has passed the cutouts and no other layer, so the order of layers stays and only the
    // position drops from 1 to 0.
    EXPECT_EQ(document->cutoutLayerPosition, 0);
    EXPECT_EQ(stack(), L"A* B C D");
    undoByCommand();
    EXPECT_EQ(document->cutoutLayerPosition, 1);
    const int cutoutRow = 4;
    const Rect row = list().rowRect(cutoutRow);
    click(View::convert({120, row.y + 10}, list().listView(), {}));
    EXPECT_FALSE(list().isCommandEnabled("lDel"_code));
    command("lIns"_code);
    // With the cutouts selected, the new layer goes directly above them, to index 1. One layer is
    // still below them, so the position stays 1.
    EXPECT_EQ(stack(), L"A Layer 1* B C D");
    EXPECT_EQ(document->cutoutLayerPosition, 1);

    // What comes from a layer stays on its side of them.
    TestDocument sky;
    ASSERT_EQ(sky.createNew(BlankParams(64, 48)), 0);
    ASSERT_EQ(DoDocumentOperation(document->paintingState, DocumentOperation::AddDocument, &sky), 0);
    EXPECT_EQ(document->layers.size(), 6u);
    EXPECT_EQ(document->cutoutLayerPosition, 1);
    click(in(L"A"));
    command("lDup"_code);
    EXPECT_EQ(document->layers[1].name, L"A copy");
    // The copy of A stays below the cutouts like A itself, so two layers are now under them.
    EXPECT_EQ(document->cutoutLayerPosition, 2);
}

TEST_F(Layers, HideAndMoveFloatingCutoutsAsOne) {
    const auto cutouts = Zuv::MakeHandle<Cutouts>();
    cutouts->all.insert(Zuv::MakeHandle<FlatCutout>(
        1,
        Zuv::MakeHandle<FlatData>(*document, Zuv::IntExtent({10, 10}, {20, 20}), RgbPixel{200, 0, 0}, 0, 0)));
    document->floatingCutouts = cutouts;
    document->markTileDirty(0);  // the only one
    DocumentChanged(*document, Changed::Cutouts);
    // The cutouts have a row of their own now even though they lie on top. Without any, and with
    // the position at 4, the list has only the four layers.
    ASSERT_EQ(list().rowCount(), 5);
    EXPECT_EQ(list().itemAtRow(1), 0);
    const auto isShown = [this] { return document->compositeColourAt(15, 15) == RgbaPixel{200, 0, 0, 255}; };
    EXPECT_TRUE(isShown());
    const auto cutoutRow = [this](double x) {
        return View::convert({x, list().rowRect(1).y + 10}, list().listView(), {});
    };
    click(cutoutRow(Eye));
    EXPECT_FALSE(isShown());
    EXPECT_TRUE(document->isModified());
    click(cutoutRow(Eye));
    EXPECT_TRUE(isShown());

    // Below a layer that covers them.
    DocumentLayer& top = document->layers[3];
    top.colour = Zuv::MakeHandle<RgbaBitmap>(*document);
    top.colour->fill({0, 0, 255, 255});
    drag(cutoutRow(120), in(L"C", 120, 0.2));
    // Dropped above C, the cutouts have A, B and C below them, and D, now filled with blue, covers
    // them.
    EXPECT_EQ(document->cutoutLayerPosition, 3);
    EXPECT_FALSE(isShown());
    undoByCommand();
    EXPECT_EQ(document->cutoutLayerPosition, 4);
}

TEST_F(Layers, GetWhatIsBeingTypedWhateverTheUserDoesNext) {
    const auto other = ::Testing::openRoom({.width = 64, .height = 48});
    const std::wstring others = stack(*other);
    document->views()[0]->window().select();
    click(in(L"B"), 2);
    type(L"Sky");
    // Leaving the window ends the edit. The name has to reach the document where typing began,
    // although another one is in front by then.
    other->views()[0]->window().select();
    EXPECT_EQ(stack(), L"A Sky* C D");
    EXPECT_EQ(stack(*other), others);
    document->views()[0]->window().select();
    click(control(1), 2);
    type(L"40");
    other->views()[0]->window().select();
    EXPECT_FLOAT_EQ(document->layers[1].opacity, 0.4f);
    EXPECT_FLOAT_EQ(other->layers[0].opacity, 1);

    document->views()[0]->window().select();
    click(in(L"D"), 2);
    type(L"Sea");
    whenAsked([] { EXPECT_TRUE(chooseFromOpenMenu(L"Duplicate Layer")); });
    // The second button ends the edit of D before the menu's command runs, so both the new name
    // and the copy of C are there.
    click(in(L"C"), 1, 0, 2);
    EXPECT_EQ(stack(), L"A Sky C C copy* Sea");
}

TEST_F(Layers, AreThoseOfTheFrontDocumentAlsoUnderASheet) {
    const Window window = document->views()[0]->window();
    // Puts a sheet on the window, which stays until it is answered at the end of the test.
    document->saveAs();
    const auto other = ::Testing::openRoom({.width = 64, .height = 48});
    EXPECT_EQ(list().document(), other.get());
    window.select();
    EXPECT_EQ(list().document(), document.get());
    EXPECT_TRUE(answer(2));
}

TEST_F(Layers, NameFieldStaysInItsRow) {
    setLayers(*document, std::vector<std::wstring>(40, L"Layer"));
    manager().refresh();
    // Items count from the bottom and rows from the top, so item 38 of 40 is in row 3, the one
    // measured below.
    list().beginRename(38);
    const View field = list().listView().subviews().at(0);
    const double inRow = field.frame().y - list().rowRect(3).y;
    const int top = list().topRow();
    wheel(middleOf(list().listView()), -1);
    EXPECT_GT(list().topRow(), top);
    // Both have moved by the same amount, so the field still covers the name it belongs to.
    EXPECT_EQ(field.frame().y - list().rowRect(3).y, inRow);
}

}  // namespace
