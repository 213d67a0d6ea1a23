#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace Platform {

struct ApplicationOptions {
    std::string identifier;   // reverse-domain; names its preferences and its place in the desktop
    std::wstring name;        // on the workspace's title
    bool oncePerUser = true;  // a second start hands its files to the first
};

// Owns the desktop's library. One lives in main, around everything else of the layer.
class Application {
public:
    Application(int& argc, char** argv, const ApplicationOptions& options);
    ~Application();

    // Another start of the program is running and has taken the files: return from main with 0.
    bool handedOver() const;
    // Files on the command line. They arrive as Events::OpenDocuments as well, once the loop runs.
    const std::vector<std::filesystem::path>& files() const;

private:
    struct Parts;
    std::unique_ptr<Parts> parts;
};

}  // namespace Platform
