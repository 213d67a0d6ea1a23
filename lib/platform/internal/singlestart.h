#pragma once

#include <filesystem>
#include <memory>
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

    // True when this start is the one that runs. False: another runs, and has the files.
    bool begin(const FileRequest& files);

private:
    std::unique_ptr<QLocalServer> server;
};

// Asks the program, as the desktop would.
void requestFiles(const FileRequest& files);

}  // namespace Platform::Internal
