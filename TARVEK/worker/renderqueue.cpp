/*
 * Runs posted items one after another on a single thread, with one mutex over the list, the
 * running item's reporter and the flags. Nobody stops the worker directly: callers cancel its
 * reporter, and the item ends by throwing at a later report. One condition variable serves both
 * sides, waking the worker for work or shutdown and waitIdle when an item is over.
 */
#include "tarvek/worker/renderqueue.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "zuvcore/messages.h"

RenderQueue::RenderQueue() : worker([this] { work(); }) {}

RenderQueue::~RenderQueue() {
    cancelAll();
    {
        const std::lock_guard guard(lock);
        // Set under the lock: otherwise the worker could test its condition just before, sleep
        // through the notice, and join would never return.
        ending = true;
    }
    changed.notify_all();
    worker.join();
}

void RenderQueue::post(Owner owner, Zuv::Handle<WorkItem> item) {
    {
        const std::lock_guard guard(lock);
        // What yields stands at the end.
        const auto place =
            item->yields ? pending.end()
                         : std::ranges::find_if(pending, [](const Work& each) { return each.item->yields; });
        if (!item->yields && currentReporter && currentYields) currentReporter->cancel();
        // With a, b and a yielding y pending, an ordinary c goes in before y; without any y,
        // find_if gives the end.
        pending.insert(place, {owner, std::move(item)});
    }
    changed.notify_all();
}

bool RenderQueue::cancelFor(Owner owner) {
    std::deque<Work> dropped;  // goes when the lock is free again: it may be all that holds a model
    const std::lock_guard guard(lock);
    const bool runs = currentReporter && currentOwner == owner;
    if (runs) currentReporter->cancel();
    std::deque<Work> kept;
    for (Work& each : pending) (each.owner == owner ? dropped : kept).push_back(std::move(each));
    pending = std::move(kept);
    return runs || !dropped.empty();
}

void RenderQueue::cancelAll() {
    std::deque<Work> dropped;
    const std::lock_guard guard(lock);
    if (currentReporter) currentReporter->cancel();
    dropped.swap(pending);
}

void RenderQueue::waitIdle() {
    std::unique_lock guard(lock);
    // The running item has already left pending, so the reporter has to be asked too.
    changed.wait(guard, [this] { return pending.empty() && !currentReporter; });
}

void RenderQueue::whileResting(const std::function<void()>& work) {
    struct Rest {
        // Counted before cancelAll, so that the worker can't start what is posted from then on;
        // the destructor counts back even if work throws.
        explicit Rest(RenderQueue& itsQueue) : queue(itsQueue) { count(1); }
        ~Rest() { count(-1); }
        void count(int more) const {
            const std::lock_guard guard(queue.lock);
            queue.rests += more;
            queue.changed.notify_all();
        }
        RenderQueue& queue;
    } const rest(*this);
    cancelAll();
    waitIdle();
    work();
}

void RenderQueue::work() {
    std::unique_lock guard(lock);
    for (;;) {
        changed.wait(guard, [this] { return ending || (rests == 0 && !pending.empty()); });
        if (pending.empty()) return;
        // Taken and marked at once, so that nobody finds the worker idle in between.
        Work next = std::move(pending.front());
        pending.pop_front();
        currentOwner = next.owner;
        currentYields = next.item->yields;
        currentReporter = Zuv::MakeHandle<MacProgress>(
            next.item->progressTitle,
            next.item->stageMessage ? Zuv::MessageText(next.item->stageMessage) : std::wstring());
        Zuv::Handle<MacProgress> reporter = currentReporter;

        guard.unlock();
        try {
            next.item->run(*reporter);
        } catch (const std::exception&) {  // the user's cancel, or no memory for it
            next.item->abandoned();
        }
        // Let go without the lock, and before waitIdle can find the worker idle.
        next.item = {};
        guard.lock();
        currentReporter = {};
        changed.notify_all();
        guard.unlock();
        // This second handle outlived the one in the queue, so the reporter isn't destroyed under
        // the lock.
        reporter = {};
        guard.lock();
    }
}
