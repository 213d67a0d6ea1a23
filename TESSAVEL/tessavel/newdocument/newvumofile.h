#pragma once

#include <filesystem>
#include <optional>
#include <vector>

#include "toolkit/checkcontrol.h"
#include "toolkit/droplistcontrol.h"
#include "toolkit/imagecontrols.h"
#include "toolkit/numberfields.h"
#include "tvlmain/document/documentcontent.h"
#include "tvlmain/preferences/papersizes.h"

class RasterImport;

// Asks what a new picture is to be: blank, made from an image, or a panorama. One object serves the whole
// run, so that the next picture starts from the last one's values.
//
//     if (const auto params = TheApp().lasting<NewVumoFile>().run()) TheApp().newDocument(*params);
class NewVumoFile : public EventHandler {
public:
    static constexpr int controlIds[] = {1,   2,   3,   4,   5,   100, 101, 200, 201, 202, 203, 204, 205, 208,
                                         209, 210, 300, 301, 302, 303, 304, 305, 400, 401, 402, 500, 501};

    NewVumoFile();
    ~NewVumoFile() override;

    std::optional<NewDocumentParams> run();  // nothing when the user has cancelled

private:
    enum Step { ChooseKind, BlankPicture, FromImage, Panorama };
    enum ResolutionUnit { PerInch = 1, PerCentimetre = 2 };

    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void controlChanged(const AnyControl* control);
    void confirm();
    void browse();
    void load(const std::filesystem::path& file);
    void show(const Zuv::Handle<RasterImport>& loaded);
    void show(Step newStep);
    void update();
    void updateBlankPicture();
    void updateImage();

    void setSize(int newWidth, int newHeight);
    void applyPreset(int item);  // of the menu of sizes
    void setResolution(int newResolution);
    int inPixels(float length, PaperSize::Unit unit) const;
    int faceSize() const;
    double memoryMB() const;
    NewDocumentParams params() const;

    Platform::Window window;
    AnyControl back, next, create, imageIsTooLarge, pictureIsTooLarge, memoryText;
    AnyControl kindPage, sizePage, imagePage, panoramaPage, memoryPage;
    RadioControl kind;
    DropListControl paperSize;
    IntegerControl widthField, heightField, depthField, resolutionField, imageDepthField, faceField;
    DropListControl projection, orientation, resolutionUnitList, imageProjection, faceList;
    AnyControl imageName, imageSize;
    ImageControl preview;

    Step step = ChooseKind;
    bool confirmed = false;
    std::vector<PaperSize> presets;
    int width = 1280, height = 1024, depth = 1024;
    int resolution = 300;
    ResolutionUnit resolutionUnit = PerInch;
    int customFace = 128;
    Zuv::Handle<RasterImport> image;  // null until one is chosen
    int imageWidth = 0, imageHeight = 0, imageDepth = 0;
};
