#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "platform/runloop.h"
#include "platform/window.h"
#include "tarvek/document/viewhistory.h"
#include "tarvek/view/scene.h"
#include "toolkit/eventhandler.h"
#include "zuvcore/filestamp.h"
#include "zuvtarve/smoothmodel.h"

class ModelPicture;
class ModelToolbar;

// An open model: how it is seen now, and the window that shows it. Whoever changes the view calls applyView.
// Main thread only.
class CTarvekDoc final : public Zuv::Handlable, public EventHandler {
public:
    // Reads the file and tells the user when that fails; then there is no model and no window.
    explicit CTarvekDoc(const std::filesystem::path& itsFile, bool withWindow = true);
    ~CTarvekDoc() override;

    const std::filesystem::path file;
    const std::wstring baseName;  // of the file, without its extension: what saved files are called at first
    const Zuv::FileStamp stamp;   // as it was read
    Zuv::Handle<Zuv::SmoothModel> model;  // none when it couldn't be read
    const Zuv::ModelUnits unitsOfFile;    // the user may have chosen others for the model
    Platform::Window window;

    ModelPlace place;
    ViewParameters view;

    // Shows the changed view everywhere. Recorded, the user can return to it.
    void applyView(bool record = true, bool render = true);
    void showNewView(bool record = true);  // the same, and the palette's fields take the new values
    void renderWindow();                   // anew, by the worker
    void resumeRender();                   // if it was cut short
    void layoutPicture();                  // after a change of the output's shape

    // Whether another program has written the file since, or one of the pictures that it names.
    bool isOutdated() const;
    // Stands where the window of the file's last version stood, and shows the same from there.
    void takePlaceOf(const CTarvekDoc& older);

    // As applyView, after what may be one step of a slider: only where that ends is a view to return to.
    void applySetting();
    // Changes the view to one that the model names, and the output's shape with it if that is wanted.
    void takeNamedView(const Zuv::NamedView& named, bool adoptAspect);

    // The camera of what the window shows. Saved pictures of another size have their own.
    Zuv::Handle<Zuv::Camera> renderCamera() const;

    // The worker and others may be reading the model: changes are made in here. All pictures are drawn anew.
    void changeModel(const std::function<void(Zuv::SmoothModel&)>& change);

    bool hasGroundPlane() const { return ground.has_value(); }
    void addGroundPlane(double side, double height);  // in model units; takes the place of the last one
    void removeGroundPlane();

    Thumbnails thumbnails;
    // What a thumbnail view of this size is to show. A picture that isn't there yet comes row by row
    // (ImageRows) to the target; its end goes to thumbnails.drawingEnded.
    Zuv::Handle<ImageBuffer> planPicture(PictureSize size, Platform::EventTarget target);
    Zuv::Handle<ImageBuffer> elevationPicture(PictureSize size, Platform::EventTarget target);

    static bool carriesOut(Platform::Code command);  // whether it is one of a model's window

private:
    void makeWindow();
    bool showsToolbar() const;
    void toggleToolbar();  // the windows opened from now on follow
    void placeWindow() const;
    void chooseFirstView();
    void takeModelLights();

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    Platform::Status processCommand(const Platform::Event& event);
    Platform::Status updateCommand(const Platform::Event& event);
    struct CommandRow;
    static std::span<const CommandRow> commandRows();
    static const CommandRow* findCommand(Platform::Code id);

    Zuv::Handle<ImageBuffer> thumbnail(ThumbnailKind kind, PictureSize size, Platform::EventTarget target);

    // A sheet asks for the file; the job then runs on the main thread while the worker rests.
    using SaveJob = void (*)(CTarvekDoc& document, const std::filesystem::path& file);
    void askForFile(std::uint32_t title, const wchar_t* extension, Platform::Code preferenceKey, SaveJob job);

    std::unique_ptr<ModelPicture> picture;
    ModelToolbar* toolbar = nullptr;
    ViewHistory history;
    bool isSettling = false;
    Platform::Timer whenSettled{[this] {
        isSettling = false;
        applyView(true, false);
    }};
    struct Ground {
        double side, height, x, y;  // its middle
    };
    void addGround(const Ground& added);
    std::optional<Ground> ground;  // that was added
};
