/*
 * Hooks into the question about disks and holds each thread that asks about one folder until the
 * object goes.
 */
#pragma once

#include <atomic>
#include <filesystem>
#include <memory>
#include <thread>

#include "zuvcore/reachable.h"

namespace Platform::Testing {

// As long as this lives, nobody gets an answer about this folder: as when its network is gone.
class SilentDisk {
public:
    explicit SilentDisk(const std::filesystem::path& itsFolder) : folder(itsFolder) {
        Zuv::SetDiskQuestion([state = state, folder = folder](const std::filesystem::path& path) {
            if (path != folder) return;
            ++state->waiting;
            state->isSilent.wait(true);
        });
    }
    ~SilentDisk() {
        // The flag changes before the call that wakes them: threads that still found it true would
        // sleep on.
        state->isSilent = false;
        state->isSilent.notify_all();
        Zuv::SetDiskQuestion({});
        while (!Zuv::IsReachable(folder)) std::this_thread::yield();
    }
    SilentDisk(const SilentDisk&) = delete;
    SilentDisk& operator=(const SilentDisk&) = delete;

    int waiting() const { return state->waiting; }  // threads

private:
    struct State {
        std::atomic<bool> isSilent = true;
        std::atomic<int> waiting = 0;
    };
    // The hook holds it too, so a thread that is still waking up finds it alive when this object
    // is gone.
    const std::shared_ptr<State> state = std::make_shared<State>();
    const std::filesystem::path folder;
};

}  // namespace Platform::Testing
