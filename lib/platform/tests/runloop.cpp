/*
 * Runs timers and the application loop for real and watches what happens in which order. Callbacks
 * change local variables, and pass or soon lets time go by until these can be checked. The loop
 * tests post an event first and quit from its handler, or runApplicationLoop would not return.
 * Another start of the program is played by Testing::startAgain, which hands its files to the
 * running one.
 */
#include "platform/runloop.h"

#include <gtest/gtest.h>

#include <clocale>
#include <optional>

#include "platform/eventkinds.h"
#include "platform/internal/startid.h"
#include "platform/testing/soon.h"

namespace Platform {
namespace {

using Testing::pass, Testing::soon;

TEST(Timers, FireOnceWhenArmedAndCanArmThemselvesAgain) {
    int fired = 0;
    // The callback arms the timer again after the first and second firing but not after the third,
    // so a single call of fireIn leads to three firings.
    Timer timer([&] {
        if (++fired < 3) timer.fireIn(0.01);
    });
    pass(0.03);
    EXPECT_EQ(fired, 0);
    timer.fireIn(0.01);
    EXPECT_TRUE(soon([&] { return fired == 3; }));
    pass(0.1);
    EXPECT_EQ(fired, 3);

    // Arming again moves the firing.
    for (int i = 0; i < 5; i++) {
        // Five rounds take about 0.1 seconds, and each puts the firing off by another 0.5. The
        // short time set afterwards replaces the last one: if both were kept, the 0.7 seconds that
        // follow would bring two firings and not one.
        timer.fireIn(0.5);
        pass(0.02);
    }
    EXPECT_EQ(fired, 3);
    timer.fireIn(0.01);
    pass(0.7);
    EXPECT_EQ(fired, 4);

    std::optional<Timer> last;
    // The callback destroys the timer that is just calling it, so the timer must not touch itself
    // after the call.
    last.emplace([&] { last.reset(); });
    last->fireIn(0);
    EXPECT_TRUE(soon([&] { return !last; }));
}

TEST(Timers, IdleOnesFireOnceInEachSpell) {
    Testing::moveTo({300, 300});
    int fired = 0;
    const IdleTimer timer(0.5, [&] { fired++; });
    // The moves go on for about 0.6 seconds, longer than the 0.5 the timer waits for. It stays
    // quiet only if movement starts the wait anew.
    for (int i = 0; i < 12; i++) {
        Testing::moveTo({double(300 + i), 300});
        pass(0.05);
    }
    EXPECT_EQ(fired, 0);
    EXPECT_TRUE(soon([&] { return fired == 1; }));
    // Remaining idle is still the same spell. Only new input, such as the key below, lets the
    // timer fire once more.
    pass(0.7);
    EXPECT_EQ(fired, 1);
    Testing::key('x');
    EXPECT_TRUE(soon([&] { return fired == 2; }));
}

TEST(Loop, RunsUntilItIsToldToQuitAndOpensTheFilesOfAnotherStart) {
    std::vector<std::string> log;
    Handler handler = Handler::install(
        EventTarget::application(),
        {Events::OpenApplication, Events::OpenDocuments, Events::PrintDocuments, {"Test"_code, 1}},
        [&](HandlerCall&, const Event& event) {
            if (event.is(Events::OpenDocuments))
                for (const auto& file : event.valueOr(Params::Files, {}))
                    log.push_back(std::filesystem::path(file).string());
            if (event.is(Events::PrintDocuments))
                log.push_back("print " + event.valueOr(Params::Files, {}).at(0).string());
            if (event.is({"Test"_code, 1})) {
                log.push_back("started");
                // With Wayland's variable gone, DISPLAY alone tells where the other start would
                // show its windows. ":7" and ":7.0" name the same display, so the files are passed
                // on, but from ":8" they are not.
                unsetenv("WAYLAND_DISPLAY");
                setenv("DISPLAY", ":7", 1);
                EXPECT_TRUE(Testing::startAgain({}));
                setenv("DISPLAY", ":8", 1);
                EXPECT_FALSE(Testing::startAgain({"/tmp/elsewhere.vmx"})) << "nobody would see it there";
                setenv("DISPLAY", ":7.0", 1);
                EXPECT_TRUE(Testing::startAgain({"/tmp/one.vmx", "/tmp/zwei ü.vmx"}, {"/tmp/three.vmx"}));
                // Quitting is asked for in the same handler that received the other starts. Their
                // files must be in the log all the same when the loop returns.
                quitApplicationLoop();
            }
            return NoError;
        });
    post(Event("Test"_code, 1), Priority::Low);
    runApplicationLoop();
    EXPECT_EQ(log, (std::vector<std::string>{"started", "/tmp/one.vmx", "/tmp/zwei ü.vmx",
                                             "print /tmp/three.vmx"}));
    handler.remove();
}

TEST(Loop, BelievesOnlyPlainIdsOfOtherStarts) {
    // Spaces and quotation marks are allowed, but control characters, bytes outside ASCII, empty
    // ids and very long ones aren't. The id with a null byte needs its length given, or the string
    // would end after the a.
    const struct {
        std::string id;
        bool isOne;
    } cases[] = {{"files-12-host-\"My viewer\"-0_TIME4711", true},
                 {"", false},
                 {"a\nb", false},
                 {"a\x7F", false},
                 {std::string("a\0b", 3), false},
                 {"ü", false},
                 {std::string(100'000, 'a'), false}};
    for (const auto& c : cases) EXPECT_EQ(Internal::isStartId(c.id), c.isOne) << c.id.substr(0, 50);
}

TEST(Loop, WindowsShowBeforeTheWorkThatWasPosted) {
    const Window splash = Window::create(WindowClass::Document, {}, {100, 100, 300, 200});
    bool isDrawn = false, wasDrawnBefore = false;
    // The returned handle isn't kept, and the test still relies on the handler being called.
    // Dropping a handle therefore doesn't remove its handler.
    Handler::install(splash.contentView(), {Events::ControlDraw}, [&](HandlerCall&, const Event&) {
        isDrawn = true;
        return NoError;
    });
    Handler work =
        Handler::install(EventTarget::application(), {{"Test"_code, 1}}, [&](HandlerCall&, const Event&) {
            // Notes the state at this moment, since the window might be drawn later and hide a
            // wrong order.
            wasDrawnBefore = isDrawn;
            quitApplicationLoop();
            return NoError;
        });
    splash.show();
    post(Event("Test"_code, 1));
    runApplicationLoop();
    EXPECT_TRUE(wasDrawnBefore);
    work.remove();
    splash.dispose();
}

TEST(Loop, QtLeavesTheNumbersOfTheCLibraryAlone) {
    // A null pointer only asks for the locale and changes nothing. With a decimal comma in force,
    // strtod would stop at the point and return 1.
    EXPECT_STREQ(std::setlocale(LC_NUMERIC, nullptr), "C");
    EXPECT_EQ(std::strtod("1.5", nullptr), 1.5);
}

}  // namespace
}  // namespace Platform
