#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <vector>

#include "tarvek/app/batch.h"
#include "tarvek/view/scene.h"
#include "tarvek/worker/renderqueue.h"
#include "toolkit/programapp.h"

class CTarvekDoc;

// The application object, made in main and reached through TheApp(). It keeps the open models and the worker
// that draws them, and answers the commands that no window has taken.
class CTarvekApp final : public ProgramApp {
public:
    CTarvekApp();
    ~CTarvekApp() override;

    // Until the user quits; the program's exit code. The request's model is one of the files to open.
    int run(const BatchRequest& request = {});

    void showOpenDialog();
    // Shows the file's window, which may be there already; a file that was written since is read anew. Null
    // when it can't be opened, which the user hears.
    CTarvekDoc* openDocumentFile(const std::filesystem::path& file);
    void removeDocument(CTarvekDoc& document);              // may be its end
    CTarvekDoc* documentOf(Platform::Window window) const;  // or null

    // Of saved pictures, in pixels. The windows show their shape. False for sizes that make no sense.
    PictureSize renderSize() const { return renderSize_; }
    bool setRenderSize(PictureSize size);
    int panoramaSize() const { return panoramaSize_; }
    bool setPanoramaSize(int faceSize);

    void refreshDocuments();  // what they look like has changed

    RenderQueue& renderQueue() { return *queue; }
    // Stops the worker, does the work here, and then has all pictures finished that were cut short.
    void whileWorkerRests(const std::function<void()>& work);

private:
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status processCommand(const Platform::Event& event);
    Platform::Status updateCommand(const Platform::Event& event);
    void endDocuments();

    bool running = false;
    BatchRequest batch;  // what is left to do of it
    PictureSize renderSize_;
    int panoramaSize_ = 600;
    std::unique_ptr<RenderQueue> queue;
    std::vector<Zuv::Handle<CTarvekDoc>> documents;  // in the order of their opening
};

CTarvekApp& TheApp();
