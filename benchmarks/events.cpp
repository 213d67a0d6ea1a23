// Sending an event through five targets, each with a handler that passes it on, against five plain calls of
// the same functions; and sending one that nobody listens to.
#include "platform/event.h"

#include <cstdlib>

#include "platform/application.h"
#include "platform/view.h"
#include "platform/window.h"
#include "ratio.h"

using namespace Platform;

namespace {

// The handlers are installed for the first kind alone, so the second finds none on the same
// targets.
constexpr EventKind Passing{"Test"_code, 1}, Unheard{"Test"_code, 2};

// The views are nested, inner in outer in the window's content, and every level up to the
// application gets the same handler. It captures this, so the object must stay where it is.
struct Targets {
    Targets() {
        View::create(PlainViewClass, outer);
        View::create(PlainViewClass, inner);
        window.contentView().addSubview(outer);
        outer.addSubview(inner);
        for (const EventTarget target :
             {EventTarget(inner), EventTarget(outer), EventTarget(window.contentView()), EventTarget(window),
              EventTarget::application()})
            Handler::install(target, {Passing}, pass);
    }

    HandlerFunction pass = [this](HandlerCall&, const Event&) {
        calls++;
        // This answer lets the event go on to the next target; a handled one would end its way at
        // the inner view.
        return EventNotHandled;
    };
    int calls = 0;
    Window window = Window::create(WindowClass::Plain, {}, {0, 0, 100, 100});
    View outer, inner;
};

Targets& targets() {
    // Qt reads this when the application is made, so it has to be set before; no screen is needed
    // then.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    static int count = 1;
    // Qt keeps using the count and the words, so they have to live as long as the application.
    static char name[] = "events", *words[] = {name, nullptr};
    static auto& application = *new Application(count, words, Starts::Freely);
    // Needs the application, hence the order. Neither object is ever deleted, so nothing is torn
    // down at exit.
    static auto& all = *new Targets;
    benchmark::DoNotOptimize(application);
    return all;
}

// Stands in for the call that a handler is given; pass takes one but doesn't use it.
struct NoCall final : HandlerCall {
    Status callNext(const Event&) override { return EventNotHandled; }
};

void ThroughFiveTargets(benchmark::State& state) {
    Targets& all = targets();
    NoCall none;
    CompareWithPlain(
        state,
        [&] {
            for (int i = 0; i < 1000; i++) send(Event(Passing), all.inner);
        },
        [&] {
            for (int i = 0; i < 1000; i++) {
                // The plain way makes an event for each round, too, so that the difference lies in
                // the sending.
                const Event event(Passing);
                for (int target = 0; target < 5; target++) benchmark::DoNotOptimize(all.pass(none, event));
            }
        });
    // A round sends 1000 events, so the rate is for single ones.
    state.SetItemsProcessed(state.iterations() * 1000);
}

void WithoutListener(benchmark::State& state) {
    Targets& all = targets();
    for (auto _ : state) benchmark::DoNotOptimize(send(Event(Unheard), all.inner));
    state.SetItemsProcessed(state.iterations());
}

}  // namespace

BENCHMARK(ThroughFiveTargets)->UseManualTime();
BENCHMARK(WithoutListener);
