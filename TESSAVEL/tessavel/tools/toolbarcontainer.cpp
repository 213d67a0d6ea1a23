/*
 * Keeps one window in step with the tool in use. At the start it embeds the toolbars that the tool
 * panels make, along with the panes they offer for effects, all hidden. From then on each change
 * of the toolbox decides which of them show, and which of the shared buttons go with them.
 * Commands from the window act on the panel in use, and events meant for all windows are passed on
 * to the embedded views that show.
 */
#include "tessavel/tools/toolbarcontainer.h"

#include "platform/interfacefile.h"
#include "platform/program.h"
#include "platform/workspace.h"
#include "tessavel/navigator/navigator.h"
#include "tessavel/palettes.h"
#include "tessavel/stylebrowser/styleselector.h"
#include "tessavel/tools/fixedthumb.h"
#include "tessavel/tools/toolcommands.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

// Once an effect other than Paint is chosen, its panel counts, whatever the tool is.
CToolUI* CurrentToolPanel() {
    const ToolboxState& toolbox = Toolbox();
    return toolbox.effectType == EffectType::Paint ? ToolPanel(toolbox.toolMode)
                                                   : ToolPanel(toolbox.effectType);
}

// Has to run before the window is created, since the interface file can only make views of classes
// that are registered.
void CToolbarContainer::registerViews() { ZuvHIObject::registerSubclass<FixedThumb>(FixedThumb::ClassId); }

CToolbarContainer::CToolbarContainer()
    : DraggableWindow(false),
      effectWays{{{ToolMode::Brush, 1001, {}, {}},
                  {ToolMode::Pen, 1002, {}, {}},
                  {ToolMode::Fill, 1003, {}, {}},
                  {ToolMode::Stamp, 1004, {}, {}}}} {
    registerViews();
    InterfaceFile file;
    Window made;
    // Either failure leaves the object without a window. That is why saveState asks first whether
    // there is one.
    if (InterfaceFile::open("toolbarcontainer", file) || file.createWindow("toolbarcontainer", made)) return;
    installHandler(made, {Events::WindowClose, Events::CommandProcess, KindOf(ProgramEvent::UpdateDisplay),
                          KindOf(ProgramEvent::ViewChanged)});
    setWindow(made);
    made.setAutomaticDragTracking(true);
    reset.attach(made, 1);
    advanced.attach(made, 2);
    thumb.attach(made, 4);
    styles.attach(made, 5);
    BindStyleButton(styles.control(), 0);
    for (EffectWay& way : effectWays) {
        way.button.attach(made, way.controlId);
        // The mode is copied into the function, as way is gone when the loop ends.
        way.button.whenChanged([this, mode = way.mode](int) { choose(mode); });
    }
    // Before toolboxChanged below, which sorts through the toolbars and panes gathered here and
    // makes the first choice among them.
    takeToolbars();

    PlaceAsStored(*this, GetPrefToolOptionsPosition);
    toolboxChanged();
}

CToolbarContainer::~CToolbarContainer() {
    // First, so that disposing of the window doesn't send events to an object on its way out.
    removeHandler();
    window().dispose();
}

void CToolbarContainer::takeToolbars() {
    const View content = window().contentView();
    // Control 3 only marks the spot: the panes for effects are shifted by its corner.
    const Rect effectPlace = window().findControl({Platform::program().signature, 3}).frame();
    for (CToolUI* panel : AllToolPanels()) {
        panel->settingsWindow();  // makes its other windows as well
        const View toolbar = EmbedWindowContent(panel->toolbarWindow(), content);
        if (!toolbar) continue;
        // Behind the thumb, so that the toolbar doesn't cover it.
        toolbar.placeBehind(thumb.control());
        toolbar.setVisible(false);
        panel->attachToolbar(toolbar);
        toolbars[panel] = toolbar;
    }
    zoomToolbar = EmbedWindowContent(TheApp().lasting<Navigator>().toolbarWindow(), content);
    zoomToolbar.placeBehind(thumb.control());
    for (EffectWay& way : effectWays) {
        CToolUI* panel = ToolPanel(way.mode);
        if (!panel) continue;
        way.pane = EmbedWindowContent(panel->effectToolbarWindow(), content);
        way.pane.moveBy(effectPlace.x, effectPlace.y);
        way.pane.setVisible(false);
        panel->attachEffectPane(way.pane);
    }
    // Not until all toolbars and panes are embedded, so that the panels set controls which are in
    // their final window. The map has const keys, but the panels came from AllToolPanels as ones
    // that may be changed.
    for (const auto& [panel, toolbar] : toolbars) const_cast<CToolUI*>(panel)->updateControls();
}

void CToolbarContainer::place() {
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    // The move is reckoned for the content, so the width of the frame is added. If the workspace
    // starts at 25 and the title bar is 22 high, the content goes to 47 and the frame begins at
    // 25.
    window().move(usable.left + (content.left - frame.left), usable.top + (content.top - frame.top));
}

void CToolbarContainer::saveState() {
    if (!window().exists()) return;
    SetPrefToolOptionsVisible(CountsAsVisible(window()));
    SetPrefToolOptionsPosition(ContentCorner(window()));
}

void CToolbarContainer::showStyles() {
    if (!isVisible()) show();
    ShowStyleSelector(styles.control());
}

// Called by the four buttons, which show only while an effect is laid, so the panel here is the
// effect's. The toolbox keeps its own tool mode.
void CToolbarContainer::choose(ToolMode mode) const {
    CToolUI* effect = CurrentToolPanel();
    if (!effect) return;
    effect->setMode(mode);
    effect->apply();
}

void CToolbarContainer::toolboxChanged() {
    const ToolboxState& toolbox = Toolbox();
    // Leaves everything as it is, so the toolbar of the tool before it stays.
    if (toolbox.toolMode == ToolMode::ColourPick) return;  // for the moment
    const CToolUI* const current = CurrentToolPanel();
    // With no current panel, as for pan and zoom, this hides them all.
    for (const auto& [panel, toolbar] : toolbars) toolbar.setVisible(panel == current);
    for (const ToolChoice& choice : ToolChoices())
        if (choice.isChosen()) SetStyleButtonFilter(styles.control(), choice.styleFilter());

    const bool laysEffect = toolbox.effectType != EffectType::Paint;
    const ToolMode mode = toolbox.toolMode;
    const bool onlyLooks = !laysEffect && OnlyLooks(mode);
    const bool isFill = !laysEffect && mode == ToolMode::Fill;
    zoomToolbar.setVisible(onlyLooks);
    reset.setVisible(!onlyLooks && !isFill);
    // With Paint, the pen and MultiFill have no such button. While an effect is laid the tool
    // doesn't count, so with the pen still chosen the button shows.
    advanced.setVisible(!onlyLooks && !isFill &&
                        (laysEffect || (mode != ToolMode::Pen && mode != ToolMode::MultiFill)));
    advanced.setChecked(FindPalette("sAdv"_code)->window.isVisible());
    thumb.setVisible(FixedThumb::isFor(mode, toolbox.effectType));
    thumb.control().invalidate();

    // An effect's panel has a mode of its own. If the toolbox says Brush but the effect is set to
    // Stamp, Stamp is the button checked and its pane the one that shows.
    const ToolMode way = laysEffect && current ? const_cast<CToolUI*>(current)->getMode() : mode;
    for (EffectWay& each : effectWays) {
        // Water can't be laid by filling, so it offers three ways where other effects have four.
        const bool canLay = each.mode != ToolMode::Fill || toolbox.effectType != EffectType::Water;
        each.button.setVisible(laysEffect && canLay);
        each.button.setChecked(each.mode == way);
        each.pane.setVisible(laysEffect && each.mode == way);
    }
}

Status CToolbarContainer::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
        hide();
        return NoError;
    }
    // An empty code for all other events, so that they pass both comparisons below.
    const Code command = event.is(Events::CommandProcess) ? event.valueOr(Params::Command, {}).id : Code{};
    if (command == "rSet"_code) {
        if (CToolUI* panel = CurrentToolPanel()) {
            panel->reset(false);
            panel->apply();
        }
        return NoError;
    }
    if (command == "sAdv"_code && Toolbox().toolMode == ToolMode::Cutout) {
        // Together with the list of cutouts. The settings come last: both may be tabs of one window.
        const Palette &settings = *FindPalette(command), &cutouts = *FindPalette("cmOn"_code);
        // Looks at the settings before they are toggled: if they show, both palettes go, otherwise
        // both come. After the toggle the test would give the opposite.
        settings.window.isVisible() ? cutouts.window.hide() : cutouts.window.show();
        settings.toggle();
        return NoError;
    }
    // What all windows hear concerns the toolbars that show.
    if (event.is(KindOf(ProgramEvent::ViewChanged)) || event.is(KindOf(ProgramEvent::UpdateDisplay))) {
        for (const auto& [panel, toolbar] : toolbars)
            if (toolbar.isLatentlyVisible() || toolbar.isVisible()) sendOnlyTo(event, toolbar);
        for (const EffectWay& way : effectWays)
            if (way.pane.isVisible()) sendOnlyTo(event, way.pane);
        // Reported as not handled, so that others can still act on it.
        return EventNotHandled;
    }
    return handleWindowEvent(event);
}
