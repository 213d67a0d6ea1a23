#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <utility>

#include "tarvek/worker/macprogress.h"
#include "zuvcore/handle.h"

// Work for the worker thread.
class WorkItem : public Zuv::Handlable {
public:
    virtual void run(Zuv::Reporter& reporter) = 0;
    virtual void abandoned() {}  // run has thrown: the user wants it to end, or it failed

    const std::wstring progressTitle;
    const std::uint32_t stageMessage;  // the text below it, with the number of the step; 0: none
    bool yields = false;  // is abandoned when there is other work: whoever wants it posts it again

protected:
    WorkItem(std::wstring title, std::uint32_t itsStageMessage)
        : progressTitle(std::move(title)), stageMessage(itsStageMessage) {}
};

// Runs work on one thread of its own, in the order in which it was posted. An owner, any number, can take
// back what it has posted: windows use the id of their event target.
class RenderQueue {
public:
    using Owner = std::uint64_t;

    RenderQueue();
    ~RenderQueue();  // abandons what runs, drops the rest and waits for the worker
    RenderQueue(const RenderQueue&) = delete;
    RenderQueue& operator=(const RenderQueue&) = delete;

    void post(Owner owner, Zuv::Handle<WorkItem> item);
    // Don't wait: the running item ends at its next report. cancelFor answers whether there was anything.
    bool cancelFor(Owner owner);
    void cancelAll();
    void waitIdle();  // until there is nothing left to do
    // Abandons all, and then does the work here. What is posted meanwhile comes after it: windows may want to
    // be drawn while it asks the user something.
    void whileResting(const std::function<void()>& work);

private:
    struct Work {
        Owner owner = 0;
        Zuv::Handle<WorkItem> item;
    };
    void work();

    std::mutex lock;  // guards all of these
    std::condition_variable changed;
    std::deque<Work> pending;
    Owner currentOwner = 0;
    Zuv::Handle<MacProgress> currentReporter;  // none while the worker has nothing to do
    bool currentYields = false;
    int rests = 0;  // those that aren't over
    bool ending = false;

    std::thread worker;  // the last: it uses the others
};
