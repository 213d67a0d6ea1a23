/*
 * Builds the palettes that hold the panels' settings and keeps them in step with the toolbox. A
 * constructor loads its window, embeds the contents of the panels' windows as hidden panes and
 * calls toolboxChanged(), which picks a pane for each half and hands both to arrange(). That
 * stacks them and fits the height of the window, where growTo() remembers the place the window had
 * before it was pushed up. If no window could be made the constructors stop early, and
 * toolboxChanged() and saveState() test for it again.
 */
#include "tessavel/tools/settingswindows.h"

#include <optional>

#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tessavel/colourpicker/colourpickerwindow.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/palettes.h"
#include "tessavel/stylebrowser/collectitems.h"
#include "tessavel/stylebrowser/styleselector.h"
#include "tessavel/tools/cutout/setcutout.h"
#include "tessavel/tools/fade/setfade.h"
#include "tessavel/tools/matte/lockpalette.h"
#include "tessavel/tools/texture/settexture.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tessavel/tools/toolbarcontainer2.h"
#include "tessavel/tools/toolboxwindows.h"
#include "toolkit/tabwindows.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/messages.h"

using namespace Platform;

namespace {

template <class Palette>
void bringUp() {
    TheApp().lasting<Palette>().show();
    NotifyToolboxWatchers();  // toolbars tell whether it is there
}

template <class Palette>
bool isUp() {
    // A palette that isn't made yet counts as not up.
    const Palette* made = TheApp().ifMade<Palette>();
    return made && made->isVisible();
}

template <class Palette>
void toggle() {
    // Only this way needs bringUp() to tell the watchers; close() of the palette does so itself.
    if (!isUp<Palette>()) return bringUp<Palette>();
    TheApp().lasting<Palette>().close();
}

template <class Panel>
void endPickOf(const Panel* panel) {
    // EndPointPick() isn't told whose pick it ends, so without this test closing a palette could
    // end one that goes on for another panel.
    if (panel && panel->isPicking()) EndPointPick(0);
}

// Moves a window's place to the left until it covers none of the palettes that show. None where there is no
// such place.
template <class... Palettes>
std::optional<int> leftBeside(const Window& window, const Bounds& wanted) {
    Bounds place = wanted;
    const auto isCovered = [&](const DraggableWindow* palette, Bounds& other) {
        // The window may itself be one of the palettes listed, and must not push itself aside.
        if (!palette || !palette->isVisible() || palette->window() == window) return false;
        other = TabWindows::shownWindow(palette->window()).bounds(WindowPart::Structure);
        // Edges that only touch don't count as covering, so a window may stand flush against a
        // palette.
        return other.left < place.right && other.right > place.left && other.top < place.bottom &&
               other.bottom > place.top;
    };
    Bounds other;
    // The fold stops at the first palette in the way and leaves its bounds in other. A place from
    // 800 to 1000 against a palette that starts at 900 moves by 900 - 1000 = -100, to 700 to 900,
    // and now only touches it. Covering means that other.left is less than place.right, so each
    // turn goes left and the loop ends, at the latest past the left edge of the workspace.
    while ((isCovered(TheApp().ifMade<Palettes>(), other) || ...)) {
        place = place.offset(other.left - place.right, 0);
        if (place.left < Workspace::usableBounds().left) return {};
    }
    // On a small screen the margins of two palettes may lie over each other, but the toolbox stays free.
    constexpr int margin = 10;
    if (!isCovered(TheApp().ifMade<CWndToolbox>(), other)) return place.left;
    // With the place at 100 and the toolbox ending at 108, the window starts at 108 instead; if
    // the toolbox ended at 115, more than the margin, there would be no place.
    return other.right - place.left <= margin ? std::optional(other.right) : std::nullopt;
}

// Below a toolbar, at its left or its right end; without one at the upper left of the workspace.
template <class Toolbar>
void placeBelow(Window window, bool alignRight) {
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window.bounds(WindowPart::Structure), content = window.bounds(WindowPart::Content);
    int left = usable.left, top = usable.top;
    if (const auto* toolbar = TheApp().ifMade<Toolbar>(); toolbar && toolbar->window().exists()) {
        const Bounds above = toolbar->window().bounds(WindowPart::Structure);
        // To align the right ends, a frame 250 wide below a toolbar that ends at 1000 starts at
        // 750.
        left = alignRight ? above.right - frame.width() : above.left;
        top = above.bottom + 1;
    }
    const auto beside = [&] {
        return leftBeside<LayerManager, ColourTexture, GrainFade, AdvancedSettings, CToolbarContainer2>(
            window, {left, top, left + frame.width(), top + frame.height()});
    };
    std::optional<int> free = beside();
    if (const auto* colours = TheApp().ifMade<CToolbarContainer2>();
        !free && colours && colours->isVisible()) {
        const Bounds second = colours->window().bounds(WindowPart::Structure);
        // Only a toolbar whose height spans the wished top is in the way. When the window hangs
        // below this same toolbar, top is already its bottom + 1, so the test fails and there is
        // no second try.
        if (second.top <= top && second.bottom > top) {  // the toolbars take two rows
            top = second.bottom + 1;
            free = beside();
        }
    }
    // If neither try found room, the window keeps the wished left edge and lies over other
    // palettes.
    left = free.value_or(left);
    // move() takes the corner of the content, while left and top are meant for the frame. The
    // difference of the two is added: with a title bar of 22, a frame at 100 needs its content at
    // 122.
    window.move(left + (content.left - frame.left), top + (content.top - frame.top));
    window.constrain();
}

}  // namespace

void ShowAdvancedSettings() { bringUp<AdvancedSettings>(); }
void ShowGrainFade() { bringUp<GrainFade>(); }
void ShowColourTexture() { bringUp<ColourTexture>(); }
void ShowMattePalette() { bringUp<LockPalette>(); }

bool IsGrainFadeVisible() { return isUp<GrainFade>(); }
bool IsColourTextureVisible() { return isUp<ColourTexture>(); }
void ToggleGrainFade() { toggle<GrainFade>(); }
void ToggleColourTexture() { toggle<ColourTexture>(); }

// ---- Two halves

DualViewDialog::DualViewDialog(const char* windowName) {
    InterfaceFile file;
    Window made;
    // Both calls give a status, where zero is success. After a failure the dialog has no window,
    // which derived constructors must test before they add panes.
    if (InterfaceFile::open("settings", file) || file.createWindow(windowName, made)) return;
    emptyNote.attach(made, 1);
    // Upper is 0 and Lower is 1, so the titles have the numbers 101 and 201 and the separators 102
    // and 202. bindStyles() goes on with 103 and 203.
    for (int half : {Upper, Lower}) {
        halves[std::size_t(half)].title.attach(made, 100 * half + 101);
        halves[std::size_t(half)].separator.attach(made, 100 * half + 102);
    }
    installHandler(
        made, {Events::WindowClose, KindOf(ProgramEvent::ViewChanged), KindOf(ProgramEvent::UpdateDisplay)});
    setWindow(made);
    made.setAutomaticDragTracking(true);
}

DualViewDialog::~DualViewDialog() {
    // The handler goes before the window, so that disposing of the window sends no event to a
    // dialog half taken down.
    removeHandler();
    window().dispose();
}

View DualViewDialog::addPane(Half, Window contents) {
    const View pane = EmbedWindowContent(contents, window().contentView());
    // Panes of many panels share one window, so each waits hidden until arrange() wants it.
    if (pane) pane.setVisible(false);
    return pane;
}

void DualViewDialog::bindStyles(Half half, int filter) {
    AnyControl& button = halves[std::size_t(half)].styles;
    // Zero from attach() means that the button was found. A half for which this isn't called keeps
    // an empty styles, which arrange() doesn't try to place.
    if (!button.attach(window(), 100 * half + 103)) BindStyleButton(button.control(), filter);
}

void DualViewDialog::arrange(View upper, View lower, const std::wstring& title) {
    const View wanted[] = {upper, lower};
    // The lower edge of what is placed so far, from which the next half is laid out. With a title
    // 16 high, a separator of 5 and a pane of 200, the title goes to 6, the separator to 22 and
    // the pane to 29; bottom is then 229 and the next title goes to 235.
    double bottom = 0;
    for (int half : {Upper, Lower}) {
        HalfView& view = halves[std::size_t(half)];
        const View pane = wanted[half];
        // A pane that stays isn't hidden in between; one that is replaced must be, or it would lie
        // under the new one.
        if (view.shown != pane && view.shown) view.shown.setVisible(false);
        view.shown = pane;
        view.title.setVisible(bool(pane));
        view.separator.setVisible(bool(pane));
        view.styles.setVisible(bool(pane));
        // An empty half leaves bottom as it is, so the lower half moves up to the top when there
        // is no upper one.
        if (!pane) continue;
        const auto putAt = [&](View moved, double top) {
            Rect frame = moved.frame();
            frame.y = top;
            moved.setFrame(frame);
            return top + frame.height;
        };
        if (view.styles) putAt(view.styles.control(), bottom + 4);
        double top = putAt(view.title.control(), bottom + 6);
        top = putAt(view.separator.control(), top);
        bottom = putAt(pane, top + 2);
        pane.setVisible(true);
    }
    emptyNote.setVisible(!upper && !lower);
    // The note then sets the height: if it ends at 40, the window gets 50.
    if (!upper && !lower) bottom = emptyNote.control().frame().bottom() + 10;

    const int width = window().bounds(WindowPart::Content).width(), height = Zuv::RoundToPixel(bottom);
    // A docked or collapsed palette is sized without growTo(), which moves the window and measures
    // it against the workspace. An unchanged height skips growTo() as well, so a plain update
    // doesn't shift the window.
    if (TabWindows::isDocked(window()))
        TabWindows::sizePalette(window(), width, height);
    else if (isCollapsed())
        SizeDraggableWindow(window(), width, height);
    else if (height != window().bounds(WindowPart::Content).height())
        growTo(height);
    if (!title.empty()) TabWindows::setPaletteTitle(window(), title);
}

// What showed whole does so afterwards, too, and goes back to its place when there is room for it again.
void DualViewDialog::growTo(int height) {
    const auto isCut = [this] {
        return window().bounds(WindowPart::Structure).bottom > Workspace::usableBounds().bottom;
    };
    // Measured before the window moves or grows: one that already reached below the workspace
    // isn't pushed up afterwards.
    const bool wasCut = isCut();
    // Has to be read before pushed is reset. The window first returns to this place, so that the
    // new height is judged from there and not from where an earlier push left it.
    const Zuv::IntPoint place = placeToKeep();
    window().move(place.x, place.y);
    setHeight(height, true);
    pushed.reset();
    if (wasCut || !isCut()) return;
    window().constrain();
    // If constrain() lifts the content from 500 to 420, from is 500 and to is 420, and the next
    // growTo() starts at 500 again.
    pushed = {place, ContentCorner(window())};
}

Zuv::IntPoint DualViewDialog::placeToKeep() const {
    const Zuv::IntPoint now = ContentCorner(window());
    // Once the window has been moved away from where the push left it, its present corner differs
    // from to, and that corner counts.
    return pushed && pushed->to == now ? pushed->from : now;
}

void DualViewDialog::close() {
    endPicks();
    // Hidden before the watchers hear of it, so that those who ask whether the palette is visible
    // get the new answer.
    hide();
    NotifyToolboxWatchers();
}

Status DualViewDialog::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
        close();
        return NoError;
    }
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        // Only the panes on show get the event from here; the result lets it go on to other
        // handlers, too.
        for (const HalfView& half : halves)
            if (half.shown) sendOnlyTo(event, half.shown);
        return EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::UpdateDisplay))) {
        toolboxChanged();  // docked, its tab has its title
        return NoError;
    }
    return handleWindowEvent(event);
}

// ---- Tool and effect

AdvancedSettings::AdvancedSettings() : DualViewDialog("AdvancedSettings") {
    if (!window().exists()) return;
    setTab(AdvancedSettingsTab);
    for (CToolUI* panel : AllToolPanels()) {
        if (panel->kind != PanelKind::Tool && panel->kind != PanelKind::Effect) continue;
        // Tools go below and effects above, as toolboxChanged() arranges them.
        const Half half = panel->kind == PanelKind::Tool ? Lower : Upper;
        const View pane = addPane(half, panel->settingsWindow());
        // Only real panes are entered, so a panel without one is simply not found later and its
        // half stays empty.
        if (pane) panes[panel] = pane;
        const View effectPane = addPane(Lower, panel->effectAdvancedWindow());
        if (effectPane) effectPanes[panel] = effectPane;
        // A panel with a single pane has it attached here, whichever it is. The second call is for
        // panels with both, so the effect's pane isn't attached twice.
        if (pane || effectPane) panel->attachAdvancedPane(pane ? pane : effectPane);
        if (pane && effectPane) panel->attachEffectPane(effectPane);
        panel->updateControls();
    }
    // Sizes the window to its panes before it is put in its place.
    toolboxChanged();
    PlaceAsStored(*this, GetPrefAdvancedSettingsPosition);
}

void AdvancedSettings::place() { placeBelow<CToolbarContainer>(window(), true); }

void AdvancedSettings::saveState() {
    if (!window().exists()) return;
    SetPrefAdvancedSettingsVisible(CountsAsVisible(window()));
    // Stores the place from before a push, so that a window lifted for a high pane doesn't come
    // back higher up next time.
    SetPrefAdvancedSettingsPosition(placeToKeep());
}

namespace {
std::wstring titleOf(const ToolRow& tool) {
    constexpr std::uint32_t textCutout = 1126;
    return Zuv::MessageText(tool.mode == ToolMode::Cutout && IsTextCutout() ? textCutout : tool.name);
}
}  // namespace

void AdvancedSettings::toolboxChanged() {
    const ToolboxState& toolbox = Toolbox();
    // While a colour is picked, the panes of the tool before stay as they are.
    if (!window().exists() || toolbox.toolMode == ToolMode::ColourPick) return;  // for the moment
    const auto paneIn = [](const auto& map, const CToolUI* panel) {
        const auto found = map.find(panel);
        return found == map.end() ? View() : found->second;
    };
    const ToolRow* tool = FindTool(toolbox.toolMode);
    std::wstring title = tool ? titleOf(*tool) : std::wstring();
    View upper, lower;
    // With plain paint only the lower half is used, for the tool's own pane. With an effect the
    // upper half has the effect's pane, and the lower one that of the tool which lays it, by the
    // effect's getMode() and not by the toolbox's toolMode. An effect without a panel leaves both
    // halves empty, and arrange() shows the note.
    if (toolbox.effectType == EffectType::Paint) {
        lower = paneIn(panes, ToolPanel(toolbox.toolMode));
    } else if (CToolUI* effect = ToolPanel(toolbox.effectType)) {
        upper = paneIn(panes, effect);
        lower = paneIn(effectPanes, ToolPanel(effect->getMode()));
        tool = FindTool(effect->getMode());
        title = Zuv::MessageText(FindEffect(toolbox.effectType)->name);
        setHalfTitle(Upper, title);
    }
    if (tool) setHalfTitle(Lower, titleOf(*tool));
    arrange(upper, lower, TabWindows::isDocked(window()) ? title : std::wstring());
}

// ---- Grain and fade

GrainFade::GrainFade() : DualViewDialog("GrainAndFade") {
    if (!window().exists()) return;
    setTab(GrainFadeTab);
    bindStyles(Upper, GrainFilter);
    // An empty view, for want of a panel or of its window, is kept in grain or fade and leaves
    // that half empty in arrange().
    const auto take = [this](Half half, PanelIndex index) {
        CToolUI* panel = ToolPanel(index);
        if (!panel) return View();
        const View pane = addPane(half, panel->settingsWindow());
        if (pane) panel->attachAdvancedPane(pane);
        panel->updateControls();
        return pane;
    };
    grain = take(Upper, PanelIndex::Grain);
    fade = take(Lower, PanelIndex::Fog);
    toolboxChanged();
    PlaceAsStored(*this, GetPrefGrainFadePosition);
}

void GrainFade::place() { placeBelow<CToolbarContainer2>(window(), true); }
void GrainFade::saveState() {
    if (window().exists()) SetPrefGrainFadePosition(placeToKeep());
}

void GrainFade::endPicks() { endPickOf(FogPanel()); }

void GrainFade::toolboxChanged() {
    if (!window().exists() || Toolbox().toolMode == ToolMode::ColourPick) return;  // for the moment
    constexpr std::uint32_t grainAlone = 1109, fadeAlone = 1110, both = 1127;
    const bool hasGrain = IsToolPanelActive(PanelIndex::Grain), hasFade = IsToolPanelActive(PanelIndex::Fog);
    // Grain alone gives 1109 and fade alone 1110. Equal flags give 1127, which covers both being
    // active and also neither, when the note stands in for the halves.
    arrange(hasGrain ? grain : View(), hasFade ? fade : View(),
            Zuv::MessageText(hasGrain == hasFade ? both
                             : hasGrain          ? grainAlone
                                                 : fadeAlone));
}

// ---- Colour and texture

ColourTexture::ColourTexture() : DualViewDialog("ColourAndTexture") {
    if (!window().exists()) return;
    setTab(ColourTextureTab);
    bindStyles(Lower, TextureFilter);
    auto& picker = TheApp().lasting<ColourPickerWindow>();
    colour = addPane(Upper, picker.contents());
    // The picker is told of its host only after its contents are embedded, as the pane doesn't
    // exist before.
    picker.attachToHost(colour);
    if (CToolUI* panel = ToolPanel(PanelIndex::Texture)) {
        texture = addPane(Lower, panel->settingsWindow());
        if (texture) panel->attachAdvancedPane(texture);
        panel->updateControls();
    }
    toolboxChanged();
    PlaceAsStored(*this, GetPrefColourTexturePosition);
}

// At the left end of the toolbar, while GrainFade takes the right end, so the two don't ask for
// the same place as long as there is a toolbar.
void ColourTexture::place() { placeBelow<CToolbarContainer2>(window(), false); }
void ColourTexture::saveState() {
    if (window().exists()) SetPrefColourTexturePosition(placeToKeep());
}

void ColourTexture::endPicks() { endPickOf(TexturePanel()); }

void ColourTexture::toolboxChanged() {
    if (!window().exists() || Toolbox().toolMode == ToolMode::ColourPick) return;  // for the moment
    constexpr std::uint32_t colourAlone = 1010, withTexture = 1128;
    constexpr double palette = 138, besideTexture = 52;  // so that both fit on a small screen
    const bool hasTexture = IsToolPanelActive(PanelIndex::Texture);
    // Set before arrange(), which takes the window's height from the frames of the panes. Beside
    // the texture the palette gives up 138 - 52 = 86.
    TheApp().lasting<ColourPickerWindow>().setPaletteHeight(hasTexture ? besideTexture : palette);
    arrange(colour, hasTexture ? texture : View(), Zuv::MessageText(hasTexture ? withTexture : colourAlone));
}
