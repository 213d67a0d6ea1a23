#pragma once

#include <filesystem>
#include <memory>
#include <vector>

class QLocalServer;

namespace Platform::Internal {

// Only one start of a program runs for each user. A later one hands its files to it.
class SingleStart {
public:
    SingleStart();
    ~SingleStart();

    // True when this start is the one that runs. False: another runs, and has the files.
    bool begin(const std::vector<std::filesystem::path>& files);

private:
    std::unique_ptr<QLocalServer> server;
};

// Asks the program, as the desktop would, to open these files; none: just to show itself.
void requestFiles(const std::vector<std::filesystem::path>& files);

}  // namespace Platform::Internal
