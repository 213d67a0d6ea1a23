/*
 * Runs the program's own event loop and works it as a user would, with mouse, keys, menus and
 * answers to dialogs. Each test passes its steps to runProgram() as a function. One follows a
 * document through painting, saving, closing and opening again, the other imports a good and a
 * broken picture file.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <fstream>

#include "platform/testing/driver.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class WholeProgram : public testing::Test, protected ::Testing::Session {
protected:
    static Point at(const VumoView& view, double x, double y) {
        const Point p = View::convert(view.pixelToView({x, y}), view.contentView(), {});
        return {std::floor(p.x), std::floor(p.y)};
    }
};

TEST_F(WholeProgram, PaintsSavesClosesAndOpensWithMouseAndKeys) {
    const auto file = std::filesystem::path(std::getenv("HOME")) / "Room.vmx";
    runProgram([&] {
        ::Testing::openRoom();
        VumoView* view = app.frontDocumentView();
        // The view is captured by reference, so after the file is opened again this asks the new
        // document. A red below 128 counts as paint.
        const auto isPainted = [&](int x, int y) {
            return view->document().compositeColourAt(x, y).red < 128;
        };

        drag(at(*view, 100, 100), at(*view, 200, 100));
        drag(at(*view, 100, 300), at(*view, 200, 300));
        // Takes back the second stroke only, which leaves one painted and one clean place to look
        // for in the saved file.
        key('z', CommandKey);
        EXPECT_TRUE(isPainted(150, 100) && !isPainted(150, 300));

        // The question hangs on the window: neither the keys nor the menus get past it.
        key('w', CommandKey);
        key('w', CommandKey);
        drag(at(*view, 100, 300), at(*view, 200, 300));
        // A failed ASSERT leaves only this function, not the whole test.
        ASSERT_EQ(app.documents().size(), 1u);
        EXPECT_FALSE(isPainted(150, 300));
        // The first answer presses a button of the question, the second gives the place to save
        // to. Only then does the document close.
        ASSERT_TRUE(answer(1));
        ASSERT_TRUE(answer({file}));
        ASSERT_TRUE(app.documents().empty());

        view = app.openDocumentFile(file);
        ASSERT_TRUE(view);
        settle();
        EXPECT_TRUE(isPainted(150, 100) && !isPainted(150, 300));
        EXPECT_FALSE(view->macDocument().isModified());

        key('+', CommandKey);
        const ZoomRatio zoomed = view->zoom();
        const Point before = at(*view, 320, 240);
        key(KeyChar::End);
        // Scrolling to the end moves the picture to the left under the window.
        EXPECT_LT(at(*view, 320, 240).x, before.x);
        key('-', CommandKey);
        EXPECT_TRUE(IsLarger(zoomed, view->zoom()));

        drag(at(*view, 300, 200), at(*view, 400, 200));
        // The document already has its file, so neither saving nor closing needs an answer this
        // time.
        key('s', CommandKey);
        EXPECT_FALSE(view->macDocument().isModified());
        key('w', CommandKey);
        EXPECT_TRUE(app.documents().empty());
    });
}

TEST_F(WholeProgram, ImportsAPictureAsALayer) {
    const std::filesystem::path home = std::getenv("HOME");
    savePicture(home / "picture.png");
    std::ofstream(home / "broken.png") << "no picture";
    runProgram([&] {
        const auto document = ::Testing::openRoom();
        ASSERT_TRUE(chooseFromMenuBar("iMpo"_code));
        ASSERT_TRUE(answer({home / "picture.png"}));
        EXPECT_EQ(document->layers.size(), 2u);
        EXPECT_TRUE(document->isModified());
        ASSERT_TRUE(chooseFromMenuBar("iMpo"_code));
        bool told = false;
        // The answer is set up beforehand because the alert comes while the file is still being
        // read, inside the next call. That told is true afterwards proves that there was an alert.
        whenAsked([&] { told = answer(1); });
        ASSERT_TRUE(answer({home / "broken.png"}));
        EXPECT_TRUE(told);
        EXPECT_EQ(document->layers.size(), 2u);
        document->closeWindows();
    });
}

}  // namespace
