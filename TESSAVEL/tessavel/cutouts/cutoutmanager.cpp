/*
 * Runs the palette window that shows the front document's cutouts and the values they share. A
 * table ties each simple control to a reader and a writer, both of which go to the cutout manager;
 * the list, the position and the shadow colour are attached separately. Changes come back through
 * refresh, which reads everything anew and keeps no copy of the values. Events for the window and
 * commands for the application arrive in handleEvent, which passes them on or answers them.
 */
#include "tessavel/cutouts/cutoutmanager.h"

#include "platform/input.h"
#include "platform/interfacefile.h"
#include "tessavel/controls/blendmodelist.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/documentwindow/frontdocument.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/palettes.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "zuvcore/format.h"
#include "zuvcore/rounding.h"

using namespace Platform;

void ShowCutoutManager() { TheApp().lasting<CutoutManager>().show(); }
void ResetCutoutManager() { TheCutoutManager().resetDefaults(); }
void RefreshCutoutManager() {
    // Doesn't make the palette, so setters can call this whether or not it has ever been shown.
    if (CutoutManager* palette = TheApp().ifMade<CutoutManager>()) palette->refresh();
}

// ---- Controls

namespace {

using Row = ControlRow<CutoutManager>;

const CutoutDefaults& shared() { return TheCutoutManager().defaults(); }
// Rounded, not cut off: 0.29 as a float times 100 lies just below 29 and would otherwise show as
// 28.
int percent(float fraction) { return Zuv::RoundToPixel(fraction * 100.0); }

bool hasDocument(CutoutManager&) { return FrontDocument(); }

// Buttons that stay down while something is under way. Their commands start and end it.
template <bool (CCutoutManager::*IsOn)() const>
Row modeButton(int id) {
    return Row::check(
        id, [](CutoutManager&) { return (TheCutoutManager().*IsOn)(); }, [](CutoutManager&, bool) {});
}

}  // namespace

std::span<const Row> CutoutManager::controlRows() {
    // Makes a test for one command, so that a button is enabled by the same rule as the command it
    // sends.
    static const auto enabled = [](Code command) {
        return [command](CutoutManager& p) { return p.isCommandEnabled(command); };
    };
    // Built once, at the first call, so the functions in it look up the manager and the values
    // each time they run. Blend types count from 0 and the items of their list from 1: type 3
    // shows as item 4, and choosing item 4 sets type 3.
    static const Row rows[] = {
        Row::make<BlendModeList, int>(
            2, [] { return std::make_unique<BlendModeList>(); }, &BlendModeList::setValue,
            &BlendModeList::getValue, [](CutoutManager&) { return shared().blendType + 1; },
            [](CutoutManager&, int item) { TheCutoutManager().setBlendMode(item - 1); }),
        Row::make<IntSliderControl, int>(
            9, [] { return std::make_unique<IntSliderControl>(1, 100); }, &IntSliderControl::setValue,
            &IntSliderControl::getValue, [](CutoutManager&) { return percent(shared().blendOpacity); },
            [](CutoutManager&, int value) { TheCutoutManager().setBlendAlphaPercent(value); }),
        Row::text(
            8, [](CutoutManager&) { return Zuv::FormatWideString(L"%d%%", percent(shared().blendOpacity)); },
            [](CutoutManager&, const std::wstring&) {}),
        Row::text(
            4, [](CutoutManager&) { return FrontLengthSymbol(); }, [](CutoutManager&, const std::wstring&) {})
            .shownWhen(hasDocument),

        Row::check(
            22, [](CutoutManager&) { return CurrentShadowCasting().generatesShadows; },
            [](CutoutManager&, bool on) { TheCutoutManager().setGeneratesShadows(on); }),
        Row::integer(
            7, {1, 100}, [](CutoutManager&) { return percent(shared().shadowStrength); },
            [](CutoutManager&, int value) { TheCutoutManager().setShadowStrength(value); }),
        Row::vector(
            6, true, [](CutoutManager&) { return shared().lightDirection; },
            [](CutoutManager&, const Zuv::Vector<3>& light) {
                // A vector of zero length is ignored there, and the old light stays.
                TheCutoutManager().setShadowDirection(light);
            }),
        Row::decimal(
            5, {.minimum = 0, .maximum = 1}, [](CutoutManager&) { return shared().lightSpread; },
            [](CutoutManager&, double value) { TheCutoutManager().setShadowSpread(value); }),

        modeButton<&CCutoutManager::isPickingColour>(11).enabledWhen(hasDocument),
        Row::plain(13).enabledWhen(hasDocument),
        Row::plain(12).enabledWhen(enabled("UpSe"_code)),
        Row::plain(1).enabledWhen(enabled("UpAl"_code)),

        modeButton<&CCutoutManager::isPickingSelection>(17).enabledWhen(enabled("sCut"_code)),
        Row::check(
            19, [](CutoutManager&) { return TheCutoutTweaker().isActive(); }, [](CutoutManager&, bool) {})
            .enabledWhen(enabled("tCut"_code)),
        Row::plain(15).enabledWhen(enabled("iCut"_code)),
        Row::plain(16).enabledWhen(enabled("eCut"_code)),
        Row::check(
            18, [](CutoutManager&) { return TheCutoutManager().selectionState().someVisible; },
            [](CutoutManager&, bool) {})
            .enabledWhen(enabled("vCut"_code)),
        Row::plain(20).enabledWhen(enabled("dCut"_code)),
        Row::plain(21).enabledWhen(enabled("bCut"_code)),
    };
    return rows;
}

std::vector<int> CutoutManager::controlIds() {
    std::vector<int> ids = ControlIds(controlRows());
    // The position, the shadow colour and the list, which the constructor attaches by hand and
    // which are therefore not in the table.
    ids.insert(ids.end(), {3, 10, 14});
    return ids;
}

// ---- The palette

CutoutManager::CutoutManager() {
    TheCutoutManager();  // outlives it
    InterfaceFile file;
    Window made;
    // If the interface can't be loaded, the palette is left without a window. refresh and
    // saveState test for that and do nothing.
    if (InterfaceFile::open("cutoutmanager", file) || file.createWindow("Cutoutmanager", made)) return;
    controls.bind(made, controlRows());
    cutouts.attach(made, 14);
    position.attach(made, 3);
    position.whenChanged([this](int) { TheCutoutManager().moveSelectedCutout(position.getValue()); });
    shadowColour.attach(made, 10);
    installHandler(made, {Events::WindowClose, Events::WindowConstrain, KindOf(ProgramEvent::ViewChanged),
                          KindOf(ProgramEvent::ListUpdate), Events::ControlContextualClick});
    setWindow(made);
    setTab(CutoutManagerTab);
    // Commands are heard at the application and not just in this window, so a menu can send them
    // while another window is in front.
    installSecondHandler(EventTarget::application(), {Events::CommandProcess, Events::CommandUpdateStatus});
    PlaceAsStored(*this, GetPrefCutoutManagerPosition);
    LeaveRoomBelow(*this);
    // Has to come after setWindow, as it does nothing without a window.
    refresh();
}

CutoutManager::~CutoutManager() {
    // Handlers go first, so that disposing of the window sends no events to an object being
    // destroyed.
    removeHandler();
    window().dispose();
}

void CutoutManager::place() { PlaceAtUpperRight(*this, TheApp().ifMade<LayerManager>()); }

void CutoutManager::saveState() {
    if (!window().exists()) return;
    SetPrefCutoutManagerVisible(CountsAsVisible(window()));
    SetPrefCutoutManagerPosition(ContentCorner(window()));
}

void CutoutManager::refresh() {
    if (!window().exists()) return;
    // Null without a front document, which empties the list.
    cutouts.setCutouts(FrontCutouts());
    controls.refresh();
    setShadowColourSwatch(shared().shadowColour);
    showCutoutPosition();
}

void CutoutManager::forget(const VumoDocument& document) {
    // The list keeps a plain pointer to the cutouts, so this must be called while the document
    // still exists. If the list shows another document's cutouts, it is left alone.
    if (cutouts.shownCutouts() == PlacedCutouts(document)) cutouts.setCutouts(nullptr);
}

void CutoutManager::showCutoutPosition() {
    Zuv::Vector<3> place;
    // The vector is used only if the manager reports a position; otherwise the fields are emptied
    // and disabled, so nothing can be typed that would move a cutout.
    const bool isKnown = TheCutoutManager().selectedPosition(place);
    isKnown ? position.setValue(place) : position.clear();
    position.setEnabled(isKnown);
}

void CutoutManager::setShadowColourSwatch(RgbPixel colour) {
    shadowColour.setColour(colour.red, colour.green, colour.blue);
}

// ---- Events

Status CutoutManager::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        refresh();
        // Reported as not handled, so that others who wait for the same event get it too.
        return EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::ListUpdate))) {
        // Other lists send the same event; theirs is passed on.
        if (event.valueOr(ListParams::List, nullptr) != &cutouts) return EventNotHandled;
        // The order matters: the cutouts must learn the new selection before refresh reads its
        // state and position for the controls, and before the tweaker follows it.
        cutouts.takeSelection();
        refresh();
        TheCutoutTweaker().followSelection();
        return NoError;
    }
    if (event.is(Events::ControlContextualClick)) return showContextMenu(event);
    if (event.is(Events::CommandUpdateStatus)) return updateCommand(event);
    if (event.is(Events::CommandProcess)) return processCommand(event.valueOr(Params::Command, {}).id);
    if (event.is(Events::WindowClose)) {
        // Closing only hides the window, so the palette and its state remain for the next time.
        // Returning NoError keeps the standard handling from disposing of it.
        hide();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) return window().constrain(Window::Fit::Partial);
    return handleWindowEvent(event);
}
