#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

class QLocalServer;

namespace Platform::Internal {

// What a start was asked to do with files. Nothing: just to show the program.
struct FileRequest {
    std::vector<std::filesystem::path> open, print;
};

// Only one start of a program runs for each user. A later one hands its files to it.
class SingleStart {
public:
    SingleStart();
    ~SingleStart();

    enum class Outcome {
        Runs,        // this start does
        HandedOver,  // another runs, and has the files
        Elsewhere,  // another runs where the user of this one wouldn't see it, and knows nothing of the files
    };
    // The id that the desktop has given this start (startid.h) brings the other's window to the front.
    Outcome begin(const FileRequest& files, const std::string& startId = {});

private:
    std::unique_ptr<QLocalServer> server;
};

// Asks the program, as the desktop would.
void requestFiles(const FileRequest& files);

}  // namespace Platform::Internal
