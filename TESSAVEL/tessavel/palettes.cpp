#include "tessavel/palettes.h"

#include <algorithm>

#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tessavel/cutouts/cutoutmanager.h"
#include "tessavel/helpassistant/helpassistant.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/materials/materialswindow.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/stylebrowser/stylebrowserimp.h"
#include "tessavel/stylebrowser/stylelibraries.h"
#include "tessavel/stylerecorder/stylerecorderimp.h"
#include "tessavel/tools/dynamics/brushdynamics.h"
#include "tessavel/tools/matte/lockpalette.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbarcontainer2.h"
#include "tessavel/tools/toolboxwindows.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

template <bool (*Get)(bool&)>
bool wasOn() {
    bool value = false;
    Get(value);
    return value;
}

constexpr Palette palettes[] = {
    {"sTop"_code, 10529, 10528, PaletteOf<CToolbarContainer>, wasOn<GetPrefToolOptionsVisible>, true},
    {"sTbx"_code, 10500, 10499, PaletteOf<CWndToolbox>, wasOn<GetPrefToolboxVisible>, true},
    {"sLok"_code, 10525, 10524, PaletteOf<CWndToolboxLocks>, wasOn<GetPrefToolboxLocksVisible>, true},
    {"hAss"_code, 10535, 10534, PaletteOf<HelpAssistant>, wasOn<GetPrefHelpVisible>, false},
    {"sCtg"_code, 10513, 10512, PaletteOf<CToolbarContainer2>, wasOn<GetPrefColourTextureGrainVisible>, true},
    {"cmOn"_code, 10531, 10530, PaletteOf<CutoutManager>, wasOn<GetPrefCutoutManagerVisible>, false},
    {"lmOn"_code, 10541, 10540, PaletteOf<LayerManager>, wasOn<GetPrefLayerManagerVisible>, true},
    {"mtOn"_code, 10533, 10532, PaletteOf<CWndMatInfo>, wasOn<GetPrefMaterialsVisible>, false},
    {"sSre"_code, 10523, 10522, PaletteOf<StyleRecorderImp>, wasOn<GetPrefStyleRecorderVisible>, false},
    {"sAdv"_code, 10504, 10503, PaletteOf<AdvancedSettings>, wasOn<GetPrefAdvancedSettingsVisible>, false},
    {"sLse"_code, 10527, 10526, PaletteOf<LockPalette>, wasOn<GetPrefLockSettingsVisible>, false},
    {"sDyn"_code, 10537, 10536, PaletteOf<CSetBrushDynamics>, wasOn<GetPrefDynamicSettingsVisible>, false},
    {"sbOn"_code, 10502, 10501, PaletteOf<StyleBrowserImp>, wasOn<GetPrefStyleBrowserVisible>, false},
    {"sNav"_code, 10539, 10538, PaletteOf<Navigator>, wasOn<GetPrefNavigateVisible>, false},
};

// The windows of those that can be docked, made on first use.
template <class Palette>
Window WindowOf() {
    return TheApp().lasting<Palette>().window();
}
constexpr Window (*dockable[PaletteTabCount])() = {
    WindowOf<AdvancedSettings>, WindowOf<CutoutManager>, WindowOf<CSetBrushDynamics>,
    WindowOf<ColourTexture>,    WindowOf<GrainFade>,     WindowOf<LockPalette>,
    WindowOf<StyleRecorderImp>, WindowOf<CWndMatInfo>,   WindowOf<Navigator>,
};

// Colours and textures, grain and fade have no menu item, and the preferences don't tell whether they were
// there. Docked with others they come with these; docked with each other alone nothing else brings them back.
// So the stored layout has their window only when it was there. None when they aren't docked so.
Window windowOfTheirOwn(const TabWindows& docking) {
    const Window colour = docking.paletteWindow(ColourTextureTab),
                 grain = docking.paletteWindow(GrainFadeTab);
    if (!colour || !grain || TabWindows::shownWindow(colour) != TabWindows::shownWindow(grain)) return {};
    for (int tab = 0; tab < PaletteTabCount; ++tab) {
        const Window other = docking.paletteWindow(tab);
        if (tab != ColourTextureTab && tab != GrainFadeTab && other &&
            TabWindows::shownWindow(other) == TabWindows::shownWindow(colour))
            return {};
    }
    return TabWindows::shownWindow(colour);
}

struct PaletteDocking : TabWindows {
    PaletteDocking()
        : TabWindows({ColourTextureTab, GrainFadeTab, AdvancedSettingsTab, LockSettingsTab, StyleRecorderTab,
                      BrushDynamicsTab, MaterialsTab, CutoutManagerTab, NavigatorTab}) {}
};

}  // namespace

std::span<const Palette> Palettes() { return palettes; }

const Palette* FindPalette(Code command) {
    if (command == "hAs2"_code) command = "hAss"_code;  // stands in two menus
    const auto* found = std::find_if(std::begin(palettes), std::end(palettes),
                                     [=](const Palette& palette) { return palette.command == command; });
    return found == std::end(palettes) ? nullptr : found;
}

void Palette::toggle() const {
    window.isVisible() ? window.hide() : window.show();
    if (command == "sTop"_code) FitToolbars();  // the workspace may have changed meanwhile

    NotifyToolboxWatchers();  // toolbars tell whether it is there
}

bool CountsAsVisible(Window window) {
    window = TabWindows::shownWindow(window);
    return window.isVisible() || window.isLatentlyVisible() || TheApp().isTemporarilyHidden(window);
}

Zuv::IntPoint ContentCorner(Window window) {
    const Bounds content = window.bounds(WindowPart::Content);
    return {content.left, content.top};
}

Zuv::IntExtent ExpandedFrame(Window window) {
    const Bounds frame = window.bounds(WindowPart::Structure), content = window.bounds(WindowPart::Content);
    const int border = content.left - frame.left;  // as wide below as at the sides
    const int right = frame.left + TabWindows::ownWidth(window) + 2 * border;
    return {{frame.left, frame.top}, {right, content.bottom + border}};
}

namespace {

// Its size with the frame, expanded. One that nobody has needed yet is asked by its interface file.
template <class Palette>
Zuv::IntPoint sizeOf(const char* file, const char* name) {
    const Palette* const made = TheApp().ifMade<Palette>();
    InterfaceFile interfaceFile;
    Window window = made ? made->window() : Window();
    if (!made && (InterfaceFile::open(file, interfaceFile) || interfaceFile.createWindow(name, window)))
        return {};
    const Zuv::IntExtent frame = ExpandedFrame(window);
    if (!made) window.dispose();
    return {frame.max.x - frame.min.x, frame.max.y - frame.min.y};
}

}  // namespace

void LeaveRoomBelow(DraggableWindow& palette) {
    constexpr int least = 280;  // of the content: a few rows are left of its list
    const int below = sizeOf<CWndMatInfo>("materials", "MatWindow").y;
    const Bounds frame = palette.window().bounds(WindowPart::Structure),
                 content = palette.window().bounds(WindowPart::Content), usable = Workspace::usableBounds();
    const int tooLow = frame.bottom - (usable.bottom - below);
    const bool hasRoomAbove = frame.top - usable.top >= below;
    if (tooLow > 0 && !hasRoomAbove && content.height() > least)
        palette.setHeight(std::max(least, content.height() - tooLow), false);
}

void PlaceAtUpperRight(DraggableWindow& palette, const DraggableWindow* leftOf) {
    palette.setCollapsed(false, false);
    const Window window = palette.window();
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window.bounds(WindowPart::Structure), content = window.bounds(WindowPart::Content);
    int top = usable.top, right = usable.right;
    const auto isInTheWay = [&](const Bounds& other) { return other.right > right - frame.width(); };
    if (leftOf && leftOf->isVisible()) {
        const Bounds beside = TabWindows::shownWindow(leftOf->window()).bounds(WindowPart::Structure);
        if (isInTheWay(beside)) right = beside.left;
    }
    if (const auto* toolbar = TheApp().ifMade<CToolbarContainer2>(); toolbar && toolbar->isVisible()) {
        const Bounds above = toolbar->window().bounds(WindowPart::Structure);
        if (isInTheWay(above)) top = above.bottom + 1;
    }
    window.move(right - (frame.right - content.left), top + (content.top - frame.top));
    LeaveRoomBelow(palette);
}

void PlaceBelowLayers(DraggableWindow& palette) {
    Navigator::registerViews();
    const Zuv::IntPoint navigator = sizeOf<Navigator>("navigator", "NavigateAdvanced");  // at the lower right
    palette.setCollapsed(false, false);
    const Window window = palette.window();
    const Bounds usable = Workspace::usableBounds(), frame = window.bounds(WindowPart::Structure);
    const int left = usable.right - frame.width();
    int top = usable.top;
    for (const DraggableWindow* above :
         {static_cast<const DraggableWindow*>(TheApp().ifMade<CToolbarContainer2>()),
          static_cast<const DraggableWindow*>(TheApp().ifMade<LayerManager>())}) {
        if (!above || !above->isVisible()) continue;
        const Bounds taken = TabWindows::shownWindow(above->window()).bounds(WindowPart::Structure);
        if (taken.right > left) top = std::max(top, taken.bottom + 1);
    }
    const Bounds content = window.bounds(WindowPart::Content);  // goes by its corner
    int besideNavigator = 0;
    if (top + frame.height() > usable.bottom - navigator.y) {
        besideNavigator = navigator.x;
        top = usable.bottom - frame.height();
    }
    window.move(left - besideNavigator + content.left - frame.left, top + content.top - frame.top);
    window.constrain();
}

void FitToolbars() {
    const auto* options = TheApp().ifMade<CToolbarContainer>();
    auto* toolbar = TheApp().ifMade<CToolbarContainer2>();
    if (!options || !toolbar) return;
    const auto frameOf = [](const DraggableWindow& palette) {
        return palette.window().bounds(WindowPart::Structure);
    };
    const Bounds usable = Workspace::usableBounds(), tools = frameOf(*options), before = frameOf(*toolbar);
    const bool isBelow = before.top == tools.bottom + 1 && before.right == usable.right;
    const bool isBeside = before.top < tools.bottom && tools.top < before.bottom;
    if (!isBelow && !isBeside) return;
    if (!options->isVisible()) {
        toolbar->window().constrain();
    } else if (isBelow || before.left < tools.right || before.right > usable.right) {
        toolbar->place();
        toolbar->window().constrain();
    }
    const Bounds now = frameOf(*toolbar);
    const bool hasMoved = now.top != before.top;
    if (!hasMoved && !toolbar->isVisible()) return;

    // The others make room for it, or take that which it leaves. Where it stays, those at the right edge have
    // gone with that.
    const auto isAtRight = [&](const Bounds& frame) { return std::abs(frame.right - usable.right) <= 3; };
    std::vector<DraggableWindow*> others;
    for (Window window = Window::first(); window; window = window.next())
        if (auto* palette = DraggableWindow::of(window); palette && window.isVisible())
            if (palette != options && palette != toolbar) others.push_back(palette);
    for (DraggableWindow* palette : others) {
        const Bounds frame = frameOf(*palette);
        const auto isUnder = [&](const Bounds& bar) {
            return frame.left < bar.right && frame.right > bar.left;
        };
        if (!hasMoved && !isAtRight(frame)) continue;
        if (frame.top != before.bottom + 1 && !now.rect().intersects(frame.rect())) continue;
        const bool isUnderTools = options->isVisible() && isUnder(tools);
        const int top = isUnder(now) ? now.bottom + 1 : isUnderTools ? tools.bottom + 1 : usable.top;
        palette->moveDown(top - frame.top);
    }
}

void RestorePalettes() {
    std::wstring layout;
    GetPrefTabSettings(layout);
    TheApp().lasting<PaletteDocking>().loadLayout(layout, [](int tab) { return dockable[tab](); });
    // Without this key the preferences are those of somebody who has never ended the program.
    bool visible = false;
    const bool hasState = GetPrefToolOptionsVisible(visible);
    for (const Palette& palette : palettes)
        if (hasState ? palette.wasVisible() : palette.isStandard) palette.window.show();
    const auto& docking = TheApp().lasting<PaletteDocking>();
    if (windowOfTheirOwn(docking)) TabWindows::showPalette(docking.paletteWindow(ColourTextureTab), true);
    FitToolbars();
    // Unlike the others it counts as visible until something else is stored. A new user sees his picture
    // first.
    if (!hasState) SetPrefStyleBrowserVisible(false);
    NotifyToolboxWatchers();  // toolbars tell what shows
}

void ResetPaletteLayout() {
    TheApp().lasting<PaletteDocking>().undockAll();
    for (const Palette& palette : palettes) palette.window.hide();
    const auto putAway = [](auto* window) {  // these have no menu item
        if (!window) return;
        window->hide();
        window->place();
    };
    putAway(TheApp().ifMade<ColourTexture>());
    putAway(TheApp().ifMade<GrainFade>());
    // The others stand beside those that show.
    for (const bool standard : {true, false})
        for (const Palette& palette : palettes) {
            if (palette.isStandard != standard) continue;
            palette.window.place();
            if (standard) palette.window.show();
        }
    NotifyToolboxWatchers();
}

void SavePaletteStates() {
    if (const auto* docking = TheApp().ifMade<PaletteDocking>()) {
        const Window own = windowOfTheirOwn(*docking);
        SetPrefTabSettings(docking->layout(CountsAsVisible(own) ? Window() : own));
    }
    if (!TheApp().ifMade<StyleBrowserImp>()) TheApp().lasting<StyleLibraries>().saveState();
    for (const Palette& palette : palettes) palette.window.saveState();
    // These have no menu item: the toolbar opens them.
    if (auto* window = TheApp().ifMade<GrainFade>()) window->saveState();
    if (auto* window = TheApp().ifMade<ColourTexture>()) window->saveState();
    bool visible = true;  // see above: the tool options may not have been shown
    GetPrefToolOptionsVisible(visible);
    SetPrefToolOptionsVisible(visible);
}
