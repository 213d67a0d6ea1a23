/*
 * Works each control of the tool panels, the palettes and a document window, and paints a stroke
 * after each to see that painting, undo and redo still function. The tests open a small picture
 * and hand its windows to workAll, which tries a control's deeds and then calls strokeAndTakeBack.
 * That one compares the picture with the copy that openEmpty has put into before, so openEmpty
 * must come first wherever a stroke is to be checked. The stroke is undone again in the end, so
 * that the next control meets the same picture.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>

#include "platform/input.h"
#include "platform/testing/anything.h"
#include "platform/testing/driver.h"
#include "tessavel/palettes.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tessavel/testing/waystopaint.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"

// Whatever is done with a control, the next stroke works, and undo and redo bring back exactly what was
// there.

using namespace Platform;
using namespace Platform::Testing;

namespace {

class EveryControl : public testing::Test, protected ::Testing::Session {
protected:
    void SetUp() override { setenv("PATH", "/nowhere", 1); }  // no web browser opens

    void openEmpty(const RoomCamera& camera) {
        room = ::Testing::openRoom(camera);
        room->showWindow()->window().setBounds(WindowPart::Structure, {700, 60, 1150, 400});
        before.emplace(*room);
    }

    void strokeAndTakeBack() {
        // OfEveryPalette also works the palettes before it has opened a document.
        if (!room) return;
        UndoBuffer& history = *room->paintingState.undoBuffer();
        VumoView* view = room->showWindow();
        const Point middle = middleOf(view->contentView());
        key(KeyChar::Escape);  // from a pick
        drag({middle.x - 20, middle.y}, {middle.x + 10, middle.y + 5});
        answers.leaveDialogs();
        key(KeyChar::Escape);  // from a polygon
        strokes += history.canUndo();
        const ::Testing::KeptPicture painted(*room);
        // The steps are counted because a control may have added some ahead of the stroke: with
        // two of those and the stroke, three are undone and then three redone.
        int steps = 0;
        for (; history.canUndo(); ++steps) history.undo();
        before->expectIn(*room);
        while (steps--) history.redo();
        painted.expectIn(*room);
        while (history.canUndo()) history.undo();
    }

    // Alone, and where it doesn't cover the picture.
    void workAll(const PaletteWindow& palette) {
        for (const Palette& other : Palettes()) other.window.hide();
        palette.show();
        // The other palettes are hidden by now, so the first visible window that can be dragged is
        // taken to be this one's.
        Window window = Window::first();
        while (!window.isVisible() || !DraggableWindow::of(window)) window = window.next();
        window.move(0, 60);
        workAll(window);
        palette.hide();
    }
    void workAll(Window window) {
        for (const View view : viewsToWork(window)) {
            const std::string name = describe(view);
            const std::vector<Deed> deeds = deedsWith(view, picture);
            // Half of them in each kind of picture: all in both would take minutes.
            const std::size_t first = deeds.size() > 1 && room && room->isCubeMap();
            // With five deeds, a flat picture or none gets 0, 2 and 4, and a cube map gets 1 and
            // 3. A single deed is done in both.
            for (std::size_t i = first; i < deeds.size(); i += 2) {
                SCOPED_TRACE(name + ": " + deeds[i].name);
                answers.tryAllItems(deeds[i]);
            }
            SCOPED_TRACE(name);
            strokeAndTakeBack();
        }
    }

    // Dropped wherever a file can be.
    const std::filesystem::path picture =
        std::filesystem::path(TEST_DATA) / "../../../../../samples/styles/leaf.png";
    AnyAnswer answers;
    Zuv::Handle<MacVumoDocument> room;
    std::optional<::Testing::KeptPicture> before;
    int strokes = 0;  // that changed something
};

constexpr RoomCamera cameras[] = {{.width = 320, .height = 240}, {.kind = CameraKind::CubeMap, .height = 96}};

TEST_F(EveryControl, OfEveryTool) {
    runProgram([&] {
        for (const auto& way : ::Testing::waysToPaint())
            for (const RoomCamera& camera : cameras) {
                SCOPED_TRACE(way.name);
                openEmpty(camera);
                ResetAllTools();
                way.choose();
                workAll(PaletteOf<CToolbarContainer>);
                workAll(PaletteOf<AdvancedSettings>);
                room->closeWindows();
            }
        // The comparisons would also hold if no stroke ever painted, so enough of them must have
        // left something to undo.
        EXPECT_GT(strokes, 100);
    });
}

TEST_F(EveryControl, OfEveryPalette) {
    runProgram([&] {
        const auto workPalettes = [&] {
            for (const Palette& palette : Palettes()) workAll(palette.window);
            workAll(PaletteOf<ColourTexture>);
            workAll(PaletteOf<GrainFade>);
        };
        workPalettes();  // without a document
        for (const RoomCamera& camera : cameras) {
            ResetAllTools();
            openEmpty(camera);
            workPalettes();
            workAll(room->showWindow()->window());
            room->closeWindows();
        }
    });
}

}  // namespace
