#include "zuvcore/reachable.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <climits>
#include <condition_variable>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <mutex>
#include <sstream>
#include <string>
#include <system_error>
#include <thread>

namespace Zuv {

namespace fs = std::filesystem;

namespace {

void AskSystem(const fs::path& path) {
    struct statx about = {};
    statx(AT_FDCWD, path.c_str(), AT_STATX_FORCE_SYNC | AT_NO_AUTOMOUNT, STATX_TYPE, &about);
}

struct Question {
    explicit Question(const fs::path& itsPath) : path(itsPath), at(itsPath) {}

    const fs::path path;
    fs::path at;  // what is being asked about: a folder above it, or itself
    bool isAnswered = false;
    double waited = 0;   // what somebody's patience was, in seconds
    std::thread thread;  // none: whoever asked doesn't wait for its end
};

// What threads that wait will touch when an answer comes, maybe while the program ends: it is never
// destroyed.
struct Questions {
    std::mutex mutex;
    std::condition_variable answered;
    std::vector<std::shared_ptr<Question>> open;  // those that only their threads still wait for
    std::function<void(const fs::path&)> ask = AskSystem;
    double longestPatience = WhileADiskStarts;
};
Questions& OpenQuestions() {
    static auto& all = *new Questions;
    return all;
}

// From the root downwards, so that one silent disk answers for all that lies on it.
void WaitForAnswer(const std::shared_ptr<Question>& question,
                   const std::function<void(const fs::path&)>& ask) {
    // The thread may outlast the program, and would keep open what others wait to see closed.
    close_range(0, UINT_MAX, CLOSE_RANGE_UNSHARE);
    Questions& all = OpenQuestions();
    fs::path at;
    for (const fs::path& part : question->path) {
        at /= part;
        {
            const std::lock_guard lock(all.mutex);
            question->at = at;
        }
        ask(at);
    }
    const std::lock_guard lock(all.mutex);
    question->isAnswered = true;
    std::erase(all.open, question);
    all.answered.notify_all();
}

bool IsAbove(const fs::path& folder, const fs::path& path) {
    return std::ranges::mismatch(folder, path).in1 == folder.end();
}

}  // namespace

std::vector<bool> AreReachable(const std::vector<fs::path>& paths, double patience) {
    Questions& all = OpenQuestions();
    std::unique_lock lock(all.mutex);
    patience = std::min(patience, all.longestPatience);
    std::vector<std::shared_ptr<Question>> asked;
    for (const fs::path& path : paths) {
        std::error_code error;
        const fs::path whole = fs::absolute(path, error);
        const auto silent = std::ranges::find_if(
            all.open, [&](const auto& question) { return IsAbove(question->at, whole); });
        if (silent != all.open.end()) {
            asked.push_back(*silent);
            continue;
        }
        const auto& question = asked.emplace_back(std::make_shared<Question>(whole));
        try {
            question->thread = std::thread(WaitForAnswer, question, all.ask);
        } catch (const std::system_error&) {  // there are too many threads: whoever wants the file will see
            question->isAnswered = true;
        }
    }
    const auto isDone = [&](const auto& question) {
        return question->isAnswered || question->waited >= patience;
    };
    all.answered.wait_for(lock, std::chrono::duration<double>(patience),
                          [&] { return std::ranges::all_of(asked, isDone); });
    std::vector<bool> reachable;
    std::vector<std::thread> ended;
    for (const auto& question : asked) {
        reachable.push_back(question->isAnswered);
        if (question->isAnswered) {
            ended.push_back(std::move(question->thread));
            continue;
        }
        question->waited = std::max(question->waited, patience);
        if (!question->thread.joinable()) continue;
        question->thread.detach();
        all.open.push_back(question);
    }
    lock.unlock();
    for (std::thread& thread : ended)
        if (thread.joinable()) thread.join();
    return reachable;
}

bool IsReachable(const fs::path& path, double patience) { return AreReachable({path}, patience).front(); }

bool IsThere(const fs::path& path) {
    std::error_code error;
    return IsReachable(path, WhileADiskStarts) && fs::exists(path, error);
}

FileStamp StampOf(const fs::path& file) {
    return IsReachable(file, WhileADiskStarts) ? FileStamp(file) : FileStamp();
}

bool IsOutdated(const FileStamp& stamp, const fs::path& file, double patience) {
    return !file.empty() && IsReachable(file, patience) && stamp.isOutdated(file);
}

bool AreAllDisksReachable() {
    std::vector<fs::path> disks;
    std::ifstream mounts("/proc/self/mountinfo");
    for (std::string line; std::getline(mounts, line);) {
        std::istringstream words(line);
        std::string place;
        for (int word = 0; word < 5; ++word) words >> place;
        // A blank is written as \040.
        for (std::size_t at = 0; (at = place.find('\\', at)) != place.npos; ++at)
            place.replace(at, 4, 1, char(std::strtol(place.substr(at + 1, 3).c_str(), nullptr, 8)));
        disks.push_back(place);
    }
    const std::vector<bool> reachable = AreReachable(disks);
    return std::ranges::count(reachable, false) == 0;
}

void SetDiskQuestion(std::function<void(const fs::path&)> ask) {
    Questions& all = OpenQuestions();
    const std::lock_guard lock(all.mutex);
    all.longestPatience = ask ? WhileAMenuOpens : WhileADiskStarts;
    all.ask = ask ? std::move(ask) : AskSystem;
}

}  // namespace Zuv
