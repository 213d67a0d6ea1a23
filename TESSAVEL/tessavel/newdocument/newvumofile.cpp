#include "tessavel/newdocument/newvumofile.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/imagefile.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/runloop.h"
#include "tessavel/import/rasterimportdialog.h"
#include "tvlmain/document/document.h"
#include "zuvcore/messages.h"
#include "zuvcore/pathtext.h"
#include "zuvcore/rounding.h"

using namespace Platform;

namespace {

constexpr int LeastSide = 16, LargestFace = 4128;
constexpr double MostMemoryMB = 2048, WorthTellingMB = 32;
constexpr std::uint32_t CustomSize = 90010, MemoryNeeded = 90011, SizeInPixels = 90012, NoImage = 90013;

}  // namespace

NewVumoFile::NewVumoFile()
    : paperSize([this](Menu menu) {
          menu.removeItems(1, menu.itemCount());
          menu.append(Zuv::MessageText(CustomSize));
          for (const PaperSize& preset : presets) menu.append(preset.name);
      }) {
    presets = ReadPaperSizes();
    InterfaceFile file;
    if (InterfaceFile::open("newfile", file) || file.createWindow("NewFile", window)) return;
    const struct {
        int id;
        AnyControl& control;
    } controls[] = {{1, back},
                    {2, next},
                    {3, create},
                    {4, imageIsTooLarge},
                    {5, pictureIsTooLarge},
                    {100, kindPage},
                    {101, kind},
                    {200, sizePage},
                    {201, paperSize},
                    {202, widthField},
                    {203, heightField},
                    {204, depthField},
                    {205, projection},
                    {208, orientation},
                    {209, resolutionField},
                    {210, resolutionUnitList},
                    {300, imagePage},
                    {301, imageName},
                    {302, imageDepthField},
                    {303, imageProjection},
                    {304, preview},
                    {305, imageSize},
                    {400, panoramaPage},
                    {401, faceList},
                    {402, faceField},
                    {500, memoryPage},
                    {501, memoryText}};
    for (const auto& [id, control] : controls) control.attach(window, id);
    paperSize.rebuildMenu();
    setSize(width, height);
    window.setAutomaticDragTracking(true);
    installHandler(window,
                   {Events::WindowClose, Events::KeyDown, Events::CommandProcess, Events::ControlDragEnter,
                    Events::ControlDragReceive, KindOf(ProgramEvent::ControlUpdated)});
}

NewVumoFile::~NewVumoFile() {
    removeHandler();
    window.dispose();
}

std::optional<NewDocumentParams> NewVumoFile::run() {
    if (!window) return {};
    confirmed = false;
    show(ChooseKind);
    window.show();
    window.select();
    runModalLoop(window);
    window.hide();
    std::optional<NewDocumentParams> result;
    if (confirmed) result = params();
    image = nullptr;  // the next picture starts without one
    preview.setImageBytes({}, 0, 0);
    return result;
}

// ---- Events

Status NewVumoFile::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ControlUpdated))) {
        controlChanged(event.valueOr(ProgramParams::Control, nullptr));
        update();
        return NoError;
    }
    if (event.is(Events::ControlDragEnter) || event.is(Events::ControlDragReceive)) {
        const auto files = event.valueOr(Params::Files, {});
        const bool accepts = step == FromImage && CanImportDrag(files, false, ImportPurpose::NewDocument);
        if (event.is(Events::ControlDragEnter)) event.set(Params::AcceptsDrop, accepts);
        if (accepts && event.is(Events::ControlDragReceive)) load(files[0]);
        return NoError;  // what is dropped elsewhere in the dialog isn't to be opened behind it
    }
    const Code command = event.valueOr(Params::Command, {}).id;
    if (event.is(Events::WindowClose) || isCancelKey(event) || command == "not!"_code)
        quitModalLoop(window);
    else if (command == "ok  "_code)
        confirm();
    else if (command == "bAck"_code)
        show(ChooseKind);
    else if (command == "Brow"_code)
        browse();
    else
        return EventNotHandled;
    return NoError;
}

void NewVumoFile::confirm() {
    window.clearFocus();  // what is being typed counts
    if (step == ChooseKind) return show(Step(std::clamp(kind.getValue(), 1, 3)));
    update();
    if (!create.isEnabled()) return;
    confirmed = true;
    quitModalLoop(window);
}

void NewVumoFile::controlChanged(const AnyControl* control) {
    if (control == &widthField) setSize(std::max(widthField.getValue(), LeastSide), height);
    if (control == &heightField) setSize(width, std::max(heightField.getValue(), LeastSide));
    if (control == &depthField) depth = std::max(depthField.getValue(), LeastSide);
    if (control == &imageDepthField) imageDepth = std::max(imageDepthField.getValue(), LeastSide);
    if (control == &paperSize) applyPreset(paperSize.getValue());
    if (control == &orientation) {
        const int shorter = std::min(width, height), longer = std::max(width, height);
        const bool landscape = orientation.getValue() == 1;
        setSize(landscape ? longer : shorter, landscape ? shorter : longer);
    }
    if (control == &resolutionUnitList) {
        resolutionUnit = ResolutionUnit(resolutionUnitList.getValue());
        setResolution(resolution);
    }
    if (control == &resolutionField) setResolution(resolutionField.getValue());
    if (control == &faceField)
        customFace = (std::clamp(faceField.getValue(), LeastSide, LargestFace) + 3) / 4 * 4;
}

// ---- The size of a blank picture

int NewVumoFile::inPixels(float length, PaperSize::Unit unit) const {
    const double perInch = resolutionUnit == PerInch ? resolution : resolution * 2.54;
    if (unit == PaperSize::Millimetres) return Zuv::RoundToPixel(length * perInch / 25.4);
    return Zuv::RoundToPixel(unit == PaperSize::Inches ? length * perInch : length);
}

// And shows which of the known sizes that is.
void NewVumoFile::setSize(int newWidth, int newHeight) {
    width = newWidth;
    height = newHeight;
    const auto found = std::ranges::find_if(presets, [&](const PaperSize& preset) {
        const int a = inPixels(preset.width, preset.unit), b = inPixels(preset.height, preset.unit);
        return (a == width && b == height) || (a == height && b == width);  // upright or lying
    });
    paperSize.setValue(found == presets.end() ? 1 : int(found - presets.begin()) + 2);
}

void NewVumoFile::applyPreset(int item) {
    if (item < 2 || item - 2 >= int(presets.size())) return;
    const PaperSize& preset = presets[std::size_t(item) - 2];
    const int a = std::max(inPixels(preset.width, preset.unit), LeastSide);
    const int b = std::max(inPixels(preset.height, preset.unit), LeastSide);
    const bool landscape = orientation.getValue() == 1;
    width = landscape ? std::max(a, b) : std::min(a, b);
    height = landscape ? std::min(a, b) : std::max(a, b);
    depth = std::min(a, b);
}

void NewVumoFile::setResolution(int newResolution) {
    if (newResolution <= 0) return;
    resolution = newResolution;
    const int item = paperSize.getValue();
    if (item >= 2 && presets[std::size_t(item) - 2].unit != PaperSize::Pixels) applyPreset(item);
}

// ---- The image that a picture is made from

void NewVumoFile::browse() {
    const auto dialog = Zuv::MakeHandle<RasterImportDialog>("NeRa"_code, ImportPurpose::NewDocument);
    if (dialog->run()) show(dialog);
}

void NewVumoFile::load(const std::filesystem::path& file) {
    const auto loaded = Zuv::MakeHandle<RasterImport>(ImportPurpose::NewDocument);
    if (loaded->load(Zuv::TextFromPath(file))) show(loaded);  // else the user knows why
}

void NewVumoFile::show(const Zuv::Handle<RasterImport>& loaded) {
    image = loaded;
    const RasterArray& raster = *image->raster();
    imageWidth = raster.width;
    imageHeight = raster.height;
    imageDepth = std::min(imageWidth, imageHeight);
    std::vector<RgbPixel> shown = raster.colour;
    for (std::size_t i = 0; i < raster.alpha.size(); ++i)
        shown[i] = OverWhite({shown[i].red, shown[i].green, shown[i].blue, raster.alpha[i]});
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(shown.data());
    preview.setImageBytes({bytes, shown.size() * sizeof(RgbPixel)}, imageWidth, imageHeight);
    update();
}

// ---- What shows

void NewVumoFile::show(Step newStep) {
    window.clearFocus();
    step = newStep;
    update();
}

void NewVumoFile::update() {
    const bool choosing = step == ChooseKind;
    next.setVisible(choosing);
    create.setVisible(!choosing);
    back.setEnabled(!choosing);
    kindPage.setVisible(choosing);
    sizePage.setVisible(step == BlankPicture);
    imagePage.setVisible(step == FromImage);
    panoramaPage.setVisible(step == Panorama);

    if (step == BlankPicture) updateBlankPicture();
    if (step == FromImage) updateImage();
    if (step == Panorama) {
        faceField.setVisible(faceList.getValue() == 5);
        faceField.setValue(customFace);
    }
    const double memory = memoryMB();
    const bool fits = memory <= MostMemoryMB;
    memoryPage.setVisible(memory >= WorthTellingMB && fits);
    memoryText.control().setText(
        Zuv::FormatWideString(Zuv::MessageText(MemoryNeeded), Zuv::RoundToPixel(memory)));
    imageIsTooLarge.setVisible(step == FromImage && !fits);
    pictureIsTooLarge.setVisible(step == BlankPicture && !fits);
    create.setEnabled(fits && (step != FromImage || image));
    window.setDefaultButton(choosing ? next.control() : create.control());
}

void NewVumoFile::updateBlankPicture() {
    widthField.setValue(width);
    heightField.setValue(height);
    depthField.setValue(depth);
    resolutionField.setValue(resolution);
    resolutionUnitList.setValue(resolutionUnit);
    if (width != height) orientation.setValue(width > height ? 1 : 2);
}

void NewVumoFile::updateImage() {
    imageName.control().setText(image ? displayName(Zuv::PathFromText(image->path()))
                                      : Zuv::MessageText(NoImage));
    imageSize.control().setText(
        image ? Zuv::FormatWideString(Zuv::MessageText(SizeInPixels), imageWidth, imageHeight)
              : std::wstring());
    imageDepthField.setValue(imageDepth);
    imageDepthField.setEnabled(bool(image));
}

// ---- What comes out

int NewVumoFile::faceSize() const {
    const int item = faceList.getValue();
    return item == 5 ? customFace : 64 << item;
}

double NewVumoFile::memoryMB() const {
    switch (step) {
        case BlankPicture:
            return NewDocumentMemoryMB(width, height, nullptr);
        case FromImage:
            return image ? NewDocumentMemoryMB(imageWidth, imageHeight, nullptr) : 0;
        case Panorama:
            return NewDocumentMemoryMB(6 * faceSize(), faceSize(), nullptr);
        default:
            return 0;
    }
}

NewDocumentParams NewVumoFile::params() const {
    constexpr double panoramaDepth = 10000;
    NewDocumentParams params;
    if (step == BlankPicture) {
        params.kind = projection.getValue() - 1;
        params.width = width;
        params.height = height;
        params.xResolution = params.yResolution =
            resolutionUnit == PerInch ? float(resolution) / 0.0254f : float(resolution) * 100;
        params.farDepth = depth;
    } else if (step == FromImage) {
        params.source = NewDocumentParams::Picture;
        params.kind = imageProjection.getValue() - 1;
        params.width = imageWidth;
        params.height = imageHeight;
        params.xResolution = image->raster()->xResolution;
        params.yResolution = image->raster()->yResolution;
        params.farDepth = imageDepth;
        params.imagePath = image->path();
    } else {
        params.kind = NewDocumentParams::CubeMap;
        params.width = 6 * faceSize();
        params.height = faceSize();
        params.farDepth = panoramaDepth;
    }
    return params;
}
