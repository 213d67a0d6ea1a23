#pragma once

#include <filesystem>
#include <vector>

#include "toolkit/programapp.h"

// The application object, made in main and reached through TheApp(). It keeps the open models and answers the
// commands that no window has taken.
class CTarvekApp final : public ProgramApp {
public:
    CTarvekApp();
    ~CTarvekApp() override;

    int run();  // until the user quits; the program's exit code

    void showOpenDialog();
    // Shows the file's window, which may be there already.
    void openDocumentFile(const std::filesystem::path& file);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status processCommand(const Platform::Event& event);
    Platform::Status updateCommand(const Platform::Event& event);

    bool running = false;
};

CTarvekApp& TheApp();
