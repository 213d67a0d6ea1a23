/*
 * Builds a palette window and keeps it in step with the toolbox. Controls read ToolboxState
 * through small functions in a static table and write through the operations of toolbox.h. These
 * operations have the engine follow and then call toolboxChanged, which sets the groups and
 * swatches and refreshes the table's rows. Thus a click reaches the display by way of the state,
 * not directly. The constructor must have the window made before anything is attached to it, and
 * it fills in the first values itself.
 */
#include "tessavel/tools/toolbarcontainer2.h"

#include <algorithm>

#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tessavel/controls/blendmodelist.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/settingswindows.h"
#include "tessavel/tools/toolbarcontainer.h"
#include "tvlmain/document/enginecontext.h"
#include "tvlmain/preferences/preferences.h"

using namespace Platform;

namespace {

using Panel = CToolbarContainer2;

bool placesCutouts(Panel&) { return PlacesCutouts(Toolbox().toolMode); }
// The exact opposite of placesCutouts, so that control 202 gives way to 203 and 204 and they never
// show together.
bool texturesPaint(Panel& panel) { return !placesCutouts(panel); }
bool blends(Panel&) { return IsPaintingMode() && Toolbox().toolMode != ToolMode::ColourPick; }

// The field is a template argument, so each row gets a plain function that reads the state anew at
// every call.
template <int ToolboxState::*Percent>
int percent(Panel&) {
    return Toolbox().*Percent;
}
template <void (*Set)(int)>
void setPercent(Panel&, int value) {
    Set(value);
}
// There is one fogGroup, so controls 17 and 18 are never both checked, though both may be off.
template <int Group>
bool fades(Panel&) {
    return Toolbox().fogOn && Toolbox().fogGroup == Group;
}
// The new value of the box is ignored, since ToggleFog works out the result from the state. A
// double click forces fade on, whatever the click before it did.
template <int Group>
void toggleFade(Panel&, bool, int clicks) {
    ToggleFog(Group, clicks == 2);
}

}  // namespace

std::span<const ControlRow<CToolbarContainer2>> CToolbarContainer2::controlRows() {
    using Row = ControlRow<CToolbarContainer2>;
    // Fade uses the range from 1, the same lower limit that SetFade enforces.
    constexpr FieldRange all{0, 100}, some{1, 100};
    // Built once and static, so the span stays valid after the return. The rows hold nothing of
    // one window, which comes in as an argument. The blend list counts its items from 1 and the
    // modes from 0: mode 0 shows as item 1, and choosing item 3 sets mode 2.
    static const Row rows[] = {
        // Colour
        Row::integer(2, all, percent<&ToolboxState::recolourAmount>, setPercent<SetRecolourAmount>)
            .enabledWhen([](Panel&) { return RecolourAvailable(); }),
        Row::check(
            4, [](Panel&) { return Toolbox().toolMode == ToolMode::ColourPick; },
            [](Panel&, bool, int clicks) { ToggleColourPick(clicks == 2); })
            .enabledWhen([](Panel&) { return ColourPickAvailable(); }),
        Row::check(
            5, [](Panel&) { return IsColourTextureVisible(); }, [](Panel&, bool) { ToggleColourTexture(); }),
        // Texture, or the opacity of cutouts in its place
        Row::check(
            201, [](Panel&) { return Toolbox().textureOn; },
            [](Panel&, bool, int clicks) { clicks == 2 ? EnableTexture(true) : ToggleTexture(); }),
        Row::integer(202, all, percent<&ToolboxState::textureOpacity>, setPercent<SetTextureOpacity>)
            .shownWhen(texturesPaint),
        Row::plain(203).shownWhen(placesCutouts),
        Row::integer(204, all, percent<&ToolboxState::cutoutOpacity>, setPercent<SetCutoutOpacity>)
            .shownWhen(placesCutouts)
            .enabledWhen([](Panel&) { return OpacityAvailable(); }),
        // Grain and fade
        Row::check(
            301, [](Panel&) { return Toolbox().grainOn; },
            [](Panel&, bool, int clicks) { clicks == 2 ? EnableGrain(true) : ToggleGrain(); }),
        Row::check(17, fades<0>, toggleFade<0>).enabledWhen(blends),
        Row::check(18, fades<1>, toggleFade<1>).enabledWhen(blends),
        Row::check(
            6, [](Panel&) { return IsGrainFadeVisible(); }, [](Panel&, bool) { ToggleGrainFade(); }),
        // Blending. Restoring and cutouts mix in their own way.
        Row::make<BlendModeList, int>(
            16, [] { return std::make_unique<BlendModeList>(); }, &DropListControl::setValue,
            &DropListControl::getValue, [](Panel&) { return Toolbox().blendMode + 1; },
            [](Panel&, int item) { SetBlendMode(item - 1); })
            .enabledWhen([](Panel&) { return TextureAvailable(); }),
        Row::integer(101, some, percent<&ToolboxState::fade>, setPercent<SetFade>),
        Row::plain(19),
    };
    return rows;
}

CToolbarContainer2::CToolbarContainer2() : DraggableWindow(false) {
    InterfaceFile file;
    Window made;
    // If opening fails, createWindow isn't tried. After either failure nothing is attached or
    // bound, and saveState finds no window to store.
    if (InterfaceFile::open("toolbarcontainer", file) || file.createWindow("toolbarcontainer2", made)) return;
    installHandler(made, {Events::WindowClose, Events::WindowConstrain, Events::CommandProcess});
    setWindow(made);
    colour.attach(made, 3);
    colour.enablePaletteMenu();
    colour.whenChanged([](int) { ShowColourTexture(); });
    texture.attach(made, 205);
    // A click on the swatch turns texture on and never off; that is left to check box 201.
    texture.whenChanged([](int clicks) { EnableTexture(clicks == 2); });
    grain.attach(made, 302);
    grain.whenChanged([](int clicks) { EnableGrain(clicks == 2); });
    controls.bind(made, controlRows());
    textureGroup.extract(made, 200);
    grainGroup.extract(made, 300);
    blendGroup.extract(made, 100);

    PlaceAsStored(*this, GetPrefColourTextureGrainPosition);
    // toolboxChanged only enables the colour button and doesn't set its colour, so both calls are
    // needed for the first display.
    showColour(Toolbox().recolourColour);
    toolboxChanged();
}

CToolbarContainer2::~CToolbarContainer2() {
    // Comes before the disposal, so that the closing window sends no events to an object that is
    // being destroyed.
    removeHandler();
    window().dispose();
}

void CToolbarContainer2::place() {
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    int left = usable.left, top = usable.top;
    if (const auto* beside = TheApp().ifMade<CToolbarContainer>(); beside && beside->window().exists()) {
        const Bounds taken = beside->window().bounds(WindowPart::Structure);
        left = taken.right + 1;
        constexpr int border = 4;  // may be cut off
        // With a usable right edge of 1440 and a frame 200 wide, a left of 1244 still fits (1244 +
        // 200 - 4 = 1440). From 1245 on the palette goes below, with its left at 1440 - 200 =
        // 1240.
        if (left + frame.width() - border > usable.right) {
            left = std::max(usable.left, usable.right - frame.width());  // the tools stand at the left
            top = taken.bottom + 1;
        }
    }
    // The target is reckoned for the frame, but the move is for the content, so the thickness of
    // frame and title is added.
    window().move(left + (content.left - frame.left), top + (content.top - frame.top));
}

void CToolbarContainer2::saveState() {
    if (!window().exists()) return;
    SetPrefColourTextureGrainVisible(CountsAsVisible(window()));
    SetPrefColourTextureGrainPosition(ContentCorner(window()));
}

void CToolbarContainer2::showColour(RgbPixel now) { colour.setColour(now.red, now.green, now.blue); }

void CToolbarContainer2::toolboxChanged() {
    colour.setEnabled(RecolourAvailable());
    textureGroup.setVisible(texturesPaint(*this));
    // Without a panel there is nothing to set up, so the group stays disabled.
    textureGroup.setEnabled(TextureAvailable() && ToolPanel(PanelIndex::Texture));
    grainGroup.setEnabled(IsPaintingMode() && ToolPanel(PanelIndex::Grain));
    blendGroup.setEnabled(blends(*this));
    texture.setTexture(GetCurrentTextureTool());
    // Asks whether the panel takes part, not whether textureOn is set: with Restore the box may
    // stay checked while no texture is used.
    texture.setShown(IsToolPanelActive(PanelIndex::Texture));
    grain.setGrain(GetCurrentGrainTool());
    grain.setShown(IsToolPanelActive(PanelIndex::Grain));
    controls.refresh();
}

Status CToolbarContainer2::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(Events::WindowClose)) {
        // Hidden, not destroyed: the controls stay bound and go on following the toolbox.
        hide();
        return NoError;
    }
    // No return here, as handleWindowEvent has to see this event, too.
    if (event.is(Events::WindowConstrain)) FitToolbars();
    if (event.is(Events::CommandProcess) && event.valueOr(Params::Command, {}).id == "rSet"_code) {
        ResetStages();
        return NoError;
    }
    return handleWindowEvent(event);
}
