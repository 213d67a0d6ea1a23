#include "platform/colourdialog.h"
#include "platform/fontdialog.h"
#include "platform/interfacefile.h"
#include "platform/menu.h"
#include "platform/program.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/import/rasterimportdialog.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/cutoutthumb.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/tools/toolimage.h"
#include "tessavel/tools/urldialog.h"
#include "tessavel/web/modelwarehouse.h"
#include "toolkit/filenameview.h"
#include "toolkit/progress.h"
#include "tvlmain/cutout/cutouthost.h"
#include "zuvtarve/smoothmodel.h"

using namespace Platform;

namespace {

constexpr std::uint32_t LoadingMessage = 11131;

}  // namespace

void SetCutout::registerViews() {
    ZuvHIObject::registerSubclass<CutoutThumb>(CutoutThumb::ClassId);
    RegisterFilenameView();
}

SetCutout::~SetCutout() {
    toolbar.dispose();
    advanced.dispose();
}

void SetCutout::apply() {
    settings.apply();
    updateControls();
}

void SetCutout::load() {
    const bool wasText = settings.isText;
    settings.load();
    if (settings.isText != wasText) NotifyToolboxWatchers();  // it has a button for each
}

void SetCutout::showSettings() {
    if (CutoutHost::current().isBusy() || !sections.areAttached()) return;
    controls.refresh();
    constexpr double above = 262;  // what always stands there
    setPaneHeight(sections.arrange(*this, above) + 4);
    // A click into the picture now belongs to the cutouts that stand there.
    const CCutoutManager* const manager = TheApp().ifMade<CCutoutManager>();
    const bool isFree = !manager || !manager->isPicking();
    EnableView(shownToolbar, isFree);
    EnableView(shownPane, isFree);
}

Window SetCutout::createWindows() {
    registerViews();
    InterfaceFile file;
    if (InterfaceFile::open("montagesettings", file)) return {};
    file.createWindow("CutoutToolbar", toolbar);
    file.createWindow("CutoutAdvanced", advanced);
    controls.bind(toolbar, toolbarRows());
    controls.bind(advanced, advancedRows());
    sections.attach(advanced, sectionRows());
    updateControls();
    return advanced;
}

void SetCutout::attachAdvancedPane(View itsPane) {
    CToolUI::attachAdvancedPane(itsPane);
    shownPane = itsPane;
    addEventTypes({{Events::ControlDragEnter, Events::ControlDragReceive}});
}

void SetCutout::attachToolbar(View itsToolbar) {
    CToolUI::attachToolbar(itsToolbar);
    shownToolbar = itsToolbar;
    addEventTypes({{Events::ControlDragEnter, Events::ControlDragReceive}});
}

Status SetCutout::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        return NoError;
    }
    if (event.is(Events::ControlDragEnter)) return AcceptImageDrag(event, ImportPurpose::Cutout);
    if (event.is(Events::ControlDragReceive)) {
        const auto path = DroppedImage(event, ImportPurpose::Cutout);
        return path && takeFile(*path) ? NoError : EventNotHandled;
    }
    const Code command = event.valueOr(Params::Command, {}).id;
    if (command == "MBro"_code)
        chooseFile();
    else if (command == "mUrl"_code)
        fetchFile();
    else if (command == "mGoo"_code)
        fetchModel();
    else if (command == "MFnt"_code)
        chooseFont();
    else
        return EventNotHandled;
    return NoError;
}

// ---- Pictures and models

void SetCutout::takeImport(RasterImport& import) {
    const CutoutSource source{import.makeTexture(TextureKind::Single), import.model()};
    if (!source) return;
    settings.setTextMode(false);
    settings.installSource(import.path(), source, import.info());
    apply();
}

void SetCutout::chooseFile() {
    const auto chosen = Zuv::MakeHandle<RasterImportDialog>("MoRa"_code, ImportPurpose::Cutout);
    if (chosen->run()) takeImport(*chosen);
}

void SetCutout::fetchFile() {
    std::wstring address = settings.imageSettings.fileName;
    if (AskForURL(address)) takeFile(address);
}

void SetCutout::fetchModel() {
    if (const std::wstring path = BrowseModelWarehouse(); !path.empty()) takeFile(path);
}

bool SetCutout::takeFile(const std::wstring& path) {
    const ProgressLevel progress(LoadingMessage, path);
    RasterImport import(ImportPurpose::Cutout);
    if (!import.load(path)) return false;
    takeImport(import);
    return true;
}

// ---- Fonts and colours

void SetCutout::chooseFont() {
    showFontDialog(paneWindow(), settings.font(), [this](const FontChoice& font) {
        settings.setFont(font);
        apply();
    });
}

void SetCutout::pickColour(RgbPixel CutoutSettings::*colour) {
    const RgbPixel now = settings.current().*colour;
    showColourDialog(paneWindow(), {now.red, now.green, now.blue}, [this, colour](ChosenColour chosen) {
        const RgbPixel picked{chosen.red, chosen.green, chosen.blue};
        if (colour == &CutoutSettings::thumbBgColour) {
            settings.current().thumbBgColour = picked;
            settings.current().useThumbBg = true;
        } else {
            settings.setShared(colour, picked);
        }
        apply();
    });
}

void SetCutout::showBackgroundMenu(Point where) {
    CutoutSettings& current = settings.current();
    InterfaceFile file;
    Menu menu;
    if (InterfaceFile::open("montagesettings", file) || file.createMenu("rightbuttonmenu", menu)) return;
    enum Item { Choose = 1, Standard = 2 };
    menu.item(Standard).setChecked(!current.useThumbBg);
    const int chosen = menu.popUp(where);
    menu.dispose();
    if (chosen == Choose) pickColour(&CutoutSettings::thumbBgColour);
    if (chosen == Standard) {
        current.useThumbBg = !current.useThumbBg;
        apply();
    }
}
