/*
 * Plays whole sessions with simulated mouse and keys. One test paints, renames, drags, hides and
 * deletes layers in a sample file and then undoes it all, so each step works on what the one
 * before left behind. The other builds a hundred layers and prints how long scrolling and moving
 * take, without setting a limit. Pictures are written only when GALLERY names a folder.
 */
#include <gtest/gtest.h>

#include <chrono>

#include "platform/input.h"
#include "platform/program.h"
#include "platform/testing/driver.h"
#include "platform/workspace.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"

// The whole program with its menus and keys. To look at it:
//
//     GALLERY=/some/folder tools/run-test build/check/bin/tessavel_layers_tests
//     --gtest_filter='LayerJourney*'

using namespace Platform;
using namespace Platform::Testing;

namespace {

void keepPicture(const std::string& name, bool settled = true) {
    if (settled) settle();
    if (const char* folder = std::getenv("GALLERY"))
        savePicture(std::filesystem::path(folder) / (name + ".png"));
}

class LayerJourney : public testing::Test, protected ::Testing::Session {
protected:
    LayerListControl& list() { return app.lasting<LayerManager>().list(); }
    // The fraction may leave the row: 2.0 is one row height below its lower edge, which is where
    // the second row ends if all are equally high.
    Point row(int number, double x = 120, double fraction = 0.5) {
        const Rect place = list().rowRect(number);
        return View::convert({x, place.y + place.height * fraction}, list().listView(), {});
    }
    Control button(int id) {
        return Control(app.lasting<LayerManager>().window().findControl({program().signature, id}));
    }
};

TEST_F(LayerJourney, PaintsARoomOnSeveralLayers) {
    runProgram([this] {
        keepPicture("1 start");
        VumoView* view =
            app.openDocumentFile(std::filesystem::path(TEST_DATA) / "../../../../samples/room.vmx");
        ASSERT_TRUE(view);
        settle();
        const Bounds palette = app.lasting<LayerManager>().window().bounds(WindowPart::Structure);
        EXPECT_LE(view->window().bounds(WindowPart::Structure).right, palette.left) << "side by side";
        VumoDocument& document = view->document();
        const std::size_t before = document.layers.size();

        const Point middle = middleOf(view->contentView());
        click(button(17));
        drag({middle.x - 120, middle.y - 60}, {middle.x + 40, middle.y + 30});
        click(button(17));
        drag({middle.x + 100, middle.y - 80}, {middle.x - 20, middle.y + 90});
        EXPECT_EQ(document.layers.size(), before + 2);
        keepPicture("2 painted");

        click(row(1), 2);
        type(L"Shadow on the wall");
        keepPicture("3 rename");
        key(KeyChar::Return);
        EXPECT_EQ(document.layers.back().name, L"Shadow on the wall");

        int steps = 0;
        // The count is compared before it is raised and used in the name afterwards, so the
        // pictures are numbered 1 to 9 and later firings save nothing.
        Timer meanwhile([&] {
            if (steps++ < 9) keepPicture("4 dragging " + std::to_string(steps), false);
        });
        meanwhile.fireEvery(0.001);
        drag(row(1), row(1, 120, 2.0));
        // The renamed layer was the last, at before + 1. The list shows the top layer first, so a
        // drop one row further down puts it at before.
        EXPECT_EQ(document.layers[before].name, L"Shadow on the wall");
        keepPicture("5 dropped");

        click(row(1, 12));
        click(row(1), 1, CommandKey);
        keepPicture("6 hidden");
        whenAsked([] {
            keepPicture("7 blending");
            key(KeyChar::Escape);
        });
        click(button(2));
        whenAsked([] {
            keepPicture("8 menu");
            key(KeyChar::Escape);
        });
        click(row(2), 1, 0, 2);

        // Without any layer there is nothing to paint in.
        click(row(2));
        // The click has given the list the focus, so these keys select and delete layers.
        key('a', CommandKey);
        key(KeyChar::Delete);
        EXPECT_TRUE(document.layers.empty());
        drag(middle, {middle.x + 40, middle.y + 30});
        keepPicture("8 without layers");

        // All of it back, by keys alone, with the focus in the list.
        click(button(17));
        // More presses than there were edits. The surplus must do no harm, and back at the start
        // the document counts as unmodified.
        for (int i = 0; i < 15; i++) key('z', CommandKey);
        EXPECT_EQ(document.layers.size(), before);
        EXPECT_FALSE(app.documents()[0]->isModified());
        document.setModified(false);
        EXPECT_TRUE(chooseFromMenuBar("lmOn"_code));
        EXPECT_FALSE(app.lasting<LayerManager>().isVisible());
        EXPECT_TRUE(chooseFromMenuBar("lmOn"_code));
        EXPECT_TRUE(app.lasting<LayerManager>().isVisible());
    });
}

TEST_F(LayerJourney, ScrollsThroughAHundredLayersOfALargePicture) {
    const auto document = ::Testing::openRoom({.width = 4000, .height = 3000});
    TileHandle tile;
    for (int i = 0; i < 100; i++) {
        DocumentLayer layer;
        layer.name = L"Layer " + std::to_wstring(i + 1);
        layer.colour = Zuv::MakeHandle<RgbaBitmap>(*document);
        // The block moves with its layer: for i = 99 it covers x 2475 to 3674 and y 2376 to 2775,
        // still within 4000 by 3000, and red is 198, which fits a byte.
        for (int y = 0; y < 400; y++)
            for (int x = 0; x < 1200; x++)
                *layer.colour->pixelForWrite(x + i * 25, y + i * 24, tile) = {std::uint8_t(2 * i), 99, 180,
                                                                              255};
        document->layers.push_back(std::move(layer));
    }
    tile = nullptr;
    // The layers were added straight to the document, so the place of the cutouts and the undo
    // history have to be brought in line with them by hand.
    document->cutoutLayerPosition = int(document->layers.size());
    document->paintingState.setUndoBuffer(NewUndoBuffer(*document));
    LayerManager& manager = app.lasting<LayerManager>();
    manager.show();
    manager.refresh();
    settle();

    const auto milliseconds = [](auto&& work) {
        const auto from = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count();
    };
    const Point middle = middleOf(list().listView());
    double first = 0, again = 0;
    // Goes to the top first. The forty steps down then bring up new rows and the forty steps up
    // return over them, so the two maxima compare first drawing with drawing again.
    wheel(middle, 99);
    for (int i = 0; i < 40; i++) first = std::max(first, milliseconds([&] { wheel(middle, -1); }));
    for (int i = 0; i < 40; i++) again = std::max(again, milliseconds([&] { wheel(middle, 1); }));
    const double move = milliseconds([&] {
        click(row(3));
        click(button(16));
    });
    std::cout << "slowest step: " << first << " ms, with thumbnails made " << again << " ms; moving a layer "
              << move << " ms\n";
    EXPECT_EQ(list().topRow(), 0);
    keepPicture("9 hundred");
    document->setModified(false);
}

}  // namespace
