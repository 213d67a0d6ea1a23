/*
 * Drops simulated files on windows and checks who hears of them: the view under the mouse, the
 * application's handler for opening documents, or nobody. The handlers write to one log, which the
 * steps compare. The steps build on each other, as handlers put on the well stay there for later
 * drops.
 */
#include <gtest/gtest.h>

#include "platform/control.h"
#include "platform/eventkinds.h"
#include "platform/runloop.h"
#include "platform/testing/driver.h"

namespace Platform {
namespace {

using namespace Testing;

TEST(Drops, GoToTheViewThatReceivesThemOrOpenAsDocuments) {
    const Window window = Window::create(WindowClass::Document, {}, {100, 100, 400, 300});
    const Control well = Control::create(ControlKind::ImageWell, {10, 10, 80, 80});
    window.contentView().addSubview(well);
    window.show();
    std::vector<std::string> log;
    const auto note = [&](const char* what, Status answer) {
        return [&log, what, answer](HandlerCall&, const Event& event) {
            const auto files = event.valueOr(Params::Files, {});
            // Logs the low byte of the kind and the first file's name, as in "well 21 a.png". An
            // event without files makes at throw.
            log.push_back(what + std::to_string(event.kind() & 0xFF) + ' ' + files.at(0).filename().string());
            return answer;
        };
    };
    Handler opens =
        Handler::install(EventTarget::application(), {Events::OpenDocuments}, note("open ", NoError));
    dropFiles(middleOf(well), {"/tmp/a b.png"});
    EXPECT_EQ(log, std::vector<std::string>{"open 99 a b.png"});

    Handler::install(well, {Events::ControlDragEnter, Events::ControlDragReceive}, note("well ", NoError));
    log.clear();
    dropFiles(middleOf(well), {"/tmp/a.png"});
    window.setAutomaticDragTracking(true);
    dropFiles(middleOf(well), {"/tmp/b.png"});
    // The enter event, 18, comes only once automatic tracking is on, so a.png has just the receive
    // event, 21.
    EXPECT_EQ(log, (std::vector<std::string>{"well 21 a.png", "well 18 b.png", "well 21 b.png"}));

    // Refused, it goes nowhere.
    Handler::install(well, {Events::ControlDragEnter}, [](HandlerCall&, const Event& event) {
        // As the newest handler this one runs first, and its NoError keeps "well 18" out of the
        // log.
        event.set(Params::AcceptsDrop, false);
        return NoError;
    });
    log.clear();
    dropFiles(middleOf(well), {"/tmp/c.png"});
    EXPECT_TRUE(log.empty());

    // Nor does it open behind a dialog that blocks the program.
    const Window dialog = Window::create(WindowClass::MovableModal, {}, {500, 100, 800, 300});
    const Control asks = Control::create(ControlKind::ImageWell, {10, 10, 80, 80});
    dialog.contentView().addSubview(asks);
    Handler::install(asks, {Events::ControlDragReceive}, note("dialog ", NoError));
    dialog.show();
    // Arranged beforehand, because runModalLoop doesn't return until quitModalLoop is called.
    whenAsked([&] {
        dropFiles(middleOf(dialog.contentView()), {"/tmp/d.png"});
        dropFiles({10, 700}, {"/tmp/d.png"});
        dropFiles(middleOf(asks), {"/tmp/e.png"});
        quitModalLoop(dialog);
    });
    runModalLoop(dialog);
    settle();
    EXPECT_EQ(log, std::vector<std::string>{"dialog 21 e.png"});
    dialog.dispose();
    // Otherwise it would stay on the application and write to a log that is gone.
    opens.remove();
    window.dispose();
}

}  // namespace
}  // namespace Platform
