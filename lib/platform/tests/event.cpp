/*
 * Checks how events travel: from the view they are sent to, through the views around it and the
 * window, to the application. On each stop the newest handler comes first, and the journey ends at
 * the first status other than EventNotHandled. The handlers write to a log, so its order is the
 * order of the calls. Other tests change handlers or dispose of the window during an event, post
 * from a second thread, and register a class. Posted events and delayed destruction take effect in
 * settle, so checks on them come after it.
 */
#include "platform/event.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <thread>

#include "platform/eventkinds.h"
#include "platform/testing/driver.h"

namespace Platform {
namespace {

constexpr EventKind Ask{"Test"_code, 1}, Other{"Test"_code, 2};
constexpr Param<int> Count{"cont"_code};

// What happened, in order.
using Log = std::vector<std::string>;

// Hides the namespace Platform::Events inside the tests, which is why they write that name out in
// full.
struct Events : ::testing::Test {
    Window window = Window::create(WindowClass::Plain, {}, {10, 40, 210, 240});
    View outer, inner;
    Log log;

    Events() {
        View::create(PlainViewClass, outer);
        View::create(PlainViewClass, inner);
        window.contentView().addSubview(outer);
        outer.addSubview(inner);
    }
    // Takes the views along. Some tests have already disposed of the window, so the result of this
    // call is ignored.
    ~Events() override { window.dispose(); }

    // The Handler returned may be dropped without removing what it installed. With the default
    // answer the event travels on.
    Handler listen(EventTarget target, const std::string& name, Status answer = EventNotHandled) {
        return Handler::install(target, {Ask}, [=, this](HandlerCall&, const Event&) {
            log.push_back(name);
            return answer;
        });
    }
};

TEST(Event, ParametersKeepTheirType) {
    const Event event(Ask);
    event.set(Count, 5);
    int count = 1;
    EXPECT_EQ(event.get(Count, count), NoError);
    EXPECT_EQ(count, 5);
    double real = 1.5;
    // The name matches but the type doesn't: an int isn't converted to a double, and the variable
    // keeps its 1.5.
    EXPECT_EQ(event.get(Param<double>{Count.name}, real), ParameterNotFound);
    EXPECT_EQ(event.get(Param<double>{"none"_code}, real), ParameterNotFound);
    EXPECT_EQ(real, 1.5);
}

TEST_F(Events, GoFromTheNewestHandlerOutwardsAndEndWhereOneTakesThem) {
    Handler application = listen(EventTarget::application(), "application");
    listen(window, "window");
    listen(outer, "outer");
    listen(inner, "inner, older");
    listen(inner, "inner");
    EXPECT_EQ(send(Event(Ask), inner), EventNotHandled);
    EXPECT_EQ(log, (Log{"inner", "inner, older", "outer", "window", "application"}));

    log.clear();
    // Stays with the handlers of inner itself and doesn't go outwards.
    EXPECT_EQ(sendOnlyTo(Event(Ask), inner), EventNotHandled);
    EXPECT_EQ(log, (Log{"inner", "inner, older"}));

    log.clear();
    // Newer than the other handler on outer, so it runs first, and its NoError keeps "outer" and
    // what lies beyond from being called.
    Handler taker = listen(outer, "taker", NoError);
    EXPECT_EQ(send(Event(Ask), inner), NoError);
    taker.remove();
    // An error ends the journey just as success does, and send returns it.
    listen(outer, "refuser", BadParameter);
    EXPECT_EQ(send(Event(Ask), inner), BadParameter);
    EXPECT_EQ(log, (Log{"inner", "inner, older", "taker", "inner", "inner, older", "refuser"}));
    // The application isn't disposed of with the window, so this handler has to be removed by hand
    // before the log goes.
    application.remove();
}

TEST_F(Events, AViewKeepsItsOwnAffairsToItself) {
    const EventKind kinds[] = {Platform::Events::ControlDraw, Platform::Events::ControlHit};
    Handler::install(outer, kinds, [this](HandlerCall&, const Event& event) {
        log.push_back(std::to_string(event.kind()));
        return EventNotHandled;
    });
    for (const EventKind kind : kinds) send(Event(kind), inner);
    // Two events were sent to inner, but outer sees just one: the other kind isn't passed from a
    // view to the one around it.
    EXPECT_EQ(log, Log{"1"});
}

TEST_F(Events, AHandlerCanRunTheRestFirst) {
    listen(outer, "outer", NoError);
    listen(inner, "older");
    Handler::install(inner, {Ask}, [this](HandlerCall& call, const Event& event) {
        log.push_back("before");
        // Runs the older handler on inner and then the way outwards, so the NoError of outer comes
        // back here. Returning it ends the event, and nobody is called twice.
        const Status status = call.callNext(event);
        log.push_back("after");
        return status;
    });
    EXPECT_EQ(send(Event(Ask), inner), NoError);
    EXPECT_EQ(log, (Log{"before", "older", "outer", "after"}));
}

TEST_F(Events, HandlersComeAndGoWhileTheyRun) {
    Handler self, older = listen(inner, "older");
    // Captured by reference, as self gets its value only after install has returned.
    self = Handler::install(inner, {Ask}, [&, this](HandlerCall&, const Event&) {
        log.push_back("self");
        // Removes the handler that is running. Its captures must last until it returns, since the
        // next lines still use them.
        self.remove();
        // Its turn would have come next in this same event, but a removed handler is skipped.
        older.remove();
        listen(inner, "newer");  // its turn comes with the next event
        listen(outer, "outer");  // but this one the event hasn't reached yet
        return EventNotHandled;
    });
    send(Event(Ask), inner);
    EXPECT_EQ(log, (Log{"self", "outer"}));
    log.clear();
    send(Event(Ask), inner);
    EXPECT_EQ(log, (Log{"newer", "outer"}));
    EXPECT_EQ(self.remove(), HandlerNotFound);
}

TEST_F(Events, KindsChangeInsideTheHandler) {
    Handler handler;
    // Starts without kinds and would hear nothing, had it not been for addKinds: the first Ask
    // goes by unhandled.
    handler = Handler::install(inner, {}, [&, this](HandlerCall&, const Event& event) {
        log.push_back(std::to_string(event.kind()));
        handler.addKinds(std::span(&Other, 1));
        handler.removeKinds(std::span(&Ask, 1));
        return NoError;
    });
    EXPECT_EQ(send(Event(Ask), inner), EventNotHandled);
    handler.addKinds(std::span(&Ask, 1));
    // The first Ask is logged as 1 and swaps the kinds, so the second Ask goes by and Other is
    // logged as 2.
    for (const EventKind kind : {Ask, Ask, Other}) send(Event(kind), inner);
    EXPECT_EQ(log, (Log{"1", "2"}));
}

TEST_F(Events, AnExceptionReachesTheSenderOfTheEvent) {
    Handler::install(inner, {Ask},
                     [](HandlerCall&, const Event&) -> Status { throw std::runtime_error("no"); });
    EXPECT_THROW(send(Event(Ask), inner), std::runtime_error);
    listen(inner, "well again");
    // The throwing handler is still installed and sending still works: the newer handler logs its
    // name, then the older one throws again.
    EXPECT_THROW(send(Event(Ask), inner), std::runtime_error);
    EXPECT_EQ(log, Log{"well again"});
}

TEST_F(Events, WhatAHandlerDisposesOfIsGoneAtOnceAndDestroyedLater) {
    struct Watch {
        Log& log;
        ~Watch() { log.push_back("freed"); }
    };
    // The view holds the only reference, so "freed" is logged when the view is really destroyed,
    // not when it is disposed of.
    inner.setProperty("Test"_code, "wtch"_code, std::make_shared<Watch>(log));
    listen(window, "window");
    Handler::install(inner, {Ask}, [this](HandlerCall& call, const Event& event) {
        window.dispose();
        log.push_back(window.exists() || inner.exists() || outer.exists() ? "still there" : "gone");
        EXPECT_EQ(window.setTitle(L"x"), InvalidWindow);
        EXPECT_EQ(inner.setVisible(true), InvalidControl);
        EXPECT_EQ(send(Event(Ask), inner), InvalidObject);
        // Finds nobody any more: the handler on the window isn't called, which the count of three
        // entries confirms.
        call.callNext(event);
        log.push_back("done");
        return EventNotHandled;
    });
    send(Event(Ask), inner);
    EXPECT_EQ(log.front(), "gone");
    // Had the views been destroyed while the handler ran, "freed" would stand here.
    EXPECT_EQ(log[1], "done");
    Testing::settle();
    EXPECT_EQ(log.back(), "freed");
    EXPECT_EQ(log.size(), 3u);
}

TEST_F(Events, PostedOnesComeByPriorityFromAnyThread) {
    const auto postCount = [this](int count, Priority priority) {
        Event event(Ask);
        // A posted event has no target argument, so it carries its target as a parameter.
        event.set(Count, count).set(Params::PostTarget, window);
        post(event, priority);
    };
    Handler::install(window, {Ask}, [this](HandlerCall&, const Event& event) {
        log.push_back(std::to_string(event.valueOr(Count, 0)));
        return NoError;
    });
    postCount(1, Priority::Low);
    std::thread([&] {
        postCount(2, Priority::Standard);
        postCount(3, Priority::High);
        // Posting works from this thread, whereas sending and disposing are refused.
        EXPECT_EQ(send(Event(Ask), window), WrongThread);
        EXPECT_EQ(window.dispose(), WrongThread);
    }).join();
    postCount(4, Priority::Standard);
    EXPECT_TRUE(log.empty());
    Testing::settle();
    // Priority decides first, then the order of posting: 1 was posted first but is Low and comes
    // last.
    EXPECT_EQ(log, (Log{"3", "2", "4", "1"}));
}

TEST_F(Events, ClassesOfTheProgramMakeAndLoseTheirInstances) {
    static const std::string id = "test.instance";
    struct Instance {
        Log& log;
        Object object;
    };
    ASSERT_EQ(registerClass(id, PlainViewClass,
                            [this](HandlerCall& call, const Event& event, void* instance) -> Status {
                                auto* own = static_cast<Instance*>(instance);
                                if (event.is(Platform::Events::ObjectConstruct)) {
                                    const Object object = event.valueOr(Params::ConstructedObject, {});
                                    // What is stored here comes back as the instance argument of
                                    // later events and from view.instance. At construction there
                                    // is none yet, so own isn't used before this point.
                                    event.set(Params::Instance, new Instance{log, object});
                                    return NoError;
                                }
                                if (event.is(Platform::Events::ObjectInitialize)) {
                                    log.push_back("initialised");
                                    // Lets the class it builds on initialise the view as well.
                                    return call.callNext(event);
                                }
                                log.push_back("destructed");
                                // Reached by whatever is neither construction nor initialisation,
                                // which here is the destruction alone: the log shows no other
                                // call.
                                delete own;
                                return EventNotHandled;
                            }),
              NoError);
    EXPECT_EQ(registerClass(id, PlainViewClass, [](auto&&...) { return NoError; }), ClassExists);
    View view;
    ASSERT_EQ(View::create(id, view), NoError);
    EXPECT_EQ(static_cast<Instance*>(view.instance(id))->object, view);
    EXPECT_EQ(inner.instance(id), nullptr);
    // Put into the window so that disposing of the window takes it along.
    inner.addSubview(view);
    window.dispose();
    Testing::settle();
    EXPECT_EQ(log, (Log{"initialised", "destructed"}));
    EXPECT_EQ(View::create("test.unknown", view), ClassNotFound);
}

}  // namespace
}  // namespace Platform
