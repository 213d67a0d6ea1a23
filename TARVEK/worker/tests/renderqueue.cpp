/*
 * Checks order, cancelling, yielding, rests and shutdown with small closures, and then real
 * pictures whose events go to a window. Where a test cancels a running item and counts it, a
 * promise first tells that the item has started, because a pending one would just be dropped.
 * Plain variables written by the worker are read after waitIdle, whose lock makes the writes
 * visible.
 */
#include "tarvek/worker/renderqueue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <future>

#include "platform/eventkinds.h"
#include "platform/testing/driver.h"
#include "tarvek/identity.h"
#include "tarvek/worker/renderitem.h"
#include "zuvtarve/smoothmodel.h"

namespace {

// Turns a closure into work. The counter may be shared by several items, and is null where a test
// doesn't count.
class Item final : public WorkItem {
public:
    Item(std::function<void(Zuv::Reporter&)> itsWork, std::atomic<int>* itsAbandoned = nullptr)
        : WorkItem(L"Work", 0), work(std::move(itsWork)), abandonedCount(itsAbandoned) {}
    void run(Zuv::Reporter& reporter) override { work(reporter); }
    void abandoned() override {
        if (abandonedCount) ++*abandonedCount;
    }

private:
    const std::function<void(Zuv::Reporter&)> work;
    std::atomic<int>* const abandonedCount;
};

void workUntilCancelled(Zuv::Reporter& reporter) {
    // The loop has no end of its own: only an exception from report leaves it, so such an item
    // must be cancelled or the worker stays busy.
    for (;;) reporter.report(1, 0, 0.5);
}

TEST(RenderQueue, RunsItsItemsInOrderAlsoAfterOneThatFails) {
    RenderQueue queue;
    std::string order;  // written by the worker alone until it is idle
    queue.post(1, new Item([&](auto&) { order += 'a'; }));
    // The worker catches this and goes on, which shows in the b that the next item adds.
    queue.post(2, new Item([&](auto&) { throw std::runtime_error("no"); }));
    queue.post(1, new Item([&](auto&) { order += 'b'; }));
    queue.waitIdle();
    EXPECT_EQ(order, "ab");
}

TEST(RenderQueue, OwnersTakeBackTheirOwnWorkAlone) {
    RenderQueue queue;
    std::atomic<int> abandoned = 0, run = 0;
    std::promise<void> started;
    queue.post(1, new Item(
                      [&](auto& reporter) {
                          started.set_value();
                          workUntilCancelled(reporter);
                      },
                      &abandoned));
    // The amounts tell the owners apart: 1 means that only owner 2's item ran, while 101 would
    // mean that this one wasn't dropped.
    queue.post(1, new Item([&](auto&) { run += 100; }));
    queue.post(2, new Item([&](auto&) { run += 1; }));
    // Without this wait, cancelFor could still find the first item pending and drop it, and
    // abandoned would stay 0.
    started.get_future().wait();
    EXPECT_FALSE(queue.cancelFor(3));
    EXPECT_TRUE(queue.cancelFor(1));
    queue.waitIdle();
    EXPECT_EQ(abandoned, 1);
    EXPECT_EQ(run, 1);
    EXPECT_FALSE(queue.cancelFor(1));
}

TEST(RenderQueue, WorkThatYieldsHoldsUpNoOther) {
    RenderQueue queue;
    std::atomic<int> abandoned = 0;
    std::string order;
    std::promise<void> started;
    const auto post = [&](std::function<void(Zuv::Reporter&)> work, bool yields) {
        const auto item = Zuv::MakeHandle<Item>(std::move(work), &abandoned);
        // Set before posting, since the queue reads it to find the item's place.
        item->yields = yields;
        queue.post(1, item);
    };
    post(
        [&](auto& reporter) {
            started.set_value();
            workUntilCancelled(reporter);
        },
        true);
    post([&](auto&) { order += 'b'; }, true);
    started.get_future().wait();
    // A second yielding item cancels nothing. The ordinary one posted next ends the first and goes
    // in before b, which gives "ab" and one abandoned item.
    EXPECT_EQ(abandoned, 0);
    post([&](auto&) { order += 'a'; }, false);
    queue.waitIdle();
    EXPECT_EQ(order, "ab");
    EXPECT_EQ(abandoned, 1);
}

TEST(RenderQueue, WhatIsPostedDuringARestComesAfterIt) {
    RenderQueue queue;
    std::promise<void> done;
    std::future<void> isDone = done.get_future();
    queue.post(1, new Item(workUntilCancelled));
    queue.whileResting([&] {
        queue.post(1, new Item([&](auto&) { done.set_value(); }));
        // The worker is idle but held back by the rest, so the promise must still be open after 50
        // milliseconds.
        EXPECT_EQ(isDone.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
    });
    queue.waitIdle();
    EXPECT_EQ(isDone.wait_for(std::chrono::seconds(0)), std::future_status::ready);
}

TEST(RenderQueue, EndsWhileItsWorkerIsBusy) {
    std::atomic<int> abandoned = 0;
    {
        RenderQueue queue;
        // The destructor cancels the item that runs and drops the others without a call of
        // abandoned. The count is 0 if the worker hadn't taken any yet, otherwise 1.
        for (int i = 0; i < 3; ++i) queue.post(1, new Item(workUntilCancelled, &abandoned));
    }
    EXPECT_LE(abandoned, 1);
}

// Hammers what windows do: each draws anew while the last picture is on its way.
TEST(RenderQueue, ManyPicturesOfOneModelNeverMeet) {
    Platform::setProgram(TarvekIdentity());
    const auto model = Zuv::NewSmoothModel();
    for (int i = 0; i < 200; ++i)
        model->addTriangle({Zuv::Point<3>{double(i), 0, 0}, {i + 1.0, 0, 0}, {double(i), 30, i * 1.0}}, {},
                           L"Fan");
    model->finishModel();
    const auto lights = Zuv::MakeHandle<Zuv::LightSet>();
    const auto camera = Zuv::MakeHandle<Zuv::ParallelCamera>(120, 90, Zuv::Point<3>{100, 15, 0}, 180, -30,
                                                             250, 190, Zuv::Point<3>{100, 15, 50}, 500);
    const Platform::Window window =
        Platform::Window::create(Platform::WindowClass::Document, {}, {0, 0, 100, 100});
    int rows = 0, ends = 0;
    Zuv::Handle<const ImageBuffer> last;
    Platform::Handler::install(window, {ImageRows::kind()}, [&](auto&, const Platform::Event& event) {
        const auto buffer = event.valueOr(ImageRows::Buffer, {});
        if (buffer != last) return Platform::NoError;
        // Rows count from 0: a last row of 89 means 90 rows, and so 90 * 120 * 3 = 32400 bytes.
        rows = std::max(rows, event.valueOr(ImageRows::LastRow, 0) + 1);
        const std::vector<std::uint8_t> read = buffer->image(rows).pixels(Platform::PixelForm::Rgb);
        EXPECT_EQ(read.size(), std::size_t(rows) * 120 * 3);
        ends += event.valueOr(ImageRows::Finished, false);
        return Platform::NoError;
    });
    RenderQueue queue;
    for (int i = 0; i < 30; ++i) {
        // Takes back the picture before, whether it still waits or is being drawn.
        queue.cancelFor(window.id());
        const auto buffer = Zuv::MakeHandle<ImageBuffer>(120, 90, window, true);
        last = buffer;
        rows = ends = 0;
        queue.post(window.id(), new RenderItem(L"Picture", model, camera, lights, buffer, {}));
        Platform::Testing::settle();
    }
    queue.waitIdle();
    Platform::Testing::settle();
    // Nobody cancels the last picture, so it must reach all its rows and announce its end once.
    // Both counts began at 0 with its buffer.
    EXPECT_EQ(rows, 90);
    EXPECT_EQ(ends, 1);
    window.dispose();
}

}  // namespace
