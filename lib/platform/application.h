#pragma once

#include <memory>

namespace Platform {

enum class Starts {
    OncePerUser,
    Freely,
    Unseen,  // without a display, beside a start that the user sees
};

// Owns the desktop's library. One lives in main, after setProgram (program.h) and around all that uses
// windows. The files of the command line arrive as Events::OpenDocuments once the loop runs, those after
// "--print" as Events::PrintDocuments.
class Application {
public:
    Application(int& argc, char** argv, Starts starts = Starts::OncePerUser);
    ~Application();

    // The program runs already and has taken the files of this start: return 0 from main.
    bool handedOver() const;

private:
    struct Parts;
    std::unique_ptr<Parts> parts;
};

}  // namespace Platform
