#pragma once

#include <filesystem>
#include <memory>

#include "toolkit/checkcontrol.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/measurefields.h"
#include "toolkit/modaldialog.h"
#include "toolkit/viewcontrols.h"

class StyleScan;

// Asks in steps for a kind of style, a folder of pictures and a file, and makes a style library of them. One
// object serves the whole run, so that the next library starts from the last one's values.
class LibBuilder final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1,   2,   3,   100, 101, 102, 103, 200, 201, 202, 203, 204, 205, 206,
                                         207, 208, 300, 301, 302, 303, 304, 305, 400, 401, 402, 403, 404};

    static void registerViews();

    LibBuilder();
    ~LibBuilder() override;

    bool run();  // true when a library was built

private:
    enum class Step { Kind, CutoutOptions, TextureOptions, CutoutLibrary, TextureLibrary, Library };

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void showStep();
    void showLibraryPage();
    void goBack();
    bool accept() override;  // the next step; true when there is none
    void chooseSourceFolder();
    void chooseLibraryFile();
    bool prepareBuild();

    Step step = Step::Kind;
    std::filesystem::path source, target;  // the folder of pictures, and the library's file
    std::unique_ptr<StyleScan> scan;       // from the last step to the end

    AnyControl back, next, build;
    AnyControl kindPage, cutoutPage, texturePage, libraryPage;
    DropListControl kind;
    FilenameControl sourceName;
    DropListControl orientation, pictureMeasure, modelMeasure;
    CheckControl vertical;
    DropListControl mapping, textureMeasure;
    DistanceControl pictureSize, modelSize, textureSize;
    TextControl pictureUnit, modelUnit, textureUnit;
    TextControl targetName, name, description, address;
};

// For the style browser.
bool RunLibraryBuilder();
