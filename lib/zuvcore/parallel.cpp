/*
 * Spreads numbered pieces of work over the calling thread and a lasting set of helper threads. A
 * call puts its work on a shared list, takes pieces itself, withdraws the work and waits for
 * pieces still running elsewhere. As the caller takes part, the work gets done even when no helper
 * is free.
 */
#include "zuvcore/parallel.h"

#include <atomic>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <system_error>

namespace {

class SharedWork {
public:
    SharedWork(int itsCount, const std::function<void(int)>& itsWork)
        : count(itsCount), work(itsWork), left(itsCount) {}

    void takeTurns() {
        // Each thread draws a number of its own from the counter, so no piece runs twice. Numbers
        // from the count upwards mean that none is left.
        for (int i; (i = next++) < count;) {
            // After a failure the remaining pieces are skipped but still counted down, or the
            // caller would wait for ever.
            if (!failed) try {
                    work(i);
                } catch (...) {
                    // The exchange lets one thread alone store its exception; later ones are
                    // dropped.
                    if (!failed.exchange(true)) failure = std::current_exception();
                }
            if (--left == 0) left.notify_all();
        }
    }
    void waitForOthers() {
        // Waiting ends when the number has changed, perhaps not yet to 0, hence the loop.
        for (int rest; (rest = left) != 0;) left.wait(rest);
        if (failure) std::rethrow_exception(failure);
    }

private:
    const int count;
    const std::function<void(int)>& work;  // isn't called any more when nothing is left
    std::atomic<int> next{0}, left;
    std::atomic<bool> failed{false};
    std::exception_ptr failure;
};

// The threads for the other cores. They wait for work until the program ends: to start them each time would
// take longer than most of it.
class Helpers {
public:
    // Never destroyed, for they may still look at it then.
    static Helpers& all() {
        static Helpers& helpers = *new Helpers;
        return helpers;
    }

    void offer(const std::shared_ptr<SharedWork>& work) {
        {
            const std::lock_guard lock(mutex);
            offered.push_back(work);
        }
        news.notify_all();
    }
    void withdraw(const std::shared_ptr<SharedWork>& work) {
        const std::lock_guard lock(mutex);
        std::erase(offered, work);
    }

private:
    Helpers() {
        try {
            // Starts at 1 because the calling thread uses a core too: 8 cores get 7 helpers.
            for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i)
                std::thread([this] { help(); }).detach();
        } catch (const std::system_error&) {  // no more threads: then fewer must do
        }
    }
    [[noreturn]] void help() {
        for (;;) {
            std::shared_ptr<SharedWork> work;
            {
                std::unique_lock lock(mutex);
                news.wait(lock, [this] { return !offered.empty(); });
                // The work stays on the list, so that other helpers can join in.
                work = offered.front();
            }
            work->takeTurns();
            // Without this the helper would pick up the same finished work again and again.
            withdraw(work);
        }
    }

    std::mutex mutex;
    std::condition_variable news;
    std::deque<std::shared_ptr<SharedWork>> offered;
};

}  // namespace

void ShareAmongCores(int count, const std::function<void(int)>& work) {
    if (count <= 0) return;
    // Shared, because a helper may still hold it after this call has returned.
    const auto shared = std::make_shared<SharedWork>(count, work);
    if (count > 1) Helpers::all().offer(shared);
    shared->takeTurns();
    if (count > 1) Helpers::all().withdraw(shared);
    shared->waitForOthers();
}

void SharePixelsAmongCores(std::int64_t pixels, int count, const std::function<void(int)>& work) {
    // 131072 pixels, as many as 512 by 256.
    constexpr int WorthSharing = 1 << 17;
    if (pixels >= WorthSharing) return ShareAmongCores(count, work);
    for (int i = 0; i < count; ++i) work(i);
}
