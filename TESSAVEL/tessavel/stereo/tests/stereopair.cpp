/*
 * Sends the stereo command to a document's window and works the dialog that it opens, then checks
 * the settings, the layers and undo. choose() queues the answers before it sends the command,
 * because the dialog holds that call until it ends.
 */
#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/input.h"
#include "platform/program.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"
#include "tessavel/stereo/stereopairdialog.h"
#include "tessavel/testing/opendocument.h"
#include "tessavel/testing/session.h"
#include "tvlmain/document/enginecontext.h"

using namespace Platform;
using namespace Platform::Testing;

namespace {

class StereoPair : public testing::Test, protected ::Testing::Session {
protected:
    StereoPair() {
        ResetToolPipeline();
        settle();
    }
    ~StereoPair() override {
        // The document and its windows go before the session that they live in.
        document->closeWindows();
        document = nullptr;
        endSession();
    }
    // Chooses the command, and works the dialog.
    void choose(std::function<void()> answers) {
        whenAsked([this, answers = std::move(answers)] {
            // Other windows may be in front, so the dialog is found by its title.
            dialog = Window::first();
            while (dialog && dialog.title() != L"Stereo Pair") dialog = dialog.next();
            ASSERT_TRUE(dialog);
            answers();
        });
        send(Event(Events::CommandProcess).set(Params::Command, {.id = "stIm"_code}), view().window());
        settle();
    }
    VumoView& view() const { return *document->views()[0]; }
    Control control(int id) const { return Control(dialog.findControl({program().signature, id})); }
    const StereoSettings& settings() const { return app.lasting<StereoPairDialog>().settings(); }

    Zuv::Handle<MacVumoDocument> document = ::Testing::openRoom({CameraKind::Perspective, 160, 120});
    Window dialog;
};

// The numbers follow StereoPairDialog::controlIds: SeparationId comes to 5, and 6 is the unit's
// label, so the distance is set to 7.
enum { LayoutId = 1, ByAngleId, BySeparationId, AngleId, SeparationId, DistanceId = 7 };

TEST_F(StereoPair, AddsLayersThatCanBeUndone) {
    choose([this] {
        EXPECT_TRUE(control(AngleId).isEnabled());
        EXPECT_FALSE(control(SeparationId).isEnabled());
        click(control(BySeparationId));
        EXPECT_EQ(control(ByAngleId).value(), 0);
        EXPECT_FALSE(control(AngleId).isEnabled());
        click(control(SeparationId));
        // Selecting all lets 60 replace the old number instead of joining it.
        key('a', CommandKey);
        type(L"60");
        key(KeyChar::Return);  // ends the edit
        key(KeyChar::Return);
    });
    EXPECT_EQ(settings().mode, StereoSettings::BySeparation);
    EXPECT_EQ(settings().eyeSeparation, 60);
    // One layer was there and the pair adds two; a single undo takes both away.
    EXPECT_EQ(document->layers.size(), 3u);
    EXPECT_TRUE(document->isModified());
    send(Event(Events::CommandProcess).set(Params::Command, {.id = "undo"_code}), view().window());
    EXPECT_EQ(document->layers.size(), 1u);
}

TEST_F(StereoPair, TakesTheDistanceOfAPointInTheDocument) {
    const PixelPoint pixel{30, 100};
    choose([&] {
        const Point where =
            View::convert(view().pixelToView({double(pixel.x), double(pixel.y)}), view().contentView(), {});
        // The pick waits for a click inside the call that starts it, so a timer has to make that
        // click.
        Timer hand([&] { click(where); });
        hand.fireIn(0.05);
        Control pick;
        for (const View inner : dialog.contentView().subviews())
            if (Control(inner).command() == "pDep"_code) pick = Control(inner);
        click(pick);
        // The dialog is cancelled, but the picked distance stays in the accepted settings.
        key(KeyChar::Escape);
    });
    EXPECT_FALSE(document->isModified()) << "neither painted on nor captured";
    EXPECT_EQ(document->layers.size(), 1u);
    EXPECT_NEAR(settings().convergence, document->baseDepthAt(pixel.x, pixel.y) / double(NoDepth), 1e-9);
}

}  // namespace
