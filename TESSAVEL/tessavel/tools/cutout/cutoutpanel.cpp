/*
 * Runs the panel of the cutout tool: it builds the windows, answers their commands and brings
 * images, models, fonts and colours into the settings. Files, dialogs and menus all end in
 * apply(), which passes the settings on and refreshes the controls. What the panel shows also
 * depends on the cutouts in the picture: it isn't redrawn while their host is busy, and it is
 * disabled while their manager is picking.
 */
#include "platform/colourdialog.h"
#include "platform/fontdialog.h"
#include "platform/interfacefile.h"
#include "platform/menu.h"
#include "platform/program.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/tessavelapp.h"
#include "tessavel/tools/cutout/cutoutthumb.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/toolbox.h"
#include "tessavel/web/modelwarehouse.h"
#include "toolkit/filenameview.h"
#include "tvlmain/cutout/cutouthost.h"
#include "tvlmain/cutout/cutoutstorage.h"
#include "tvlmain/program.h"
#include "zuvtarve/smoothmodel.h"

using namespace Platform;

// Must run before the windows are created, because the interface file names these view classes.
void SetCutout::registerViews() {
    ZuvHIObject::registerSubclass<CutoutThumb>(CutoutThumb::ClassId);
    RegisterFilenameView();
}

SetCutout::~SetCutout() {
    toolbar.dispose();
    advanced.dispose();
}

void SetCutout::apply() {
    // Read before the settings are applied, as only the change between the two states is of
    // interest.
    const bool hadOpacity = OpacityAvailable();
    settings.apply();
    updateControls();
    if (OpacityAvailable() != hadOpacity) NotifyToolboxWatchers();  // the colour toolbar sets it
}

bool SetCutout::readFilesAgain() {
    // If the source can't be read again, the settings are not fitted and the caller learns of it.
    if (!ReadCutoutSourceAgain(settings.imageSettings, settings.imageSource)) return false;
    FitCutoutSettings(settings.imageSettings, settings.imageSource, false);
    return true;
}

void SetCutout::load() {
    // Loading overwrites this, so the old kind is kept to compare.
    const bool wasText = settings.isText;
    settings.load();
    if (settings.isText != wasText) NotifyToolboxWatchers();  // it has a button for each
}

void SetCutout::showSettings() {
    // The sections are attached late in createWindows(); before that there is nothing to arrange.
    if (CutoutHost::current().isBusy() || !sections.areAttached()) return;
    controls.refresh();
    constexpr double above = 262;  // what always stands there
    // The sections are laid out below the fixed part, and the height they reach, with a margin of
    // 4, becomes that of the pane.
    setPaneHeight(sections.arrange(*this, above) + 4);
    // A click into the picture now belongs to the cutouts that stand there.
    const CCutoutManager* const manager = TheApp().ifMade<CCutoutManager>();
    // A manager that was never made can't be picking, and asking must not make one.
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
    ImagePanel::attachAdvancedPane(itsPane);
    // Remembered so that showSettings() can enable and disable the whole pane.
    shownPane = itsPane;
}

void SetCutout::attachToolbar(View itsToolbar) {
    ImagePanel::attachToolbar(itsToolbar);
    shownToolbar = itsToolbar;
}

Status SetCutout::handleEvent(HandlerCall& call, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        updateControls();
        return NoError;
    }
    // An event without a command matches no case and goes on to the image panel.
    switch (event.valueOr(Params::Command, {}).id) {
        case "MBro"_code:
            chooseImage("MoRa"_code);
            return NoError;
        case "mUrl"_code:
            fetchImage(settings.imageSettings.fileName);
            return NoError;
        case "mGoo"_code:
            // An empty name means that no model was chosen, and then nothing is loaded.
            if (const std::wstring model = BrowseModelWarehouse(); !model.empty()) loadImage(model);
            return NoError;
        case "MFnt"_code:
            chooseFont();
            return NoError;
    }
    return ImagePanel::handleEvent(call, event);
}

void SetCutout::takeImage(RasterImport& loaded) {
    const CutoutSource source{loaded.makeTexture(TextureKind::Single), loaded.model()};
    // Returns before anything is changed, so the previous source stays in use.
    if (!source) return;
    // The next click is to place it, and not to end the adjusting of another cutout.
    if (CutoutHost::current().isBusy() && !TheCutoutManager().isEditing()) EndPointPick(0);
    settings.installSource(loaded.path(), source, loaded.info());
    apply();
}

// ---- Fonts and colours

void SetCutout::chooseFont() {
    // The choice arrives through the callback, which does its own apply(); nothing may be expected
    // to have changed when this call returns.
    showFontDialog(paneWindow(), settings.font(), [this](const FontChoice& font) {
        settings.setFont(font);
        apply();
    });
}

// Which colour is meant comes as a pointer to the member, so one dialog serves them all.
void SetCutout::pickColour(RgbPixel CutoutSettings::*colour) {
    const RgbPixel now = settings.current().*colour;
    showColourDialog(paneWindow(), {now.red, now.green, now.blue}, [this, colour](ChosenColour chosen) {
        const RgbPixel picked{chosen.red, chosen.green, chosen.blue};
        // The thumbnail background belongs to the current settings alone, and picking it also
        // switches it on. Other colours go through setShared().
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
    // The standard background is ticked when no colour of the user's own is in use.
    menu.item(Standard).setChecked(!current.useThumbBg);
    const int chosen = menu.popUp(where);
    menu.dispose();
    if (chosen == Choose) pickColour(&CutoutSettings::thumbBgColour);
    if (chosen == Standard) {
        // Works as a switch. The colour itself stays stored, so choosing the item a second time
        // brings it back.
        current.useThumbBg = !current.useThumbBg;
        apply();
    }
}
