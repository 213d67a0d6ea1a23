#include "tessavel/cutouts/cutoutmanager.h"

#include "platform/colourdialog.h"
#include "platform/input.h"
#include "platform/interfacefile.h"
#include "platform/workspace.h"
#include "tessavel/controls/blendmodelist.h"
#include "tessavel/cutouts/cutoutoperations.h"
#include "tessavel/cutouts/cutoutrename.h"
#include "tessavel/documentwindow/vumoview.h"
#include "tessavel/layers/layermanager.h"
#include "tessavel/palettes.h"
#include "tessavel/tools/companions.h"
#include "tessavel/tools/toolbarcontainer2.h"
#include "tessavel/tweak/cutouttweaker.h"
#include "tvlmain/cutout/cutoutdefaults.h"
#include "tvlmain/document/displayunit.h"
#include "tvlmain/document/document.h"
#include "tvlmain/preferences/preferences.h"
#include "tvlmain/stages/blendtype.h"
#include "zuvcore/messages.h"
#include "zuvcore/rounding.h"
#include "zuvcore/units.h"

using namespace Platform;

void ShowCutoutManager() { TheApp().lasting<CutoutManager>().show(); }
void ResetCutoutManager() { TheCutoutManager().resetDefaults(); }
void RefreshCutoutManager() {
    if (CutoutManager* palette = TheApp().ifMade<CutoutManager>()) palette->refresh();
}

// ---- Controls

namespace {

using Row = ControlRow<CutoutManager>;

CutoutDefaults& shared() { return CurrentCutoutDefaults(); }
int percent(float fraction) { return Zuv::RoundToPixel(fraction * 100.0); }

VumoDocument* frontDocument() {
    const VumoView* view = TheApp().frontDocumentView();
    return view ? &view->document() : nullptr;
}
bool hasDocument(CutoutManager&) { return frontDocument(); }

bool areStale(const CutoutSet& set) {
    return std::ranges::any_of(set, [](const auto& cutout) {
        return cutout->shadingStatus() != CFloatingCutoutItem::Shading::UpToDate;
    });
}

// Buttons that stay down while something is under way. Their commands start and end it.
template <bool (CCutoutManager::*IsOn)() const>
Row modeButton(int id) {
    return Row::check(
        id, [](CutoutManager&) { return (TheCutoutManager().*IsOn)(); }, [](CutoutManager&, bool) {});
}

}  // namespace

std::span<const Row> CutoutManager::controlRows() {
    static const auto enabled = [](Code command) {
        return [command](CutoutManager& p) { return p.isCommandEnabled(command); };
    };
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
            4,
            [](CutoutManager&) {
                return Zuv::MessageText(Zuv::UnitSymbolMessage(GetDisplayUnitType(frontDocument())));
            },
            [](CutoutManager&, const std::wstring&) {})
            .shownWhen(hasDocument),

        Row::check(
            22, [](CutoutManager&) { return shared().generatesShadows; },
            [](CutoutManager&, bool on) { TheCutoutManager().setGeneratesShadows(on); }),
        Row::integer(
            7, {1, 100}, [](CutoutManager&) { return percent(shared().shadowStrength); },
            [](CutoutManager&, int value) { TheCutoutManager().setShadowStrength(value); }),
        Row::vector(
            6, true, [](CutoutManager&) { return shared().lightDirection; },
            [](CutoutManager&, const Zuv::Vector<3>& light) {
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
    ids.insert(ids.end(), {3, 10, 14});
    return ids;
}

// ---- The palette

CutoutManager::CutoutManager() {
    TheCutoutManager();  // outlives it
    InterfaceFile file;
    Window made;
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
    installSecondHandler(EventTarget::application(), {Events::CommandProcess, Events::CommandUpdateStatus});
    PlaceAsStored(*this, GetPrefCutoutManagerPosition);
    refresh();
}

CutoutManager::~CutoutManager() {
    removeHandler();
    window().dispose();
}

void CutoutManager::place() {
    setCollapsed(false, false);
    const Bounds usable = Workspace::usableBounds();
    const Bounds frame = window().bounds(WindowPart::Structure),
                 content = window().bounds(WindowPart::Content);
    int top = usable.top, right = usable.right;
    if (const auto* toolbar = TheApp().ifMade<CToolbarContainer2>(); toolbar && toolbar->isVisible()) {
        const Bounds above = toolbar->window().bounds(WindowPart::Structure);
        if (above.right > usable.right - frame.width()) top = above.bottom + 1;
    }
    if (const auto* layers = TheApp().ifMade<LayerManager>(); layers && layers->isVisible()) {
        const Bounds beside = layers->window().bounds(WindowPart::Structure);
        if (beside.right > usable.right - frame.width()) right = beside.left;
    }
    window().move(right - (frame.right - content.left), top + (content.top - frame.top));
}

void CutoutManager::saveState() {
    if (!window().exists()) return;
    SetPrefCutoutManagerVisible(CountsAsVisible(window()));
    SetPrefCutoutManagerPosition(ContentCorner(window()));
}

void CutoutManager::refresh() {
    if (!window().exists()) return;
    cutouts.setCutouts(FrontCutouts());
    controls.refresh();
    setShadowColourSwatch(shared().shadowColour);
    showCutoutPosition();
}

void CutoutManager::forget(const VumoDocument& document) {
    if (cutouts.shownCutouts() == PlacedCutouts(document)) cutouts.setCutouts(nullptr);
}

void CutoutManager::showCutoutPosition() {
    Zuv::Vector<3> place;
    const bool isKnown = TheCutoutManager().selectedPosition(place);
    isKnown ? position.setValue(place) : position.clear();
    position.setEnabled(isKnown);
}

void CutoutManager::setShadowColourSwatch(RgbPixel colour) {
    shadowColour.setColour(colour.red, colour.green, colour.blue);
}

void CutoutManager::chooseShadowColour() {
    const RgbPixel now = shared().shadowColour;
    showColourDialog(window(), {now.red, now.green, now.blue}, [](ChosenColour chosen) {
        TheCutoutManager().setShadowColour({chosen.red, chosen.green, chosen.blue});
    });
}

void CutoutManager::renameSelected() {
    const auto selected = cutouts.selectedItems();
    if (selected.size() != 1) return;
    const Zuv::Handle<CutoutListItem> item = selected.front();
    const std::wstring name = cutouts.nameOf(*item);
    CutoutRename dialog(name);
    if (!dialog.run() || dialog.name() == name) return;
    item->setName(dialog.name());
    if (VumoDocument* document = frontDocument()) document->setModified(true);
    refresh();
}

// ---- Commands

struct CutoutCommand {
    Code id;
    void (*run)(CutoutManager& palette);
    bool (*canRun)(CutoutManager& palette);

    static bool hasSelection(CutoutManager& p) { return p.cutouts.selectedCount() > 0; }
    static bool hasRows(CutoutManager& p) { return p.cutouts.rowCount() > 0; }
    static bool hasOneCutout(CutoutManager& p) {
        const auto selected = p.cutouts.selectedItems();
        return selected.size() == 1 && selected.front()->isItem();
    }
    static bool canUngroup(CutoutManager& p) {
        const auto selected = p.cutouts.selectedItems();
        return !selected.empty() && std::ranges::all_of(selected, &CutoutListItem::allowsUngroup);
    }
    static bool hasStaleSelection(CutoutManager&) {
        CutoutSet selected;
        if (const CFloatingCutoutImp* placed = FrontCutouts()) placed->selectedCutouts(selected);
        return areStale(selected);
    }
    static bool hasStale(CutoutManager&) {
        const CFloatingCutoutImp* placed = FrontCutouts();
        return placed && placed->hasStaleCutouts();
    }
    template <void (CCutoutManager::*Operation)()>
    static void operate(CutoutManager&) {
        (TheCutoutManager().*Operation)();
    }
    template <bool Selected>
    static void select(CutoutManager& p) {
        Selected ? void(p.cutouts.selectAll()) : p.cutouts.setRowCount(p.cutouts.rowCount(), true);
        p.cutouts.takeSelection();
        p.refresh();
    }
    static const CutoutCommand all[];
};

const CutoutCommand CutoutCommand::all[] = {
    {"PkCl"_code, operate<&CCutoutManager::pickShadowColour>, hasDocument},
    {"PkDr"_code, operate<&CCutoutManager::pickShadowDirection>, hasDocument},
    {"ShCl"_code, [](CutoutManager& p) { p.chooseShadowColour(); }, nullptr},
    {"UpAl"_code, operate<&CCutoutManager::regenerateAll>, hasStale},
    {"UpSe"_code, operate<&CCutoutManager::regenerateSelected>, hasStaleSelection},
    {"bCtl"_code, [](CutoutManager&) { TheCutoutManager().mergeSelected(false); }, hasSelection},
    {"bCut"_code, [](CutoutManager&) { TheCutoutManager().mergeSelected(true); }, hasSelection},
    {"cCut"_code, operate<&CCutoutManager::editSelectedCutout>, hasOneCutout},
    {"pCut"_code, operate<&CCutoutManager::editSelectedCutout>, hasOneCutout},
    {"dCut"_code, operate<&CCutoutManager::deleteSelected>, hasSelection},
    {"eCut"_code, [](CutoutManager&) { TheCutoutManager().exportCutouts(false); }, hasRows},
    {"eScu"_code, [](CutoutManager&) { TheCutoutManager().exportCutouts(true); }, hasSelection},
    {"gCut"_code, operate<&CCutoutManager::groupSelected>, hasSelection},
    {"hCut"_code, [](CutoutManager&) { TheCutoutManager().setGeneratesShadows(!shared().generatesShadows); },
     nullptr},
    {"iCut"_code, operate<&CCutoutManager::importCutouts>, hasDocument},
    {"lCut"_code, select<true>,
     [](CutoutManager& p) { return p.cutouts.selectedCount() < p.cutouts.rowCount(); }},
    {"nCut"_code, select<false>, hasSelection},
    {"rCut"_code, [](CutoutManager& p) { p.renameSelected(); },
     [](CutoutManager& p) { return p.cutouts.selectedCount() == 1; }},
    {"sCut"_code, operate<&CCutoutManager::pickSelection>, hasRows},
    {"tCut"_code,
     [](CutoutManager&) {
         CutoutTweaker& tweaker = TheCutoutTweaker();
         tweaker.isActive() ? tweaker.finish() : tweaker.startSelected();
     },
     [](CutoutManager&) {
         const CCutoutManager::Selection s = TheCutoutManager().selectionState();
         return TheCutoutTweaker().isActive() || (s.someVisible && !s.someHidden && !s.someWithoutSource);
     }},
    {"uCut"_code, operate<&CCutoutManager::ungroupSelected>, canUngroup},
    {"vCut"_code, operate<&CCutoutManager::toggleSelectedVisible>,
     [](CutoutManager& p) { return hasSelection(p) && !TheCutoutTweaker().isActive(); }},
};

namespace {
const CutoutCommand* find(Code id) {
    const auto* found = std::ranges::find(CutoutCommand::all, id, &CutoutCommand::id);
    return found == std::end(CutoutCommand::all) ? nullptr : found;
}
}  // namespace

bool CutoutManager::isCommandEnabled(Code command) {
    const CutoutCommand* known = find(command);
    return known && (!known->canRun || known->canRun(*this));
}

Status CutoutManager::processCommand(Code command) {
    const CutoutCommand* known = find(command);
    if (!known) return EventNotHandled;
    if (isCommandEnabled(command)) known->run(*this);
    controls.refresh();
    return NoError;
}

// ---- Events

Status CutoutManager::handleEvent(HandlerCall&, const Event& event) {
    if (event.is(KindOf(ProgramEvent::ViewChanged))) {
        refresh();
        return EventNotHandled;
    }
    if (event.is(KindOf(ProgramEvent::ListUpdate))) {
        if (event.valueOr(ListParams::List, nullptr) != &cutouts) return EventNotHandled;
        cutouts.takeSelection();
        refresh();
        TheCutoutTweaker().followSelection();
        return NoError;
    }
    if (event.is(Events::ControlContextualClick)) return showContextMenu(event);
    if (event.is(Events::CommandUpdateStatus)) {
        const Code id = event.valueOr(Params::Command, {}).id;
        return find(id) ? CommandStatus(event).enable(isCommandEnabled(id)) : EventNotHandled;
    }
    if (event.is(Events::CommandProcess)) return processCommand(event.valueOr(Params::Command, {}).id);
    if (event.is(Events::WindowClose)) {
        hide();
        return NoError;
    }
    if (event.is(Events::WindowConstrain)) return window().constrain(Window::Fit::Partial);
    return handleWindowEvent(event);
}

Status CutoutManager::showContextMenu(const Event& event) {
    if (event.valueOr(Params::View, {}) != cutouts.listView()) return handleWindowEvent(event);
    const Point where = event.valueOr(Params::ViewPoint, {});
    if (const NSSList::Hit hit = cutouts.hitTestRow(where); !hit.part) {
        CutoutCommand::select<false>(*this);
    } else if (const int item = cutouts.itemAtRow(hit.row).value_or(0); !cutouts.isItemSelected(item)) {
        cutouts.selectItem(item, true);
        cutouts.takeSelection();
        refresh();
    }

    InterfaceFile file;
    Menu menu;
    if (InterfaceFile::open("cutoutmanager", file) || file.createMenu("rightbuttonmenu", menu))
        return EventNotHandled;
    menu.findCommand("vCut"_code).setChecked(TheCutoutManager().selectionState().someVisible);
    menu.popUp(View::convert(where, cutouts.listView(), {}));
    menu.dispose();
    return NoError;
}
